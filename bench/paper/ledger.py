"""The same ledger by reportlab: ledger.py FILE PAGES"""
import sys

from reportlab.pdfgen.canvas import Canvas

canvas = Canvas(sys.argv[1], pagesize=(612, 792), pageCompression=1)
for page in range(1, int(sys.argv[2]) + 1):
    canvas.setFont("Courier", 12)
    for line in range(1, 61):
        row = page * 60 + line
        y = 792 - 18 - 12 * line
        canvas.drawString(18, y, f"{row:08d}")
        canvas.drawString(104.4, y, f"Account {row % 997}")
        canvas.drawString(306, y, f"{row * 1.25:12,.2f}")
        canvas.drawString(450, y, f"{row * 0.75:12,.2f}")
    canvas.showPage()
canvas.save()
