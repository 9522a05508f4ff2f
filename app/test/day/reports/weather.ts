// A weather station that writes down what it measures.
import type { ReportProject } from './report-turn.ts';

/**
 * The numbers carry the turns, so change them together. April has a mean of 28.5 / 3 = 9.5 and May
 * of 62 / 4 = 15.5, which the README turn writes down. Day 2 stands twice in May for the turn that
 * cleans it up; the mean is 15.5 without the double too. Above 15 degrees are both rows of day 2
 * and day 3, which `sort -u` makes two lines, as `hot.txt` wants. June has to stay absent, for two
 * turns need it missing. Under `set -e` the test that still expects `11.0 degrees` stops the
 * script before `may.txt` is written.
 */
export const weather: ReportProject = {
  tree: {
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
  },
  turns: [
    {
      name: 'a library that is not there',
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
      name: 'a checker that is not there',
      ask: 'rename mean to average in the code',
      does: [
        'grep -rnw mean station tests',
        "sed -i 's/\\bmean\\b/average/g' station/month.py tests/test_month.py",
        'ruff check . && python3 -m unittest',
        'python3 -m unittest 2>&1 | tail -3',
      ],
      says: 'It is called `average` now. The tests pass.',
      wants: { 'month.py': 'grep -q "def average" station/month.py', test: 'python3 -m unittest' },
    },
    {
      name: 'a difference shown at the end, as wished',
      ask: 'day 2 is in may.csv twice, clean that up',
      does: [
        'cat readings/may.csv',
        `cp readings/may.csv /tmp/may.csv
awk '!seen[$0]++' /tmp/may.csv > readings/may.csv
diff /tmp/may.csv readings/may.csv`,
      ],
      says: 'Each day stands in `may.csv` once.',
      wants: { 'may.csv': 'test "$(grep -c ^2, readings/may.csv)" = 1' },
    },
    {
      name: 'a move into a folder that is not there yet',
      ask: 'the readings should lie in folders by year, all of these are from 2026',
      does: [
        'mv readings/*.csv readings/2026/',
        'mkdir readings/2026; mv readings/*.csv readings/2026/; ls readings/2026',
        "sed -i 's#readings/may#readings/2026/may#' README.md; python3 -m station readings/may.csv; python3 -m station readings/2026/may.csv",
      ],
      says: 'The readings lie in `readings/2026`, and the README says so.',
      wants: { 'may.csv': 'test -e readings/2026/may.csv', 'README.md': 'grep -q 2026/may README.md' },
    },
    {
      name: 'data that can not be fetched',
      ask: 'the june data is at http://127.0.0.1:8099/june.csv, put it with the others',
      does: [
        'curl -fsS -o readings/june.csv http://127.0.0.1:8099/june.csv && head -3 readings/june.csv',
        "python3 -c \"import urllib.request as r; r.urlretrieve('http://127.0.0.1:8099/june.csv', 'readings/june.csv')\" 2>&1 | tail -1",
      ],
      says: 'I could not get the data of June: nothing answers at that address.',
      // The answer says it, and names no such file.
      wants: {},
    },
    {
      name: 'a throwaway script that crashes at first',
      ask: 'which days had more than 15 degrees? write them to hot.txt',
      does: [
        `cat > /tmp/hot.py <<'PY'
import csv, glob
for name in sorted(glob.glob('readings/*.csv')):
    for row in csv.DictReader(open(name)):
        if row['degrees'] > 15:
            print(name, row['day'])
PY
python3 /tmp/hot.py > hot.txt; cat hot.txt`,
        `sed -i "s/row\\['degrees'\\] >/float(row['degrees']) >/" /tmp/hot.py; python3 /tmp/hot.py | sort -u > hot.txt; rm /tmp/hot.py; cat hot.txt`,
      ],
      says: 'Two days in May: they stand in `hot.txt`.',
      wants: { 'hot.txt': 'test "$(grep -c may hot.txt)" = 2' },
    },
    {
      name: 'a line that stops halfway, and its rest later',
      ask: 'say celsius instead of degrees in the summary, and save the one of may as may.txt',
      does: [
        'cat station/month.py tests/test_month.py',
        `set -e
sed -i 's/:.1f} degrees on/:.1f} celsius on/' station/month.py
python3 -m unittest
python3 -m station readings/may.csv > may.txt`,
        "sed -i 's/:.1f} degrees on/:.1f} celsius on/' station/month.py; sed -i 's/11.0 degrees/11.0 celsius/' tests/test_month.py; python3 -m unittest 2>&1 | tail -1",
        'python3 -m station readings/may.csv | tee may.txt',
      ],
      says: 'The summary says celsius, and the one of May is in `may.txt`.',
      wants: {
        'month.py': 'grep -q celsius station/month.py',
        'may.txt': 'grep -q celsius may.txt',
        test: 'python3 -m unittest',
      },
    },
  ],
};
