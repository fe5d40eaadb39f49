def grow():
    text, parts = "", [""] * 100
    for i in range(1, 150001):
        number = str(i)
        text += number + ","
        parts[i % 100] += number + ","
    return text, parts


for r in range(5):
    text, parts = grow()
print(len(text), len(parts[0]), len(parts[99]))
