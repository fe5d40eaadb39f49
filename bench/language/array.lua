local a = {}
for i = 0, 300 do
  a[i] = {}
  for j = 0, 300 do a[i][j] = 0 end
end
for r = 1, 50 do
  for i = 0, 299 do
    for j = 0, 299 do a[i][j] = a[i][j] + i * j end
  end
end
print(a[299][299])
