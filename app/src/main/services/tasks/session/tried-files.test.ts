/*
 * Plays whole turns against a temporary project and checks what the workspace tells the person
 * about files that a turn tried to create, change, move or delete in vain. A typical test goes one
 * way: openChat picks the mode and gives the project, startTurn takes the order, calls make the
 * attempts, noteText records the answer, and statusLine returns the lines to compare. The answers
 * of the person are queued in person.reactions, so they must be pushed before the call that asks
 * for them. The outcome depends on the order, the answer and what lies on the disk at the end, and
 * so the steps within a test cannot be swapped freely.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { setUiLang } from '../../../core/i18n.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { holdWordForOwnTool } from '../../doors/change-door.ts';
import { taskReaders } from '../../engines/turn-task.ts';
import { claudeToolChange } from '../../evidence/changes/agent-change-facts.ts';
import { noteCommandOutput } from '../../evidence/reads/command-receipts.ts';
import { configurePlaces } from '../../files/places.ts';
import type { TaskPlan } from '../contract/task-contract.ts';
import { confirmedTurn, openChat, PAGE, statusLine } from '../testing/turn.ts';
import { firstPaths } from './tried-files.ts';

// The tests below expect real output from sh, make, node and python3 and real files left by them,
// so the worker has to be in place before the first command.
beforeAll(useRealWorker);
// The expected lines are compared word for word in English. The void drops what setUiLang returns,
// because Vitest would take a function returned from this hook as its teardown.
beforeAll(() => void setUiLang('en'));

/**
 * The 95 matters: one test replaces it with 90 to get a text of the same length and file name that
 * is still not the same text.
 */
const NEW = '<title>Rooms</title>\n<p>Linden, 95 in summer and 70 in winter</p>\n';

// One turn fails at three kinds of change, and each kind gets a line of its own: created, changed,
// deleted. No answer is noted here, and the lines come all the same.
test('the person reads which files a turn tried to create or change in vain, whatever the answer says', async () => {
  const { startTurn, at, person, root } = openChat('edits');
  const turn = startTurn('Make a page of our rooms.', { commandTools: true });
  const create = { path: at('rooms.json'), content: '{' };
  const edit = { path: at('index.html'), old_text: 'Old', new_text: 'New' };
  const remove = { executable: 'rm', argv: ['other.html'], cwd: root };
  // The text has no end, and nobody has read the page.
  expect(await turn.call('file_create', create)).toMatchObject({ ok: false });
  expect(await turn.call('file_edit', edit)).toMatchObject({ ok: false });
  expect(await turn.call('command', remove)).toMatchObject({ ok: false });
  // No card was shown for the three calls, so the person has not heard of these failures in any
  // other way than by the lines checked next.
  expect(person.cards).toEqual([]);
  expect(statusLine(turn)).toEqual([
    'Not created: rooms.json',
    'Not changed: index.html',
    'Not deleted: other.html',
  ]);
});

// Both rows make the same failed attempt at rooms.json, and only the answer differs. An answer
// that names prices.json says nothing of the file that was tried, so no line follows; one that
// names rooms.json would mislead without it.
test.each([
  ['The rooms are in `prices.json`.', []],
  ['The rooms are in `rooms.json`.', ['Not created: rooms.json']],
])('a file that never was is missing only where the answer speaks of it: %s', async (said, lines) => {
  const { startTurn, at } = openChat('auto');
  const turn = startTurn('Make a list of our rooms.');
  // The text has no end.
  expect(await turn.call('file_create', { path: at('rooms.json'), content: '{' })).toMatchObject({
    ok: false,
  });
  turn.tools.noteText(said);
  expect(statusLine(turn)).toEqual(lines);
});

// The command is the same in both rows, so the order alone decides. A build that empties its
// folder and then fails has deleted nothing that the person asked for, unless the order was to
// delete. The new hours.md gets no line in either row.
test.each([
  ['Make a page with our opening hours.', 'sh build.sh', []],
  ['Delete both pages.', 'sh build.sh', ['Not deleted: public/a.html, public/b.html']],
])('what a failed build has only cleared away was not to be changed: %s', async (order, build, lines) => {
  const { startTurn, at, root } = openChat('auto');
  execFileSync('git', ['init', '-q'], { cwd: root });
  mkdirSync(at('public'));
  for (const name of ['public/a.html', 'public/b.html']) writeFileSync(at(name), '<p>Hello</p>');
  // The semicolons let the script run on to exit 1 after the pages are gone, so the deletion
  // happens within a command that fails as a whole.
  writeFileSync(at('build.sh'), 'rm public/*; echo "no title"; exit 1');
  execFileSync('git', ['add', '.'], { cwd: root });
  const turn = startTurn(order, { commandTools: true });
  const argv = ['-c', `echo Hours > hours.md && ${build}`];
  expect(await turn.call('command', { executable: 'sh', argv, cwd: root })).toMatchObject({
    value: { files: ['hours.md', 'public/a.html (deleted)', 'public/b.html (deleted)'] },
  });
  expect(statusLine(turn)).toEqual(lines);
});

// The answer names 1.html and 3.html but not 2.html, and yet all three are told, because one loop
// wrote them and they were lost together. The file notes.txt comes from the same command but is
// not told, as the answer does not point to it.
test.each([
  ['The pages are there, from `1.html` to `3.html`.', ['Not created: out/1.html, out/2.html, out/3.html']],
  ['That did not work.', []],
])('of pages that were lost together all are missing, or none: %s', async (said, lines) => {
  const { startTurn, root } = openChat('auto');
  const turn = startTurn('Write a page for each room.', { commandTools: true });
  const line = 'mkdir out; for n in 1 2 3; do echo $n > out/$n.html; done; echo > out/notes.txt; exit 1';
  expect(await turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root })).toMatchObject({
    code: 'TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED',
  });
  turn.tools.noteText(said);
  expect(statusLine(turn)).toEqual(lines);
});

test.each([
  [NEW, []],
  [NEW.replace('95', '90'), ['Not created: site/rooms.html']],
])(
  'a new file whose first folder is not there has its place where the same text came',
  async (text, lines) => {
    const { startTurn, at, root } = openChat('auto');
    const turn = startTurn('Make a page of our rooms.');
    // Enters an ls of the project folder in the turn's read map, as if the agent had looked there
    // before it creates a file. Nothing is run for it.
    noteCommandOutput(turn.readMap, 'ls', root, 'index.html\nother.html\n');
    expect(await turn.call('file_create', { path: at('site/rooms.html'), content: NEW })).toMatchObject({
      code: 'TASK_FILE_PARENT_REQUIRED',
    });
    expect(await turn.call('file_create', { path: at('rooms.html'), content: text })).toMatchObject({
      ok: true,
    });
    turn.tools.noteText('The rooms are in `rooms.html`.');
    expect(statusLine(turn)).toEqual(lines);
  },
);

// Three cases in one call: a path inside the project is cut to its relative part, one in another
// open project starts with the name of that project's folder, and one outside of both keeps its
// full path.
test('a file is named from its own project, and one of another open project with that', () => {
  const [yard, board] = [tempFolder(), tempFolder()];
  // The parent folder of board is an open root as well, and it stands first. The inner root must
  // win nevertheless: if the first match were taken, the second path would begin with the parent's
  // name and not with that of board.
  configurePlaces({ getEnabledRoots: () => [dirname(board), yard, board] });
  const paths = [join(yard, 'a.csv'), join(board, 'lists/a.csv'), '/elsewhere/a.csv'];
  expect(firstPaths(yard, paths)).toBe(`a.csv, ${basename(board)}/lists/a.csv, /elsewhere/a.csv`);
});

// The agent's resultText claims that the page is there, while the create call before it failed.
// The card must carry the line beside that claim, so that the person does not accept the result on
// the agent's word alone.
test('the card that accepts a result says so, too, whatever the agent claims', async () => {
  const { call, at, person } = await confirmedTurn();
  expect(await call('file_create', { path: at('rooms.html'), content: NEW })).toMatchObject({ ok: false });
  person.reactions.push({ option: 1 });
  await call('task_accept', { resultText: 'The page of rooms is there' });
  expect(person.cards.at(-1)?.reviewText).toContain('Not created: rooms.html');
});

// Both roads begin with a card that tells of no changed file, then make one successful change to
// index.html, by an edit or by sed, and ask for a second card. The sentence has to be gone from
// that one.
test.each(['edit', 'command'])(
  'that card tells when no file was changed at all, until a %s changes one',
  async (road) => {
    const { startTurn, person, root } = openChat('ask');
    const turn = startTurn('Give the page a new title.', { commandTools: true });
    person.reactions.push({ option: 0 });
    // The plan must allow both operations, since the same test body runs once with an edit and
    // once with a command.
    await turn.propose(({ scope }) => ({ scope: { ...scope, operations: ['edit_file', 'command'] } }));
    // Queues the person's choice before the call that shows the card, then looks at the newest
    // card. A card without a review text gives undefined, which is neither true nor false, so both
    // checks below also prove that there was a text to read.
    const card = async (resultText: string) => {
      person.reactions.push({ option: 1 });
      await turn.call('task_accept', { resultText });
      return person.cards.at(-1)?.reviewText?.includes('No file was changed in this answer');
    };
    expect(await card('The page has its new title')).toBe(true);
    person.reactions.push({ option: 0 }, { option: 0 });
    noteCommandOutput(turn.readMap, 'cat index.html', root, PAGE);
    const command = { executable: 'sed', argv: ['-i', 's/Old/New/', 'index.html'], cwd: root };
    const made = road === 'edit' ? await turn.edit('Old', 'New') : await turn.call('command', command);
    expect(made).toMatchObject({ ok: true });
    // The two roads need not use up the same number of reactions. What is left over must go, or it
    // would answer the next card in place of the choice that is pushed for it.
    person.reactions.length = 0;
    expect(await card('The page has another title')).toBe(false);
  },
);

// Two failed edits are made good in two ways: the first page by a later edit in the same turn, the
// second by a write that goes past the turn's tools altogether. For the second, only the state of
// the file on the disk can show that nothing is missing.
test('nothing is said of a file that was made after all, in whichever way', async () => {
  const { startTurn, at } = openChat('edits');
  const turn = startTurn('Give the pages new titles.');
  const edit = { path: at('index.html'), old_text: 'Old', new_text: 'New' };
  expect(await turn.call('file_edit', edit)).toMatchObject({ ok: false });
  expect(await turn.edit('Old', 'New')).toMatchObject({ ok: true });
  expect(await turn.call('file_edit', { ...edit, path: at('other.html') })).toMatchObject({ ok: false });
  writeFileSync(at('other.html'), PAGE.replace('Old', 'New'));
  expect(statusLine(turn)).toEqual([]);
});

// The command is refused for want of a plan and is not tried again. Without a plan its files are
// told. Once a plan is confirmed and index.html is edited under it, those lines give way to the
// one on the progress of the task.
test.each([false, true])(
  'what only lacked a plan is told until one is confirmed (%s)',
  async (isConfirmed) => {
    const { startTurn, person, root } = openChat('ask');
    const turn = startTurn('Give the page a new title.', { commandTools: true });
    // The line names more than it is expected to report: old.html is a copy that the next step
    // reads, and /dev/null is no file of the project. Only size.txt and other.html remain to be
    // told.
    const line =
      'cp index.html old.html; wc -c < old.html > size.txt; sed -i s/Old/New/ other.html >/dev/null 2>&1';
    const call = { executable: 'sh', argv: ['-c', line], cwd: root };
    expect(await turn.call('command', call)).toMatchObject({ code: 'TASK_CONFIRMATION_REQUIRED' });
    if (isConfirmed) {
      person.reactions.push({ option: 0 }, { option: 0 });
      await turn.propose();
      expect(await turn.edit('Old', 'New')).toMatchObject({ ok: true });
    }
    const told = isConfirmed
      ? ['Not everything in this task is confirmed yet: 0 of 1.']
      : ['Not created: size.txt', 'Not changed: other.html'];
    expect(statusLine(turn)).toEqual(told);
  },
);

// The draft was made and then renamed outside of the turn, so its absence at the old path is no
// failed creation. The second call fails with an empty path, and without a name there is nothing
// to tell.
test('nor of a new file that was moved since, nor of a call that named none', async () => {
  const { startTurn, at, root } = openChat('edits');
  const turn = startTurn('Make a page of our rooms.');
  noteCommandOutput(turn.readMap, 'ls', root, 'index.html\nother.html\n');
  const draft = { path: at('draft.html'), content: NEW };
  expect(await turn.call('file_create', draft)).toMatchObject({ ok: true });
  renameSync(at('draft.html'), at('rooms.html'));
  expect(await turn.call('file_create', { path: '', content: NEW })).toMatchObject({ ok: false });
  expect(statusLine(turn)).toEqual([]);
});

test('nor of one that the person, asked again, agreed to do without', async () => {
  const { edit, person, tools, propose, message, read } = await confirmedTurn();
  // The edit is not awaited here, because it waits for the person at a card for which no reaction
  // is queued. Awaiting it at once would block the test before the new message can arrive.
  const editing = edit('Old', 'New');
  // The first card belongs to the confirmed plan, so the second is that of the edit. The message
  // has to come after it, while the question is still open.
  await vi.waitFor(() => expect(person.cards).toHaveLength(2));
  tools.prepareSource('attempt', message('No, take the other page.'));
  expect(await editing).toMatchObject({ ok: false });
  tools.reconcileSources();
  // Read after the message has been reconciled: the new proposal names the task and the revision
  // that it builds on, and these have to be the current ones.
  const { selectedTask } = await read();
  person.reactions.push({ option: 0 });
  const instead = ({ scope, impact }: TaskPlan) => ({
    scope: { ...scope, targets: ['other.html'] },
    impact: [{ ...impact[0], target: 'other.html' }],
    expansion: { what: 'Another page', why: 'The person wants it', cost: 'None' },
  });
  const again = { taskId: selectedTask?.taskId, expectedRevision: selectedTask?.revision };
  expect(await propose(instead, again)).toMatchObject({ ok: true });
  // Only the lines on changed files count here. The confirmed plan may still have lines of its own
  // about how far the task is.
  expect(statusLine({ tools }).filter((line) => line.startsWith('Not changed:'))).toEqual([]);
});

// A skip at the card is the person's own decision, and the call returns it as
// TASK_EXECUTION_DECLINED. To tell them afterwards that the file was not changed would only repeat
// what they chose.
test('nor of one that the person refused', async () => {
  const { edit, person, tools } = await confirmedTurn();
  person.reactions.push('skip');
  expect(await edit('Old', 'New')).toMatchObject({ ok: false, code: 'TASK_EXECUTION_DECLINED' });
  expect(statusLine({ tools }).filter((line) => line.startsWith('Not changed:'))).toEqual([]);
});

test('a helper that the agent made and could not delete again, since somebody has changed it, is told', async () => {
  const { startTurn, at, root } = openChat('edits');
  const turn = startTurn('Make a page of our rooms.', { commandTools: true });
  noteCommandOutput(turn.readMap, 'ls', root, 'index.html\nother.html\n');
  const helper = { path: at('helper.js'), content: 'let rooms;\n' };
  expect(await turn.call('file_create', helper)).toMatchObject({ ok: true });
  // The helper now holds a text that the agent did not write, so the rm below is held although the
  // same turn created the file. It stays on the disk, and that is what the line tells.
  writeFileSync(join(root, 'helper.js'), 'mine');
  const remove = { executable: 'rm', argv: ['helper.js'], cwd: root };
  expect(await turn.call('command', remove)).toMatchObject({ ok: false });
  expect(statusLine(turn)).toEqual(['Not deleted: helper.js']);
});

// The command changes the page and writes a report of the test run, and neither is applied. Only
// the page was wanted, so report.txt gets no line.
test('a held change of a command is told, but not the report that its tests left', async () => {
  const { startTurn, root, person } = openChat('edits');
  const turn = startTurn('Give the page the title New.', { commandTools: true });
  person.reactions.push({ option: 0 });
  const line = 'sed -i s/Old/New/ index.html && node --test > report.txt';
  const run = { executable: 'bash', argv: ['-c', line], cwd: root };
  expect(await turn.call('command', run)).toMatchObject({ value: { publication: 'NOT_APPLIED' } });
  expect(statusLine(turn)).toEqual(['Not changed: index.html']);
});

// Three modes with three ways to make evening.md: from another file, from fixed words, and beside
// a picture. In the last row evening.jpg is held too but not told, because the answer names only
// the text file.
test.each([
  ['auto', 'cat morning.md > evening.md'],
  ['ask', 'echo 18:00 > evening.md'],
  ['edits', 'echo 18:00 > evening.md; gzip -c index.html > evening.jpg'],
] as const)(
  'a new file that was held beside tests is missing where the answer speaks of it (%s)',
  async (mode, makes) => {
    const { startTurn, at, root, person } = openChat(mode);
    // Six lines such as "- 8:15 from pier 2 to island 8", where the pier is the rest of 8 divided
    // by 3. The first row copies this file to make the evening.
    const sailings = [8, 9, 10, 11, 12, 13].map(
      (hour) => `- ${hour}:15 from pier ${hour % 3} to island ${hour}\n`,
    );
    writeFileSync(at('morning.md'), sailings.join(''));
    const argv = ['-c', `node --test | grep pass; ${makes}`];
    for (const [said, lines] of [
      ['The evening is in `evening.md`.', ['Not created: evening.md']],
      ['The tests pass.', []],
    ] as const) {
      // Each answer gets a turn of its own, so that the text noted for the first does not count
      // for the second. The command is held again in both.
      const turn = startTurn('Run the tests, and write down the evening.', { commandTools: true });
      person.reactions.push({ option: 0 });
      const { value } = await turn.call('command', { executable: 'bash', argv, cwd: root });
      expect(value).toMatchObject({ stdout: '# pass 0\n' });
      expect(existsSync(at('evening.md'))).toBe(false);
      turn.tools.noteText(said);
      expect(statusLine(turn)).toEqual(lines);
    }
  },
);

// The plan has both.csv as its only target, while the first run would also leave two helper files.
// The second run repeats the line and removes them, so both.csv exists and the helpers are gone on
// purpose. None of the three is missing.
test('a helper that the first run left and the next one cleared away is not told', async () => {
  const { startTurn, root, person } = openChat('ask');
  const turn = startTurn('Give me the figures of both years in one table.', { commandTools: true });
  person.reactions.push(...Array.from({ length: 6 }, () => ({ option: 0 })));
  await turn.propose(({ scope, impact }) => ({
    scope: { ...scope, operations: ['create_file', 'command'], targets: ['both.csv'] },
    impact: [{ ...impact[0], target: 'both.csv' }],
  }));
  const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  const line = 'echo 1 > 2025.csv; echo 2 > 2026.csv; cat 2025.csv 2026.csv > both.csv';
  const told = () => statusLine(turn).filter((each) => each.startsWith('Not created'));
  expect(await run(line)).toMatchObject({ ok: false });
  expect(await run(`${line}; rm 2025.csv 2026.csv`)).toMatchObject({ ok: true });
  expect(told()).toEqual([]);
});

// The first run would remove the whole folder and is held. The second makes lists/1.txt without
// removing anything, so the note survives and the new list is there. Whether the surviving note is
// worth a line depends on whether the order asked for a deletion.
test.each([
  ['Put 200 boxes into each list.', []],
  ['Delete the old lists, and put 200 boxes into each.', ['Not deleted: lists/note.txt']],
])(
  'a note that a script would have deleted by the way is told only where that was ordered: %s',
  async (order, told) => {
    const { startTurn, at, root } = openChat('auto');
    mkdirSync(at('lists'));
    writeFileSync(at('lists/note.txt'), 'For Jutta\n');
    const turn = startTurn(order, { commandTools: true });
    const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
    const split = 'mkdir -p lists; echo 1 > lists/1.txt';
    expect(await run(`rm -r lists; ${split}`)).toMatchObject({ ok: false });
    expect(await run(split)).toMatchObject({ ok: true });
    expect(statusLine(turn)).toEqual(told);
  },
);

// The kind of line follows from the disk, not from the turn's history alone: labels.csv is new in
// this turn, but it exists by the time of the failed renewal, so it is told as not changed and not
// as not created.
test('a list that a first run has made and a later one should have renewed is told as not changed', async () => {
  const { startTurn, root, person } = openChat('edits');
  const turn = startTurn('Make the labels.', { commandTools: true });
  person.reactions.push({ option: 0 }, { option: 0 }, { option: 0 });
  const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  await run('ls -a');
  expect(await run('echo Cake > labels.csv')).toMatchObject({ ok: true });
  expect(statusLine(turn)).toEqual([]);
  const renew = 'echo Gift box > labels.csv';
  expect(await run(`${renew}; sed -i s/Old/New/ index.html`)).toMatchObject({ ok: false });
  expect(statusLine(turn)).toEqual(['Not changed: index.html, labels.csv']);
});

// A failed edit stands both before and after the one that worked. Neither is told, because one
// successful edit is enough for the page to count as changed.
test('of a page that has changed the person reads nothing, whichever of its edits found no place', async () => {
  const turn = openChat('edits').startTurn('Give the page a new title.');
  expect(await turn.edit('missing', 'Newest')).toMatchObject({ ok: false });
  expect(await turn.edit('Old', 'New')).toMatchObject({ ok: true });
  expect(await turn.edit('missing', 'Newest')).toMatchObject({ ok: false });
  expect(statusLine(turn)).toEqual([]);
});

// The move goes to other.html, which the project already has, and fails. The edit that follows
// settles a change of the page but not its move, so a success of one kind must not wipe out a
// failure of another.
test('a page that was to move, and was only edited since, is told as not moved', async () => {
  const { startTurn, at } = openChat('edits');
  const turn = startTurn('Call the page start.html.');
  const move = { path: at('index.html'), to: at('other.html') };
  expect(await turn.call('file_move', move)).toMatchObject({ ok: false });
  expect(await turn.edit('Old', 'New')).toMatchObject({ ok: true });
  expect(statusLine(turn)).toEqual(['Not moved: index.html']);
});

// Several failed commands run in one turn, with a look at the lines in between. Each look gives
// only what is new: the photo is not repeated with the rooms, nor the rooms with the last two.
test('a photo or another file that no command can bring is told, but not what only tests left', async () => {
  const { startTurn, at, root, person } = openChat('edits');
  // A test that passes, so that node ends with success and the && goes on to write coverage.jpg.
  // That file comes from a line that ran tests and was not ordered, so it is left out.
  writeFileSync(at('page.test.js'), "require('node:test').test('loads', () => undefined);\n");
  const turn = startTurn('Put the photo into the project.', { commandTools: true });
  person.reactions.push(...Array.from({ length: 4 }, () => ({ option: 0 })));
  const run = (line: string) => turn.call('command', { executable: 'bash', argv: ['-c', line], cwd: root });
  const refused = { code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE' };
  // The quotes keep the space and the brackets within one file name, and the line has to give that
  // name whole.
  expect(await run("gzip -c index.html > 'photo (1).jpg'")).toMatchObject(refused);
  expect(await run('node --test && gzip -c index.html > coverage.jpg')).toMatchObject(refused);
  expect(statusLine(turn)).toEqual(['Not created: photo (1).jpg']);
  // The page that the same command wrote stays away with its picture.
  expect(await run('echo Rooms > rooms.html; gzip -c index.html > rooms.jpg')).toMatchObject(refused);
  expect(statusLine(turn)).toEqual(['Not created: rooms.jpg, rooms.html']);
  await run('cat index.html; sed -i s/Old/New/ index.html && rm other.html');
  expect(statusLine(turn)).toEqual(['Not changed: index.html', 'Not deleted: other.html']);
});

test('data that git ignores is told when a command replaced it in vain, but not when it was only opened', async () => {
  const { startTurn, at, root, person } = openChat('edits');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), '*.db\n');
  writeFileSync(at('votes.db'), 'Linden,95\n');
  const turn = startTurn('Take the new votes.', { commandTools: true });
  person.reactions.push({ option: 0 }, { option: 0 }, { option: 0 });
  const run = (line: string) => turn.call('command', { executable: 'bash', argv: ['-c', line], cwd: root });
  // The <> operator opens the file for reading and writing, but cat only reads it. Opening a file
  // for writing is therefore not enough to be told as a change.
  expect(await run('cat <> votes.db')).toMatchObject({ ok: true });
  expect(statusLine(turn)).toEqual([]);
  expect(await run('echo Linden,70 > votes.db')).toMatchObject({ ok: false });
  expect(statusLine(turn)).toEqual(['Not changed: votes.db']);
  // From here on votes.db is no longer ignored, while all that lies in out is. The next command
  // puts one new file and one copy there, and both must be told as not created.
  writeFileSync(at('.gitignore'), 'out/\n');
  expect(await run('mkdir out; echo 1 > out/sums.db; cp votes.db out/old.db')).toMatchObject({ ok: false });
  expect(statusLine(turn)).toEqual(['Not created: out/sums.db, out/old.db']);
});

test('data that a script changed without a plan are told by name, also after a plan for something else', async () => {
  const { startTurn, at, root, person } = openChat('ask');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'data/\n');
  mkdirSync(at('data'));
  writeFileSync(at('data/items.json'), '["old"]');
  writeFileSync(at('renew.sh'), 'echo \'["new"]\' > data/items.json');
  // Starts a fresh turn with the same order and script each time, so that the two calls differ
  // only in what the chat has been through. The result lists the ignored data file under
  // unkeptFiles, and the lines must name it as well.
  async function toldOfRenewing() {
    const turn = startTurn('Renew the items, please.', { commandTools: true });
    person.reactions.push({ option: 0 });
    const run = { executable: 'sh', argv: ['renew.sh'], cwd: root };
    expect(await turn.call('command', run)).toMatchObject({ value: { unkeptFiles: ['data/items.json'] } });
    return statusLine(turn);
  }
  expect(await toldOfRenewing()).toEqual(['Not changed: data/items.json']);
  const turn = startTurn('Give the page a new title.');
  // Empties the queue and leaves exactly one reaction for the plan. That plan is about the title
  // of the page, so it must not silence the line on the data in the turn after it.
  person.reactions.splice(0, Number.POSITIVE_INFINITY, { option: 0 });
  expect(await turn.propose()).toMatchObject({ ok: true });
  expect(await toldOfRenewing()).toEqual(['Not changed: data/items.json']);
});

// The script is the same in both rows and deletes an ignored file. Only an order that itself
// speaks of removing pages makes the deletion something that the person is waiting for.
test.each([
  ['Run the release and say if all is green.', []],
  ['Run the release, it removes the old pages.', ['Not deleted: dist/old.js']],
])('what a script clears away without a plan is told only to who wants that: %s', async (order, lines) => {
  const { startTurn, at, root, person } = openChat('ask');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'dist/\n');
  mkdirSync(at('dist'));
  writeFileSync(at('dist/old.js'), 'old();');
  writeFileSync(at('release.sh'), 'rm dist/old.js');
  const turn = startTurn(order, { commandTools: true });
  person.reactions.push({ option: 0 });
  await turn.call('command', { executable: 'sh', argv: ['release.sh'], cwd: root });
  expect(statusLine(turn)).toEqual(lines);
});

// The order and the answer decide together. Talk of passing tests or a working build asks for no
// output, so nothing is told. An answer that calls the page built, or an order to build the app as
// in the Russian row, makes the old dist folder worth a line. A report that the answer names is
// told by its own path.
test.each([
  ['Make the title green.', 'It is green, and the tests pass.', []],
  ['I took the rename back. Is all as before? Check that the build works.', 'Yes, the build works.', []],
  ['Make the title green.', 'The new page is built.', ['Not changed: apps/web/dist']],
  ['Собери приложение, пожалуйста.', 'Готово.', ['Not changed: apps/web/dist']],
  [
    'Run the tests.',
    'The report is in `apps/web/dist/tests.html`.',
    ['Not created: apps/web/dist/tests.html'],
  ],
])(
  'after “%s” and “%s” the person reads what a test or a build has left only in its copy: %j',
  async (order, said, lines) => {
    const { startTurn, at, root } = openChat('auto');
    execFileSync('git', ['init', '-q', root]);
    writeFileSync(at('.gitignore'), 'dist/\n');
    mkdirSync(at('apps/web/dist'), { recursive: true });
    writeFileSync(at('apps/web/dist/index.js'), 'old();\n');
    writeFileSync(at('apps/web/.env'), 'SERVER=https://shop.example\n');
    writeFileSync(at('apps/web/page.ts'), 'ask(import.meta.env.SERVER);\n');
    // The tee writes index.js and also prints the text, which the test target sends on to
    // tests.html. A test run thus touches two files in dist, but the last row expects only the one
    // that the answer names.
    const make = 'cd apps/web/dist; echo "next();" | tee index.js';
    writeFileSync(at('Makefile'), `build:\n\t${make}\ntest:\n\t${make} > tests.html\n`);
    const turn = startTurn(order, { commandTools: true });
    // Only the order "Run the tests." contains the word test, so the last row runs that target and
    // the other four run build. A new row has to be worded with this in mind.
    const argv = [order.includes('test') ? 'test' : 'build'];
    expect(await turn.call('command', { executable: 'make', argv, cwd: root })).toMatchObject({ ok: true });
    turn.tools.noteText(said);
    expect(statusLine(turn)).toEqual(lines);
  },
);

// The answer gives the bare name days.svg, and the line adds the folder where it was tried. In the
// last row a second command writes the picture after all, so the same answer is true and needs no
// line.
test.each([
  ['The chart is ready: `days.svg`.', '', ['Not created: reports/days.svg']],
  ['It could not be drawn.', '', []],
  ['The chart is ready: `days.svg`.', 'echo "<svg/>" > reports/days.svg', []],
])('after a line that failed at its end, %j and then `%s` the person reads %j', async (said, more, lines) => {
  const { startTurn, at, root } = openChat('auto');
  mkdirSync(at('reports'));
  const turn = startTurn('On which days do most people come? Make me a chart.', { commandTools: true });
  const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  // The picture is written before the && and the failure comes after it. The line fails as a
  // whole, and so the finished picture is lost along with run.log, which no row expects to be
  // told.
  expect(await run('echo "<svg/>" > reports/days.svg && node missing.js > run.log')).toMatchObject({
    ok: false,
  });
  if (more) expect(await run(more)).toMatchObject({ ok: true });
  turn.tools.noteText(said);
  expect(statusLine(turn)).toEqual(lines);
});

test('of a build that is held with its report the person reads what is missing', async () => {
  const { startTurn, at, root } = openChat('auto');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'dist/\n');
  writeFileSync(at('.env'), 'SERVER=https://shop.example\n');
  writeFileSync(at('page.ts'), 'ask(import.meta.env.SERVER);\n');
  writeFileSync(at('Makefile'), 'build:\n\tmkdir dist; echo "next();" > dist/index.js\n');
  writeFileSync(at('report.sh'), 'echo 1 > dist/report.csv');
  const turn = startTurn('Build the page, and make the report.', { commandTools: true });
  const argv = ['-c', 'make build && sh report.sh'];
  expect(await turn.call('command', { executable: 'sh', argv, cwd: root })).toMatchObject({ ok: false });
  // Looks only for the report in the joined lines and leaves open what else is said about the
  // build. The report is what the person ordered beyond the build itself.
  expect(statusLine(turn).join()).toContain('dist/report.csv');
});

test('who hears that it works again reads that a link among the libraries is still the old one', async () => {
  const { startTurn, at, root } = openChat('auto');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'node_modules/\n');
  mkdirSync(at('node_modules/.vite'), { recursive: true });
  writeFileSync(at('Makefile'), 'check:\n\techo 1 > node_modules/.vite/results.json\n');
  const turn = startTurn('Get the check working, please.', { commandTools: true });
  const run = async (line: string, answer = '') => {
    const { value } = await turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
    turn.tools.noteText(answer);
    return [value, statusLine(turn)];
  };
  const dropped = expect.objectContaining({ droppedFiles: ['node_modules/'] });
  // The check writes only into .vite inside the libraries. This is neither listed as dropped nor
  // told, so an everyday cache file does not raise a line.
  expect(await run('make check')).toEqual([
    expect.not.objectContaining({ droppedFiles: expect.anything() }),
    [],
  ]);
  // Now a link is added among the libraries as well, and the result lists the folder as dropped.
  // The line names node_modules as a whole and not the single link.
  expect(await run('ln -s ../rolls node_modules/rolls && make check')).toEqual([
    dropped,
    ['Not changed: node_modules'],
  ]);
  const answer = 'It works. Run `npm install` once.';
  // The link has another name, so it is a new one and is dropped again. This time the answer
  // itself tells the person to install the libraries, and the line stays away.
  expect(await run('ln -s ../rolls node_modules/buns && make check', answer)).toEqual([dropped, []]);
});

// The script has three effects that must be kept together: a row in log.csv, an entry in the
// database and the removal of the export. The database lies once beside the script and once in an
// ignored folder, since both places have to work.
test.each(['seen.db', 'cache/seen.db'])(
  'a script that adds an export and notes that in %s does so only once',
  async (seen) => {
    const { startTurn, at, root, told } = openChat('auto');
    execFileSync('git', ['init', '-q', root]);
    writeFileSync(at('.gitignore'), 'inbox/\ncache/\nseen.db\n');
    for (const folder of ['inbox', 'cache']) mkdirSync(at(folder));
    writeFileSync(at('inbox/7.csv'), 'cow,kg\n12,31\n');
    writeFileSync(at('log.csv'), 'cow,kg\n');
    writeFileSync(
      at('add.py'),
      `import glob, os, sqlite3
db = sqlite3.connect('${seen}')
db.execute('create table if not exists seen (name)')
for name in glob.glob('inbox/*.csv'):
    rows = open(name).readlines()[1:]
    open('log.csv', 'a').writelines(rows)
    db.execute('insert into seen values (?)', (name,))
    os.remove(name)
db.commit()
print(db.execute('select count(*) from seen').fetchone()[0], 'seen')`,
    );
    const turn = startTurn('Run add.py, please.', { commandTools: true });
    const add = () => turn.call('command', { executable: 'python3', argv: ['add.py'], cwd: root });
    // The second run proves that all was kept. It finds no export and counts the one entry again.
    // Had the export come back, it would print "2 seen" and log.csv would have the row twice; had
    // the database been lost, it would print "0 seen".
    for (const _ of ['first', 'again'])
      expect(await add()).toMatchObject({ ok: true, value: { stdout: '1 seen\n' } });
    expect(readFileSync(at('log.csv'), 'utf8')).toBe('cow,kg\n12,31\n');
    expect(readdirSync(at('inbox'))).toEqual([]);
    const [line = ''] = told;
    // Takes the file name and the folder of the copy out of the line that the person was told. The
    // copy is then read from there, so the test proves that the promise in the line holds and not
    // merely that it was made.
    const [, name, folder = ''] = /^Deleted: (.+)\. A copy stays in (.+)$/.exec(line) ?? [];
    const [copy = ''] = readdirSync(folder).filter((each) => each.endsWith('_7.csv'));
    expect([name, readFileSync(join(folder, copy), 'utf8')]).toEqual(['inbox/7.csv', 'cow,kg\n12,31\n']);
  },
);

test('of several files the card names first those that a script deletes', async () => {
  const { startTurn, at, root, person } = openChat('edits');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'inbox/\n');
  writeFileSync(at('clean.sh'), 'echo 1 > all.csv; rm inbox/*');
  mkdirSync(at('inbox'));
  for (const day of [7, 8, 9]) writeFileSync(at(`inbox/${day}.csv`), 'kg\n');
  const turn = startTurn('Run clean.sh, please.', { commandTools: true });
  person.reactions.push({ option: 0 }, { option: 1 });
  const clean = { executable: 'sh', argv: ['clean.sh'], cwd: root };
  expect(await turn.call('command', clean)).toMatchObject({ ok: false });
  // The script writes all.csv before it deletes anything, but the card must turn that order round:
  // first the three files that the person would lose, then the new one.
  const named = [
    ...[7, 8, 9].map((day) => `${at(`inbox/${day}.csv`)} (yours, is deleted)`),
    `${at('all.csv')} (new)`,
  ];
  expect(person.cards.at(-1)?.detail).toBe(named.join('\n'));
  // The second reaction turned the card down, and all three files are still there. The script's
  // deletions must not have reached the project before that answer.
  expect(readdirSync(at('inbox'))).toEqual(['7.csv', '8.csv', '9.csv']);
});

test('the letter with words of the person stands on the card above those that only agents wrote and that go', async () => {
  const { startTurn, at, root, person } = openChat('edits');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'out/\n');
  // The number of arguments goes into each letter. The first run has four, so the text is "%PDF 4
  // %%EOF"; the later call with 3 and 4 has two and writes "%PDF 2 %%EOF". Letter 3 is therefore
  // really changed and not just written again.
  writeFileSync(at('write.sh'), 'mkdir -p out; for n in $@; do printf "%%PDF $# %%%%EOF" > out/$n.pdf; done');
  writeFileSync(at('again.sh'), 'rm out/1.pdf out/2.pdf; sh write.sh 3 4');
  const turn = startTurn('Write the letters, please.', { commandTools: true });
  const run = (...argv: string[]) => turn.call('command', { executable: 'sh', argv, cwd: root });
  person.reactions.push(...Array.from({ length: 4 }, () => ({ option: 0 })));
  expect(await run('write.sh', '1', '2', '3', '4')).toMatchObject({ ok: true });
  writeFileSync(at('out/4.pdf'), '%PDF mine %%EOF');
  expect(await run('again.sh')).toMatchObject({ ok: true });
  const names = person.cards.at(-1)?.detail.split('\n');
  // Letter 4 holds the person's text and would be replaced, so it comes first, even before the
  // deleted letter 1. The last two places are left open, as their order is not what is tested.
  expect(names).toEqual([
    `${at('out/4.pdf')} (yours)`,
    expect.stringMatching(/1.pdf \(is deleted\)$/),
    expect.anything(),
    expect.anything(),
  ]);
});

test('who lets an agent work by itself is still asked before a script that it has just written deletes their files', async () => {
  const { startTurn, at, root, person } = openChat('auto');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'letters/\n');
  mkdirSync(at('letters'));
  for (const name of ['aunt.md', 'bank.md']) writeFileSync(at(`letters/${name}`), 'Dear\n');
  const turn = startTurn('Tidy up, please.', { commandTools: true });
  const run = (line: string) => turn.call('command', { executable: 'bash', argv: ['-c', line], cwd: root });
  await run('ls -a');
  // The printf turns \n and \t into a line break and a tab, which make requires before a command.
  // Writing this file shows no card in the mode auto; the question comes only when the rule is
  // about to delete a file.
  expect(await run("printf 'clean:\\n\\trm letters/aunt.md\\n' > Makefile")).toMatchObject({ ok: true });
  expect(person.cards).toEqual([]);
  person.reactions.push({ option: 1 });
  expect(await run('make clean')).toMatchObject({ ok: false });
  // The card names just the letter that the rule removes and is marked as one that deletes. It is
  // the only card of the turn, and the refusal leaves both letters in place.
  expect(person.cards).toMatchObject([{ detail: at('letters/aunt.md'), deletes: true }]);
  expect(readdirSync(at('letters'))).toEqual(['aunt.md', 'bank.md']);
});

test("a deletion and a move in the agent's own patch are told", () => {
  const { startTurn, at } = openChat('edits');
  const { tools, readMap } = startTurn('Tidy up the pages.');
  // A target of null stands for a deletion and a path for a move. The list has the deletion first,
  // but the lines come in their own order, with the move before it.
  const documentMoves = [
    { from: at('other.html'), to: null },
    { from: at('index.html'), to: at('start.html') },
  ];
  const asked = { ...taskReaders(tools, 'FILE_CHANGE', {}), changes: [], documentMoves };
  holdWordForOwnTool({ providerId: 'codex', requestId: 'turn', readMap, ...asked });
  expect(statusLine({ tools })).toEqual(['Not moved: index.html', 'Not deleted: other.html']);
});

test("a file that was to lie elsewhere among the person's files is told, but not a helper in a temporary folder", async () => {
  const { startTurn } = openChat('edits');
  const turn = startTurn('Save the opening hours on my desktop.');
  // Both paths lie in the home folder outside of the open projects. The tests count on the calls
  // being held, so nothing is written there.
  const [hours, rooms] = ['hours.txt', 'rooms.txt'].map((name) => join(homedir(), 'No desktop', name));
  const { tools, readMap } = turn;
  const asked = taskReaders(tools, 'FILE_CHANGE', {});
  // Both files are held with the same word about open projects, but only the one in the home
  // folder is told later. A helper in the temporary folder is no result that the person would look
  // for.
  for (const file_path of [hours, join(tmpdir(), 'helper.js')]) {
    const change = claudeToolChange('Write', { file_path, content: NEW });
    const fields = { providerId: 'claude', requestId: 'turn', readMap, change, ...asked };
    expect(holdWordForOwnTool(fields)).toContain('open projects');
  }
  expect(await turn.call('file_create', { path: rooms, content: NEW })).toMatchObject({ ok: false });
  // The write by the agent's own tool and the failed file_create end up in one line. The paths are
  // given in full because they belong to no open project.
  expect(statusLine(turn)).toEqual([`Not created: ${hours}, ${rooms}`]);
});

test("an edit by the agent's own tool is held with its word also while the task memory is damaged", () => {
  const { startTurn, at, data } = openChat('edits');
  // The damaged memory must be on the disk before startTurn, so that the turn already begins with
  // it. The edit has to be held even then, with a word that names the tool to use instead.
  mkdirSync(join(data, 'task-memory'), { recursive: true });
  writeFileSync(join(data, 'task-memory/tasks.jsonl'), 'damaged\n{}\n');
  const { tools, readMap } = startTurn();
  const input = { file_path: at('index.html'), old_string: 'Old', new_string: 'New' };
  const change = claudeToolChange('Edit', input);
  const readers = taskReaders(tools, 'FILE_CHANGE', {});
  const fields = { providerId: 'claude', requestId: 'turn', readMap, change, ...readers };
  expect(holdWordForOwnTool(fields)).toContain('varnolt_file_edit');
});
