local s, i = 0, 0
local function add() s = i end
for n = 1, 3000000 do
  i = n
  add()
end
print(s)
