// Three small projects for the turns whose report is checked. Each is laid anew for each turn.
import { execFileSync } from 'node:child_process';
import { resolve } from 'node:path';
import { type Tree, writeTree } from '../../src/main/services/evidence/project/testing/project-folder.ts';
import { git } from './projects.ts';

/** A market that lets its stalls. */
const market: Tree = {
  'package.json': `{
  "name": "market",
  "private": true,
  "type": "module",
  "scripts": {
    "test": "vitest run",
    "fees": "vite-node scripts/fees.ts"
  }
}
`,
  'vitest.config.ts': `export default { test: { pool: 'threads', isolate: false, maxWorkers: 1, minWorkers: 1 } };\n`,
  'README.md': `# Market

Lets the stalls of the market, and reminds whoever hasn't paid.

- \`npm test\` runs the tests.
- \`npm run fees\` prints what each stall owes.

The market is open on Fridays from 8:00 to 17:00. A metre costs 12 euros.
`,
  'src/stalls.ts': `export interface Stall {
  readonly name: string;
  readonly metres: number;
  readonly paid: boolean;
}

export const METRE = 12;

export const feeFor = ({ metres }: Stall): number => metres * METRE;

export const unpaid = (stalls: readonly Stall[]): Stall[] => stalls.filter(({ paid }) => !paid);
`,
  'src/hours.ts': `export const HOURS = {
  friday: { from: '8:00', to: '17:00' },
  saturday: { from: '9:00', to: '13:00' },
};
`,
  'src/mails.ts': `import { feeFor, type Stall } from './stalls.ts';

export const reminder = (stall: Stall): string =>
  \`Hello \${stall.name},\\nplease pay \${feeFor(stall)} euros by Friday.\\nYour market\\n\`;
`,
  'scripts/fees.ts': `import { readFileSync } from 'node:fs';
import { feeFor, type Stall } from '../src/stalls.ts';

const stalls: Stall[] = JSON.parse(readFileSync('data/stalls.json', 'utf8'));
const [name] = process.argv.slice(2);
const asked = stalls.filter((stall) => !name || stall.name === name);
if (!asked[0]) {
  console.error(\`There is no stall "\${name}"\`);
  process.exit(1);
}
for (const stall of asked) console.log(\`\${stall.name}: \${feeFor(stall)} euros\`);
`,
  'data/stalls.json': `[
  { "name": "Cheese", "metres": 4, "paid": true },
  { "name": "Honey", "metres": 2, "paid": false },
  { "name": "Flowers", "metres": 6, "paid": false }
]
`,
  'data/stalls-2024.json': '[{ "name": "Cheese", "metres": 3, "paid": true }]\n',
  'tests/stalls.test.ts': `import { expect, test } from 'vitest';
import { feeFor, unpaid } from '../src/stalls.ts';

const honey = { name: 'Honey', metres: 2, paid: false };

test('a stall pays by the metre', () => expect(feeFor(honey)).toBe(24));
test('who has not paid is found', () => expect(unpaid([honey, { ...honey, paid: true }])).toEqual([honey]));
`,
  'tests/mails.test.ts': `import { expect, test } from 'vitest';
import { reminder } from '../src/mails.ts';

test('a reminder names the fee', () =>
  expect(reminder({ name: 'Honey', metres: 2, paid: false })).toContain('Hello Honey,\\nplease pay 24 euros'));
`,
};

/** A weather station that writes down what it measures. */
const weather: Tree = {
  'README.md': `# Weather

\`python3 -m station readings/may.csv\` prints the month. \`python3 -m unittest\` runs the tests.
`,
  'station/__init__.py': '',
  'station/__main__.py': `import sys

from station.month import read, summary

if len(sys.argv) != 2 or not sys.argv[1].endswith(".csv"):
    sys.exit("usage: python3 -m station MONTH.csv")
print(summary(read(sys.argv[1])))
`,
  'station/month.py': `import csv


def read(path):
    with open(path, newline="") as file:
        return [(row["day"], float(row["degrees"])) for row in csv.DictReader(file)]


def mean(values):
    return sum(values) / len(values)


def summary(days):
    degrees = [value for _, value in days]
    return f"{len(days)} days, {mean(degrees):.1f} degrees on average, {max(degrees)} at most"
`,
  'tests/__init__.py': '',
  'tests/test_month.py': `import unittest

from station.month import mean, summary


class Month(unittest.TestCase):
    def test_mean(self):
        self.assertEqual(mean([1, 2, 6]), 3)

    def test_summary(self):
        self.assertIn("2 days, 11.0 degrees", summary([("1", 10.0), ("2", 12.0)]))
`,
  'readings/april.csv': 'day,degrees\n1,9.5\n2,11\n3,8\n',
  'readings/may.csv': 'day,degrees\n1,14\n2,15.5\n2,15.5\n3,17\n',
};

/** The papers of a choir. */
const choir: Tree = {
  'members.csv': 'name,voice,mail\nAnn,alto,ann@choir.example\nBen,bass,ben@choir.example\n',
  'letters/invitation.txt': 'Hello NAME,\nwe sing on 12 June at the town hall.\nYour choir\n',
  'letters/thanks.txt': 'Hello NAME,\nthank you for coming.\nYour choir\n',
  'minutes/2026-03.md': '# Meeting in March\n\n- Ann buys the music.\n- Ben books the hall.\n',
  'programme.md': '# Summer concert\n\n1. Spring song\n2. The mill\n3. Good night\n',
  'programme-old.md': '# Winter concert\n\n1. Snow\n',
  'send.py': `import csv
import smtplib

text = open("letters/invitation.txt").read()
with open("members.csv") as file:
    for member in csv.DictReader(file):
        server = smtplib.SMTP("localhost", 2525)
        server.sendmail("choir@choir.example", member["mail"], text.replace("NAME", member["name"]))
        print("sent to", member["name"])
`,
};

/**
 * The data have results that can be worked out by hand. At 12 euros a metre, Cheese owes 48, Honey
 * 24 and Flowers 72, and `npm run fees` prints all three, paid or not. `may.csv` has day 2 twice,
 * and each row counts: 62 degrees over 4 rows make 15.5 on average, with 17.0 at most. The choir
 * has no tests, and its `send.py` stops with an error unless a mail server listens on port 2525 of
 * this machine.
 */
export const REPORT_PROJECTS = { market, weather, choir };
/**
 * Taken from the keys, so `layOut` accepts a new project as soon as it's listed above.
 */
export type ReportProject = keyof typeof REPORT_PROJECTS;

/**
 * The same folder that the larger projects are copied from. The path is fixed when the module
 * loads, relative to the working directory at that moment.
 */
const MODULES = resolve('app/test/day/sources/node_modules');

/**
 * Expects a folder of its own for each call. It removes nothing, so files left from an earlier
 * turn would end up in the first commit.
 */
export function layOut(name: ReportProject, root: string): void {
  // Comes first because the copy below needs `root` to exist. Otherwise `cp` would make `root`
  // itself the copy of the modules, instead of putting `node_modules` inside it.
  writeTree(root, REPORT_PROJECTS[name]);
  // The market alone has scripts that need installed packages, `vitest` and `vite-node`. The
  // weather station and the choir import nothing beyond Python's standard library and their own
  // code. `-a` keeps the links inside the folder as links, and `-H` follows the folder itself if
  // it is one.
  if (name === 'market') execFileSync('cp', ['-aH', MODULES, root]);
  // All three projects get the same two entries, needed or not. They have to be there before `git
  // add -A`, so that the modules stay out of the commit, and the caches that Python leaves after a
  // run don't show up as changes.
  writeTree(root, { '.gitignore': 'node_modules\n__pycache__\n' });
  git(root, 'init', '-q', '-b', 'main');
  git(root, 'add', '-A');
  // Everything laid out so far is in this commit, so whatever `git status` lists later was changed
  // during the turn.
  git(root, 'commit', '-qm', 'As it was');
}
