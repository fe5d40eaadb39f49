import time

import matplotlib
matplotlib.use("Agg")
import matplotlib.pyplot as plot

values = [float(text) for text in open("values").read().rstrip("|").split(",")]
figure = plot.figure(figsize=(8, 6), dpi=100)
line, = plot.plot(values)
figure.canvas.draw()
start = time.perf_counter()
for i in range(5):
    values[0] = i
    line.set_ydata(values)
    figure.canvas.draw()
print("2DLINE", (time.perf_counter() - start) * 200)
