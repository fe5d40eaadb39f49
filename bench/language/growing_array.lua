local a
for r = 1, 10 do
  a = {[0] = 0}
  for i = 1, 100000 do
    a[i] = a[i - 1] + i
  end
end
print(a[100000])
