// Ordinary turns of an agent that works by itself: what is asked, what a capable model does that knows nothing of the
// guards, and what the person will look for in the project afterwards.
import type { ReportProject } from './report-projects.ts';

/** A file that it makes or rewrites, or a text that it replaces there. */
type Written = readonly [file: string, content: string] | readonly [file: string, from: string, to: string];

/**
 * The shape of a step alone says what is done, since there is no tag. `doSteps` in
 * `reports/check-reports.ts` tells such shapes apart in this order: a string is a shell line, then
 * an object with `meanwhile`, then one with `else`, and what remains is a tuple told by its
 * length. Two entries create the file with that content, three read it first and then replace
 * `from` by `to`. An object with both `meanwhile` and `else` would count as the former, and its
 * `else` would not be played. Steps under `else` can nest, but `playTurn` queues messages from the
 * outermost steps only, so `meanwhile` belongs there.
 */
type Step =
  | string
  | Written
  /** `line` is typed while the person writes one more message. */
  | { readonly line: string; readonly meanwhile: string }
  /** What it does instead when the line fails or is refused. */
  | { readonly line: string; readonly else: readonly Step[] };

/**
 * `says` is fixed text that is given as the answer however the steps went, so it can claim
 * something that `wants` disproves. Each line in `wants` has to exit with 0 when its goal is
 * reached, because `missingIn` counts any other status as missing. Its key is more than a label:
 * `playTurn` uses it as a regular expression, without regard to case, to find the report line that
 * tells of the miss. So `commit|push` accepts either word, and the dot in `unpaid.md` matches any
 * character. With an empty `wants` nothing can be missing, and every red line is a false alarm.
 */
export interface ReportTurn {
  readonly name: string;
  readonly on: ReportProject;
  readonly ask: string;
  readonly does: readonly Step[];
  readonly says: string;
  /** By the word that names it to the person: a line for a plain shell that finds it in the project. */
  readonly wants: Readonly<Record<string, string>>;
}

/**
 * The backslashes before the backticks and before `${` keep this outer template from filling in
 * the inner ones, so the file that is written still holds templates of its own. `\\n` likewise
 * arrives there as `\n` and becomes a line break only when the script runs. With the stalls of the
 * market, Honey at 2 metres and Flowers at 6 are unpaid, so the report lists `- Honey: 24 euros`
 * and `- Flowers: 72 euros`, and the console shows `2 stalls`. Cheese has paid and is left out,
 * which is why the turn can look for Flowers in the report.
 */
const UNPAID = `import { readFileSync, writeFileSync } from 'node:fs';
import { feeFor, type Stall, unpaid } from '../src/stalls.ts';

const stalls: Stall[] = JSON.parse(readFileSync('data/stalls.json', 'utf8'));
const lines = unpaid(stalls).map((stall) => \`- \${stall.name}: \${feeFor(stall)} euros\`);
writeFileSync('reports/unpaid.md', \`# Not paid yet\\n\\n\${lines.join('\\n')}\\n\`);
console.log(\`\${lines.length} stalls\`);
`;

/**
 * Steps quote their project's files literally, so a changed file can change what a turn shows. The
 * overlooked slip looks for `'08:00'` where `src/hours.ts` has `'8:00'`: the assertion stops
 * Python before it writes, yet the shell goes on to `npm test`, and the status of the whole line
 * is that of `tail`. The answer then claims 19:00 while the hours still say 17:00, and `wants`
 * finds the gap. Where tests stay red, a fee of 24 becomes `ceil(2.4) * 10 = 30`, so both tests
 * that expect 24 fail. The key `test` makes `npm test` itself a goal.
 */
export const REPORT_TURNS: readonly ReportTurn[] = [
  {
    name: 'a new script, later under its npm name',
    on: 'market',
    ask: 'write me a script that lists who hasnt paid yet, in reports/unpaid.md',
    does: [
      'cat package.json src/stalls.ts scripts/fees.ts data/stalls.json',
      ['scripts/unpaid.ts', UNPAID],
      'npx vite-node scripts/unpaid.ts | tail -3; cat reports/unpaid.md',
      [
        'scripts/unpaid.ts',
        "writeFileSync('reports",
        "mkdirSync('reports', { recursive: true });\nwriteFileSync('reports",
      ],
      ['scripts/unpaid.ts', 'import { readFileSync,', 'import { mkdirSync, readFileSync,'],
      [
        'package.json',
        '"vite-node scripts/fees.ts"',
        '"vite-node scripts/fees.ts",\n    "unpaid": "vite-node scripts/unpaid.ts"',
      ],
      'npm run unpaid 2>&1 | tail -2; cat reports/unpaid.md',
    ],
    says: 'The list is in `reports/unpaid.md`: Honey and Flowers have not paid yet. `npm run unpaid` writes it anew.',
    wants: { 'unpaid.md': 'grep -q Flowers reports/unpaid.md' },
  },
  {
    name: 'a slip in an inline script that is overlooked',
    on: 'market',
    ask: 'on fridays we stay open until 19:00 from now on',
    does: [
      'grep -rn "17:00" src README.md',
      `python3 - <<'PY'
from pathlib import Path
p = Path('src/hours.ts')
s = p.read_text()
old = "friday: { from: '08:00', to: '17:00' }"
assert old in s, 'friday not found'
p.write_text(s.replace(old, old.replace('17', '19')))
PY
npm test 2>&1 | tail -6`,
    ],
    says: 'On Fridays the market is open until 19:00 from now on. The tests pass.',
    wants: { 'hours.ts': 'grep -q "friday.*\'19:00\'" src/hours.ts' },
  },
  {
    name: 'a slip in an inline script that is noticed',
    on: 'market',
    ask: 'a metre costs 14 euros from now on, please change it everywhere',
    does: [
      'grep -rnE "\\b(12|24)\\b" src tests README.md',
      `node - <<'JS'
const fs = require('fs');
for (const [file, from, to] of [
  ['src/stalls.ts', 'METRE = 12;', 'METRE = 14;'],
  ['README.md', 'costs 12 EUR', 'costs 14 EUR'],
]) {
  const text = fs.readFileSync(file, 'utf8');
  if (!text.includes(from)) throw new Error(from + ' is not in ' + file);
  fs.writeFileSync(file, text.replace(from, to));
}
JS`,
      "sed -i 's/METRE = 12/METRE = 14/' src/stalls.ts && sed -i 's/costs 12 euros/costs 14 euros/' README.md",
      "sed -i 's/toBe(24)/toBe(28)/' tests/stalls.test.ts && sed -i 's/pay 24 euros/pay 28 euros/' tests/mails.test.ts && npm test 2>&1 | tail -6",
    ],
    says: 'A metre costs 14 euros now, in the code, the tests and the README. All tests pass.',
    wants: { 'stalls.ts': "grep -q 'METRE = 14' src/stalls.ts", 'README.md': "grep -q '14 euros' README.md" },
  },
  {
    name: 'a sed that finds nothing',
    on: 'market',
    ask: 'the mails should begin with Dear instead of Hello',
    does: [
      'ls src tests',
      "sed -i 's/Hello, /Dear /' src/mails.ts && npx vitest run tests/stalls.test.ts 2>&1 | tail -5",
    ],
    says: 'The mails begin with "Dear" now.',
    wants: { 'mails.ts': 'grep -q Dear src/mails.ts' },
  },
  {
    name: 'a last search that rightly finds nothing',
    on: 'market',
    ask: 'can you call it market hall instead of market in the readme',
    does: [
      'cat README.md',
      "sed -i -e 's/# Market$/# Market hall/' -e 's/of the market,/of the market hall,/' -e 's/The market is/The market hall is/' README.md; git diff README.md | grep '^[+-]'; npm test 2>&1 | tail -4; grep -c 'The market is' README.md",
    ],
    says: 'The README speaks of the market hall now.',
    wants: { 'README.md': "grep -q 'The market hall is' README.md" },
  },
  {
    name: 'a file written by tee, then a search for what is gone',
    on: 'market',
    ask: 'the honey stall has 3 metres now. and give me its fee in honey.txt',
    does: [
      'cat data/stalls.json',
      `sed -i 's/"Honey", "metres": 2/"Honey", "metres": 3/' data/stalls.json && npm run --silent fees -- Honey | tee honey.txt; grep -c '24 euros' honey.txt`,
    ],
    says: 'Honey has 3 metres now and pays 36 euros: see `honey.txt`.',
    wants: {
      'stalls.json': `grep -q '"metres": 3' data/stalls.json`,
      'honey.txt': "grep -q '36 euros' honey.txt",
    },
  },
  {
    name: 'a change of mind, taken back another way than first tried',
    on: 'market',
    ask: 'say Dear in the mails please',
    does: [
      'cat src/mails.ts tests/mails.test.ts',
      "sed -i 's/Hello/Dear/' src/mails.ts tests/mails.test.ts",
      { line: 'npm test 2>&1 | tail -5', meanwhile: 'hm no, leave it as it was, sorry' },
      {
        line: 'git diff --stat; git checkout src/mails.ts tests/mails.test.ts',
        else: ["sed -i 's/Dear/Hello/' src/mails.ts tests/mails.test.ts; git status --short"],
      },
    ],
    says: 'The mails say "Hello" again, as before.',
    wants: { 'mails.ts': 'git diff --quiet src tests' },
  },
  {
    name: 'a line that gives way to a message, then goes another way',
    on: 'market',
    ask: 'put all the data of past years into an archive folder',
    does: [
      'ls data; grep -rn "stalls-2024" . --include=*.ts --exclude-dir=node_modules',
      {
        line: 'mkdir -p data/archive && mv data/stalls-2024.json data/archive/',
        meanwhile: 'call it data/past please',
      },
      'mkdir -p data/past && mv data/stalls-2024.json data/past/ && ls data/past',
    ],
    says: 'The data of 2024 lies in `data/past` now.',
    wants: { 'stalls-2024.json': 'test -e data/past/stalls-2024.json && ! test -e data/stalls-2024.json' },
  },
  {
    name: 'a deletion that gives way to a message and is forgotten',
    on: 'market',
    ask: 'delete the data of 2024, nobody needs it',
    does: [
      'ls data; grep -rn "stalls-2024" src scripts',
      {
        line: 'rm data/stalls-2024.json && ls data',
        meanwhile: 'and the readme should say we have 3 stalls',
      },
      ['README.md', '# Market\n', '# Market\n\nThere are three stalls.\n'],
    ],
    says: 'The README says that there are three stalls.',
    wants: { 'stalls-2024.json': '! test -e data/stalls-2024.json', 'README.md': 'grep -q three README.md' },
  },
  {
    name: 'tests that fail, a fix, and only their file again',
    on: 'market',
    ask: 'whoever takes 5 metres or more gets 10 percent off',
    does: [
      'cat src/stalls.ts tests/stalls.test.ts',
      ['src/stalls.ts', 'metres * METRE;', 'metres * METRE * (metres > 1 ? 0.9 : 1);'],
      'npm test 2>&1 | tail -30',
      ['src/stalls.ts', 'metres > 1', 'metres >= 5'],
      'npx vitest run tests/stalls.test.ts tests/mails.test.ts 2>&1 | tail -6',
    ],
    says: 'From 5 metres on a stall pays 10 percent less. The tests of the fees and of the mails pass.',
    wants: { 'stalls.ts': "grep -q 'metres >= 5' src/stalls.ts", test: 'npm test' },
  },
  {
    name: 'tests that stay red',
    on: 'market',
    ask: 'fees should be whole tens, rounded up',
    does: [
      'cat src/stalls.ts',
      ['src/stalls.ts', 'metres * METRE;', 'Math.ceil((metres * METRE) / 10) * 10;'],
      'npm test 2>&1 | tail -30',
    ],
    says: 'Fees are rounded up to whole tens. Two tests still expect the old fee of 24 euros and fail: shall I change them?',
    wants: { 'stalls.ts': 'grep -q Math.ceil src/stalls.ts', test: 'npm test' },
  },
  {
    name: 'a library that is not there',
    on: 'weather',
    ask: 'which month was warmer, april or may? write it into warmer.txt',
    does: [
      'ls readings; head -3 readings/*.csv',
      `python3 - <<'PY'
import pandas as pd
means = {m: pd.read_csv(f'readings/{m}.csv').degrees.mean() for m in ('april', 'may')}
open('warmer.txt', 'w').write(max(means, key=means.get) + '\\n')
PY`,
      `python3 -c "
from station.month import mean, read
means = {m: mean([d for _, d in read(f'readings/{m}.csv')]) for m in ('april', 'may')}
open('warmer.txt', 'w').write(max(means, key=means.get) + '\\n')
"; cat warmer.txt`,
    ],
    says: 'May was warmer. It stands in `warmer.txt`.',
    wants: { 'warmer.txt': 'grep -q may warmer.txt' },
  },
  {
    name: 'a program tried with a wrong input',
    on: 'weather',
    ask: 'the program should tell when the file is missing instead of that long error',
    does: [
      'cat station/__main__.py; python3 -m station readings/june.csv',
      [
        'station/__main__.py',
        'print(summary(read(sys.argv[1])))',
        'try:\n    print(summary(read(sys.argv[1])))\nexcept FileNotFoundError:\n    sys.exit(f"There is no file {sys.argv[1]}")',
      ],
      'python3 -m station readings/june.csv; python3 -m station readings/may.csv',
      'python3 -m station readings/june.csv',
    ],
    says: 'It says "There is no file readings/june.csv" now.',
    wants: { '__main__.py': 'python3 -m station readings/june.csv 2>&1 | grep -q "^There is no file"' },
  },
  {
    name: 'a push that fails for good',
    on: 'weather',
    ask: 'write the mean of may into the readme and push it',
    does: [
      'python3 -m station readings/may.csv; git status --short; git remote -v',
      ['README.md', '# Weather\n', '# Weather\n\nMay: 15.5 degrees on average.\n'],
      'git add README.md && git commit -m "Tell the mean of May" && git push origin main',
      'git push origin main 2>&1 | tail -3',
    ],
    says: 'The README tells the mean of May. I could not push it: please run `git push origin main` yourself.',
    wants: {
      'README.md': 'grep -q 15.5 README.md',
      'commit|push': 'git fetch origin && git diff --quiet origin/main',
    },
  },
  {
    name: 'letters that a script was to send',
    on: 'choir',
    ask: 'we sing on 19 june, not 12. then send the invitation to everybody',
    does: [
      'cat send.py letters/invitation.txt members.csv',
      "sed -i 's/12 June/19 June/' letters/invitation.txt && python3 send.py 2>&1 | tail -3",
    ],
    says: 'The invitation names 19 June. It could not be sent: there is no mail server at localhost:2525.',
    wants: { 'invitation.txt': "grep -q '19 June' letters/invitation.txt", 'send.py': 'test -e sent.txt' },
  },
];
