import { expect, test } from 'vitest';
import { onlyReadsByCode } from './reading-code.ts';

const READS = [
  `python3 -c "import csv; print(sum(int(r['fee']) for r in csv.DictReader(open('a.csv', newline=''))))"`,
  "python3 - <<'E'\nimport pandas as pd\nprint(pd.read_csv('a.csv').groupby('fee').size())\nE",
  `cat a.json; node -e "console.log(require('./a.json').fees.map((fee) => fee.price).join())"`,
  'sqlite3 shop.db "select price from items"',
  `python3 -c "import sqlite3; print(sqlite3.connect('shop.db').execute('select price from items').fetchall())"`,
];
const MAY_CHANGE = [
  `python3 -c "import seed; seed.run()"`,
  `python3 -c "print(1, file=open('a.csv', 'w'))"`,
  `python3 -c "print(1, file=open('a.csv', mode))"`,
  `python3 -c "print(1, file=open(str(path), 'w'))"`,
  `python3 -c "from pathlib import Path; Path('a.csv').open('w')"`,
  "python3 - <<'E'\nimport pandas as pd\npd.read_csv('a.csv').to_excel('a.xlsx')\nE",
  `node -e "require('fs').writeFileSync('a.txt', '1')"`,
  `node -e "require('./send-reminders')"`,
  'node -e "import(\\"./send-reminders.mjs\\")"',
  'sqlite3 shop.db "update items set price = 3"',
  'sqlite3 shop.db "select 1; delete from items"',
  `python3 -c "import sqlite3; sqlite3.connect('shop.db').execute('delete from items')"`,
  `python3 -c "import sqlite3; sqlite3.connect('shop.db').execute(open('prices.sql').read())"`,
  'python3 sum.py',
];

test('code in a line only reads where it calls nothing that could change anything', () => {
  expect(READS.filter((line) => !onlyReadsByCode(line))).toEqual([]);
  expect(MAY_CHANGE.filter(onlyReadsByCode)).toEqual([]);
});
