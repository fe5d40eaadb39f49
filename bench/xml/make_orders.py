import importlib
import sys

etree = importlib.import_module(sys.argv[1])
orders = etree.Element("orders")
for i in range(300000):
    order = etree.SubElement(orders, "order", id=f"{i:06d}")
    etree.SubElement(order, "customer").text = f"C{i % 5000:05d} Miller and Sons, Springfield"
    etree.SubElement(order, "date").text = f"2026-12-{i % 28 + 1:02d}"
    etree.SubElement(order, "amount", currency="EUR").text = f"{i % 1000}.{i % 100:02d}"
etree.ElementTree(orders).write("made.xml", encoding="iso-8859-1")
