// In the modes that edit, the person's message is the task, and no plan is asked of it.
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { Paragraph } from 'docx';
import { beforeAll, expect, test, vi } from 'vitest';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { createReadMap, type ReadMap } from '../../evidence/reads/agent-read-map.ts';
import { followBranch, followChanges, noteTurnEnd, withTakenBack } from '../../evidence/reads/taken-back.ts';
import { madeGoodBy } from '../../evidence/turn/made-good.ts';
import { configureDocReaders } from '../../files/index.ts';
import { documentReaders } from '../../files/testing/document-readers.ts';
import { docxWith } from '../../files/testing/documents.ts';
import type { ActionRecorder, TaskPlan } from '../contract/task-contract.ts';
import { confirmedTurn, openChat, PAGE, statusLine } from '../testing/turn.ts';

beforeAll(useRealWorker);

/**
 * Stands for a press on the first option of a card. Pushed to `person.reactions` before a call, it
 * answers a card that comes later; handed to `person.react`, it answers one that is already
 * waiting.
 */
const YES = { option: 0 };

test('the plan that was made of a message is none that the person confirmed', async () => {
  const chat = openChat('edits');
  // In this mode the edit makes a task out of the first message with no plan. That leaves a task
  // behind which the next turn, in the mode ask, finds as `selectedTask`.
  await chat.startTurn().edit('Old', 'New');
  chat.setMode('ask');
  const turn = chat.startTurn('Call it Bakery.');
  const { taskId, revision: expectedRevision, sources = [] } = (await turn.read()).selectedTask ?? {};
  // Two answers are queued because the mode ask shows one card for the plan and another for the
  // change itself. With one YES the last edit would be left without an answer.
  chat.person.reactions.push(YES, YES);
  // Keeps the first requirement as proposed but lets it refer to every source of the selected
  // task, so the new revision leaves none of its messages without a requirement.
  function serveAll({ requirements: [one] }: TaskPlan) {
    return { requirements: [{ ...one, sourceRefs: sources.map(({ sourceId }) => sourceId) }] };
  }
  expect(await turn.propose(serveAll, { taskId, expectedRevision })).toMatchObject({ ok: true });
  expect(chat.person.cards[0]?.reviewText).not.toContain('AUTONOMY');
  expect(await turn.edit('New', 'Bakery')).toMatchObject({ ok: true });
});

test('in the mode edits the message is the task: no card and no status, also after a second message or an answer', async () => {
  const chat = openChat('edits');
  // The 16,383 letters fill the places 0 to 16,382, so the two UTF-16 halves of the emoji stand at
  // 16,383 and 16,384. A cut after 16,384 units would part them. The message also ends in a lone
  // half, which has no UTF-8 form of its own. The edits below must succeed with such a text as
  // their task.
  const turn = chat.startTurn(`${'x'.repeat(16_383)}😀 and half of one: \ud83d`);
  // `slice(8)` takes off the prefix `varnolt_`, which has eight characters. `toEqual` fixes the
  // whole list and its order, so a tool for proposing or accepting a plan would fail the test
  // here.
  expect(turn.tools.specs().map(({ name }) => name.slice(8))).toEqual([
    'task_question',
    'file_edit',
    'file_create',
    'file_move',
    'file_mkdir',
    'file_recover',
  ]);
  // Both edits start before either has an answer, and each needs the task of the message. The
  // count of CREATE entries further down shows that they share one and do not make two.
  expect(await Promise.all([turn.edit('Old', 'One'), turn.edit('Old', 'One', 'other.html')])).toMatchObject([
    { ok: true },
    { ok: true },
  ]);
  // A message that arrives in a running turn holds changes back from `prepareSource` until
  // `reconcileSources`. The same edit is refused between the two calls and succeeds after them, so
  // the order of these lines is what is tested.
  turn.tools.prepareSource('attempt', chat.message('Rather call it Two.'));
  expect(await turn.edit('One', 'Two')).toMatchObject({ code: 'TASK_SOURCE_RECEIPTS_PENDING' });
  turn.tools.reconcileSources();
  expect(await turn.edit('One', 'Two')).toMatchObject({ ok: true });
  expect(chat.person.cards).toEqual([]);

  const question = {
    id: 'q',
    question: 'The password?',
    recommendation: 'Type it',
    options: [],
    isSecret: true,
  };
  chat.person.reactions.push({ words: 'hunter22' });
  // `expect.poll` repeats the call with the same question id until its value holds the answer, so
  // the test does not depend on the first call bringing it already.
  await expect
    .poll(async () => (await turn.call('task_question', question)).value)
    .toMatchObject({ answer: 'hunter22' });
  expect(await turn.edit('Two', 'Three')).toMatchObject({ ok: true });
  // The secret has to reach the agent, as the poll above has shown, and still must not be written
  // to the journal, where it would outlast the turn.
  expect(chat.journal()).not.toContain('hunter22');
  expect(chat.journal().match(/"type":"CREATE/g)).toHaveLength(1);
  // Four changes count: Old to One in each of the two pages, then One to Two and Two to Three in
  // index.html. The edit that was refused while the second message was pending is not among them.
  expect([turn.tools.completionState()?.taskState, turn.tools.taskChangeCount(), statusLine(turn)]).toEqual([
    'NONE',
    4,
    [],
  ]);
});

test('a change that gave way to the next message, and never came, is told below the answer', async () => {
  const chat = openChat('edits');
  const { tools, turnSteps, edit } = chat.startTurn();
  tools.prepareSource('attempt', chat.message('And call the other page Two.'));
  const refused = await edit('Old', 'One');
  // The arguments repeat those of the refused edit, path included, since `madeGoodBy` gets the
  // call as text and the status line later names the file from it.
  const args = JSON.stringify({ path: chat.at('index.html'), old_text: 'Old', new_text: 'One' });
  const call = {
    name: 'varnolt_file_edit',
    args,
    target: chat.at('index.html'),
    word: 'HELD_BY_DOOR',
  } as const;
  // Notes the refused call together with its answer in the steps of the turn. A later success
  // makes up for it only where it concerns the same change: the edit below goes to other.html, so
  // index.html is still owed and is named in the status.
  madeGoodBy(turnSteps, 'a', call, JSON.stringify(refused));
  tools.reconcileSources();
  expect(await edit('Old', 'Two', 'other.html')).toMatchObject({ ok: true });
  expect(statusLine({ tools })).toEqual(['Правка не внесена, так как вы написали: index.html']);
});

test('in the mode edits a later message is told of a change that was cut short, and undoes it', async () => {
  const { startTurn, person, at, data } = openChat('edits');
  const docs = { path: at('docs') };
  const first = startTurn();
  // The result never reaches the journal, and the batch never its end.
  await first.tools.ensureMessageTask();
  // `ensureMessageTask` has to run first, since the spy needs a recorder that exists. With
  // `finish` answering false, the folder is made on the disk while its result is not recorded.
  vi.spyOn(first.tools.recorder() as ActionRecorder, 'finish').mockReturnValue(false);
  await first.call('file_mkdir', docs);
  const records = join(data, 'edit-backups/transactions');
  const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
  // Turns the record of the finished batch back into one that stopped in the middle of its commit.
  // The folder itself stays on the disk, so there is something to undo.
  writeFileSync(record, readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING'));

  person.reactions.push(YES);
  // This turn comes from another message than the one that made the folder, so the recovery needs
  // the person's word. That is the one card counted below.
  expect(await startTurn().call('file_recover', docs)).toMatchObject({ ok: true, value: { restored: true } });
  expect([existsSync(docs.path), person.cards.length]).toEqual([false, 1]);

  // Now the undoing itself looks cut short. A further turn may not make the folder over such a
  // record: it is refused, and the text names the tool that recovers, so that the agent knows its
  // next step.
  writeFileSync(record, readFileSync(record, 'utf8').replace('ROLLED_BACK', 'ROLLING_BACK'));
  expect(await startTurn().call('file_mkdir', docs)).toMatchObject({
    code: 'TASK_BATCH_RECOVERY_AUTHORITY_REQUIRED',
    text: expect.stringContaining('varnolt_file_recover'),
  });
});

test('work that goes on after a crash takes its own half of a change back, asks nobody, and says which files', async () => {
  const { startTurn, bindingOf, person, at, data } = openChat('edits');
  const { userSource } = bindingOf();
  const docs = { path: at('docs') };
  // Each turn started here carries the same `userSource`, which makes it a continuation of the
  // same work and not a new message. Starting the turn and making the call are kept apart, so that
  // one turn can call several times.
  function mkdir() {
    const turn = startTurn(undefined, { userSource });
    return () => turn.call('file_mkdir', docs);
  }
  expect(await mkdir()()).toMatchObject({ ok: true });
  const records = join(data, 'edit-backups/transactions');
  const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
  writeFileSync(record, readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING'));

  const again = mkdir();
  const told = { code: 'TASK_BATCH_ROLLED_BACK', fields: { rule: expect.stringContaining(docs.path) } };
  // Both calls meet the unfinished batch at once. Neither makes the folder: each is told that the
  // batch was rolled back, and which path that concerned. Were one of them to go on and create it,
  // the check that the folder is gone would fail. The third call then starts from a clean state
  // and succeeds.
  expect(await Promise.all([again(), again()])).toMatchObject([told, told]);
  expect(existsSync(docs.path)).toBe(false);
  expect(await again()).toMatchObject({ ok: true });
  expect(person.cards).toEqual([]);
});

test('in the mode edits an empty file is filled, and a refusal without a guard still says what to do', async () => {
  const { startTurn, at, page, root } = openChat('edits');
  const { call, edit } = startTurn(undefined, { commandTools: true });
  writeFileSync(at('empty.txt'), '');
  // An empty `old_text` stands for the whole content of an empty file. Once the file holds text,
  // the same empty string no longer says which place is meant, and the second edit is refused.
  expect(await edit('', 'Text\n', 'empty.txt')).toMatchObject({ ok: true });
  expect(page('empty.txt')).toBe('Text\n');
  expect(await edit('', 'More', 'empty.txt')).toMatchObject({ code: 'TASK_FILE_PREFLIGHT_FAILED' });
  // Each row pairs a call that must fail with the words that help the agent on: a missing parent
  // folder leads to the tool that makes it, the project root exists already, a relative `cwd` must
  // become absolute, and an existing folder outside the projects is still refused.
  for (const [tool, input, word] of [
    ['file_create', { path: at('a/b.txt'), content: 'b' }, 'varnolt_file_mkdir'],
    ['file_mkdir', { path: root }, 'already there'],
    ['command', { executable: 'ls', argv: [], cwd: '.' }, 'absolute path'],
    ['command', { executable: 'ls', argv: [], cwd: '/usr' }, 'open projects'],
  ] as const)
    expect((await call(tool, input)).word).toContain(word);
});

test('only folders that an agent may work in are told as named like its new one', async () => {
  const { startTurn, at } = openChat('edits');
  // Both folders resemble a name made below: `workflow` is like `workflows`, and `.git` is like
  // `.github`. The first is mentioned in the answer, the second is not, and its call returns no
  // word at all.
  for (const name of ['.git', 'workflow']) mkdirSync(at(name));
  const { call } = startTurn();
  expect((await call('file_mkdir', { path: at('workflows') })).word).toMatch(/named like .*: workflow\./);
  const made = await call('file_mkdir', { path: at('.github') });
  expect([made.ok, made.word]).toEqual([true, undefined]);
});

test.each(['edits', 'auto'] as const)(
  'in the mode %s a change outside the projects is refused without a word of plans, which nobody could propose',
  async (mode) => {
    const { startTurn, at } = openChat(mode);
    const { call } = startTurn(undefined, { commandTools: true, commandNetwork: true });
    // One path is absolute and lies elsewhere, the other is relative and so belongs to no project.
    // With four tools that makes eight refusals in each mode. In the move the source lies inside
    // the project, so the target alone must be enough to refuse it.
    for (const path of ['/srv/other/a.md', 'a.md'])
      for (const [tool, input] of [
        ['file_edit', { path, old_text: 'a', new_text: 'b' }],
        ['file_create', { path, content: 'a' }],
        ['file_mkdir', { path }],
        ['file_move', { path: at('index.html'), to: path }],
      ] as const) {
        const refused = await call(tool, input);
        expect(refused).toMatchObject({ ok: false, word: expect.stringContaining('open projects') });
        expect(JSON.stringify(refused)).not.toMatch(/propose|plan/);
      }
  },
);

test('after a question in the mode edits, the next message in the mode ask is asked for a plan', async () => {
  const { startTurn, setMode } = openChat('edits');
  // A message that only asks is no order to change anything, so even the mode that needs no plan
  // refuses the edit. The code differs from the one below, where an order was given but a
  // confirmed plan is lacking.
  expect((await startTurn('What is this page for?').edit('Old', 'New')).code).toBe('TASK_MESSAGE_ONLY_ASKS');
  setMode('ask');
  expect((await startTurn('Call it Bakery.').edit('Old', 'New')).code).toBe('TASK_CONFIRMATION_REQUIRED');
});

test('a confirmed plan can be accepted although the person has changed to the mode edits since', async () => {
  const { setMode, person, call, edit, tools, message } = await confirmedTurn();
  setMode('edits');
  person.reactions.push(YES);
  // The plan was confirmed in the mode ask, and acceptance belongs to that plan. The change of
  // mode must therefore not take the tool away before the next message arrives.
  expect(await call('task_accept', { resultText: 'The title is Bakery' })).toMatchObject({ ok: true });
  expect(tools.completionState()?.acceptanceState).toBe('GIVEN');
  // From the next message on, the message is the task.
  tools.prepareSource('attempt', message('Rather call it Two.'));
  tools.reconcileSources();
  expect(await edit('Old', 'Two')).toMatchObject({ ok: true });
  // The two cards are those of the plan and of its acceptance. The edit after the new message
  // added none, and with the message as the task there is no plan left to accept.
  expect([(await call('task_accept')).code, person.cards.length]).toEqual(['TASK_TOOL_NOT_GRANTED', 2]);
});

test('a turn whose project was renamed takes no second message: that begins a turn in the new place', async () => {
  const chat = openChat('edits');
  const { tools, edit, call } = chat.startTurn();
  expect(await edit('Old', 'One')).toMatchObject({ ok: true });
  const renamed = `${chat.root} renamed`;
  renameSync(chat.root, renamed);
  // Wrapped in a function because `toThrow` has to make the call itself, and because the same
  // message is sent again after the folder is back. That second try must succeed, so the refusal
  // may not be remembered.
  const send = () => tools.prepareSource('attempt', chat.message('I renamed it, go on.'));
  expect(send).toThrow('TASK_PROJECT_GONE');
  // No other access would bring the commands back.
  expect((await call('command', { cwd: chat.root, executable: 'ls', argv: [] })).code).toBe(
    'TASK_PROJECT_GONE',
  );
  renameSync(renamed, chat.root);
  expect(send).not.toThrow();
});

test('an agent whose card waited while the project was renamed is told just that', async () => {
  const { edit, person, root } = await confirmedTurn();
  // The promise is not awaited yet: the edit waits for its card, and awaiting it here would block
  // the lines that answer the card. The poll waits for the second card, the first being that of
  // the plan, so the rename surely falls between question and answer.
  const answer = edit('Old', 'New');
  await expect.poll(() => person.cards).toHaveLength(2);
  renameSync(root, `${root} renamed`);
  person.react(YES);
  expect(await answer).toMatchObject({ code: 'TASK_PROJECT_GONE', word: expect.stringContaining('renamed') });
});

test('a new file is made at once, and its answer names what may do its job already and was not read', async () => {
  const { startTurn, at } = openChat('edits');
  const { readMap, call } = startTurn();
  const files = { 'prices.ts': 'export const total = 1;\n', 'price.csv': 'a\n', 'price.test.ts': '' };
  mkdirSync(at('shop'));
  for (const [name, text] of Object.entries(files)) writeFileSync(at(`shop/${name}`), text);
  // Returns whether the file was made and the names that the answer lists between `name: ` and `.
  // If`. Where there is no such hint the second value is undefined.
  const create = async (name: string, content: string) => {
    const { ok, word } = await call('file_create', { path: at(name), content });
    return [ok, /(?<=name: ).*(?=\. If)/.exec(word ?? '')?.[0]];
  };
  const text = 'export const total = 2;\n';
  // `price.ts` is close in name to three files, but only `prices.ts` is told: the csv is of
  // another kind and the third is a test. `sum.ts` resembles none by name and is matched by its
  // content, since both export `total`.
  expect(await create('shop/price.ts', "print('€');\n")).toEqual([true, 'shop/prices.ts']);
  expect(await create('sum.ts', text)).toEqual([true, 'shop/prices.ts']);
  // Once the agent has read `prices.ts` the hint would tell it nothing new. `sum.ts` exports
  // `total` as well by now, but the agent made that file itself, so it is not named either.
  readMap.noteReadOutput(at('shop/prices.ts'), files['prices.ts']);
  expect(await create('shop/price-list.ts', text)).toEqual([true, undefined]);
});

// The two ways in which an agent may have seen the text: as the output of a read, or as lines that
// a search has hit. Either must be enough for an edit in a later turn.
test.each([
  ['read', (map: ReadMap, path: string) => map.noteReadOutput(path, '<title>Old')],
  ['found', (map: ReadMap, path: string) => map.noteHits(path, new Set(PAGE.split('\n')))],
])(
  'an agent changes at once what it has %s in an earlier turn, if it is as it was; a chat model reads it again',
  async (_how, look) => {
    const { startTurn, at, page } = openChat('edits');
    const first = startTurn();
    look(first.readMap, at('index.html'));
    first.tools.close();
    // The same chat with another engine starts without the earlier read, so `read` is null for a
    // page that the first turn has seen.
    expect(startTurn('', { engineId: 'deepseek' }).readMap.readStateOf(at('index.html')).read).toBe(null);
    const { call, tools } = startTurn();
    const edit = { path: at('index.html'), old_text: '<title>Old', new_text: '<title>New' };
    expect(await call('file_edit', edit)).toMatchObject({ ok: true });
    tools.close();
    writeFileSync(at('index.html'), page().replace('New', 'Theirs'));
    // `Theirs` does stand in the page now, so the edit would find its place. It is refused because
    // the file is no longer as the agent last knew it.
    const later = { ...edit, old_text: 'Theirs' };
    expect(await startTurn().call('file_edit', later)).toMatchObject({ ok: false });
  },
);

test('an agent whose change was taken back hears of it with the answer to its next call, whatever that is, and once', async () => {
  const { startTurn, at } = openChat('edits');
  const { edit } = startTurn();
  expect(await edit('Old', 'One')).toMatchObject({ ok: true });
  // Writing the first text back from outside is what taking back looks like here: the content
  // equals the version before the agent's change.
  writeFileSync(at('index.html'), PAGE);
  const gone = expect.stringMatching(/taken back.*index\.html\./);
  expect(await edit('Old', 'Two', 'other.html')).toMatchObject({ ok: true, word: gone });
  // The agent made this one itself.
  expect(await edit('Two', 'Old', 'other.html')).not.toMatchObject({ word: expect.anything() });
});

test.each<[string, (chat: ReturnType<typeof openChat>) => Promise<void>]>([
  [
    'one turn in several steps',
    async ({ startTurn }) => {
      const { edit, tools } = startTurn();
      // index.html passes through two versions and other.html through one. Restoring `PAGE` then
      // skips back over both changes of the first file, which must count as taken back just as a
      // single step does.
      for (const [from, to, name] of [
        ['Old', 'One', 'index.html'],
        ['One', 'Two', 'index.html'],
        ['Old', 'One', 'other.html'],
      ] as const)
        expect(await edit(from, to, name)).toMatchObject({ ok: true });
      tools.close();
    },
  ],
  [
    'several turns',
    async ({ startTurn }) => {
      for (const [from, to, name] of [
        ['Old', 'One', 'index.html'],
        ['One', 'Two', 'index.html'],
        ['Old', 'One', 'other.html'],
      ] as const) {
        const { edit, tools } = startTurn(`Call it ${to}.`);
        expect(await edit(from, to, name)).toMatchObject({ ok: true });
        tools.close();
      }
    },
  ],
])('an agent hears of all files whose changes were taken back, made in %s', async (_how, change) => {
  const chat = openChat('edits');
  await change(chat);
  for (const name of ['index.html', 'other.html']) writeFileSync(chat.at(name), PAGE);
  expect(withTakenBack('chat', 'Go on')).toMatch(/taken back.*index\.html.*other\.html/);
  // A turn that runs to its close settles the news. After it the same message comes back
  // unchanged.
  chat.startTurn('Go on').tools.close();
  expect(withTakenBack('chat', 'Go on')).toBe('Go on');
  // Forward to the newest version, one more change, and back again.
  writeFileSync(chat.at('index.html'), PAGE.replace('Old', 'Two'));
  const { edit, tools } = chat.startTurn('Call it Three.');
  expect(await edit('Two', 'Three')).toMatchObject({ ok: true });
  tools.close();
  writeFileSync(chat.at('index.html'), PAGE);
  expect(withTakenBack('chat', 'Go on')).toMatch(/taken back.*index\.html\. /);
});

test('an agent that made no further call hears with the next message what was taken back since', async () => {
  const { startTurn, at } = openChat('edits');
  const next = () => withTakenBack('chat', 'Go on');
  const { edit, tools } = startTurn();
  for (const name of ['index.html', 'other.html'])
    expect(await edit('Old', 'One', name)).toMatchObject({ ok: true });
  // The agent itself restores the old text of other.html. The content is the same as if somebody
  // had taken the change back, yet nothing may be told of it.
  expect(await edit('One', 'Old', 'other.html')).toMatchObject({ ok: true });
  tools.close();
  expect(next()).toBe('Go on');
  startTurn('What is new?').tools.close();
  writeFileSync(at('index.html'), PAGE);
  // A message that is a slash command must stay as typed, since words put before it would make it
  // plain text. Another chat did not write the page and hears nothing.
  expect([withTakenBack('chat', '/compact'), withTakenBack('another', 'Go on')]).toEqual([
    '/compact',
    'Go on',
  ]);
  const told = /^\[From the workspace, not from the user\] .*taken back.*index\.html\. .*\n\nGo on$/;
  // The agent could not be started at first.
  for (const _ of [1, 2]) expect(next()).toMatch(told);
  startTurn('Go on').tools.close();
  expect(next()).toBe('Go on');
});

test('what the workspace notes in an order for a film is no change by somebody else, unless it has come to nothing', async () => {
  const { startTurn, at } = openChat('edits');
  const order = 'Студия/Film/Медиа/Видео/Задания/cut.json';
  mkdirSync(dirname(at(order)), { recursive: true });
  writeFileSync(at(order), '{ "ops": "Old" }');
  const { edit, tools } = startTurn();
  expect(await edit('Old', 'New', order)).toMatchObject({ ok: true });
  tools.close();
  const after = (status: string) => {
    // The content changes in its spacing as well as by the added status, so the comparison cannot
    // be one of bytes alone. Running and applied orders pass in silence, a canceled one is told.
    writeFileSync(at(order), JSON.stringify({ ops: 'New', status }));
    return withTakenBack('chat', 'Go on');
  };
  expect(['running', 'applied', 'canceled'].map(after)).toEqual([
    'Go on',
    'Go on',
    expect.stringContaining('somebody else'),
  ]);
});

test('an agent hears once with the next message that somebody else has changed, moved or deleted what it wrote', async () => {
  const { startTurn, at, page } = openChat('edits');
  const next = () => withTakenBack('chat', 'When do we open?');
  const { edit, tools } = startTurn();
  for (const name of ['index.html', 'other.html'])
    expect(await edit('Old', 'At eight', name)).toMatchObject({ ok: true });
  tools.close();
  // Writes the same text again. The file has been touched but not changed, so there is nothing to
  // tell.
  writeFileSync(at('index.html'), page());
  expect(next()).toBe('When do we open?');
  // The branch gets its knowledge before the page changes, and so it must hear of the change on
  // its own account.
  followBranch('chat', 'branch');
  writeFileSync(at('index.html'), page().replace('eight', 'nine'));
  rmSync(at('other.html'));
  const told = /somebody else has changed, moved or deleted .*index\.html, .*other\.html\. Look again/;
  expect(next()).toMatch(told);
  expect(withTakenBack('branch', 'When do we open?')).toMatch(told);
  startTurn('When do we open?').tools.close();
  expect(next()).toBe('When do we open?');
});

test('so it is after a restart, also where that has cut a turn off, which may have changed them itself', async () => {
  const { startTurn, at, page } = openChat('edits');
  const afterRestart = async () => {
    // Emptying the module cache makes the import below load a fresh module with no memory, as
    // after a restart. What it still knows must have been kept outside that memory.
    vi.resetModules();
    const { withTakenBack: next } = await import('../../evidence/reads/taken-back.ts');
    return next('chat', 'When do we open?');
  };
  const first = startTurn();
  expect(await first.edit('Old', 'At eight')).toMatchObject({ ok: true });
  first.tools.close();
  expect(await afterRestart()).toBe('When do we open?');
  startTurn('When do we open?').tools.close();
  writeFileSync(at('index.html'), page().replace('eight', 'nine'));
  expect(await afterRestart()).toMatch(/somebody else has changed.*index\.html/);
  // Without another reset this import gives the module that `afterRestart` has just loaded, so
  // `end` and `next` work on its state. Ending 70 other chats must not push out what is known of
  // this one.
  const { noteTurnEnd: end, withTakenBack: next } = await import('../../evidence/reads/taken-back.ts');
  const others = Array.from({ length: 70 }, (_, at) => `chat ${at}`);
  for (const chat of others) end(chat, createReadMap().ownChanges());
  expect(next('chat', 'Go on')).toContain('index.html');
  // That turn never came to its end.
  expect(await afterRestart()).toMatch(/you yourself, .*cut off, or somebody else has changed.*index\.html/);
  const { noteTurnEnd: endNow } = await import('../../evidence/reads/taken-back.ts');
  endNow('chat', createReadMap().ownChanges());
  expect(await afterRestart()).toBe('When do we open?');
});

test('so it is with a chart and a table of 1.2 MB that a command has written, and no model reads whole', async () => {
  const { startTurn, at, root } = openChat('auto');
  const rows = (temperature: number) => `P33,${temperature}\n`.repeat(150_000);
  writeFileSync(at('sensors.csv'), rows(21));
  // `sed` turns 21 into 19 in each row, and `printf` makes `%` of each `%%`, so the chart reads
  // `%PDF 19 %%EOF`. Those are the two applied files.
  writeFileSync(at('draw.sh'), "sed -i s/21/19/ sensors.csv; printf '%%PDF 19 %%%%EOF' > chart.pdf\n");
  const { call, tools } = startTurn('Correct the temperatures, please.', { commandTools: true });
  expect(await call('command', { executable: 'sh', argv: ['draw.sh'], cwd: root })).toMatchObject({
    ok: true,
    value: { appliedFiles: 2 },
  });
  // The agent still answers.
  writeFileSync(at('chart.pdf'), '%PDF 20 %%EOF');
  tools.close();
  const next = () => withTakenBack('chat', 'How warm was it?');
  expect(next()).toMatch(/changed.* \S+chart\.pdf\./);
  expect(next()).not.toContain('sensors.csv');
  // The table has an earlier version to return to, so restoring it counts as taken back. The chart
  // was new when the command made it, so its other content stays a change by somebody else. One
  // notice carries both.
  writeFileSync(at('sensors.csv'), rows(21));
  expect(next()).toMatch(/taken back your last changes of \S+sensors\.csv\..*changed.* \S+chart\.pdf\./);
});

test("what the person's own watcher builds anew is no change of somebody else, also in a folder that was moved", async () => {
  const { startTurn, at, root } = openChat('auto');
  execFileSync('git', ['init', '-q', root]);
  writeFileSync(at('.gitignore'), 'dist/\n');
  mkdirSync(at('sales/dist'), { recursive: true });
  for (const name of ['a.ts', 'dist/a.js']) writeFileSync(at(`sales/${name}`), 'let a;\n');
  const { call, tools } = startTurn('Call the folder shop, please.', { commandTools: true });
  expect(await call('command', { executable: 'mv', argv: ['sales', 'shop'], cwd: root })).toMatchObject({
    ok: true,
  });
  tools.close();
  for (const name of ['a.ts', 'dist/a.js']) writeFileSync(at(`shop/${name}`), 'let b;\n');
  // Both files in the moved folder differ from what the agent left, but `dist/` is ignored by git.
  // The pattern ends right after `a.ts`, so a mention of the built file would fail it.
  expect(withTakenBack('chat', 'Go on')).toMatch(/changed, moved or deleted \S+shop\/a\.ts\. Look/);
});

test('of hundreds of letters that a script makes twice nobody else has changed one', () => {
  const { at } = openChat('auto');
  const letters = Array.from({ length: 210 }, (_, n) => at(`${n}.pdf`));
  for (const month of ['May', 'June']) {
    const own = createReadMap().ownChanges();
    // `reverse` turns the array round in place, so May is written from 209 down to 0 and June from
    // 0 up to 209. If May's digest were still held for any letter, June's text in it would look
    // like a change by somebody else.
    for (const letter of letters.reverse()) {
      writeFileSync(letter, month);
      own.noteMade(letter, null, sha256Hex(month));
    }
    noteTurnEnd('chat', own);
    expect(withTakenBack('chat', 'Is all ready?')).toBe('Is all ready?');
  }
});

test('who has moved the whole project has changed no file of an agent', async () => {
  const { startTurn, root } = openChat('edits');
  const { edit, tools } = startTurn();
  expect(await edit('Old', 'New')).toMatchObject({ ok: true });
  tools.close();
  const next = () => withTakenBack('chat', 'When do we open?');
  renameSync(root, `${root}-2027`);
  expect(next()).toContain('moved');
  // Carries what is known of the files over to the new path of the project. Before this call they
  // seem moved; after it the same content is found where it is expected.
  followChanges(root, `${root}-2027`);
  expect(next()).toBe('When do we open?');
  renameSync(`${root}-2027`, root);
  followChanges(`${root}-2027`, root);
});

test('an agent hears that you have corrected its new letter while it still answered', async () => {
  const { startTurn, at, root } = openChat('auto');
  writeFileSync(at('note.sh'), "printf '%%PDF at seven %%%%EOF' > $1.pdf; echo at seven > $1.md\n");
  const { call, tools } = startTurn('Write a note to the cooks.', { commandTools: true });
  for (const name of ['cooks', 'carriers'])
    expect(await call('command', { executable: 'sh', argv: ['note.sh', name], cwd: root })).toMatchObject({
      ok: true,
    });
  // The change falls after the commands but before the close. What counts is therefore what the
  // command left in the file, not what lies there when the turn ends. The letter for the carriers
  // stays as it was and is not named.
  writeFileSync(at('cooks.pdf'), '%PDF at half past six %%EOF');
  writeFileSync(at('cooks.md'), 'at half past six');
  tools.close();
  expect(withTakenBack('chat', 'At what time?')).toMatch(
    /somebody else has changed.* \S+cooks\.(?:pdf|md), \S+cooks\.(?:pdf|md)\./,
  );
});

test('a letter that an agent has moved by a command is known to it in its new place', async () => {
  const { startTurn, at, root } = openChat('auto');
  writeFileSync(at('note.sh'), "printf '%%PDF at seven %%%%EOF' > cooks.pdf; echo at seven > cooks.csv\n");
  writeFileSync(at('photo.pdf'), '%PDF mine %%EOF');
  for (const line of ['sh note.sh', 'mkdir 2027 && mv cooks.* photo.pdf 2027/']) {
    const { call, tools } = startTurn('Write a note to the cooks, and file the letters.', {
      commandTools: true,
    });
    // The first line is split at its spaces into program and arguments. The second needs a shell
    // for `&&` and the wildcard, so it is passed whole to `sh -c`.
    const [executable = '', ...argv] = line.startsWith('sh') ? line.split(' ') : ['sh', '-c', line];
    expect(await call('command', { executable, argv, cwd: root })).toMatchObject({ ok: true });
    tools.close();
    expect(withTakenBack('chat', 'At what time?')).toBe('At what time?');
  }
  writeFileSync(at('2027/cooks.pdf'), '%PDF at half past six %%EOF');
  writeFileSync(at('2027/cooks.csv'), 'at half past six');
  expect(withTakenBack('chat', 'At what time?')).toMatch(
    /somebody else has changed.* \S+2027\/cooks\.\w+, \S+2027\/cooks\.\w+\. /,
  );
});

test('an agent that has itself looked again hears no more that somebody has changed its file', async () => {
  const { startTurn, at, page } = openChat('edits');
  const first = startTurn();
  expect(await first.edit('Old', 'At eight')).toMatchObject({ ok: true });
  first.tools.close();
  const { tools, readMap } = startTurn('When do we open?');
  const later = page().replace('eight', 'nine');
  writeFileSync(at('index.html'), later);
  // The agent sees the new text within its turn, so the version it knows is the one on the disk,
  // and a notice would only repeat that.
  readMap.noteReadOutput(at('index.html'), later);
  tools.close();
  expect(withTakenBack('chat', 'And on Sundays?')).toBe('And on Sundays?');
});

test('what an agent renames or changes itself, a message after it wrote there, nobody else has, however full its memory was', async () => {
  const { startTurn, at, person } = openChat('edits');
  person.reactions.push(YES);
  const first = startTurn();
  for (const name of ['index.html', 'other.html'])
    expect(await first.edit('Old', 'New', name)).toMatchObject({ ok: true });
  first.tools.close();
  const { call, edit, readMap, tools } = startTurn('Call other.html home.html, and it Two.');
  expect(await call('file_move', { path: at('other.html'), to: at('home.html') })).toMatchObject({
    ok: true,
  });
  expect(await edit('New', 'Two')).toMatchObject({ ok: true });
  // Empties the read map before the turn closes. The rename and the edit must still count as the
  // agent's own at the end, so that knowledge may not hang on what the map remembers of reads.
  readMap.forget();
  tools.close();
  expect(withTakenBack('chat', 'When do we open?')).toBe('When do we open?');
});

test('what an agent renames and changes in one command, after another had changed it, nobody else has', async () => {
  const { root, startTurn, write } = openChat('auto');
  write({ 'round.rs': 'struct Round;\n' });
  const turn = startTurn('Call a round a tour.', { commandTools: true });
  for (const line of [
    'cat round.rs',
    'sed -i s/Round/Tour/ round.rs',
    'mv round.rs tour.rs && sed -i s/T/t/ tour.rs',
  ])
    expect(await turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root })).toMatchObject({
      ok: true,
    });
  turn.tools.close();
  // As a commit may do.
  utimesSync(join(root, 'tour.rs'), 1, 1);
  expect(withTakenBack('chat', 'When do we open?')).toBe('When do we open?');
});

test('an agent also hears of what somebody has changed while it still answered, after it wrote or looked there', async () => {
  const { startTurn, at, page } = openChat('edits');
  const change = (from: string, to: string) => writeFileSync(at('index.html'), page().replace(from, to));
  const next = () => withTakenBack('chat', 'When do we open?');
  const first = startTurn();
  expect(await first.edit('Old', 'At eight')).toMatchObject({ ok: true });
  change('eight', 'nine');
  first.tools.close();
  expect(next()).toContain('somebody else has changed');
  const { readMap, tools } = startTurn('When do we open?');
  readMap.noteReadOutput(at('index.html'), page());
  // The change comes after the read, so the agent knows the page with nine while the disk says
  // ten. Closing this turn must not settle a change that it has not seen.
  change('nine', 'ten');
  tools.close();
  expect(next()).toContain('somebody else has changed');
  startTurn('When do we open?').tools.close();
  expect(next()).toBe('When do we open?');
});

test('a project that has come under git since is on no other branch', async () => {
  const { root, startTurn, at, page } = openChat('edits');
  const { edit, tools } = startTurn();
  expect(await edit('Old', 'At eight')).toMatchObject({ ok: true });
  tools.close();
  // No branch was known when the agent wrote. Having one now must not pass for a switch, which
  // would replace both of the usual notices below.
  execFileSync('git', ['init', '-q'], { cwd: root });
  writeFileSync(at('index.html'), page().replace('eight', 'nine'));
  expect(withTakenBack('chat', 'Go on')).toContain('somebody else has changed');
  writeFileSync(at('index.html'), PAGE);
  expect(withTakenBack('chat', 'Go on')).toContain('taken back your last changes');
});

test('nothing was taken back where the project is on another branch, or another formatter broke the lines anew', async () => {
  const { root, startTurn, at, write } = openChat('edits');
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com', ...args], { cwd: root });
  write({ 'open.ts': 'open(8);\n' });
  git('init', '-q', '-b', 'main');
  git('add', '-A');
  git('commit', '-qm', 'Shop');
  git('switch', '-qc', 'summer');
  const { edit, tools } = startTurn();
  expect(await edit('Old', 'One')).toMatchObject({ ok: true });
  expect(await edit('open(8);', 'open(\n  9,\n);', 'open.ts')).toMatchObject({ ok: true });
  expect(await edit('open(\n  9,\n);', 'open(9);', 'open.ts')).toMatchObject({ ok: true });
  tools.close();
  // To the byte this is the version that the agent had before its last edit. It differs from the
  // newest one only in line breaks and the trailing comma, so it counts as new formatting and not
  // as a return.
  writeFileSync(at('open.ts'), 'open(\n  9,\n);\n');
  expect(withTakenBack('chat', 'Go on')).not.toContain('taken back');
  git('commit', '-qam', 'Summer');
  // The commit keeps the agent's work on summer, and main brings back the older text of both
  // files. That looks like taking back, but the work still exists on the other branch, and the
  // notice has to say so.
  git('switch', '-q', 'main');
  expect(readFileSync(at('index.html'), 'utf8')).toContain('Old');
  const next = () => withTakenBack('chat', 'Go on');
  const both =
    /^\[[^\]]*\] The project is on another branch .* \S+(?:index|open)\S+, \S+(?:index|open)\S+ are .*\n\nGo on$/;
  expect(next()).toMatch(both);
  // There it looks at one of them, and back on its own branch that one is as it had written it.
  const { readMap, tools: looking } = startTurn('Go on');
  readMap.noteReadOutput(at('index.html'), readFileSync(at('index.html'), 'utf8'));
  looking.close();
  expect(next()).toBe('Go on');
  git('switch', '-q', 'summer');
  expect(next()).toMatch(both);
  startTurn('Go on').tools.close();
  writeFileSync(at('index.html'), PAGE);
  expect(next()).toMatch(/taken back your last changes of \S+index\.html\./);
});

test.each([0, 2_000])(
  'what an agent has changed in the old rows of a table beside its order stands below the answer, until it has mended that (%i more rows)',
  async (more) => {
    const { root, startTurn, at } = openChat('auto');
    // The added rows begin at number 4, after the three fixed ones. With 2,000 of them the two
    // changed names must still be found in a long table.
    const others = Array.from({ length: more }, (_, n) => `${n + 4},Hirer ${n},${n}\n`).join('');
    const hirers = `no,name,hours\n1,Zoë,\n2,Siân,\n3,Ada,\n${others}`;
    writeFileSync(at('hirers.csv'), hirers);
    configureDocReaders(documentReaders);
    const letter = (day: string) => docxWith(new Paragraph(`The party is on ${day} at our house in Ulm.`));
    writeFileSync(at('letter.docx'), await letter('Friday the 12th'));
    writeFileSync(at('next'), await letter('Monday the 15th'));
    const told: unknown[] = [];
    for (const mends of [false, true]) {
      const { call, tools } = startTurn('Zoë has rowed for 7 hours.', { commandTools: true });
      const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
      await run('cat hirers.csv');
      // Two words of a letter are others by most orders.
      await run('cat next > letter.docx');
      // The row `1,Zoë,` becomes `1,Zoe,7`. The hours were ordered, but the lost accents in Zoë
      // and Siân were not. The copy is taken first, so that the round that mends can put the old
      // table back.
      await run("cp hirers.csv /tmp/old; sed -i 's/ë/e/; s/â/a/; 2s/$/7/' hirers.csv");
      if (mends) await run('cat /tmp/old > hirers.csv');
      const send = vi.fn(() => true);
      // `send` stands in for the place below the answer and collects what would be shown there.
      // The files are reset after it, so that the second round starts from the same state.
      tools.reportStatus(tools.captureStatus(), 'turn', send, () => true);
      told.push(JSON.stringify(send.mock.calls));
      writeFileSync(at('letter.docx'), await letter('Friday the 12th'));
      writeFileSync(at('hirers.csv'), hirers);
    }
    expect(told).toEqual([
      expect.stringContaining('hirers.csv – name: Zoë → Zoe, Siân → Sian'),
      expect.not.stringContaining('name:'),
    ]);
    expect(told.join()).not.toContain('Friday');
  },
);
