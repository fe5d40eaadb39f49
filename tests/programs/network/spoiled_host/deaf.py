#!/usr/bin/env python3
"""Replaces ssh: a host that ignores Ctrl+C and never ends."""
import time

print("hello", flush=True)
time.sleep(100)
