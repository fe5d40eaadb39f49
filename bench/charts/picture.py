import matplotlib
matplotlib.use("Agg")
import matplotlib.pyplot as plot

values = [float(text) for text in open("values").read().rstrip("|").split(",")]
figure = plot.figure(figsize=(8, 6), dpi=100)
plot.plot(values)
figure.savefig("picture.png")
