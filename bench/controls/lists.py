import time
import tkinter
from tkinter import ttk

window = tkinter.Tk()
table = ttk.Treeview(window, columns=("a", "b", "c", "d"), show="headings")
table.pack()
window.update()
start = time.perf_counter()
for i in range(100_000):
    table.insert("", "end", values=(i, f"Customer {i}", "Town", i * 7 % 1000))
window.update()
print("load", time.perf_counter() - start)
