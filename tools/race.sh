#!/bin/sh
# tools/race.sh FOLDER: the tests in which threads meet, under a checker that reports unguarded accesses.
# FOLDER holds a build without sanitizers. Any report is a failure.
set -eu
THREADS='*Session*:*Queue*:*Thread*:*Question*:*AtOnce*'
here=$(dirname "$0")
for program in "$1"/tests/*_tests; do
    "$program" --gtest_list_tests --gtest_filter="$THREADS" | grep -q '^  ' || continue
    echo "$(basename "$program")"
    valgrind --tool=helgrind --quiet --error-exitcode=1 --default-suppressions=no --suppressions="$here/race.supp" \
        "$program" --gtest_brief=1 --gtest_filter="$THREADS"
done
