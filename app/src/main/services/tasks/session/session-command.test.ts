// What the person writes while a command runs, or after it has failed.
import { execFileSync } from 'node:child_process';
import {
  closeSync,
  cpSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { ImageRun, Paragraph, TextRun } from 'docx';
import { type CellValue, Workbook } from 'exceljs';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { PermMode } from '../../../../shared/channels/access.ts';
import { recordOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { callHere, callWith } from '../../../core/safe/patient-fs.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { copiesOf } from '../../edits/kept-copies.ts';
import { backupDir, replacedDir } from '../../edits/provider-edits.ts';
import { withTakenBack } from '../../evidence/reads/taken-back.ts';
import { madeGoodBy } from '../../evidence/turn/made-good.ts';
import { commandEnd } from '../../evidence/turn/workspace-answer.ts';
import { configureDocReaders } from '../../files/index.ts';
import { documentReaders } from '../../files/testing/document-readers.ts';
import { docxWith, odfWith, pdfWith, savedIn } from '../../files/testing/documents.ts';
import { fillDisk } from '../../files/testing/full-disk.ts';
import { openChat, PAGE, statusLine } from '../testing/turn.ts';

beforeAll(useRealWorker);
// On a busy machine a command here ends long after the person has written, and is waited for all the same.
vi.mock('../tools/command-waits.ts', async (actual) => {
  const { createCommandWaits } = await actual<typeof import('../tools/command-waits.ts')>();
  return { createCommandWaits: () => createCommandWaits(2 ** 30) };
});

const YES = { option: 0 };
const NO = { option: 1 };
/** Git's own folder is open to a command as it is, so this one ends when the test says so. */
const RENAME = 'sed -i s/Old/New/ index.html && until [ -e .git/go ]; do sleep 0.05; done; date +%N';
const AS_BEFORE = {
  stdout: expect.stringMatching(/^\d+\n$/),
  note: expect.stringContaining('did not run a second time'),
};

function openCommands(mode: PermMode, message?: string, commandNetwork = false) {
  const chat = openChat(mode);
  execFileSync('git', ['init', '-q', chat.root]);
  const turn = chat.startTurn(message, { commandTools: true, commandNetwork });
  turn.readMap.noteReadOutput(chat.at('index.html'), PAGE);
  const run = (line: string) =>
    turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  let runs = 0;

  /** The person writes while a command runs. `joins`: when the message becomes part of the task. */
  async function runWhile(
    words: string,
    joins: 'at once' | 'later' | 'with other work' = 'later',
    line = RENAME,
  ) {
    const answer = run(line);
    runs += 1;
    await expect.poll(() => chat.journal().match(/"ACTION_START"/g), { timeout: 240_000 }).toHaveLength(runs);
    turn.tools.prepareSource(words, chat.message(words));
    if (joins !== 'later') turn.tools.reconcileSources();
    if (joins === 'with other work') {
      expect(await run('echo')).toMatchObject({ ok: true });
      runs += 1;
    }
    writeFileSync(chat.at('.git/go'), '');
    const { code, value, word } = await answer;
    turn.tools.reconcileSources();
    expect(word).toMatch(/changed nothing.* if it is still wanted\.$/);
    // Beside an output that looks well a hurried agent would miss that nothing is changed yet.
    expect([code, chat.page(), recordOf(value).stdout]).toEqual(['TASK_COMMAND_CONTEXT_CHANGED', PAGE, '']);
  }
  return { ...chat, ...turn, run, runWhile };
}

test.each(['at once', 'later', 'with other work'] as const)(
  'a command that the person wrote into is no failure, and called again it lands without a second run (the words join %s)',
  async (joins) => {
    const { run, runWhile, at, page } = openCommands('auto');
    await runWhile('How many pages are there?', joins);
    // On another project it does run again.
    writeFileSync(at('other.html'), '');
    rmSync(at('.git/go'));
    await runWhile('And how long is it?', joins);
    expect(await run(RENAME)).toMatchObject({ ok: true, value: { ...AS_BEFORE, appliedFiles: 1 } });
    expect(page()).toContain('New');
  },
);

test.each<[string, (root: string) => string]>([
  ['took back', (root) => root],
  ['let nobody begin', backupDir],
])(
  'what a full disk %s surely is not in the project, and lands with the same call once there is room',
  async (_name, fullAt) => {
    const { run, at, root, journal, page } = openCommands('auto');
    writeFileSync(at('.git/go'), '');
    fillDisk(fullAt(root));
    const answer = await run(RENAME);
    const note = expect.stringContaining('disk is full');
    expect(answer).toMatchObject({ value: { publication: 'NOT_APPLIED', note } });
    expect(journal()).not.toContain('"outcome":"UNKNOWN"');
    callWith(callHere);
    const { stdout } = recordOf(answer.value);
    expect(await run(RENAME)).toMatchObject({ ok: true, value: { stdout, appliedFiles: 1 } });
    expect(page()).toContain('New');
  },
);

test.each([
  ['edits', 1],
  ['auto', 0],
] as const)(
  'after a mere question no card offers a change, and what may answer it keeps nothing (%s)',
  async (mode, cards) => {
    const { run, at, page, person } = openCommands(mode, 'What does the title say?');
    person.reactions.push(YES, YES);
    const refused = { ok: false, word: expect.stringContaining('asks something') };
    expect(await run('sed -i s/Old/New/ index.html')).toMatchObject(refused);
    expect(await run('echo New > new.txt')).toMatchObject(refused);
    expect([person.cards.length, page()]).toEqual([0, PAGE]);

    const answer = await run("python3 -c \"open('new.txt', 'w'); print(1)\"");
    expect(answer).toMatchObject({ ok: true, value: { stdout: '1\n', appliedFiles: 0 } });
    expect([person.cards.length, existsSync(at('new.txt'))]).toEqual([cards, false]);
    if (cards) expect(person.cards[0]?.reviewText).toContain(t('main.control.untaskedTestCard'));
    // The report on the turn names no failed try.
    for (const line of ['python3 -c "print(x)"', 'sed -i s/Old/New/ index.html; node --test'])
      expect(await run(line)).toMatchObject({ ok: false, value: { onlyAsked: true } });
    expect(page()).toBe(PAGE);
  },
);

test('a question whose answer lies on the network leads to one card, and an order to a plan', async () => {
  const line = 'curl -sI https://packages.invalid; echo 3 are old';
  const asking = openCommands('ask', 'Do we use the newest release?', true);
  asking.person.reactions.push(YES);
  expect(await asking.run(line)).toMatchObject({ ok: true, value: { stdout: '3 are old\n' } });
  expect(asking.person.cards).toHaveLength(1);
  const ordered = openCommands('ask', 'Update our dependencies.', true);
  expect(await ordered.run(line)).toMatchObject({ code: 'TASK_CONFIRMATION_REQUIRED' });
});

test('of the commands that were called together and keep nothing one asks, after a no the next, and a yes lets all others run', async () => {
  const { run, person } = openCommands('edits', 'Why is there no new title?');
  const answers = [1, 2, 3, 4].map((each) => run(`python3 -c "print(${each})"`));
  await expect.poll(() => person.cards).toHaveLength(1);
  person.react('skip');
  await expect.poll(() => person.cards).toHaveLength(2);
  person.react(YES);
  const printed = (await Promise.all(answers)).map(({ value }) => recordOf(value).stdout);
  // Any of them may be the first to ask.
  const ran = printed.filter((text, at) => text === `${at + 1}\n`);
  expect([ran.length, person.cards.length]).toEqual([3, 2]);
  // That yes holds for no other kind.
  person.reactions.push('skip');
  expect(await run('cat .git/config; git show HEAD:.env')).toMatchObject({ ok: false });
  expect(person.cards).toHaveLength(3);
});

test('after a commit of the person it runs again, even if no file has changed', async () => {
  const { run, runWhile, root } = openCommands('auto');
  await runWhile('I have committed it now.');
  const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com'];
  execFileSync('git', [...author, 'commit', '-q', '--allow-empty', '-m', 'Now'], { cwd: root });
  expect(await run(RENAME)).toMatchObject({ ok: true, value: expect.not.objectContaining(AS_BEFORE) });
});

test('a yes from before the latest words of the person is none', async () => {
  const { run, runWhile, person, page } = openCommands('edits');
  person.reactions.push(YES, { option: 1 });
  await runWhile('Stop, leave that page as it is.');
  expect(await run(RENAME)).toMatchObject({ started: false });
  expect([person.cards.length, page()]).toEqual([2, PAGE]);
});

test('what failed runs again once the person has written, and only then', async () => {
  const { run, tools, message } = openCommands('auto');
  const failed = { started: true, value: { exitCode: 3 } };
  expect(await run('exit 3')).toMatchObject(failed);
  expect(await run('exit 3')).toMatchObject({ started: false });
  tools.prepareSource('attempt', message('The server runs now, try again.'));
  tools.reconcileSources();
  expect(await run('exit 3')).toMatchObject(failed);
});

test('a check that names another fault each time has not failed twice, and one that names the same has', async () => {
  const { run, at, edit } = openCommands('auto');
  const faults = ["a.ts(3,1): error TS2322: Type 'x'", '[warn] Code style issues found', '1 tests failed'];
  writeFileSync(at('check.sh'), `echo "${faults[0]}"; exit 1\n`);
  for (const [n, fault] of [...faults, '2 tests failed'].entries()) {
    if (n > 0) expect(await edit(faults[n - 1] ?? '', fault, 'check.sh')).toMatchObject({ ok: true });
    expect(await run('sh check.sh')).toMatchObject({ started: true, outcome: 'FAILED' });
  }
  expect(await edit('2 tests failed', '3 tests failed', 'check.sh')).toMatchObject({ ok: true });
  expect(await run('sh check.sh')).toMatchObject({ started: false });
});

test('tests that failed beside a held change have not failed twice when the same line comes again', async () => {
  const { run, at } = openCommands('auto');
  writeFileSync(at('test.sh'), 'echo "1 tests failed"; exit 1\n');
  writeFileSync(at('price.js'), 'export const price = 3;\n');
  const line = 'sed -i s/3/4/ price.js; sh test.sh';
  const held = { value: { doorWord: expect.stringContaining('You have not read') } };
  expect(await run(line)).toMatchObject(held);
  await run('cat price.js');
  expect(await run(line)).toMatchObject({ outcome: 'FAILED', value: { appliedFiles: 1 } });
  expect(await run('echo new > new.txt; sh test.sh')).toMatchObject({ started: true });
});

test('a red test that the person wrote into, and whose change was held then, has not failed twice', async () => {
  const { run, runWhile, at } = openCommands('auto');
  writeFileSync(at('price.js'), 'export const price = 3;\n');
  const line = `sed -i s/3/4/ price.js; ${RENAME}; false`;
  await runWhile('Make it cheap.', 'at once', line);
  expect(await run(line)).toMatchObject({
    value: { doorWord: expect.stringContaining('You have not read') },
  });
  expect(await run('mv price.js rate.js')).toMatchObject({ ok: true });
});

test.each([
  ['cat price.js; sed -i s/3/4/ price.js', true],
  ['grep -n price price.js && sed -i s/3/4/ price.js && git diff --stat', true],
  ['sed -n 1,80p rate.js price.js; sed -i s/3/4/ price.js rate.js; sh -c "exit 1"', true],
  ['sed -i s/3/4/ price.js; git diff --no-index .old price.js', true],
  ['sed -i s/3/4/ price.js; git diff', true],
  ['cat rate.js; sed -i s/3/4/ price.js', false],
  ['sed -i s/3/4/ price.js; cat price.js', false],
])('`%s` changes what the line itself has shown as it was: %s', async (line, isKept) => {
  const { run, at, root } = openCommands('auto');
  const text = 'export const price = 3;\n';
  for (const name of ['price.js', '.old']) writeFileSync(at(name), text);
  writeFileSync(at('rate.js'), 'const rate = 3;\n');
  execFileSync('git', ['init', '-q'], { cwd: root });
  execFileSync('git', ['add', '.'], { cwd: root });
  await run(line);
  expect(readFileSync(at('price.js'), 'utf8') !== text).toBe(isKept);
});

test('a script of the project that a line writes anew and runs may write its list anew, too, which nobody has read', async () => {
  const { run, at, root } = openCommands('auto');
  execFileSync('git', ['init', '-q'], { cwd: root });
  writeFileSync(at('.gitignore'), 'out\n');
  writeFileSync(at('bill.sh'), 'echo "day;euros" > out/$1.csv\n');
  mkdirSync(at('out'));
  writeFileSync(at('out/may.csv'), 'day;euros\n');
  const line = `cat > bill.sh <<'END'\necho "day;pounds" > out/$1.csv\nEND\nsh bill.sh may; cat out/may.csv`;
  await run('cat bill.sh');
  expect(await run(line)).toMatchObject({ ok: true });
  expect(readFileSync(at('out/may.csv'), 'utf8')).toBe('day;pounds\n');
});

test.each([
  ['cat plan.md; echo New > plan.md', false],
  ['sed -i 2,60d plan.md; git diff', false],
  ['cat plan.md; sed -i s/hand/Hand/ plan.md; echo More >> plan.md', true],
])(
  'of a text that `%s` shows as it was its agent had to know most before throwing that away',
  async (line, isAtOnce) => {
    const { run, at, root } = openCommands('auto');
    const text = Array.from({ length: 80 }, (_, day) => `Day ${day}, by hand\n`).join('');
    writeFileSync(at('plan.md'), text);
    execFileSync('git', ['add', '.'], { cwd: root });
    expect(await run(line)).toMatchObject({ ok: isAtOnce });
    expect(readFileSync(at('plan.md'), 'utf8') !== text).toBe(isAtOnce);
    if (!isAtOnce) expect(await run(line)).toMatchObject({ ok: true });
  },
);

test('who has moved a text away and back has not read it', async () => {
  const { run, at, call } = openCommands('auto');
  writeFileSync(at('plan.md'), 'By hand\n');
  for (const [path, to] of [
    ['plan.md', 'old.md'],
    ['old.md', 'plan.md'],
  ] as const)
    expect(await call('file_move', { path: at(path), to: at(to) })).toMatchObject({ ok: true });
  expect(await run('echo New > plan.md')).toMatchObject({ ok: false });
  for (const line of ['mv plan.md old.md', 'mv old.md plan.md'])
    expect(await run(line)).toMatchObject({ ok: true });
  expect(await run('echo New > plan.md')).toMatchObject({ ok: false });
});

test('an agent deletes what it has made for a try in the line that does more, too, and no file of the person', async () => {
  const { run, at, tools, person, message } = openCommands('auto');
  writeFileSync(at('mine.txt'), 'mine');
  expect(await run('echo "{}" > try.json; echo 1 > try.js; mkdir tries; echo 1 > tries/a.txt')).toMatchObject(
    {
      ok: true,
    },
  );
  expect(await run('rm mine.txt && echo 2 > two.txt')).toMatchObject({ ok: false });
  expect(await run('rm -r try.json try.js tries && ls && echo 3 > three.txt')).toMatchObject({
    ok: true,
    value: { deletedNames: ['tries/a.txt', 'try.js', 'try.json'], goneFolders: ['tries'] },
  });
  const left = ['mine.txt', 'three.txt', 'try.json', 'try.js', 'tries'].filter((name) =>
    existsSync(at(name)),
  );
  expect([left, person.cards]).toEqual([['mine.txt', 'three.txt'], []]);
  // They may count on what they have seen.
  tools.prepareSource('Good, keep the three', message('Good, keep the three'));
  tools.reconcileSources();
  expect(await run('rm three.txt && echo 4 > four.txt')).toMatchObject({ ok: false });
  expect(existsSync(at('three.txt'))).toBe(true);
  tools.noteText('Done.');
  expect(statusLine({ tools })).toEqual(['Не удалено: mine.txt, three.txt']);
});

test('who renames a member everywhere in one line need not read the files that use it, nor those that use another', async () => {
  const { run, at } = openCommands('auto');
  const tree = {
    'config.ts': 'export interface Config {\n  rows: number;\n  coin: string;\n}\n',
    'list.ts': "import type { Config } from './config.ts';\nexport const end = (to: Config) => to.rows;\n",
    'price.ts': "import type { Config } from './config.ts';\nexport const coin = (to: Config) => to.coin;\n",
  };
  for (const [name, text] of Object.entries(tree)) writeFileSync(at(name), text);
  const rename = (files: string) => run(`grep -n rows *.ts; sed -i 's/rows/lines/' ${files}`);
  expect(await rename('config.ts')).toMatchObject({
    value: { doorWord: expect.stringMatching(/users of it: `list\.ts`\./) },
  });
  expect(await rename('$(grep -l rows *.ts)')).toMatchObject({ ok: true, value: { appliedFiles: 2 } });
});

test('a file in which a command found nothing to replace is missing, and may not be called changed, until it is', async () => {
  const { run, at, root, turnSteps, tools } = openCommands('auto');
  const file = at('price.js');
  writeFileSync(file, 'export const price = 3;\n');
  async function endOf(id: string, line: string) {
    const answer = await run(line);
    const args = JSON.stringify({ executable: 'sh', argv: ['-c', line], cwd: root });
    const word = answer.ok ? 'SUCCEEDED' : 'FAILED';
    const call = { name: 'varnolt_command', args, target: root, word } as const;
    return { ...answer, end: madeGoodBy(turnSteps, id, call, JSON.stringify(answer)) };
  }
  const called = () => tools.undoneChanges().filter(({ byCommand }) => byCommand);
  expect(await endOf('a', "sed -i 's/price = 3.00/price = 4.00/' price.js; cat price.js")).toMatchObject({
    ...{ ok: true, word: expect.stringContaining('has left this file as it was') },
    end: { leftUndone: { a: { changed: [file] } } },
  });
  expect(called()).toMatchObject([{ file: 'price.js', byCommand: 'ORDERED' }]);
  expect((await endOf('b', 'sed -i s/3/4/ price.js')).end).toEqual({ madeGood: ['a'] });
  expect(called()).toEqual([]);
  // Its agent has mistaken the folder.
  expect(await endOf('c', 'sed -i s/4/5/ shop/price.js; echo 5 > new.txt')).toMatchObject({
    ...{ value: { appliedFiles: 1 }, word: expect.stringContaining('or not even the file') },
    end: { leftUndone: { c: { changed: [at('shop/price.js')] } } },
  });
  expect((await endOf('d', 'sed -i s/4/5/ price.js')).end).toEqual({ madeGood: ['c'] });
  expect(called()).toEqual([]);
});

test('a page that the build of the project writes needs no reading, also behind a `sed` of its source', async () => {
  const { run, at } = openCommands('auto');
  mkdirSync(at('public'));
  for (const name of ['page.css', 'public/page.css', 'public/about.css'])
    writeFileSync(at(name), 'a { top: 0 }\n');
  writeFileSync(at('build.sh'), 'for name in page about; do cat page.css > public/$name.css; done\n');
  const line = "cat page.css; sed -i 's/0/$top/' page.css && sh build.sh";
  expect(await run(line)).toMatchObject({ ok: true, value: { appliedFiles: 3 } });
});

test('an agent may repeat its command as often as the person saves the same file meanwhile', async () => {
  const { run, at, page } = openCommands('auto');
  const line = 'sed -i s/Old/New/ index.html; sleep 0.2';
  for (const words of ['one', 'two', 'three']) {
    const saving = setInterval(() => writeFileSync(at('index.html'), PAGE + words), 20);
    const held = { started: true, code: 'TASK_WORKCOPY_SOURCE_CHANGED' };
    expect(await run(line).finally(() => clearInterval(saving))).toMatchObject(held);
    await run('cat index.html');
  }
  expect(await run(line)).toMatchObject({ ok: true });
  expect(page()).toBe(`${PAGE.replace('Old', 'New')}three`);
});

test('a look that finds nothing, however often, holds up no other command', async () => {
  const { run } = openCommands('auto');
  for (let n = 0; n < 3; n += 1) expect(await run('cat none.txt')).toMatchObject({ outcome: 'FAILED' });
  expect(await run('echo new > new.txt')).toMatchObject({ ok: true });
});

test('a mended script whose file was held has not failed twice', async () => {
  const { run, at, edit } = openCommands('auto');
  mkdirSync(at('out'));
  writeFileSync(at('make.sh'), 'exit 1 # > out/new.js\n');
  expect(await run('sh make.sh && ls out')).toMatchObject({ outcome: 'FAILED' });
  expect(await edit('exit 1 # ', 'echo "// TODO: more" ', 'make.sh')).toMatchObject({ ok: true });
  const held = { started: true, value: { doorWord: expect.stringContaining('temporary code') } };
  expect(await run('sh make.sh && ls out')).toMatchObject(held);
  expect(await run('sh make.sh')).toMatchObject(held);
});

test('a command writes into folders that its agent has not seen, and the answer names what is like its files', async () => {
  const { run, at } = openCommands('auto');
  mkdirSync(at('src'));
  for (const name of ['price.ts', 'pet.ts']) writeFileSync(at(`src/${name}`), '');
  expect(await run('mkdir -p src/new && echo 1 | tee src/new/a.txt > src/prices.ts')).toMatchObject({
    value: { appliedFiles: 3 },
    word: expect.stringContaining(': src/price.ts. If'),
  });
  expect((await run('echo 1 > src/more.txt')).word).toBeUndefined();
});

test('a list and a report that programs put out may grow beyond the measure of a document, an own note may not', async () => {
  const { run, at } = openCommands('auto');
  for (const name of ['list.txt', 'report.md', 'note.md']) writeFileSync(at(name), 'Ann Elm 12\n');
  const words = 'seq 1000 | sed s/$/m/ ';
  writeFileSync(at('report.sh'), `${words} > report.md\n`);
  await run('cat list.txt note.md');
  expect(await run(`${words} > list.txt`)).toMatchObject({ ok: true });
  expect(await run('sh report.sh')).toMatchObject({ ok: true });
  expect(await run(`${words} > note.md`)).toMatchObject({
    value: { doorWord: expect.stringContaining("a document's measure is 500") },
  });
});

test('a list whose codes lose their zeros by a script of the project is written, and the agent hears of it', async () => {
  const { run, at } = openCommands('auto');
  writeFileSync(at('tour.sh'), 'cat wards.csv > tour.csv\n');
  writeFileSync(at('wards.csv'), 'code;ward;beds\n103;Cardiology;0\n104;Surgery;0\n');
  writeFileSync(at('tour.csv'), 'code;ward;beds\n0103;Cardiology;28\n0104;Surgery;31\n');
  expect(await run('sh tour.sh')).toMatchObject({
    ok: true,
    value: { newForms: [expect.stringContaining('tour.csv (0103 → 103)')] },
    word: expect.stringContaining('saved in Excel'),
  });
});

test("names that an agent's own line breaks beside its order are told, in whatever way it has broken them", async () => {
  const { run, at } = openCommands('auto');
  writeFileSync(at('hirers.csv'), 'no,name,hours\n1,Zoë,\n2,Siân,\n3,Ada,\n');
  await run('cat hirers.csv');
  const result = await run("sed 's/ë/e/; s/â/a/; 2s/$/7/' hirers.csv > /tmp/new; cat /tmp/new > hirers.csv");
  expect(result).toMatchObject({ ok: true, word: expect.stringContaining('name: Zoë → Zoe, Siân → Sian') });
});

test('a new row of a workbook is written, and the agent hears which sum leaves it out, also where one has broken the workbook first', async () => {
  const { run, at, root, startTurn } = openCommands('auto');
  configureDocReaders(documentReaders);
  const list = async (name: string, sum: CellValue, ...hours: number[]) => {
    const book = new Workbook();
    const sheet = book.addWorksheet('May');
    sheet.addRows([['Hours', sum], ...hours.map((each, day) => [`Day ${day}`, each])]);
    writeFileSync(at(name), new Uint8Array(await book.xlsx.writeBuffer()));
  };
  const sum = { formula: 'SUM(B2:B3)' };
  await list('hours.xlsx', sum, 8, 6);
  await list('broken', 14, 8, 6, 7);
  await list('next', sum, 8, 6, 7);
  const isTold = {
    value: { appliedFiles: 1 },
    word: expect.stringContaining('hours.xlsx (May!B1 =SUM(B2:B3) leaves out row 4)'),
  };
  expect(await run('cat broken > hours.xlsx')).not.toMatchObject(isTold);
  expect(await run('cat next > hours.xlsx')).toMatchObject(isTold);
  expect(await run('cat broken > hours.xlsx')).toMatchObject({ ok: true });

  const [copy] = copiesOf(at('hours.xlsx'));
  const later = startTurn('The sum is gone. Bring it back', { commandTools: true });
  const argv = ['-c', `cp '${copy}' hours.xlsx && cat next > hours.xlsx`];
  expect(await later.call('command', { executable: 'sh', argv, cwd: root })).toMatchObject(isTold);

  await list('shown', { formula: 'IF(B2>5;"a;b";СРЗНАЧ(B2:B3))' }, 8, 6);
  const word = expect.stringContaining(
    'made.xlsx (May!B1 =IF(B2>5;"a;b";СРЗНАЧ(B2:B3)) is written as in a window',
  );
  expect(await run('cat shown > made.xlsx')).toMatchObject({ word });
  await list('held', { formula: `IF(B2>5,"a;b",SUM({1;2})+'May'!B3)` }, 8, 6);
  expect((await run('cat held > made.xlsx')).word ?? '').not.toContain('as in a window');
});

test('an agent brings back a kept copy without reading what stands in its place now', async () => {
  const { run, at, root, startTurn } = openCommands('auto');
  const old = 'day;kilos\n1;20\n2;30\n3;25\n';
  writeFileSync(at('load.csv'), old);
  writeFileSync(at('load.sh'), 'printf "day;kilos\\n1;2\\n2;3\\n" > load.csv\n');
  expect(await run('sh load.sh')).toMatchObject({ value: { appliedFiles: 1 } });
  const [copy] = copiesOf(at('load.csv'));
  const later = startTurn('Please take that back.', { commandTools: true });
  const back = (line: string) => later.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  expect(await back('echo "4;5" > load.csv')).toMatchObject({ ok: false });
  expect(await back(`cp '${copy}' load.csv`)).toMatchObject({ ok: true });
  expect(readFileSync(at('load.csv'), 'utf8')).toBe(old);
});

test.each([
  ['short', 30],
  ['long', 90_000],
])('who undoes a change in a %s list takes no rows along that have come since', async (_, count) => {
  const { run, at, root, startTurn } = openCommands('auto');
  configureDocReaders(documentReaders);
  const old = Array.from({ length: count }, (_, row) => `${row};gala;${row * 7}\n`).join('');
  writeFileSync(at('crates.csv'), old);
  await run("cat crates.csv; sed -i 's/^1;gala/1;Gala/' crates.csv");
  const delivered = `${readFileSync(at('crates.csv'), 'utf8')}x1;new;1\nx2;new;2\n`;
  writeFileSync(at('crates.csv'), delivered);
  const later = startTurn('Please undo that.', { commandTools: true });
  const call = (line: string) => later.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  await call(`grep crates '${replacedDir()}'/places-*.tsv`);
  const back = () => call(`cp '${copiesOf(at('crates.csv'))[0]}' crates.csv && tail -1 crates.csv`);
  const doorWord = expect.stringContaining('what has come since must stay');
  expect(await back()).toMatchObject({ ok: false, value: { doorWord } });
  expect(readFileSync(at('crates.csv'), 'utf8')).toBe(delivered);
  // The user may want the whole old list, and still reads what went with that.
  const newForms = [expect.stringContaining(`rows: ${count + 2} → ${count}`)];
  expect(await back()).toMatchObject({ ok: true, value: { newForms } });
  expect(readFileSync(at('crates.csv'), 'utf8')).toBe(old);
});

test('what its run has left out of a list the agent puts back at once, without reading the list', async () => {
  const { at, root, startTurn } = openCommands('auto');
  const rows = Array.from({ length: 40 }, (_, row) => `G${row};${row * 7}\n`).join('');
  writeFileSync(at('new'), rows);
  writeFileSync(at('pay.sh'), 'cat new > payout.csv\n');
  const openRun = () => {
    const turn = startTurn('Make the list.', { commandTools: true });
    return (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  };
  await openRun()('sh pay.sh');
  writeFileSync(at('payout.csv'), rows.replace('G4;28', 'G4;28;in cash'));
  const run = openRun();
  const handWork = [expect.stringContaining('in cash')];
  expect(await run('sh pay.sh && head -2 payout.csv')).toMatchObject({ value: { handWork } });
  expect(await run("sed -i '/^G4;/s/$/;in cash/' payout.csv")).toMatchObject({ ok: true });
});

test('among the files of one card a page, too, is marked in which the person has worked', async () => {
  const { run, at, person } = openCommands('edits');
  configureDocReaders(documentReaders);
  writeFileSync(at('make.sh'), 'cat next > letter.docx; echo $1 | tee bill.md menu.md > plan.md\n');
  writeFileSync(at('next'), await docxWith('Dear Ada'));
  person.reactions.push(YES, YES, YES, YES);
  await run('sh make.sh Monday');
  writeFileSync(at('letter.docx'), await savedIn('LibreOffice', await docxWith('Dear Ada, call Nora')));
  writeFileSync(at('plan.md'), 'Monday\nCall Nora\n');
  await run('sh make.sh Tuesday');
  const yours = ['letter.docx', 'plan.md'].map((name) => `${at(name)} (${t('main.perm.isYours')})`);
  expect(person.cards.at(-1)?.detail.split('\n')).toEqual([...yours, at('bill.md'), at('menu.md')]);
});

test('where an order has changed all letters the card for them marks the one in which the person has written', async () => {
  const { startTurn, at, person, root } = openChat('auto');
  const run = (line: string) =>
    startTurn('Go on.', { commandTools: true }).call('command', {
      ...{ executable: 'sh', argv: ['-c', line], cwd: root },
    });
  configureDocReaders(documentReaders);
  const save = async (name: string, program: string, ...lines: string[]) =>
    writeFileSync(at(name), await savedIn(program, await docxWith('Pay 39 euros', ...lines)));
  writeFileSync(at('make.sh'), 'for n in $(seq 31); do cat next > $n.docx; done\n');
  person.reactions.push(...Array(9).fill(YES));
  await save('next', 'Python', 'Regards');
  await run('sh make.sh');
  await save('7.docx', 'LibreOffice', 'Call Nora', 'Regards');
  await save('ordered', 'Python', 'Kind regards');
  await save('7.ordered', 'LibreOffice', 'Call Nora', 'Kind regards');
  const order = 'for n in $(seq 31); do cat ordered > $n.docx; done; cat 7.ordered > 7.docx';
  expect(await run(order)).toMatchObject({ ok: true });
  await save('next', 'Python', 'Regards', 'Ada');
  const again = await run('sh make.sh');
  expect(recordOf(again.value).handWork).toHaveLength(31);
  const marked = () => {
    const files = person.cards.at(-1)?.detail.split('\n') ?? [];
    const yours = files.filter((file) => file.includes(t('main.perm.isYours')));
    expect([files.length, files.slice(0, yours.length)]).toEqual([31, yours]);
    return yours;
  };
  expect(marked()).toEqual([expect.stringContaining('7.docx')]);
  // An order for a single letter would be missed, too.
  await save('7.docx', 'LibreOffice', 'Call Nora', 'Regards');
  expect(await run('cat ordered > 3.docx')).toMatchObject({ ok: true });
  await save('next', 'Python', 'Regards', 'Bo');
  expect(await run('sh make.sh')).toMatchObject({ ok: true });
  expect(marked()).toEqual(['3.docx', '7.docx'].map((name) => expect.stringContaining(name)));
});

test('whoever turns in circles may still look around by a command', async () => {
  const { run, at } = openCommands('auto');
  writeFileSync(at('make.sh'), 'exit 1\n');
  await run('sh make.sh');
  writeFileSync(at('make.sh'), 'exit 2\n');
  await run('sh make.sh');
  expect(await run('sh make.sh 1')).toMatchObject({ started: false });
  expect(await run('sed -n 1p make.sh | sort')).toMatchObject({ ok: true });
});

test('a letter in an old encoding has been read once its agent has looked into it', async () => {
  const { run, call, at } = openCommands('auto');
  mkdirSync(at('letters'));
  writeFileSync(at('letters/may.txt'), Buffer.from('Grüße aus Köln', 'latin1'));
  const create = (name: string) => call('file_create', { path: at(`letters/${name}`), content: '1\n' });
  expect((await create('may-2.txt')).word).toContain('letters/may.txt');
  expect(await run('iconv -f latin1 letters/may.txt')).toMatchObject({ ok: true });
  expect((await create('may-3.txt')).word).toBeUndefined();
});

test('a list that somebody has sorted since the agent looked into it is changed only after another look', async () => {
  const { run, at, startTurn, root } = openCommands('auto');
  const list = async (name: string, ...rows: string[]) => {
    const book = new Workbook();
    book.addWorksheet('Pay').addRows(rows.map((row) => row.split(' ')));
    writeFileSync(at(name), new Uint8Array(await book.xlsx.writeBuffer()));
  };
  await list('pay.xlsx', 'Cy 1', 'Ada 1');
  const look = () => run('unzip -p pay.xlsx xl/worksheets/sheet1.xml');
  await look();
  await list('pay.xlsx', 'Ada 1', 'Cy 1');
  await list('next', 'Ada 1', 'Cy 2');
  const change = () => run('cat next > pay.xlsx');
  const doorWord = expect.stringMatching(/^Somebody else .*pay\.xlsx\. Its rows/);
  expect(await change()).toMatchObject({ value: { doorWord } });
  await look();
  expect(await change()).toMatchObject({ ok: true });
  // The agent's own last change is none of somebody else.
  await list('next', 'Ada 2', 'Cy 2');
  expect(await change()).toMatchObject({ ok: true });
  await list('pay.xlsx', 'Cy 2', 'Ada 2');
  expect(await change()).toMatchObject({ value: { doorWord } });
  await look();
  // In its next answer it still goes by the rows that it remembers.
  const next = startTurn('Cy has paid.', { commandTools: true });
  const later = (line: string) => next.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  await list('pay.xlsx', 'Ada 2', 'Bo 1', 'Cy 2');
  await list('next', 'Ada 2', 'Bo 1', 'Cy 3');
  expect(await later('cat next > pay.xlsx')).toMatchObject({ value: { doorWord } });
  await later('unzip -p pay.xlsx xl/worksheets/sheet1.xml');
  expect(await later('cat next > pay.xlsx')).toMatchObject({ ok: true });
});

test('of a table that is new in this answer no changed row is told, also after you have written into it', async () => {
  const { run, message, tools } = openCommands('auto', 'Make a table of the openings.');
  const rows = Array.from({ length: 9 }, (_, n) => `${n};${n % 2 ? 'door' : 'window'};${n * 10}\n`).join('');
  await run(`cat > openings.csv <<'ROWS'\nno;kind;width\n${rows}ROWS`);
  tools.prepareSource('second', message('Only the windows, please.'));
  tools.reconcileSources();
  for (const line of ['/door/d', 's/0$/5/']) {
    const answer = await run(`sed -i '${line}' openings.csv`);
    expect(answer).toMatchObject({ ok: true, value: { appliedNames: ['openings.csv'] } });
    expect(answer.word).toBeUndefined();
  }
  const send = vi.fn(() => true);
  tools.reportStatus(tools.captureStatus(), 'turn', send, () => true);
  expect(JSON.stringify(send.mock.calls)).not.toContain('openings.csv –');
});

test('a letter that a command reads in another encoding keeps its umlauts', async () => {
  const { run, at, readMap } = openCommands('auto');
  const letter = 'Grüße aus Köln,\nAda\n';
  writeFileSync(at('letter.md'), letter);
  readMap.noteReadOutput(at('letter.md'), letter);
  const doorWord = expect.stringContaining('letter.md (Grüße → GrÃ¼');
  const sign = (read: string) => run(`${read} letter.md | sed s/Ada/Bo/ > /tmp/l; cat /tmp/l > letter.md`);
  expect(await sign('iconv -f latin1 -t utf-8')).toMatchObject({ value: { doorWord } });
  expect(await sign('cat')).toMatchObject({ ok: true });
  expect(readFileSync(at('letter.md'), 'utf8')).toBe(letter.replace('Ada', 'Bo'));
});

test('a list that Excel has saved as Unicode text is changed by a command, but loses no zeros and takes in no key', async () => {
  const { run, at } = openCommands('auto');
  const unicode = (text: string) => Buffer.from(`\ufeff${text}`, 'utf16le');
  writeFileSync(at('children.txt'), unicode('Child\tAt\r\n0023\t07:05\r\n'));
  const change = (edit: string) =>
    run(
      `iconv -f utf-16 -t utf-8 children.txt > /tmp/c && sed "${edit}" /tmp/c | iconv -t utf-16 > children.txt`,
    );
  const doorWord = expect.stringContaining('children.txt (0023 → 23)');
  expect(await change('s/^00//; s/07:05/08:05/')).toMatchObject({ value: { doorWord } });
  expect(await change('s/07:05/08:05/')).toMatchObject({ ok: true });
  expect(readFileSync(at('children.txt'))).toEqual(unicode('Child\tAt\r\n0023\t08:05\r\n'));
  const key = 'ghp_$(printf "a1B2%.0s" 1 2 3 4 5 6 7 8 9)';
  expect((await change(`s/08:05/${key}/`)).word).toContain('children.txt (holds a key)');
});

test('one row less in a short list is no replaced list, in whatever encoding Excel has saved it', async () => {
  const { run, at } = openCommands('auto');
  writeFileSync(
    at('guests.csv'),
    Buffer.from('Nr;Name\r\n10;Zoë\r\n11;Flora\r\n12;Ann\r\n13;Bo\r\n', 'latin1'),
  );
  expect((await run("sed -i '/Ann/d' guests.csv")).value).not.toHaveProperty('replacedFiles');
  const newForms = [expect.stringContaining('rows: 5 → 2')];
  expect(await run("sed -i '/Flora/d; /Bo/d' guests.csv")).toMatchObject({ value: { newForms } });
});

test('an agent hears first where a new row would stand in the line of the last one, or in another encoding', async () => {
  const { run, at } = openCommands('auto');
  const shops = Buffer.from('Nr;Name\n10;Café\n11;Flora', 'latin1');
  writeFileSync(at('shops.csv'), shops);
  const doorWord = expect.stringMatching(/ANSI → UTF-8.*"11;Flora12;Été"/);
  expect(await run("echo '12;Été' >> shops.csv")).toMatchObject({ ok: false, value: { doorWord } });
  expect(readFileSync(at('shops.csv'))).toEqual(shops);
  expect(await run("printf '\\n12;Été' | iconv -t latin1 >> shops.csv")).toMatchObject({ ok: true });
  expect(readFileSync(at('shops.csv'), 'latin1')).toMatch(/\n11;Flora\n12;Été$/);
});

test('an agent that has changed more figures of its letters than the day it was told hears which', async () => {
  const { run, at } = openCommands('auto');
  configureDocReaders(documentReaders);
  const lines = (day: number) => [`Market, place 1${day}`, `Please pay until ${day} April.`];
  const odt = (day: number) => {
    const text = lines(day).map((line) => `<text:p>${line}</text:p>`);
    return odfWith({ 'content.xml': `<office:body>${text.join('')}</office:body>` });
  };
  for (const [name, day] of Object.entries({ letter: 12, new: 15 })) {
    writeFileSync(at(`${name}.docx`), await docxWith(...lines(day)));
    writeFileSync(at(`${name}.odt`), await odt(day));
  }
  writeFileSync(at('mail.txt'), lines(12).join('\n'));
  const newForms = ['letter.docx', 'letter.odt', 'mail.txt'].map((name) =>
    expect.stringContaining(`${name} (112 → 115; 12 April → 15 April)`),
  );
  await run('cat mail.txt');
  expect(
    await run('sed -i s/12/15/ mail.txt; for kind in docx odt; do cp new.$kind letter.$kind; done'),
  ).toMatchObject({
    ok: true,
    value: { newForms },
  });
});

test('a turn that goes on under a confirmed plan reads it before the person is asked for a command that writes', async () => {
  const chat = openChat('ask');
  const more = { userSource: chat.message('Give the page a new title.'), commandTools: true };
  chat.person.reactions.push(YES, YES, YES, YES);
  const operations = ['edit_file', 'command'];
  await chat.startTurn('', more).propose(({ scope }) => ({ scope: { ...scope, operations } }));

  const { readMap, call, read } = chat.startTurn('', more);
  readMap.noteReadOutput(chat.at('index.html'), PAGE);
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  expect(await run('sed -i s/Old/New/ index.html')).toMatchObject({
    ok: false,
    word: expect.stringContaining('varnolt_task_read'),
  });
  expect(await run('node --test none.test.js; sed -i s/Old/New/ index.html')).toMatchObject({
    word: expect.stringContaining('varnolt_task_read'),
  });
  expect(chat.person.cards).toHaveLength(1);
  expect(await run('cat index.html')).toMatchObject({ ok: true });
  await read();
  expect(await run('sed -i s/Old/New/ index.html')).toMatchObject({ ok: true });
  expect(chat.page()).toContain('New');
});

test('what an answer has made under its plan it may also mend, and no file of the person', async () => {
  const chat = openChat('ask');
  writeFileSync(chat.at('old.sh'), 'echo Old\n');
  chat.person.reactions.push(YES, YES, YES, YES, YES, YES);
  const { call, propose, readMap, read } = chat.startTurn('Make a script.', { commandTools: true });
  const operations = ['create_file', 'command'];
  const targets = ['weeks.sh', 'old.sh'];
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations, targets },
    impact: targets.flatMap((target) => impact.map((one) => ({ ...one, target }))),
  }));
  await read();
  readMap.noteReadOutput(chat.at('old.sh'), 'echo Old\n');
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  expect(await run('echo echo Weak > weeks.sh')).toMatchObject({ ok: true });
  expect(await run('sed -i s/Weak/Week/ weeks.sh')).toMatchObject({ ok: true });
  expect(readFileSync(chat.at('weeks.sh'), 'utf8')).toBe('echo Week\n');
  const doorWord = expect.stringContaining('"edit_file" is not in the confirmed plan');
  expect(await run('sed -i s/Old/New/ old.sh')).toMatchObject({ ok: false, value: { doorWord } });
});

test('a command makes the file of the confirmed plan, whose agent knows what its folder holds', async () => {
  const chat = openChat('ask');
  mkdirSync(chat.at('data'));
  writeFileSync(chat.at('data/shops.json'), '[]');
  writeFileSync(chat.at('reindex.sh'), 'echo 1 > data/index.json');
  chat.person.reactions.push(YES, YES, YES);
  const { call, propose } = chat.startTurn('Build the index anew.', { commandTools: true });
  const target = 'data/index.json';
  const planned = await propose(({ scope, impact }) => ({
    scope: { ...scope, operations: ['create_file', 'command'], targets: [target] },
    impact: impact.map((one) => ({ ...one, target })),
  }));
  expect(planned).toMatchObject({ ok: true });
  const run = await call('command', { executable: 'sh', argv: ['reindex.sh'], cwd: chat.root });
  expect([run.ok, existsSync(chat.at(target))]).toEqual([true, true]);
});

test.each(['', '// old\n'])('a build that a plan names has no measure (before it: "%s")', async (before) => {
  const chat = openChat('ask');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('.gitignore'), 'dist/\n');
  writeFileSync(chat.at('Makefile'), 'build:\n\tseq 2000 | sed "s/.*/call(&);/" > dist/index.js\n');
  mkdirSync(chat.at('dist'));
  if (before) writeFileSync(chat.at('dist/index.js'), before);
  chat.person.reactions.push(...Array(9).fill(YES));
  const { call, propose } = chat.startTurn('Build the page, please.', { commandTools: true });
  const target = 'dist/index.js';
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations: ['create_file', 'edit_file', 'command'], targets: [target] },
    impact: impact.map((one) => ({ ...one, target })),
  }));
  const run = await call('command', { executable: 'make', argv: ['build'], cwd: chat.root });
  expect(run).toMatchObject({ value: { appliedNames: [target] } });
});

/** Its bundler gives the files new names, as all do. */
function openShop(mode: PermMode, text: string) {
  const chat = openChat(mode);
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('.gitignore'), 'dist/\ncoverage/\n');
  mkdirSync(chat.at('web/dist/assets'), { recursive: true });
  for (const name of ['index.html', 'kept.txt', 'assets/index-0ld0ld0l.js', 'assets/logo-0ld0ld0l.png'])
    writeFileSync(chat.at(`web/dist/${name}`), 'old');
  const bundle =
    'rm -r assets && mkdir assets && seq 2000 > assets/index-n3wn3wn3.js && echo new > index.html';
  writeFileSync(chat.at('Makefile'), `build test:\n\tmkdir -p coverage && cd web/dist && ${bundle}\n`);
  chat.person.reactions.push(...Array(9).fill(YES));
  const turn = chat.startTurn(text, { commandTools: true });
  const run = (line: string) =>
    turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  const make = (target: string) => run(`make ${target}`);
  const built = () => readdirSync(chat.at('web/dist'), { recursive: true }).sort();
  return { ...chat, ...turn, run, make, built };
}
const OLD_BUILD = [
  'assets',
  'assets/index-0ld0ld0l.js',
  'assets/logo-0ld0ld0l.png',
  'index.html',
  'kept.txt',
];
const NEW_BUILD = ['assets', 'assets/index-n3wn3wn3.js', 'index.html', 'kept.txt'];

test.each([
  ['build', NEW_BUILD],
  ['test', OLD_BUILD],
])('`make %s` leaves this build for the person, whatever their message says: %j', async (target, files) => {
  const { make, built } = openShop('auto', 'The title is missing. Mend it.');
  expect(await make(target)).toMatchObject({ ok: true });
  expect(built()).toEqual(files);
});

test('what an agent adds to a build in its own words, or copies into it, holds all of the run', async () => {
  const { run, built } = openShop('auto', 'Build the apps, please.');
  for (const more of [
    'echo "// TODO: more" > web/dist/more.js',
    'mkdir /tmp/own; head -c 9 /dev/zero > /tmp/own/a.js; cp -r /tmp/own web/dist',
  ])
    expect(await run(`make build && { ${more}; }`)).toMatchObject({ ok: false });
  expect(built()).toEqual(OLD_BUILD);
});

test.each([
  'make build && cp -r web/dist /tmp/look',
  'mkdir -p node_modules; ln -s ../web node_modules/web; make build',
  'make build && sh /tmp/look.sh',
  'git diff Makefile | git apply -R; make build',
  'make build; rm -rf /tmp/seen-$USER; (A=/tmp/a sh web/dist/assets/index-n3wn3wn3.js 2> /tmp/said & echo $! > /tmp/pid); echo $(cat /tmp/pid)',
])('a build comes whole whatever else its line does: %s', async (line) => {
  const { run, built } = openShop('auto', 'Build the apps, please.');
  await run('echo "ls web" > /tmp/look.sh');
  expect(await run(line)).toMatchObject({ ok: true });
  expect(built()).toEqual(NEW_BUILD);
});

test('what an agent changes, builds and takes back is in the built program as in the source', async () => {
  const { run, at } = openShop('auto', 'Make the fee 4, and then 3 again. Build each time.');
  mkdirSync(at('fee'));
  writeFileSync(at('fee/index.ts'), 'export const fee = 3;\n');
  writeFileSync(
    at('fee/tsconfig.json'),
    '{ "compilerOptions": { "composite": true, "outDir": "dist", "types": [] } }',
  );
  writeFileSync(at('.gitignore'), 'dist/\n*.tsbuildinfo\n');
  for (const name of ['typescript', `@typescript/typescript-${process.platform}-${process.arch}`])
    cpSync(`node_modules/${name}`, at(`node_modules/${name}`), { recursive: true });
  const build = 'node node_modules/typescript/bin/tsc -b fee';
  execFileSync('sh', ['-c', build], { cwd: at('.') });
  await run('ls -a . fee; cat fee/index.ts');
  for (const [from, to] of [
    [3, 4],
    [4, 3],
  ]) {
    expect(await run(`sed -i 's/${from}/${to}/' fee/index.ts && ${build}`)).toMatchObject({ ok: true });
    expect(readFileSync(at('fee/dist/index.js'), 'utf8')).toContain(`fee = ${to}`);
  }
  expect(await run('mv fee price')).toMatchObject({ ok: true });
});

test('the program that cargo makes comes, and its cache stays away', async () => {
  const { run, at } = openShop('auto', 'Does the release compile? Fix what fails.');
  mkdirSync(at('target/release'), { recursive: true });
  writeFileSync(at('target/release/till'), 'old');
  writeFileSync(at('Cargo.toml'), '');
  const compile =
    'mkdir -p target/release/deps; cd target/release; echo echo new > deps/app; chmod +x deps/app; ln -f deps/app till';
  writeFileSync(at('Makefile'), `release:\n\t${compile}\n`);
  expect(await run('make release')).toMatchObject({ ok: true });
  expect(readFileSync(at('target/release/till'), 'utf8')).toBe('echo new\n');
  expect(readdirSync(at('target/release'))).toEqual(['till']);
  // The person has built it anew since.
  writeFileSync(at('target/release/till'), 'echo mine');
  expect(await run('target/release/till')).toMatchObject({ value: { stdout: 'mine\n' } });
  expect(readFileSync(at('target/release/till'), 'utf8')).toBe('echo mine');
  // Nothing to compile: cargo lays the program there that it has built before, with its old time.
  writeFileSync(at('Makefile'), 'release:\n\tcd target/release; ln -f deps/app till\n');
  expect(await run('make release')).toMatchObject({ ok: true });
  expect(readFileSync(at('target/release/till'), 'utf8')).toBe('echo new\n');
});

test('the program that cargo makes comes, too, where the same line copies it to the others', async () => {
  const { run, at } = openShop('auto', 'Build the release and copy the program into dist.');
  mkdirSync(at('dist'));
  writeFileSync(at('Cargo.toml'), '');
  const compile = (words: string) =>
    `release:\n\tmkdir -p target/release; printf '\\177ELF\\000${words}' > target/release/till; chmod +x target/release/till\n`;
  for (const words of ['first', 'second']) {
    writeFileSync(at('Makefile'), compile(words));
    expect(await run('make release && cp target/release/till dist/till')).toMatchObject({ ok: true });
    const programs = ['dist/till', 'target/release/till'].map((name) => readFileSync(at(name), 'latin1'));
    expect(programs).toEqual(Array(2).fill(`\x7fELF\0${words}`));
  }
  writeFileSync(at('Makefile'), compile('third').replaceAll('target/release', 'dist/c'));
  expect(await run('make release && cp dist/c/till dist/till')).toMatchObject({ ok: true });
  expect(readFileSync(at('dist/till'), 'latin1')).toContain('third');
  expect(await run("make release && printf '\\177ELF\\000own' > dist/till")).toMatchObject({ ok: false });
});

test('a site without scripts comes whole, too, with its font', async () => {
  const { run, built, at } = openShop('auto', 'Build the website, please.');
  rmSync(at('web/dist'), { recursive: true });
  writeFileSync(
    at('pages.sh'),
    'mkdir -p web/dist; echo Hello > web/dist/index.html; head -c 99 /dev/zero > web/dist/a.woff2',
  );
  expect(await run('sh pages.sh')).toMatchObject({ ok: true });
  expect(built()).toEqual(['a.woff2', 'index.html']);
});

test('a build leaves the data of the application, and keeps aside what it clears away of the person', async () => {
  const { make, built, at } = openShop('auto', 'Build the apps, please.');
  for (const name of ['orders.db', 'assets/holidays.png', 'assets/notes.md'])
    writeFileSync(at(`web/dist/${name}`), `mine: ${name}`);
  expect(await make('build')).toMatchObject({ ok: true });
  expect(built()).toEqual([...NEW_BUILD, 'orders.db'].sort());
  const kept = readdirSync(replacedDir()).map((name) => readFileSync(join(replacedDir(), name), 'utf8'));
  expect(kept.sort()).toEqual(['mine: assets/holidays.png', 'mine: assets/notes.md', 'old']);
});

test.each([
  ['VITE_API=mine', 'import.meta.env.VITE_API', false],
  ['API=mine', 'process.env.API', false],
  ['SMTP=mine', '// no word of it', true],
])('a build beside the hidden setting %s comes only if it is the same without it: %s', async (...row) => {
  const [setting, source, comes] = row;
  const { make, built, at } = openShop('auto', 'Build the apps, please.');
  writeFileSync(at('web/.env'), setting);
  writeFileSync(at('web/main.ts'), source);
  expect(await make('build')).toMatchObject({
    ok: true,
    value: comes ? { appliedFiles: expect.any(Number) } : { droppedFiles: ['coverage/', 'web/dist/'] },
  });
  expect(built()).toEqual(comes ? NEW_BUILD : OLD_BUILD);
});

test('beside a hidden setting an edit comes with the page about the coverage of its tests', async () => {
  const { run, at } = openShop('auto', 'Correct the title, and test it.');
  writeFileSync(at('.env'), 'VITE_API=mine');
  writeFileSync(at('web/main.ts'), 'import.meta.env.VITE_API');
  writeFileSync(at('Makefile'), 'test:\n\tmkdir coverage; echo 1 > coverage/sorter.js\n');
  await run('ls -a');
  expect(await run('echo New > note.md; make test')).toMatchObject({ ok: true });
  expect([existsSync(at('note.md')), existsSync(at('coverage/sorter.js'))]).toEqual([true, true]);
});

test('a plan that names the folder of a build brings all of it, without a card for each file', async () => {
  const { make, built, propose, person } = openShop('ask', 'Give me the page for the server.');
  const operations = ['create_directory', 'create_file', 'edit_file', 'command'];
  const planned = await propose(({ scope, impact }) => ({
    scope: { ...scope, operations, targets: ['web/dist'] },
    impact: impact.map((one) => ({ ...one, target: 'web/dist' })),
  }));
  expect(planned).toMatchObject({ ok: true });
  expect(await make('build')).toMatchObject({ ok: true });
  expect([built(), person.cards.length]).toEqual([NEW_BUILD, 2]);
});

test('of a release that git ignores the checksums come without a further card, too', async () => {
  const { make, at, propose, person } = openShop('ask', 'Build the release.');
  writeFileSync(at('.gitignore'), 'release/\n');
  const release =
    'mkdir -p release; cp Makefile release/shop.txt; cksum Makefile | tee release/shop.sha256sum > release/SHA256SUMS.asc';
  writeFileSync(at('Makefile'), `release:\n\t${release}\n.PHONY: release\n`);
  const operations = ['create_directory', 'create_file', 'edit_file', 'command'];
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations, targets: ['release'] },
    impact: impact.map((one) => ({ ...one, target: 'release' })),
  }));
  expect(await make('release')).toMatchObject({ ok: true });
  expect([existsSync(at('release/shop.sha256sum')), person.cards.length]).toEqual([true, 2]);
});

test.each(['file_create', 'command'])(
  "an agent reads the person's text before a script that it has just made by %s writes it anew",
  async (tool) => {
    const { startTurn, at, root } = openChat('auto');
    writeFileSync(at('plan.md'), '# Plan\nIn my own words\n');
    const { call } = startTurn('Renew the plan, please.', { commandTools: true });
    const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
    await run('ls -a');
    const script = 'echo New > plan.md';
    const made =
      tool === 'command'
        ? run(`echo '${script}' > renew.sh`)
        : call(tool, { path: at('renew.sh'), content: script });
    expect(await made).toMatchObject({ ok: true });
    expect(await run('sh renew.sh')).toMatchObject({ ok: false });
    expect(readFileSync(at('plan.md'), 'utf8')).toContain('my own words');
    await run('cat plan.md');
    expect(await run('sh renew.sh')).toMatchObject({ ok: true, value: { appliedNames: ['plan.md'] } });
  },
);

test('a table whose name stands on the card of the plan comes also into an ignored folder, and none beside it', async () => {
  const chat = openChat('ask');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('.gitignore'), 'counts/\n');
  mkdirSync(chat.at('counts'));
  chat.person.reactions.push(...Array(9).fill(YES));
  const { call, propose } = chat.startTurn('Split the table by years.', { commandTools: true });
  const operations = ['create_file', 'create_directory', 'command'];
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations, targets: ['counts'] },
    impact: impact.map((one) => ({ ...one, target: 'counts/2027.csv' })),
  }));
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  expect(await run('echo 1 > counts/2027.csv && echo 2 > counts/other.csv')).toMatchObject({
    value: { doorWord: expect.stringContaining('counts/other.csv') },
  });
  expect(readdirSync(chat.at('counts'))).toEqual([]);
  expect(await run('echo 1 > counts/2027.csv')).toMatchObject({
    value: { appliedNames: ['counts/2027.csv'] },
  });
});

test('an import whose plan names the inbox also puts the file away that it has taken in', async () => {
  const chat = openChat('ask');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('.gitignore'), 'inbox/\n');
  mkdirSync(chat.at('inbox/done'), { recursive: true });
  writeFileSync(chat.at('inbox/6.csv'), 'beans,1\n');
  writeFileSync(chat.at('orders.csv'), 'seed,packets\n');
  writeFileSync(chat.at('take.sh'), 'cat inbox/6.csv >> orders.csv; mv inbox/6.csv inbox/done/6.csv\n');
  chat.person.reactions.push(...Array(9).fill(YES));
  const { call, propose } = chat.startTurn('Take in the orders of the 6th.', { commandTools: true });
  const targets = ['orders.csv', 'inbox', 'inbox/done'];
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations: ['edit_file', 'create_file', 'move_file', 'command'], targets },
    impact: targets.flatMap((target) => impact.map((one) => ({ ...one, target }))),
  }));
  const run = await call('command', { executable: 'sh', argv: ['take.sh'], cwd: chat.root });
  expect(run).toMatchObject({ ok: true, value: { appliedNames: ['orders.csv', 'inbox/done/6.csv'] } });
  expect(existsSync(chat.at('inbox/6.csv'))).toBe(false);
});

test.each(['auto', 'ask'] as const)('what a table loses to an archive comes with it (%s)', async (mode) => {
  const chat = openChat(mode);
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('.gitignore'), 'archive/\nloans.csv\n');
  writeFileSync(chat.at('loans.csv'), '2022,a\n2023,b\n2024,c\n');
  mkdirSync(chat.at('archive'));
  const pack = 'grep 2022 loans.csv | gzip > archive/2022.csv.gz';
  writeFileSync(
    chat.at('pack.sh'),
    `${pack}; grep -v 2022 loans.csv > /tmp/rest; cat /tmp/rest > loans.csv\n`,
  );
  chat.person.reactions.push(...Array(9).fill(YES));
  const turn = chat.startTurn('Pack 2022 into the folder archive and take it out of the table.', {
    commandTools: true,
  });
  const targets = ['loans.csv', 'archive/2022.csv.gz'];
  if (mode === 'ask')
    await turn.propose(({ scope, impact }) => ({
      scope: { ...scope, operations: ['edit_file', 'create_file', 'command'], targets },
      impact: targets.flatMap((target) => impact.map((one) => ({ ...one, target }))),
    }));
  const run = await turn.call('command', { executable: 'sh', argv: ['pack.sh'], cwd: chat.root });
  expect(run).toMatchObject({ ok: true });
  expect(readFileSync(chat.at('loans.csv'), 'utf8')).toBe('2023,b\n2024,c\n');
  expect(gunzipSync(readFileSync(chat.at('archive/2022.csv.gz'))).toString()).toBe('2022,a\n');
});

test('a confirmed folder is enough for the documents, pages, drawings and plain texts that a script makes in it', async () => {
  const chat = openChat('ask');
  chat.person.reactions.push(...Array(9).fill(YES));
  const { call, propose } = chat.startTurn('Make a bill for each month.', { commandTools: true });
  const operations = ['create_file', 'create_directory', 'command'];
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations, targets: ['bills'] },
    impact: impact.map((one) => ({ ...one, target: 'bills' })),
  }));
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  const bills = "mkdir bills; for month in 1 2; do printf '%%PDF %%%%EOF' > bills/$month.pdf; done";
  expect(await run(`${bills}; echo 18.40 | tee bills/3.txt bills/3.svg > bills/3.html`)).toMatchObject({
    value: { appliedNames: ['bills/1.pdf', 'bills/2.pdf', 'bills/3.html', 'bills/3.svg', 'bills/3.txt'] },
  });
  // Code is no output.
  expect(await run('echo "go()" > bills/go.js')).toMatchObject({
    value: { doorWord: expect.stringContaining('bills/go.js') },
  });
});

test.each([3, 50])(
  'a plan that names a folder brings the %i letters that a script writes anew there, also where git ignores it',
  async (count) => {
    const chat = openChat('ask');
    execFileSync('git', ['init', '-q', chat.root]);
    writeFileSync(chat.at('.gitignore'), 'letters/\n');
    mkdirSync(chat.at('letters'));
    for (let letter = 1; letter <= count; letter += 1)
      writeFileSync(chat.at(`letters/${letter}.pdf`), '%PDF 7 days %%EOF');
    writeFileSync(
      chat.at('write.sh'),
      "for old in letters/*; do printf '%%PDF 10 days %%%%EOF' > $old; done; mkdir letters/sent; date > letters/sent/on.txt",
    );
    chat.person.reactions.push(...Array(99).fill(YES));
    const { call, propose } = chat.startTurn('Give them 10 days to pay.', { commandTools: true });
    const planned = await propose(({ scope, impact }) => ({
      scope: { ...scope, operations: ['create_file', 'edit_file', 'command'], targets: ['letters'] },
      impact: impact.map((one) => ({ ...one, target: 'letters' })),
    }));
    expect(planned).toMatchObject({ ok: true });
    const run = await call('command', { executable: 'sh', argv: ['write.sh'], cwd: chat.root });
    expect(run).toMatchObject({ ok: true, value: { appliedFiles: count + 2 } });
    expect(readFileSync(chat.at(`letters/${count}.pdf`), 'utf8')).toContain('10 days');
  },
);

test.each([
  ['data/', 'data/clean.pkl'],
  ['.clean.pkl', 'data/.clean.pkl'],
])(
  'the cache that a helper of the project renews beside the planned letters needs no plan: %s',
  async (ignored, cache) => {
    const chat = openChat('ask');
    execFileSync('git', ['init', '-q', chat.root]);
    writeFileSync(chat.at('.gitignore'), `${ignored}\n`);
    for (const folder of ['data', 'letters']) mkdirSync(chat.at(folder));
    writeFileSync(chat.at('letters/0.pdf'), '%PDF %%EOF');
    writeFileSync(chat.at(cache), '\0\0old');
    writeFileSync(chat.at('common.sh'), `head -c 3000000 /dev/zero > ${cache}`);
    chat.person.reactions.push(...Array(9).fill(YES));
    const { call, propose } = chat.startTurn('Write them a letter.', { commandTools: true });
    await propose(({ scope, impact }) => ({
      scope: { ...scope, operations: ['create_file', 'command'], targets: ['letters'] },
      impact: impact.map((one) => ({ ...one, target: 'letters' })),
    }));
    const argv = ['-c', "sh <<'END'\n. ./common.sh\nprintf '%%PDF %%%%EOF' > letters/1.pdf\nEND"];
    expect(await call('command', { executable: 'sh', argv, cwd: chat.root })).toMatchObject({ ok: true });
    expect(statSync(chat.at(cache)).size).toBe(3_000_000);
  },
);

test('a plan for the sources is enough for the build behind a change of all files that hold a name', async () => {
  const chat = openChat('ask');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('.gitignore'), 'dist/\n*.tsbuildinfo\n');
  for (const folder of ['src', 'dist']) mkdirSync(chat.at(folder));
  writeFileSync(chat.at('src/fee.js'), 'export const fee = 3;\n');
  writeFileSync(chat.at('dist/shop.js'), 'old');
  writeFileSync(chat.at('Makefile'), 'build:\n\tcat src/*.js > dist/shop.js; echo {} > src/a.tsbuildinfo\n');
  chat.person.reactions.push(...Array(9).fill(YES));
  const { call, propose } = chat.startTurn('Call the fee a price, and build.', { commandTools: true });
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  await run('cat src/fee.js');
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations: ['edit_file', 'command'], targets: ['src/fee.js'] },
    impact: impact.map((one) => ({ ...one, target: 'src/fee.js' })),
  }));
  const before = chat.person.cards.length;
  expect(await run("grep -rl fee src | xargs sed -i 's/fee/price/' && make build")).toMatchObject({
    ok: true,
  });
  expect(readFileSync(chat.at('dist/shop.js'), 'utf8')).toBe('export const price = 3;\n');
  expect(chat.person.cards.slice(before).join()).not.toMatch(/shop|tsbuildinfo/);
});

test('a script writes a bill for each of 60 choirs into a folder that git ignores, and nobody is asked', async () => {
  const { run, at, person } = openCommands('auto');
  writeFileSync(at('.gitignore'), 'letters/\nthumbs/\n');
  const bills =
    "for n in $(seq 60); do printf '%%PDF %%%%EOF' > letters/2027/$n.pdf; echo $n > thumbs/$n.svg; done";
  writeFileSync(at('bills.sh'), `mkdir -p letters/2027 thumbs; ${bills}`);
  expect(await run('sh bills.sh')).toMatchObject({ ok: true });
  const counts = ['letters/2027', 'thumbs'].map((folder) => readdirSync(at(folder)).length);
  expect([...counts, person.cards.length]).toEqual([60, 60, 0]);
});

test.each([
  [3, 1],
  [0, 0],
])(
  'of 29 letters that a script makes anew and %i lists that get longer the person reads on %i cards',
  async (lists, cards) => {
    const { run, at, person } = openCommands('auto');
    person.reactions.push(YES);
    writeFileSync(at('.gitignore'), 'letters/\n');
    mkdirSync(at('letters'));
    for (let n = 0; n < 29; n += 1) writeFileSync(at(`letters/${n}.pdf`), `%PDF ${n} %%EOF`);
    for (let n = 0; n < lists; n += 1) writeFileSync(at(`letters/${n}.txt`), 'Ada\n');
    const anew = 'for f in letters/*.pdf; do printf "%%PDF new %%%%EOF" > $f; done';
    writeFileSync(
      at('letters.sh'),
      `${anew}; for f in letters/*.txt; do [ ! -e $f ] || echo Jon >> $f; done`,
    );
    expect(await run('sh letters.sh')).toMatchObject({ ok: true });
    expect(person.cards).toHaveLength(cards);
  },
);

test('a script packs old rows into an archive, notes that in a cache and deletes the export: all of it, or nothing', async () => {
  const { run, at, person } = openCommands('auto');
  person.reactions.push(YES, YES);
  writeFileSync(at('.gitignore'), 'data/\n.state/\n');
  for (const folder of ['data', '.state']) mkdirSync(at(folder));
  writeFileSync(at('data/loans.csv'), '2022\n2023\n');
  writeFileSync(at('data/export.csv'), '2024\n');
  writeFileSync(
    at('pack.sh'),
    `head -n1 data/loans.csv | gzip > data/2022.csv.gz; tail -n1 data/loans.csv > data/new
cat data/export.csv >> data/new; mv data/new data/loans.csv; rm data/export.csv; printf '\\0' > .state/seen.pkl
for n in $(seq 61); do echo $n > data/month-$n.csv; done; [ -z "$1" ] || ln -s loans.csv data/export.csv`,
  );
  expect(await run('sh pack.sh linked')).toMatchObject({ ok: false });
  expect(readdirSync(at('data'))).toEqual(['export.csv', 'loans.csv']);
  expect(await run('sh pack.sh')).toMatchObject({ ok: true });
  expect(readFileSync(at('data/loans.csv'), 'utf8')).toBe('2023\n2024\n');
  expect([existsSync(at('data/export.csv')), readdirSync(at('data')).length]).toEqual([false, 63]);
  expect(readdirSync(at('.state'))).toEqual(['seen.pkl']);
});

test.each([
  // What it took in is deleted.
  [
    'for old in inbox/*.csv; do cat $old >> loans.csv; (echo taken; cat $old) > inbox/taken/$(basename $old); rm $old; done',
    'inbox/\nloans.csv\n',
  ],
  // It notes whom it has written to.
  ['for old in inbox/*.csv; do echo $old >> loans.csv; echo Dear $old > $old.txt; done', 'inbox/\n'],
])(
  'of 56 files that a script takes in or writes all come, together with its table: %s',
  async (script, ignored) => {
    const { run, at, person } = openCommands('auto');
    writeFileSync(at('.gitignore'), ignored);
    mkdirSync(at('inbox/taken'), { recursive: true });
    for (let day = 1; day <= 56; day += 1) writeFileSync(at(`inbox/${day}.csv`), `${day}\n`);
    writeFileSync(at('loans.csv'), 'day\n');
    writeFileSync(at('take.sh'), `${script}\n`);
    person.reactions.push(...Array(9).fill(YES));
    expect(await run('sh take.sh')).toMatchObject({ ok: true });
    expect(readFileSync(at('loans.csv'), 'utf8').split('\n')).toHaveLength(58);
    const [there, taken] = ['inbox', 'inbox/taken'].map((folder) => readdirSync(at(folder)).length);
    expect([there, taken]).toEqual(script.includes('rm') ? [1, 56] : [113, 0]);
  },
);

test('a program that the agent has just written brings data, and no script whose bytes nobody can judge', async () => {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('.gitignore'), 'out/\nbin/\ndist/\n');
  for (const folder of ['out', 'bin', 'dist']) mkdirSync(chat.at(folder));
  const theirs = ['bin/deploy', 'dist/cli.js', 'since.sh', 'local.mk'];
  for (const name of theirs) writeFileSync(chat.at(name), 'echo theirs\n');
  const { call } = chat.startTurn('Tidy the tools up.', { commandTools: true });
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  await run('ls -a . out bin dist');
  let count = 0;
  /** Under a new name each time, or the same failure again would be refused before it runs. */
  async function write(place: string, text: string, folder = '') {
    const script = `step${++count}.py`;
    await run(`cat > ${folder}${script} <<'X'\nopen('${chat.at(place)}', 'wb').write(b'${text}\\n')\nX`);
    return run(`cd ${folder || '.'} && python3 ${script}`);
  }
  const broken = '#!/bin/sh\\necho mine # \\xff';
  for (const folder of ['', '/tmp/'])
    for (const place of ['bin/deploy', 'local.mk', 'dist/cli.js'])
      expect(await write(place, broken, folder)).toMatchObject({ ok: false, started: true });
  expect(await write('dist/cli.js', 'mine()')).toMatchObject({ ok: false, started: true });
  expect(await write('out/a.bin', 'echo mine # \\xff')).toMatchObject({ ok: true });
  for (const place of ['since.sh', 'new.sh', '.envrc', 'bin/deploy'])
    expect(await run(`cp out/a.bin ${place}`)).toMatchObject({ ok: false, started: true });
  for (const name of theirs) expect(readFileSync(chat.at(name), 'utf8')).toBe('echo theirs\n');
});

test('an export stays while the table that took it in can not come', async () => {
  const { run, at } = openCommands('auto');
  writeFileSync(at('.gitignore'), 'inbox/\nloans.csv\n');
  mkdirSync(at('inbox'));
  writeFileSync(at('inbox/1.csv'), '1\n');
  writeFileSync(at('loans.csv'), 'day\n');
  writeFileSync(at('take.sh'), 'rm loans.csv; ln -s all.csv loans.csv; rm inbox/1.csv\n');
  expect(await run('sh take.sh')).toMatchObject({ ok: false, value: { publication: 'NOT_APPLIED' } });
  expect(readdirSync(at('inbox'))).toEqual(['1.csv']);
});

const MONTHS = 'for m in $(seq 61); do echo $m > data/loans-$m.csv; done; rm data/loans.csv';
const RECODE = 'tr a b < data/loans.csv > data/loans-b.csv; rm data/loans.csv';
const SHORTEN = 'tail -1 data/loans.csv > new; mv new data/loans.csv';
const PACK = `gzip < data/loans.csv > archive/old.csv.gz; ${SHORTEN}`;
const TAKE = 'cat inbox/1.csv >> known.csv; (echo taken; cat inbox/1.csv) > inbox/2.csv; rm inbox/1.csv';

test.each<[string, string[] | undefined, string, (typeof YES | typeof NO)[]]>([
  // After the cards for the plan and the command, one for each file of the person that is replaced or deleted.
  [RECODE, ['data/loans.csv'], 'data/loans-b.csv', [YES]],
  [MONTHS, ['data', 'data/loans.csv'], 'data/loans-61.csv', [YES]],
  [MONTHS, ['known.csv'], 'data/loans-61.csv', [YES]],
  [MONTHS, ['known.csv'], 'data/loans-61.csv', [NO]],
  [PACK, ['data/loans.csv', 'archive/old.csv.gz'], 'archive/old.csv.gz', [YES]],
  [PACK, undefined, 'archive/old.csv.gz', []],
  [TAKE, ['known.csv'], 'inbox/2.csv', [YES, YES]],
  [TAKE, ['known.csv'], 'inbox/2.csv', [YES, NO]],
  ['echo 4 >> data/loans.csv; echo Dear > letters/4.txt', ['known.csv'], 'letters/4.txt', []],
  ['mv data/loans.csv archive/loans.csv', ['known.csv'], 'archive/loans.csv', [YES]],
  ['sed -i s/a// known.csv; gzip < known.csv > archive/1.gz', undefined, 'known.csv', []],
  [`${SHORTEN}; mkdir cache; echo 1 > cache/1.txt`, ['known.csv'], 'cache/1.txt', [YES]],
])(
  'all that a script does comes, or nothing: `%s` under the plan %j makes %s, and the person says %j',
  async (script, targets, made, answers) => {
    const { root, at, person, startTurn } = openChat(targets ? 'ask' : 'auto');
    const print = () =>
      execFileSync('grep', ['-r', '', 'data', 'archive', 'inbox', 'letters', 'known.csv'], { cwd: root });
    execFileSync('git', ['init', '-q', root]);
    writeFileSync(at('.gitignore'), 'data/loans*.csv\narchive/\ninbox/\nletters/\ncache/\n');
    for (const folder of ['data', 'archive', 'inbox', 'letters']) mkdirSync(at(folder));
    for (const name of ['data/loans.csv', 'known.csv', 'inbox/1.csv'])
      writeFileSync(at(name), 'a1\na2\na3\n');
    writeFileSync(at('work.sh'), script);
    const comes = !answers.includes(NO);
    person.reactions.push(...(targets ? [YES, YES] : []), ...answers);
    const { call, propose } = startTurn('Please run work.sh.', { commandTools: true });
    if (targets)
      await propose(({ scope, impact }) => ({
        scope: { ...scope, operations: ['create_file', 'edit_file', 'command'], targets },
        impact: targets.flatMap((target) => impact.map((one) => ({ ...one, target }))),
      }));
    const before = print();
    const run = await call('command', { executable: 'sh', argv: ['work.sh'], cwd: root });
    expect([run.ok, existsSync(at(made)), person.reactions]).toEqual([comes, comes, []]);
    if (!comes) expect(print()).toEqual(before);
  },
);

test('a script fills new folders in a project that its agent has looked into in an earlier turn', async () => {
  const { root, tools, startTurn } = openCommands('auto');
  tools.close();
  const { call } = startTurn('Start the manual.', { commandTools: true });
  for (const folder of ['manual', 'notes']) {
    const argv = ['-c', `mkdir ${folder} && echo ${folder} > ${folder}/${folder}.txt`];
    expect(await call('command', { executable: 'sh', argv, cwd: root })).toMatchObject({ ok: true });
  }
});

test('what an agent has edited and then changes by a line among many files, nobody else has changed', async () => {
  const { startTurn, write, at, root, person } = openChat('auto');
  person.reactions.push(YES);
  const pages = Array.from({ length: 70 }, (_none, at) => `p/${at + 10}.html`);
  write(Object.fromEntries(pages.map((name) => [name, PAGE])));
  const first = startTurn();
  expect(await first.edit('Old', 'New', 'p/10.html')).toMatchObject({ ok: true });
  first.tools.close();
  const { call, readMap, tools } = startTurn('Call them all Two.', { commandTools: true });
  for (const name of pages) readMap.noteReadOutput(at(name), readFileSync(at(name), 'utf8'));
  const argv = ['-c', 'sed -i "s/Old/Two/; s/New/Two/" p/*.html'];
  expect(await call('command', { executable: 'sh', argv, cwd: root })).toMatchObject({ ok: true });
  tools.close();
  expect(withTakenBack('chat', 'Go on')).toBe('Go on');
});

test('a script makes a document at its first run, whatever lies beside it under a like name', async () => {
  const { run, at } = openCommands('auto');
  mkdirSync(at('old'));
  for (const name of ['bill.pdf', 'old/list.pdf']) writeFileSync(at(name), await pdfWith('Paid'));
  for (const name of ['bill (2).pdf', 'list.pdf'])
    expect(await run(`cp bill.pdf '${name}'`)).toMatchObject({ ok: true });
  expect(readFileSync(at('bill (2).pdf'))).toEqual(readFileSync(at('bill.pdf')));
});

test('a report for a folder that git ignores comes with the script that the same line builds', async () => {
  const { run, at } = openCommands('auto');
  execFileSync('git', ['init', '-q', at('.')]);
  writeFileSync(at('.gitignore'), 'dist/\nexport/\n');
  mkdirSync(at('export'));
  const script = 'echo 12 > export/28.csv';
  writeFileSync(at('Makefile'), `build:\n\tmkdir -p dist && echo "${script}" > dist/main.js\n`);
  expect(await run('make build && sh dist/main.js')).toMatchObject({
    ok: true,
    value: { appliedNames: ['export/28.csv'], builtFiles: 1 },
  });
  expect(readFileSync(at('export/28.csv'), 'utf8')).toBe('12\n');
});

test('a picture of the person is replaced only once the old one is kept, and they are told at once where', async () => {
  const { run, at, told, tools } = openCommands('auto');
  const png = (text: string) => Buffer.from(`\x89PNG\r\n\x1a\n\xff\xff${text}`, 'latin1');
  for (const name of ['Our logo.png', 'new.png']) writeFileSync(at(name), png(name));
  writeFileSync(at('old.png'), png('Our logo.png'));
  mkdirSync(backupDir(), { recursive: true });
  writeFileSync(replacedDir(), 'No folder can be made here.');
  expect(await run('cp new.png "Our logo.png"')).toMatchObject({ ok: false });
  expect(readFileSync(at('Our logo.png'))).toEqual(png('Our logo.png'));
  rmSync(replacedDir());
  expect(await run('cp new.png "Our logo.png"')).toMatchObject({
    ok: true,
    value: { replacedFiles: ['Our logo.png'] },
  });
  const copies = readdirSync(replacedDir());
  expect(copies).toEqual([expect.stringMatching(/_Our logo\.png$/)]);
  expect(copies.map((name) => readFileSync(join(replacedDir(), name)))).toEqual([png('Our logo.png')]);
  expect(await run('cp old.png "Our logo.png"')).toMatchObject({ ok: true });
  expect(told).toEqual([
    t('main.tasks.replaced', {
      files: `Our logo.png (${t('main.perm.isYours')})`,
      ...{ folder: replacedDir(), copies: copies.join() },
    }),
    t('main.tasks.restored', { files: 'Our logo.png' }),
  ]);
  const send = vi.fn(() => true);
  tools.reportStatus(tools.captureStatus(), 'turn', send, () => true);
  expect(send).toHaveBeenCalledWith({ type: 'undone', files: [at('Our logo.png')] });
});

test('numbers of a table that lose their zeros are told once, by their column', async () => {
  const { run, at, told, tools } = openCommands('auto');
  writeFileSync(at('fees.csv'), 'no,name,fee\n001,Zoë,5\n002,Siân,5\n003,Ada,5\n');
  await run('cat fees.csv');
  // Its second run says that the new form is wanted.
  for (const _ of [1, 2]) await run("sed -i 's/^00//; s/Ada,5/Ada,6/' fees.csv");
  const send = vi.fn(() => true);
  tools.reportStatus(tools.captureStatus(), 'turn', send, () => true);
  expect(told).toEqual([]);
  expect(JSON.stringify(send.mock.calls)).toContain('fees.csv – no: 001 → 1 (Zoë, +2)');
});

test('a result that was accepted stays so while a command only counts something for the answer', async () => {
  const { startTurn, person, root } = openChat('ask');
  const turn = startTurn('Name the bakery in the title.', { commandTools: true });
  person.reactions.push(...Array(9).fill(YES));
  await turn.propose(({ scope }) => ({ scope: { ...scope, operations: ['edit_file', 'command'] } }));
  await turn.call('command', { executable: 'cat', argv: ['index.html'], cwd: root });
  await turn.edit('Old', 'Bakery');
  await turn.call('task_accept', { resultText: 'The title is Bakery' });
  const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  expect(await run('python3 -c "print(1 + 1)"')).toMatchObject({ ok: true });
  expect(statusLine(turn)).toEqual([]);
  expect(await run('echo more >> index.html')).toMatchObject({ ok: true });
  expect(statusLine(turn)).toHaveLength(1);
});

test.each([
  ['the agent leaves it so', 1],
  ['the agent mends it', 0],
])(
  'a picture that goes with a changed word is told: to the agent at once, and below the answer where %s',
  async (_, notes) => {
    configureDocReaders(documentReaders);
    const { run, at, tools } = openCommands('auto');
    const stamp = () =>
      new ImageRun({ type: 'png', data: Buffer.alloc(2048), transformation: { width: 9, height: 9 } });
    const withStamp = () => new Paragraph({ children: [stamp()] });
    writeFileSync(at('letter.docx'), await docxWith('Dear treasurer', withStamp()));
    writeFileSync(at('plain.docx'), await docxWith('Dear Mr Kolb'));
    writeFileSync(at('whole.docx'), await docxWith('Dear Mr Kolb', withStamp()));
    const lost = 'letter.docx: (Picture, 2.0 KB)';
    expect(await run('cp plain.docx letter.docx')).toMatchObject({ ok: true, value: { lostLooks: [lost] } });
    if (notes === 0) expect(await run('cp whole.docx letter.docx')).toMatchObject({ ok: true });
    const send = vi.fn(() => true);
    tools.reportStatus(tools.captureStatus(), 'turn', send, () => true);
    const files = `letter.docx – (${t('main.shown.Picture')})`;
    const text = t('main.tasks.lost', { files });
    expect(send.mock.calls.flat().filter((each) => recordOf(each).text === text)).toHaveLength(notes);
  },
);

test('of some letters the one that is only saved again is told to the agent, and no work that is done', async () => {
  const { run, at } = openCommands('auto');
  configureDocReaders(documentReaders);
  const inPieces = new Paragraph({ children: ['Pay by ', '5 May'].map((text) => new TextRun({ text })) });
  for (const name of ['ada', 'ben', 'cy']) writeFileSync(at(`${name}.docx`), await docxWith('Pay by 5 May'));
  for (const name of ['ada', 'cy']) writeFileSync(at(`${name}.new`), await docxWith('Pay by 6 May'));
  writeFileSync(at('ben.new'), await docxWith(inPieces));
  writeFileSync(at('di.docx'), await docxWith('Bo', 'Ann'));
  writeFileSync(at('di.new'), await docxWith('Ann', 'Bo'));
  const chart = (bars: string) => Buffer.from(`\x89PNG\r\n\x1a\ntEXtSoftware\0Plotter 3\n${bars}`, 'latin1');
  writeFileSync(at('days.png'), chart('May'));
  writeFileSync(at('days.new'), chart('June'));
  const line = 'for name in ada ben cy di; do cat $name.new > $name.docx; done; cat days.new > days.png';
  const result = await run(line);
  expect(result).toMatchObject({ value: { savedAgain: ['ben.docx'] } });
  const { changed, changedNames } = commandEnd(JSON.stringify(result), {});
  expect([changed, changedNames]).toEqual([4, ['ada.docx', 'cy.docx', 'days.png', 'di.docx'].map(at)]);
});

test('a letter changes while it is open in an office program, and the agent and the person hear that it is', async () => {
  const { run, at, told } = openCommands('auto');
  mkdirSync(at('post'));
  for (const name of ['post/letter.docx', 'post/invoice.docx', 'closed.docx'])
    writeFileSync(at(name), await docxWith('40 euros'));
  writeFileSync(at('new.docx'), await docxWith('50 euros'));
  const signs = ['post/.~lock.letter.docx#', 'post/~$voice.docx'];
  for (const sign of signs) writeFileSync(at(sign), ',Ann,desk,02.01.2027 03:45,;');
  // LibreOffice keeps the document itself open, too.
  const office = openSync(at('post/letter.docx'), 'r+');
  onTestFinished(() => closeSync(office));
  expect(await run('for f in post/*.docx closed.docx; do cp new.docx $f; done')).toMatchObject({
    ok: true,
    value: { appliedNames: ['closed.docx', 'post/invoice.docx', 'post/letter.docx'] },
    word: expect.stringMatching(/open in another program.*: \S+invoice\.docx, \S+letter\.docx\. If/),
  });
  expect(told).toContain(t('main.tasks.openElsewhere', { files: 'post/invoice.docx, post/letter.docx' }));
  // The signs are no files of the project.
  expect(await run('mv post letters')).toMatchObject({ ok: true });
  expect(readdirSync(at('letters'))).toEqual(['invoice.docx', 'letter.docx']);
});

test('the card for a document says first that it is open in another program, where its words can still be saved', async () => {
  const { run, at, person } = openCommands('edits');
  person.reactions.push(YES, YES);
  for (const name of ['letter.docx', 'new.docx']) writeFileSync(at(name), await docxWith(name));
  writeFileSync(at('.~lock.letter.docx#'), '');
  expect(await run('cp new.docx letter.docx')).toMatchObject({ ok: true });
  expect(person.cards.at(-1)?.change).toMatch(t('main.perm.openElsewhere'));
});

test('an agent changes a letter of LibreOffice, and the card shows its words', async () => {
  configureDocReaders(documentReaders);
  const { run, at, person } = openCommands('edits');
  person.reactions.push(YES, YES);
  const letter = (text: string) =>
    odfWith({
      'content.xml': `<office:body><text:p>Dear Ann</text:p><text:p>${text}</text:p></office:body>`,
    });
  writeFileSync(at('letter.odt'), await letter('40 euros'));
  writeFileSync(at('new.odt'), await letter('50 euros'));
  expect(await run('cp new.odt letter.odt')).toMatchObject({ ok: true });
  expect(person.cards.at(-1)?.change).toMatch(/\n− +40 euros\n\+ +50 euros\n/);
});
