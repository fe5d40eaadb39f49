local f, c = {}, 0
for r = 1, 5 do
  c = 0
  for i = 2, 200000 do f[i] = 1 end
  for i = 2, 200000 do
    if f[i] ~= 0 then
      c = c + 1
      local j = i + i
      while j <= 200000 do
        f[j] = 0
        j = j + i
      end
    end
  end
end
print(c)
