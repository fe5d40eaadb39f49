#!/usr/bin/env python3
"""Stands in for ssh: a host that takes no notice of Ctrl+C and never ends."""
import time

print("hello", flush=True)
time.sleep(100)
