import importlib
import sys

tree = importlib.import_module(sys.argv[1]).parse("orders.xml")
print(sum(float(order.findtext("amount")) for order in tree.getroot()))
