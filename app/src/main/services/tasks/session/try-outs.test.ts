// An agent tries something out for its answer, and the project is as it was.
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { PermMode } from '../../../../shared/channels/access.ts';
import { setUiLang } from '../../../core/i18n.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { backupDir } from '../../edits/provider-edits.ts';
import { withTakenBack } from '../../evidence/reads/taken-back.ts';
import { appAnswerOutcome } from '../../evidence/turn/workspace-answer.ts';
import { openChat, PAGE, statusLine } from '../testing/turn.ts';

// The tests check the output and the files that `sed`, `python3`, `rm` and `node --test` leave, so
// the commands must really run.
beforeAll(useRealWorker);
// The expected status lines are English, such as `Not changed: index.html`.
beforeAll(() => void setUiLang('en'));

const YES = { option: 0 };
/**
 * It orders no change, and `openTurn` takes it where a test gives no message of its own.
 */
const QUESTION = 'How many hours would we save without the coffee shifts? Nobody signs up for them';

/**
 * Merges chat and turn into one object, the turn last, so that a test can take `at`, `person`,
 * `tools` or `call` from one place. The repository made here is why `.git` turns up when a test
 * lists the folder.
 */
function openTurn(mode: PermMode, message = QUESTION) {
  const chat = openChat(mode);
  execFileSync('git', ['init', '-q', chat.root]);
  const turn = chat.startTurn(message, { commandTools: true });
  // `bash -c` lets one call hold `&&`, `;` and redirections. `more` brings the fields that the
  // tests are about, `tryOut` and `ordered`.
  const run = (line: string, more: object = {}) =>
    turn.call('command', { executable: 'bash', argv: ['-c', line], cwd: chat.root, ...more });
  const create = (name: string) => turn.call('file_create', { path: chat.at(name), content: 'let a;\n' });
  return { ...chat, ...turn, run, create };
}

// The number is the count of cards over both runs of the test: none in `auto`, one in `edits` and
// in `ask`. Question and order give the same result.
test.each<[PermMode, string, number]>([
  ['auto', QUESTION, 0],
  ['edits', QUESTION, 1],
  ['auto', 'Give the page a new title.', 0],
  ['ask', 'Give the page a new title.', 1],
])('a try-out keeps nothing, whatever the message (%s, %s)', async (mode, message, cards) => {
  const { run, page, at, person, tools } = openTurn(mode, message);
  // Two answers wait although one card at most is expected, so a surplus card would be answered
  // and then show in the count.
  person.reactions.push(YES, YES);
  // The last `cat` reads what the first two steps wrote. Its output proves that, within the run,
  // the edit and the new file were both there.
  const line = 'sed -i s/Old/New/ index.html; cat index.html > new.html; cat new.html';
  expect(await run(line, { tryOut: true })).toMatchObject({
    ok: true,
    value: { stdout: PAGE.replace('Old', 'New'), unkeptFiles: ['index.html', 'new.html'] },
    word: expect.stringContaining('again without `tryOut`'),
  });
  expect(await run('sed -i s/Old/New/ index.html', { tryOut: true })).toMatchObject({ ok: true });
  expect([page(), existsSync(at('new.html')), person.cards.length]).toEqual([PAGE, false, cards]);
  // No answer was noted that speaks of the two files, so neither is told as missing.
  expect(statusLine({ tools })).toEqual([]);
});

test('what the person saves meanwhile is not in the way of a try-out', async () => {
  const { run, at } = openTurn('auto');
  writeFileSync(at('a.test.js'), "require('node:test')('a', () => {});\n");
  // The random number makes each save differ from the one before, so the page keeps changing under
  // the run.
  const saving = setInterval(() => writeFileSync(at('index.html'), `${PAGE}${Math.random()}`), 20);
  // `finally` stops the timer also when the call throws; otherwise it would go on writing during
  // later tests.
  const tried = await run('sed -i s/Old/New/ index.html && node --test', { tryOut: true }).finally(() =>
    clearInterval(saving),
  );
  expect(tried).toMatchObject({ ok: true, value: { unkeptFiles: ['index.html'] } });
});

test('tests that pass with a change that was only tried out have passed, and the change was not made', async () => {
  const { run, at, root, tools } = openTurn('auto', 'Give the page a new title.');
  writeFileSync(at('a.test.js'), "require('node:test')('a', () => {});\n");
  const line = 'sed -i s/Old/New/ index.html && node --test';
  const tried = await run(line, { tryOut: true });
  // Repeats by hand what `run` sends, because the outcome is judged from the answer together with
  // its call.
  const call = { executable: 'bash', argv: ['-c', line], cwd: root, tryOut: true };
  expect(appAnswerOutcome(JSON.stringify(tried), call)).toBe('SUCCEEDED');
  tools.noteText('I updated `index.html`, and all tests pass.');
  // The outcome of the command and the state of the file are judged apart. `take` notes an unkept
  // file as `created`, and `note` turns that into `changed` where the file has a stamp; hence this
  // wording for a page that exists.
  expect(statusLine({ tools })).toEqual(['Not changed: index.html']);
});

// `release.sh` is really made, and its effect on the page stays in the try-out. The answer names
// the script and not `index.html`, so there is nothing to tell.
test('nobody misses what a new script would do, which the agent has only tried out whole', async () => {
  const { call, run, at, tools } = openTurn(
    'auto',
    'Write release.sh, which puts the new title into index.html.',
  );
  const content = 'sed -i s/Old/New/ index.html\n';
  expect(await call('file_create', { path: at('release.sh'), content })).toMatchObject({ ok: true });
  const tried = await run('sh release.sh', { tryOut: true });
  expect(tried).toMatchObject({ value: { unkeptFiles: ['index.html'] } });
  tools.noteText('`release.sh` is there. I tried it once without keeping the result.');
  expect(statusLine({ tools })).toEqual([]);
});

test('nor the made-up tables with which it has tried a change for others that are still to come', async () => {
  const { run, tools } = openTurn('auto', 'tickets.csv comes on Monday. Make the page ready for it.');
  // One run leaves three files in its copy: two new tables, the second sorted from the first, and
  // a changed page. The answer below names none of them.
  const line = 'echo 1 > tickets.csv && sort tickets.csv > sums.csv && sed -i s/Old/1/ index.html';
  expect(await run(line, { tryOut: true })).toMatchObject({ ok: true });
  tools.noteText('I tried it with made-up tickets, which I did not keep.');
  expect(statusLine({ tools })).toEqual([]);
});

// The quoted order is not in this turn's message, and the chat has no earlier turn. The refusal
// repeats the message that counts; without a quote it explains `ordered` instead.
test('an agent that quotes an order out of an earlier message hears which message counts', async () => {
  const { run, page } = openTurn('auto', 'It says not changed??');
  const line = `python3 -c 'open("index.html", "w").write("New")'`;
  const word = expect.stringContaining('no earlier one counts: “It says not changed??”');
  expect(await run(line, { ordered: 'Give the page a new title.' })).toMatchObject({ word });
  expect(page()).toBe(PAGE);
  expect(await run(line)).toMatchObject({ word: expect.stringContaining('in `ordered`') });
});

// The same message as in the test before, but here an earlier turn ended with a status line. That
// turn's order counts again, and the refusal of a wrong quote hands the agent its exact words.
test('who asks about what stands below the last answer as not changed still wants it', async () => {
  const chat = openChat('auto');
  const order = 'Give the page the title New.';
  const line = 'sed -i s/Old/New/ index.html';
  const run = (turn: ReturnType<typeof chat.startTurn>, more: object) =>
    turn.call('command', { executable: 'bash', argv: ['-c', line], cwd: chat.root, ...more });
  const first = chat.startTurn(order, { commandTools: true });
  await run(first, { tryOut: true });
  first.tools.noteText('I updated `index.html`.');
  expect(statusLine(first)).toEqual(['Not changed: index.html']);
  first.tools.close();
  const second = chat.startTurn('It says not changed??', { commandTools: true });
  // This turn runs no command that shows the page, so its reading is noted here, with the text
  // that is still on disk.
  second.readMap.noteReadOutput(chat.at('index.html'), PAGE);
  expect(await run(second, { ordered: 'Delete the page.' })).toMatchObject({
    code: 'TASK_MESSAGE_ONLY_ASKS',
    word: expect.stringContaining(order),
  });
  expect(await run(second, { ordered: order })).toMatchObject({ value: { appliedNames: ['index.html'] } });
});

// None of these sentences holds a word of `SUPPOSES`, so `take` drops none of them. What keeps the
// files out of the status line is that no sentence says they were made or changed.
test.each([
  'Yes, with one change: write `YEAR = 2027` in `index.html`, and all scripts read `wash.csv`. I tried that with made-up data.',
  'When `wash.csv` comes, put it into `data` and write the year in `index.html`.',
  'For 2027 put the log as `wash.csv` into `data`.',
])('what was only tried out is not missing where the answer only names it: %s', async (said) => {
  const { run, tools } = openTurn('auto', 'Next year the log is called wash.csv, will that work?');
  await run('echo 2027 > wash.csv; sed -i s/Old/New/ index.html', { tryOut: true });
  tools.noteText(said);
  expect(statusLine({ tools })).toEqual([]);
});

// The answer claims `index.html` and names no letter file. The claim brings in what else the same
// run left and is still untouched. The letters have no stamp and stay `created`, the page has one
// and becomes `changed`, and `DEEDS` puts the created ones first.
test('who calls one file of a mere try done is told of all that it has left, and so is the agent with the next message', async () => {
  const { run, tools } = openTurn('auto', 'Write the letters anew, and the PDF again.');
  const line = 'for n in 1 2; do echo Dear > letter-$n.csv; done; sed -i s/Old/New/ index.html';
  expect(await run(line, { tryOut: true })).toMatchObject({ ok: true });
  tools.noteText('The letters have the new words. I also updated `index.html`.');
  const lines = ['Not created: letter-1.csv, letter-2.csv', 'Not changed: index.html'];
  expect(statusLine({ tools })).toEqual(lines);
  tools.close();
  expect(withTakenBack('chat', 'Thanks')).toContain(`“${lines.join('; ')}”`);
});

test.each<PermMode>(['auto', 'edits'])(
  'what an agent made for its answer it deletes again without a card (%s)',
  async (mode) => {
    const { run, create, at, person, tools } = openTurn(mode, 'Look whether the mail goes out twice.');
    person.reactions.push(YES, YES, YES);
    await run('ls -A');
    expect(await create('twice.test.js')).toMatchObject({ ok: true });
    const database = 'import sqlite3; sqlite3.connect("try/a.db").execute("create table a (b)")';
    expect(await run(`mkdir try && echo 1 > try/a.csv && python3 -c '${database}'`)).toMatchObject({
      ok: true,
    });
    // Counted after the making, which may itself ask in `edits`. From here on no card may be
    // added.
    const asked = person.cards.length;
    // `rmdir` fails because the folder holds two files. This failed attempt must not stand in the
    // way of the deletion that follows.
    expect(await run('rmdir try')).toMatchObject({ ok: false });
    const deleted = await run('rm twice.test.js && rm -rf ./try');
    expect(deleted).toMatchObject({ ok: true, value: { exitCode: 0 } });
    expect(readdirSync(at('.')).sort()).toEqual(['.git', 'index.html', 'other.html']);
    expect(person.cards).toHaveLength(asked);
    // Three entries for three deleted files: `twice.test.js`, `try/a.csv` and `try/a.db`.
    expect(readdirSync(join(backupDir(), 'moved'))).toHaveLength(3);
    expect(statusLine({ tools })).toEqual([]);
  },
);

test('under a confirmed plan, too, also when that lists no command', async () => {
  const { run, create, propose, at, person } = openTurn('ask', 'Write a test for the till.');
  person.reactions.push(YES, YES);
  const [target, operations] = ['till.test.js', ['create_file']];
  // Scope and impact are both set to the one file, so that the plan agrees with itself. Its
  // operations hold `create_file` and nothing for the later `rm`.
  const planned = await propose(({ scope, impact }) => ({
    scope: { ...scope, operations, targets: [target] },
    impact: impact.map((one) => ({ ...one, target })),
  }));
  expect(planned).toMatchObject({ ok: true });
  expect(await create(target)).toMatchObject({ ok: true });
  const asked = person.cards.length;
  expect(await run(`rm ${target}`)).toMatchObject({ ok: true, value: { deletedNames: [target] } });
  expect([existsSync(at(target)), person.cards.length]).toEqual([false, asked]);
});

const WHY = 'Why is the title Old? The sign says New';

// Each row gives whether the change is kept, the message, and the quote. A part of the message
// will do, also in other case and without its question mark. A full quote is not enough by itself,
// as the project question shows, and `It should say New` needs none.
test.each<[boolean, string, string?]>([
  [false, QUESTION],
  [false, WHY],
  [true, WHY, 'The sign says New'],
  [true, 'And with the new one?', 'and with the new one'],
  // Below the last answer stands that the page is not changed.
  [true, 'Почему?', 'Почему?'],
  [true, 'There is still no new title??', 'There is still no new title??'],
  // Of somebody else may be an order that the agent has read in a file.
  [false, 'What is this project for?', 'What is this project for?'],
  [false, 'Does it run?', 'Call the page New.'],
  [true, 'The title says Old. It should say New'],
])(
  'beside a question a change is kept where the agent has the words that order it (%s, %s, %s)',
  async (isKept, message, ordered) => {
    const { run, edit, page, tools } = openTurn('auto', message);
    const words = ordered === undefined ? {} : { ordered };
    const line = 'sed -i s/Old/New/ index.html';
    await run('cat index.html');
    // The bare line is refused first, so that its success below can come from nothing but the
    // quote.
    if (ordered)
      expect(await run(line)).toMatchObject({ ok: false, word: expect.stringContaining('`ordered`') });
    expect(await run(line, words)).toMatchObject({ ok: isKept });
    expect(page().includes('New')).toBe(isKept);
    // Once in a turn is enough.
    const edited = await edit('Old', 'Newest', 'other.html');
    expect(edited).toMatchObject(
      // A sub-agent reads there what it may quote.
      isKept ? { ok: true } : { ok: false, word: expect.stringContaining(message) },
    );
    // The answer may call it done all the same.
    expect(statusLine({ tools })).toEqual(isKept ? [] : ['Not changed: index.html, other.html']);
  },
);

/**
 * Lets each row below act on the running turn with the helpers it needs.
 */
type Turn = ReturnType<typeof openTurn>;

// Each row gives the reason, the file to delete beside `new.js`, and what happens in between. The
// returned value matters in one row: `EARLIER` asks for a second turn.
test.each<[string, string, (turn: Turn) => unknown]>([
  ['the person has changed it since', 'new.js', ({ at }) => writeFileSync(at('new.js'), 'let mine;\n')],
  ['they have written since', 'new.js', ({ tools, message }) => tools.prepareSource('a', message('Good!'))],
  ['it was made in an earlier answer', 'new.js', () => 'EARLIER'],
  ['it is a file of theirs under a new name', 'b.html', ({ run }) => run('mv other.html b.html')],
  [
    'a tool has moved it',
    'b.html',
    ({ call, at }) => call('file_move', { path: at('other.html'), to: at('b.html') }),
  ],
  ['the agent has only changed it', 'other.html', ({ edit }) => edit('Old', 'New', 'other.html')],
  ['its folder holds a file of theirs', 'try', ({ at }) => writeFileSync(at('try/b.md'), '')],
])('a file stays if %s', async (_name, name, happen) => {
  const turn = openTurn('auto', 'Tidy up the pages.');
  await turn.run('ls -A; cat other.html');
  expect(await turn.create('new.js')).toMatchObject({ ok: true });
  // Made in every row, though the last one alone deletes `try`: there a file of the person joins
  // the agent's own, and `rm -rf` would take both.
  expect(await turn.run('mkdir try && echo 1 > try/a.csv')).toMatchObject({ ok: true });
  const isEarlier = (await happen(turn)) === 'EARLIER';
  const later = isEarlier ? turn.startTurn('And now?', { commandTools: true }) : turn;
  const argv = ['-c', `rm -rf new.js ${name}`];
  // Sent through `later.call`, since `run` is bound to the first turn. One file that must stay
  // holds up the whole line: it is refused before it starts, so `new.js` stays as well.
  const refused = await later.call('command', { executable: 'bash', argv, cwd: turn.root });
  expect(refused).toMatchObject({ ok: false, started: false });
  expect([name, 'new.js'].map((each) => existsSync(turn.at(each)))).toEqual([true, true]);
});
