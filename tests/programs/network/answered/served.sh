"$VLT_BUILD/vltwin" service &
python3 - <<'PYTHON'
import os, subprocess, wire
shop = wire.connect(os.environ["PORT"])
answers = 0
for number in range(30):
    shop.sendall(b"order %d" % number)
    answers += shop.recv(100) == b"stored"
print("stored", answers, "times")
# The rest of the output isn't read.
till = subprocess.Popen([os.environ["VLT_BUILD"] + "/vltwin", "till"], stdout=subprocess.PIPE)
till.stdout.read(4)
till.kill()
till.wait()
PYTHON
{ kill -9 $! && wait; } 2>/dev/null
touch killed
