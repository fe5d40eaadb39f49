"$VLT_BUILD/vltwin" service &
python3 - <<'PYTHON'
import os, wire
shop = wire.connect(os.environ["PORT"])
answers = 0
for number in range(30):
    shop.sendall(b"order %d" % number)
    answers += shop.recv(100) == b"stored"
print("stored", answers, "times")
PYTHON
sleep .5
{ kill -9 $! && wait; } 2>/dev/null
touch killed
