local function tax(price, rate)
  return price * rate
end
local s = 0
for i = 1, 2000000 do
  s = s + tax(i, 2)
end
print(s)
