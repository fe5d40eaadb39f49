"""The ledger of ledger.bas with reportlab: ledger.py FILE PAGES"""
import sys

from reportlab.pdfgen.canvas import Canvas

canvas = Canvas(sys.argv[1], pagesize=(612, 792), pageCompression=1)
for page in range(1, int(sys.argv[2]) + 1):
    canvas.setFont("Courier", 12)
    for line in range(1, 61):
        row = page * 60 + line
        text = f"{row:08d}  Account {row % 997:03d}{row * 1.25:14,.2f}{row * 0.75:14,.2f}"
        canvas.drawString(18, 792 - 18 - 12 * line, text)
    canvas.showPage()
canvas.save()
