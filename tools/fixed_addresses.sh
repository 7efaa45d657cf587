#!/bin/sh
# Runs a command without address randomisation, where that is allowed: ThreadSanitizer cannot place its own memory
# between the addresses that some kernels choose.
if setarch -R true 2>/dev/null; then exec setarch -R "$@"; fi
exec "$@"
