#!/usr/bin/env vltwin
CALL "inner"
