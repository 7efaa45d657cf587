# make scan | test | bench | race | lint: each does its own set-up
.PHONY: scan test bench race lint packages
CMAKE = cmake -G Ninja -S .

scan: packages
	@$(CMAKE) -B build -DTESTS=OFF >/dev/null
	@cmake --build build
	@rm -rf out
	@build/scan --sheets samples --out out

test: packages
	@$(CMAKE) -B build/sanitized -DSANITIZE=ON >/dev/null
	@cmake --build build/sanitized
	@ctest --test-dir build/sanitized --output-on-failure -j$$(nproc)

bench: packages
	@$(CMAKE) -B build -DTESTS=OFF >/dev/null
	@cmake --build build --target bench
	@build/bench

race: packages
	@$(CMAKE) -B build/plain >/dev/null
	@cmake --build build/plain
	@tools/race.sh build/plain

lint: packages
	@$(CMAKE) -B build/plain >/dev/null
	@tools/lint.sh build/plain

packages:
	@tools/packages.sh
