/*
 * Starts a Python server that keeps a log, a table and a database open, then runs scripts on the
 * same files as commands. Reading the database and adding a log line succeed; a new row or a
 * rewritten table is refused, with the file named. Orders to the server before and after, and the
 * inode numbers, show that it still works on the files it opened.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openCommands } from '../testing/open-commands.ts';
import { useRealWorker } from '../testing/real-worker.ts';

beforeAll(() => {
  useRealWorker();
  vi.stubEnv('TMPDIR', tempFolder());
});

/** It logs, and adds an order to its database, with each line that it gets. */
const SERVER = `
import sqlite3, sys
log = open('state/run.log', 'a', buffering=1)
till = open('state/till.csv', 'r+')
db = sqlite3.connect('state/app.db', isolation_level=None)
db.execute('pragma journal_mode=wal')
db.execute('create table orders(at)')
for line in sys.stdin:
  db.execute('insert into orders values (1)')
  print('served', file=log)
  print(db.execute('select count(*) from orders').fetchone()[0], flush=True)
`;
const COUNT =
  "import sqlite3; db = sqlite3.connect('state/app.db'); db.execute('select count(*) from orders')";

test("what a program of the person has open goes on being its own, and gets a script's lines", async () => {
  const till = 'day,sum\n1,5\n2,7\n';
  const tree = {
    ...{ '.gitignore': 'state/\nout/\n', 'state/run.log': 'begun\n', 'out/a.csv': '' },
    'state/till.csv': till,
  };
  const { run, at, text, close } = openCommands(tree, 'auto');
  onTestFinished(close);
  const server = spawn('python3', ['-c', SERVER], { cwd: at('.') });
  onTestFinished(() => void server.kill());
  // The server logs before it prints the count, so once this resolves, its line is in the log.
  const order = async () => {
    server.stdin.write('order\n');
    return Number(String((await once(server.stdout, 'data'))[0]));
  };
  expect(await order()).toBe(1);
  const script = (lines: string) => {
    writeFileSync(at('job.py'), lines);
    return run('python3', 'job.py');
  };
  // A file replaced by a rename would have another inode, and the server would go on writing into
  // the old one.
  const places = () =>
    ['app.db', 'app.db-wal', 'app.db-shm', 'run.log'].map((name) => statSync(at(`state/${name}`)).ino);
  const before = places();

  // Whoever ends last moves the newest pages into the database, though it has only read.
  const end = { ok: true };
  expect(await script(`${COUNT}\nopen('out/a.csv', 'w').write('1')`)).toMatchObject(end);
  // `os._exit` skips closing the database; the log line is out by then, since CPython closes the
  // unnamed file at once.
  expect(
    await script(`${COUNT}\nopen('state/run.log', 'a').write('job done\\n')\nimport os; os._exit(0)`),
  ).toMatchObject(end);
  expect(
    await script(
      "import sqlite3; db = sqlite3.connect('state/app.db'); db.execute('insert into orders values (2)'); db.commit()\nopen('out/a.csv', 'w').write('2')",
    ),
  ).toMatchObject({
    ok: false,
    value: { files: ['state/app.db (another program has it open, and has to end first)'] },
  });
  // It doesn't only add: behind the old rows the new ones would stand a second time.
  expect(await script("open('state/till.csv', 'w').write('day,sum\\n1,6\\n2,7\\n')")).toMatchObject({
    ok: false,
    value: { files: ['state/till.csv (another program has it open, and has to end first)'] },
  });
  expect(text('state/till.csv')).toBe(till);
  // The server's own two orders make 2; with the script's refused row it would be 3.
  expect(await order()).toBe(2);
  // The refused insert also wrote '2' to out/a.csv: nothing of that run arrives, so '1' stays.
  expect([text('out/a.csv'), text('state/run.log')]).toEqual(['1', 'begun\nserved\njob done\nserved\n']);
  expect(places()).toEqual(before);
  expect(readFileSync(at('state/app.db-wal')).length).toBeGreaterThan(0);
});
