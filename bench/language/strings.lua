local a, n, p = "", 0, 0
for r = 1, 30 do
  a = ""
  for i = 1, 8000 do
    a = a .. "abcde"
    if a:sub(i, i) == "c" then n = n + 1 end
  end
  for i = 1, 200 do p = p + (a:find("x", 1, true) or 0) end
end
print(#a, n, p)
