local a = 0
for i = 1, 3000000 do
  a = a + i * 2 - 1
  if a > 1000000 then a = a - 1000000 end
end
print(a > 0 and "ok" or "")
