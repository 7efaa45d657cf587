# make scan | test | race | layouts | lint | bench | compare: each does its own set-up
.PHONY: scan test race layouts lint bench compare format
CMAKE = cmake -G Ninja -S .
CTEST = ctest --output-on-failure -j$$(nproc) --test-dir
NEED = tools/packages.sh cmake ninja-build g++ libpng-dev libjpeg-dev libtiff-dev \
       libleptonica-dev libzxing-dev libfreetype-dev fonts-dejavu-core
SOURCES = $$(git ls-files '*.cpp' '*.h')

# It has settings of its own: whoever has tried --model may have chosen a scanner without colour.
scan:
	@$(NEED)
	@$(CMAKE) -B build -DTESTS=OFF >/dev/null
	@cmake --build build
	@rm -rf build/example build/example-root
	@PLATFORM_ROOT=build/example-root build/scan --sheets samples --out build/example \
	    --set SamplesPerPixel=3 --set XResolution=200 --set TagBlankSkip=1 \
	    --set TagAutoSize=1 --set TagAutoSizeMedthod=1 --set Deskew=1 --set BarcodeEnable=1

test:
	@$(NEED) googletest locales
	@$(CMAKE) -B build/sanitized -DSANITIZE=address,undefined >/dev/null
	@cmake --build build/sanitized
	@$(CTEST) build/sanitized

# The checker's own memory counts against the limit of the test that is left out.
race:
	@$(NEED) googletest locales
	@$(CMAKE) -B build/threads -DSANITIZE=thread >/dev/null
	@cmake --build build/threads
	@tools/fixed_addresses.sh $(CTEST) build/threads -E HoldsAPageOfAnySizeWithinItsMemory

layouts:
	@$(NEED) g++-multilib
	@$(CMAKE) -B build/layouts -DTESTS=OFF -DLAYOUTS=ON >/dev/null
	@cmake --build build/layouts --target layouts

lint:
	@$(NEED) git clang-format clang-tidy
	@clang-format --dry-run -Werror $(SOURCES)
	@$(CMAKE) -B build -DTESTS=OFF >/dev/null
	@tools/lint.sh build

format:
	@tools/packages.sh git clang-format
	@clang-format -i $(SOURCES)

bench:
	@$(NEED)
	@$(CMAKE) -B build -DTESTS=OFF >/dev/null
	@cmake --build build --target bench
	@build/bench

# With the driver of another commit: make compare WITH=HEAD~1
WITH = HEAD
OLD = build/compare/$(shell git rev-parse --verify $(WITH))
compare:
	@$(NEED) git googletest
	@rm -rf $(OLD)/tmp
	@mkdir -p $(OLD)/tmp
	@git archive $(WITH) | tar x -C $(OLD)
	@cmake -G Ninja -S $(OLD) -B $(OLD)/build -DTESTS=OFF >/dev/null
	@cmake --build $(OLD)/build --target TQ7730X
	@$(CMAKE) -B build -DTESTS=ON >/dev/null
	@cmake --build build --target TQ7730X compare
	@TMPDIR=$(OLD)/tmp build/tests/compare $(OLD)/build/TQ7730X.pxn build/TQ7730X.pxn
