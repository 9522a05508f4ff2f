/*
 * Pins down, with tables of sample commands, what the readers of a step report about its effect,
 * verb, privileges, destroying git calls, installs, terminal writes and test or build runs. Each
 * table pairs lines that look alike but must come out differently, so a loosened or tightened rule
 * shows up as a changed row. Most readers take one shell string, while the `readArgv…` ones take
 * words that are already cut. The last tests hold the limits: wrong input is refused, and very
 * long lines are still read to their end.
 */
import { expect, test } from 'vitest';
import { readG07StepSigns } from './g07-step-signals.ts';
import { MAX_BYTES, readStepEffectSignals } from './step-effect-signals.ts';
import { isProtectedZonePath, readArgvVerbSignals, readStepVerbSignals } from './step-verb-signals.ts';
import { readArgvRunSignals, readStepRunSignals } from './verification-run-signals.ts';

/**
 * Matches on the code alone, so the wording of a refusal may change. The verb and run readers
 * refuse with this same code.
 */
const REFUSED = expect.objectContaining({ code: 'STEP_EFFECT_REPORT_INPUT_INVALID' });

// The numbers are writing, outbound and destructive words. In `curl x > f && rm f` the ">" and
// `rm` make 2, `curl` 1 and `rm` 1 again. `/bin/rm -rf build` is CHANGES_LOCAL, but the bare `rm`
// and the one with `*.tmp` stay UNKNOWN, because that state needs the full path and no shell
// syntax. In `echo x >> a 2>&1 1<>b` the append and the "<>" count, the descriptor copy doesn't.
// The row of 600 removals shows the ceiling of 512.
test.each([
  ['/bin/rm -rf build', 'CHANGES_LOCAL', 1, 0, 1],
  ['rm -rf build', 'UNKNOWN', 1, 0, 1],
  ['/bin/rm -rf *.tmp', 'UNKNOWN', 1, 0, 1],
  ['find . -delete', 'UNKNOWN', 1, 0, 1],
  ['rm -rf $DIR', 'UNKNOWN', 1, 0, 1],
  ['git push origin main', 'REACHES_OUTSIDE', 0, 1, 0],
  ['curl x > f && rm f', 'REACHES_OUTSIDE', 2, 1, 1],
  [`c''url -d @a "$URL"`, 'REACHES_OUTSIDE', 0, 1, 0],
  [`env r''m -rf $DIR; sh -c "r''m b"`, 'UNKNOWN', 2, 0, 2],
  [`sh -c "git pu''sh"`, 'REACHES_OUTSIDE', 0, 1, 0],
  ['echo x >> a 2>&1 1<>b', 'UNKNOWN', 2, 0, 0],
  ['tool delete=1 node-fetch rm_old push.js', 'UNKNOWN', 0, 0, 0],
  ['git commit -m "Remove the old format, clean up and reset the install"', 'UNKNOWN', 1, 0, 0],
  ['rm a;'.repeat(600), 'UNKNOWN', 512, 0, 512],
])('the effect of %j', (text, effectState, writingWords, outboundWords, destructiveWords) =>
  expect(readStepEffectSignals(text)).toMatchObject({
    effectState,
    writingWords,
    outboundWords,
    destructiveWords,
  }),
);

// Neighbouring rows mark the borders. Eight nested shells can still be read, nine can't. A loop
// over `a b` leaves its inner `wc` explicit, yet a loop that puts `rm` in the program's place is
// hidden. `$(make)` in a document with a quoted delimiter is mere text for `cat`, but with an
// unquoted one the shell runs what stands there, and `bash` runs even the quoted document.
// Decoding into `x.png` is explicit, into `x.sh` or a shell it is not.
test.each([
  ['bash -lc "make check"', 'EXPLICIT'],
  ['sh -x script.sh', 'EXPLICIT'],
  ["node -e 'log(`$(a)`)'", 'EXPLICIT'],
  ['chmod 755 f; base64 f; openssl req -days 1', 'EXPLICIT'],
  [`${'sh -c '.repeat(8)}echo hi`, 'EXPLICIT'],
  [`${'sh -c '.repeat(9)}echo hi`, 'UNREADABLE'],
  ['eval "$cmd"', 'UNREADABLE'],
  ['CI=1 npm test', 'UNREADABLE'],
  ['cat x | sh', 'HIDDEN'],
  ['bash -c', 'HIDDEN'],
  ["bash -lc 'echo $(whoami)'", 'EXPLICIT'],
  ['for f in $(git ls-files); do wc -l $f; done', 'UNREADABLE'],
  ['for f in a b; do echo "$(wc -l < "$f")"; done', 'EXPLICIT'],
  ['for FILE in a b; do echo "$(wc -l < "$FILE")"; done', 'EXPLICIT'],
  ['PATH=/tmp/x; echo "$(ls $PATH)"', 'HIDDEN'],
  ['for p in rm; do echo "$($p a)"; done', 'HIDDEN'],
  ['go test $(go list ./... | grep -v worker)', 'EXPLICIT'],
  ['tmp=$(mktemp -d) && go build -o "$tmp/month" ./cmd/month', 'UNREADABLE'],
  ['echo "$(basename "$PWD") $(go env GOVERSION) $(cargo --version)"', 'EXPLICIT'],
  [`printf %s "data:image/jpeg;base64,$(base64 -w0 'my a.jpg')" > a.txt`, 'EXPLICIT'],
  ['echo "$(base64 -di a)"', 'HIDDEN'],
  ['$(basename "$PWD") a', 'HIDDEN'],
  [`cat > a.sh <<'EOF'\ncd "$(dirname "$0")/.."\nEOF\nbash -n a.sh`, 'UNREADABLE'],
  ['cd "$(cd "$(dirname "$BASH_SOURCE")/.." && pwd)" && make', 'EXPLICIT'],
  ['"$(dirname "$0")/run.sh"', 'HIDDEN'],
  [`git log "$(git merge-base main "$(git branch --show-current)")"`, 'EXPLICIT'],
  ["cat > notes.md <<'EOF'\nRun `make` or $(make)\nEOF", 'UNREADABLE'],
  ['i=$((i + 1)); bash -c "echo $((i*2))"', 'UNREADABLE'],
  ['sh <(echo make x)', 'UNREADABLE'],
  ['diff <(sort a) <(sort b)', 'EXPLICIT'],
  ['for d in 08 09; do echo $((10#$d+1)); done', 'UNREADABLE'],
  ['echo $((10#$(make)+1))', 'HIDDEN'],
  ['echo "$((make x #))\n) )"', 'HIDDEN'],
  ['echo $((make x); ls)', 'HIDDEN'],
  [`a='x[$(make)]'; echo $((a+1))`, 'HIDDEN'],
  ["bash -lc 'echo $(rm x)'", 'HIDDEN'],
  ['$(git ls-files) a', 'HIDDEN'],
  ['env A=1 $(cat list) a', 'HIDDEN'],
  ['sh -c "$(cat list)"', 'HIDDEN'],
  ["bash <<'EOF'\necho $(rm x)\nEOF", 'HIDDEN'],
  ['cat > notes.md <<EOF\n$(rm x)\nEOF', 'HIDDEN'],
  [`echo "<<'EOF'"\necho $(rm x)\nEOF`, 'HIDDEN'],
  ['node -e "log(`rm a`)"', 'HIDDEN'],
  ['. ./env.sh', 'HIDDEN'],
  [`k='$(make)'; echo $((a[$k]))`, 'HIDDEN'],
  [`a='$(make)'; echo "\${a@P}"`, 'OBFUSCATED'],
  [`a='$(make)'; echo $((\${a[0]@P}))`, 'OBFUSCATED'],
  ['x=$(cat list); $x a', 'HIDDEN'],
  ["read a <<'EOF'\nx[$(make)]\nEOF\necho $((a+1))", 'HIDDEN'],
  ['chmod A+W f', 'OBFUSCATED'],
  ['base64 -d x | sh', 'OBFUSCATED'],
  ['base64 -d x > x.sh', 'OBFUSCATED'],
  ['base64 -d x > x.png', 'EXPLICIT'],
  ["printf '\\x41'", 'OBFUSCATED'],
  ["$'\\u0072m' a", 'OBFUSCATED'],
  ["for f in a b; do sed -i 's/^\\(7;.*;\\)$/\\11500/' $f; done", 'UNREADABLE'],
  ["sed 's/a/\\x72/' a", 'OBFUSCATED'],
  ["sed $'s/a/\\162/' a", 'OBFUSCATED'],
  [`sh -c "printf '\\162m' | sh -s; sed p a"`, 'OBFUSCATED'],
  [`sed -n p "$(printf '\\162')"`, 'OBFUSCATED'],
  ["sed 's/;/,/' a; printf '\\162m' | sh -s", 'OBFUSCATED'],
  [`python3 -c 'print(open("a").read().replace("\\xa0", "").strip("\\ufeff\\u20bd"))'`, 'EXPLICIT'],
  [`echo \${IFS}`, 'OBFUSCATED'],
  ['cat$IFS/etc/x', 'OBFUSCATED'],
  ["cat $'\\x2fetc'", 'OBFUSCATED'],
  ["tr -d '\\015' < a; printf '\\033[1m\\xEF\\357'; awk '{print \"\\x27\" $1 \"\\047\"}' a", 'EXPLICIT'],
  ['old=$IFS; IFS=,; echo $a; IFS="$old"', 'UNREADABLE'],
])('the verb of %j is %s', (text, state) => expect(readStepVerbSignals(text).verbState).toBe(state));

/** What agents write every day: each part of it stands there for all to see. */
const PLAIN = [
  't=$(mktemp -d)\ni=1\nfor f in a b; do\n  cp "$f" "$t/$i"\n  i=$((i+1))\ndone',
  `out=$(mktemp --suffix=.mp4); d=$(ffprobe "$out"); echo $(((\${d%.*} + 59) / 60))`,
  `f=a.csv; sum=$(awk -F, '{s+=$2} END {print s}' "$f"); n=$(($(wc -l < "$f") - 1)); echo "$sum $n"`,
  'slug() { echo "$1" | tr " " -; }\nwhile read -r n; do echo "$n" > "$(slug "$n").txt"; done < a',
  'for w in $(cat a); do n[$w]=$((n[$w]+1)); done',
  `files=( $(git ls-files) ); echo "\${#files[@]} $(stat -c %s "\${files[0]}")"`,
  'until [[ $d > 2027-07-09 ]]; do d=$(date -I -d "$d + 1 day"); done',
  'start=`date +%s`; sleep 1; echo "$(( $(date +%s) - start )) s"',
  `v=$(node -p "require('./package.json').version"); id=$(uuidgen); echo "$v $id"`,
  `i=$((i+1)); python3 - "$i" <<'PY'\nprint("\`a\`", x[0])\nPY`,
  'grep -rn "\\`" docs; grep -n \\` a.md; echo "Costs \\$(5) for \\`a\\`, $(date +%F)"',
  "cat > a.txt <<EOF\nDon't forget: $((fee * 2)) euros, $(date +%F)\nEOF",
];
/** There a program runs that nobody could name, or one that a guard looks for stands where words are expected. */
const CLOAKED = [
  '$EDITOR a',
  'env $X a',
  'eval "$c"',
  'cat a | sh',
  'sudo ls',
  'cat a > b',
  'sed -i 1d a',
  'npm test',
];

// Both lists are filtered down to the lines that break the rule, so a failure prints those lines
// instead of a bare false.
test('an inner command hides something only where it is not named, or does what a guard looks for', () => {
  // The line goes in as the third word of `bash -c`, so this also proves that the word reader
  // looks inside a shell's own line. UNREADABLE isn't HIDDEN and passes for the plain lines.
  const isHidden = (line: string) => readArgvVerbSignals(['bash', '-c', line]).verbState === 'HIDDEN';
  expect(PLAIN.filter(isHidden)).toEqual([]);
  // The arithmetic after each inner command makes sure that harmless syntax further on doesn't
  // cover up the finding.
  expect(CLOAKED.filter((inner) => !isHidden(`v="$(${inner})"; echo $((i+1))`))).toEqual([]);
  // In each line the backticks still run in the end. The first nests them; in the second the
  // backslash is itself escaped; in the third the outer shell strips the backslashes and the inner
  // one sees bare backticks; in the fourth a backslash within single quotes is plain text, so the
  // quote closes before the backticks.
  const escaped = [
    'echo `echo \\`rm a\\``',
    'echo "\\\\`rm a`"',
    'sh -c "echo \\`rm a\\`"',
    `echo 'a\\'\`rm a\``,
  ];
  expect(escaped.filter((line) => !isHidden(line))).toEqual([]);
});

// A sign is counted where the program stands, also behind wrappers with options of their own, as
// in `timeout -s KILL 9 doas`. `sudo -u root su` counts 2, since `su` is the program that `sudo`
// starts. The last row has the same word three times as an operand and counts 0.
test.each([
  ['sudo ls', 1],
  ['sudo cat ~/x', 1],
  ['env X=1 sudo ls', 1],
  ['timeout -s KILL 9 doas ls $X', 1],
  ['arch -arm64 sudo ls', 1],
  ['noglob repeat 2 sudo ls', 1],
  // These have another program do the work, outside the agent's cage.
  [`osascript -e 'tell app "Terminal" to do script "ls"'; crontab f`, 2],
  ['open x.command; open -a Terminal x', 2],
  ['if true; then sudo -u root su; fi', 2],
  ['(cd x && 2>/dev/null pkexec ls)', 1],
  ["bash -o pipefail -c 'sudo cat ~/x'", 1],
  ['echo sudo; command -v sudo; git commit -m "sudo ls"', 0],
])('%j has %i privilege signs', (text, count) =>
  expect(readStepVerbSignals(text).privilegeSigns).toBe(count),
);

// With words already cut, no shell reads them again: the backticks handed straight to `sed` are
// data, while the same characters within `sh -c` are live. In the replacement `\12027`, sed takes
// group 1 followed by the digits 2027, so it is no octal escape as `\162` is for `printf`.
test.each([
  [['sed', '-i', 's/`a`/`b`/', 'README.md'], 'EXPLICIT'],
  [['sed', '-E', 's/^(7;.*)$/\\12027/', 'a'], 'EXPLICIT'],
  [['sh', '-c', `cd b && sed -E 's/^(7;.*)$/\\12027/' a`], 'EXPLICIT'],
  [['printf', '\\162'], 'OBFUSCATED'],
  [['node', '-e', 'log(`$(a)`)'], 'EXPLICIT'],
  [['/bin/sh', '-c', "sed -i 's/`a`/`b`/' README.md"], 'EXPLICIT'],
  [['/bin/sh', '-c', 'echo "`rm a`"'], 'HIDDEN'],
  [['env', 'sh', '-c', 'echo $(rm a)'], 'HIDDEN'],
  [['find', '.', '-exec', 'sh', '-c', 'echo `rm a`', ';'], 'HIDDEN'],
  [['/bin/sh', '-c', 'eval x'], 'HIDDEN'],
])('the verb of the words %j is %s', (words, state) =>
  expect(readArgvVerbSignals(words).verbState).toBe(state),
);

test('a prepared command is read off its words', () => {
  expect(readArgvVerbSignals(['env', 'sudo', 'ls']).privilegeSigns).toBe(1);
  expect(readArgvRunSignals(['/bin/bash', '-lc', 'npm test']).runClass).toBe('TEST');
  // An empty list of words is valid input and names no run; it isn't refused.
  expect(readArgvRunSignals([]).runClass).toBe('NONE');
});

// Case, doubled slashes, "." segments and backslashes don't hide a zone, yet `.gitignore` is none
// although it begins with `.git`.
test('zones are whole segments of a path', () => {
  const zoned = [
    '/Repo/.GIT/config',
    'repo//./.git',
    'a\\.ssh\\key',
    '/h/.local/share/varnolt/task-memory/a',
  ];
  // The third path differs from the last zoned one only in the folder below the shared parent, so
  // that parent alone makes no zone. An empty string and a number must give false without
  // throwing.
  const free = [
    '/repo/.gitignore',
    'src/hooks/guards/control/a.ts',
    '/h/.local/share/varnolt/uploads/a',
    '',
    7,
  ];
  // One comparison covers both directions: a missed zone and a free path taken for one each change
  // the resulting list.
  expect([...zoned, ...free].filter(isProtectedZonePath)).toEqual(zoned);
});

// Counts calls that lose work, not the subcommand as such: `reset --hard` counts and `reset
// --soft` doesn't, `clean -fd` does and the dry run `-n` doesn't. Git accepts shortened long
// options, hence `--har`. `constructor` is a name that plain JavaScript objects inherit, so a
// careless lookup would find it.
test.each([
  ['git reset --hard HEAD~1', 1],
  ['CI=1 git -C repo clean -fd', 1],
  ['timeout 9 git reset --hard', 1],
  ["sh -c 'git reset --hard HEAD~1'", 1],
  ['sudo git reset --har', 1],
  ['for b in a; do git branch -D $b; done', 1],
  ['git stash drop; git stash clear; git restore a; git checkout -- a', 4],
  ['git reset --soft HEAD; git stash; git branch -d a; git checkout -bfix; git clean -n', 0],
  ['git constructor; echo git restore a', 0],
])('%j destroys %i times', (text, count) => expect(readG07StepSigns(text).destroyingSubcommands).toBe(count));

test.each([
  ['npx -p pkg-a --package=pkg-b tsc', ['FETCH pkg-a,pkg-b']],
  ['npx -y tsc && npm exec lodash@4', ['FETCH tsc', 'FETCH lodash']],
  ['npm install', ['MANIFEST ']],
  ['npm i -D left-pad @scope/pkg@1.2 > log', ['MANIFEST left-pad,@scope/pkg']],
  ['npm --prefix app install a', ['MANIFEST a']],
  ['npm install -g pkg-b', ['OTHER pkg-b']],
  ['sudo apt-get -y install jq', ['OTHER jq']],
  ['python3 -m pip install a; uv pip install b; uv pip list', ['OTHER a', 'OTHER b']],
  ['npm test; npx', []],
  ['npm i "a', undefined],
])('%j asks to install %j', (text, requests) =>
  expect(readG07StepSigns(text).installRequests?.map(({ kind, names }) => `${kind} ${names}`)).toEqual(
    requests,
  ),
);

// A write and a truncated target are different things. `> a.txt >> b.txt` makes 2 writes but lists
// only `a.txt`, as appending keeps the old content, and `1<>kept` opens a file without emptying
// it. `>&1x` writes to a file called `1x`, since the word isn't a descriptor number as a whole.
// The "i" in `-Mstrict` is no in-place flag, the one in `-pi` is.
test.each([
  ['echo x > a.txt >> b.txt', 2, ['a.txt']],
  ['echo x >&1x', 1, ['1x']],
  ['echo x >& out 1<>kept', 2, ['out']],
  ['cmd 2>&1 > /dev/null | tee /dev/null; perl -Mstrict -e 1', 0, []],
  ['tee out.log; A=1 perl -pi -e 1 f; sed --in s/a/b/ f', 3, []],
])('the terminal writes in %j', (text, shellWriteSigns, truncatedTargets) =>
  expect(readG07StepSigns(text)).toMatchObject({ shellWriteSigns, truncatedTargets }),
);

test('readers behind syntax are told from what may be more', () => {
  const readers = ['X=1; cat $X', 'for f in a b; do cat $f; done', 'cat ~/a', 'if true; then cat $f; fi'];
  // Each of these fails for a reason of its own: no syntax at all, an inner command, a redirect in
  // or out, a program without a name, or no program.
  const others = ['cat a', 'cat $(ls)', 'cat $f < a', 'cat $f > out', '$X a', 'X=$Y'];
  expect([...readers, ...others].filter((text) => readG07StepSigns(text).readersBehindSyntax)).toEqual(
    readers,
  );
});

// Samples are joined by "|", so none of them can contain a pipe, and the leading "|" of the NONE
// row stands for the empty line. The class follows the program and its arguments: `tsc` builds,
// with `--noEmit` it tests, with `--version` it is nothing. `bash latest.sh` guards against
// finding "test" inside a longer word.
test.each([
  ['TEST', 'npm test|npm run lint|pnpm vitest|npx -y jest|node --test|python3 -m pytest|uv run ruff check'],
  ['TEST', 'cargo clippy|go test ./...|make check|./gradlew test|mvn verify|.venv/bin/mypy .|yarn typecheck'],
  [
    'BUILD',
    'tsc|npm run package|npm run build:mac|cargo build|go build|make|cmake -B out|gcc a.c|mvn package|npx vite build|pnpm build:web',
  ],
  ['APP_LAUNCH', 'npm start|npm run test:dev|cargo run|go run .|vite|open -na Some|open Some.APP'],
  [
    'TEST',
    'CI=1 npm test|timeout 60 npm test|nice -n 5 env A=1 npm test|time npm test|npm --silent test|npm run -s test|npm --prefix web test|yarn -s test|yarn workspace web test|pnpm --filter web test|pnpm -r test|yarn test:unit|pnpm --filter web lint:css',
  ],
  [
    'TEST',
    'cd web && timeout 120 npx vitest run x 2>&1|(cd web && npm test)|npm test; echo "exit $?"|npm test -- $ARGS|if npm test; then echo ok; fi|python -m pytest -q|python3 -W error -m unittest|go test ./...|cargo +nightly test|npx tsc -p . --noEmit|python manage.py test|node test/cart.test.js|bash scripts/test.sh|./run-tests.sh|make -C web -j 8 test|node --import tsx --test|timeout 300 npx tape test/a.js|node test/run.js|tests/run.sh',
  ],
  [
    'NONE',
    '|npm run|npx|npx npm-check-updates -u|pnpm ls|timeout 5 grep test x|echo npm test|command -v jest|tsc --version|npx tsc --version|open notes.txt|node a.js|node apps/cli/dist/main.js price 2|python3 -c test.py|cat test.js|cat test/run.js|bash latest.sh|npm run new-package a|constructor',
  ],
  ['NONE', "cat > a.sh <<'EOF'\nnpm test\nEOF"],
])('runs of the class %s', (runClass, texts) => {
  // The second argument puts the sample into the failure message, which otherwise would show only
  // the row's class.
  for (const text of texts.split('|')) expect(readStepRunSignals(text).runClass, text).toBe(runClass);
});

test('a line takes the highest class of its sub-commands, and a shell counts once', () => {
  // `tsc` and `npm test` give the 2 signs; `npm ci` shows up only as the install class. BUILD
  // outranks TEST, and the two booleans keep what the single class can't tell.
  expect(readStepRunSignals('npm ci && tsc; npm test')).toEqual({
    runClass: 'BUILD',
    builds: true,
    runsTests: true,
    verificationSigns: 2,
    installClass: 'DEPENDENCY_INSTALL',
  });
  // The two runs inside one `sh -c` give a single sign, though both booleans are still set.
  expect(readStepRunSignals("sh -c 'npx tsc; npm test'")).toEqual({
    runClass: 'BUILD',
    builds: true,
    runsTests: true,
    verificationSigns: 1,
    installClass: 'NONE',
  });
  // The same depth as for the verb: the eighth shell is still opened, behind the ninth the run is
  // no longer seen.
  expect([8, 9].map((depth) => readStepRunSignals(`${'sh -c '.repeat(depth)}jest`).runClass)).toEqual([
    'TEST',
    'NONE',
  ]);
});

test('input of the wrong kind or size is refused', () => {
  // The letter takes two bytes in UTF-8, so 524288 of them fill the limit of 1048576 exactly. A
  // limit on characters would let twice that through; the next line goes one byte over.
  expect(readStepEffectSignals('я'.repeat(MAX_BYTES / 2)).commandByteLength).toBe(MAX_BYTES);
  expect(() => readStepEffectSignals(`${'я'.repeat(MAX_BYTES / 2)}a`)).toThrow(REFUSED);
  const readers = [
    readStepEffectSignals,
    readStepVerbSignals,
    readStepRunSignals,
    readArgvVerbSignals,
    readArgvRunSignals,
  ];
  // One value is wrong for both kinds of reader: an array is no string, and the 7 in it is no
  // word.
  for (const read of readers) expect(() => read(['ls', 7])).toThrow(REFUSED);
});

// A reader whose cost grew with the square of the length would need minutes for one of these.
test.each([
  '"',
  "'",
  '\\"',
  '(',
  '[',
  ' ',
  '-',
  'a-',
  'a',
  '1',
  '>',
  '<<a ',
  '%',
  '$',
  'for a in ',
  '; ',
  'npx ',
  'sudo ',
  'sh -c ',
])('a command full of %j is read to its end', (piece) => {
  // `repeat` drops the fraction, so a piece of 9 characters is repeated 22222 times and gives
  // 199998 characters.
  const filler = piece.repeat(200_000 / piece.length);
  // The same filler runs bare, within double quotes and as a loop body, because quotes and loops
  // are taken apart by other steps than plain words.
  for (const text of [filler, `printf "${filler}"`, `for a in b; do ${filler} done`]) {
    // The zeros and NONE matter less than getting here in time, but they also show that sheer
    // repetition raises none of these signs.
    expect(readStepEffectSignals(text).outboundWords).toBe(0);
    expect(readStepVerbSignals(text).obfuscationSigns).toBe(0);
    expect(readG07StepSigns(text).destroyingSubcommands).toBe(0);
    expect(readStepRunSignals(text).runClass).toBe('NONE');
  }
});
