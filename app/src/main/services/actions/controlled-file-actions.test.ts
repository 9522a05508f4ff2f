/*
 * Drives an agent's file actions against a project on the disk: edits, new files and folders,
 * moves, publications by a command, and recoveries after a crash. `openTurn` gives a test its
 * files, the map of what was read, a journal and a person whose `answer` replies to the cards; a
 * test then acts and compares the result, the text on the disk and the cards. A crash is staged by
 * copying folders back, by putting a record in place, or by turning a stored COMMITTED into
 * COMMITTING. `edits.init` and `tellOrders` belong to their modules and not to a turn, so tests
 * call them after `openTurn`.
 */
import { randomUUID } from 'node:crypto';
import {
  cpSync,
  existsSync,
  linkSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { archAddItem } from '../../../shared/house/elements.ts';
import { archLayoutAdd, archLayoutPick } from '../../../shared/house/layouts.ts';
import type { Opening } from '../../../shared/house/model.ts';
import { starter } from '../../../shared/house/testing/houses.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { NO_TASK, openTurn, YES } from '../doors/testing/turn.ts';
import * as edits from '../edits/provider-edits.ts';
import { IDENTITY, idOf } from '../edits/testing/edits-fixture.ts';
import { turnLooks } from '../evidence/project/turn-changes.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { put } from '../media/testing/studio.ts';
import { tellOrders } from '../permissions/change-in-words.ts';
import { sourceIdOf } from '../tasks/contract/task-source.ts';
import { moveFile } from './controlled-file-move.ts';
import { recoverFile } from './controlled-file-recovery.ts';
import { endCutMoves } from './cut-move.ts';
import { offerRestore } from './left-half-done.ts';

/**
 * The misspelt `helo` is what the edits mend, and it stands in two files so that a write into the
 * wrong one shows. `.env` is the secret that a move has to refuse.
 */
const TREE = { 'greet.txt': 'helo\n', 'other.txt': 'helo, other\n', '.env': 'A=1\n' };
type Turn = ReturnType<typeof openTurn>;
/**
 * This works once per text: `hello` no longer contains `helo`, so a test that calls it again after
 * a success has to write the file anew first.
 */
const fix = ({ files, at }: Turn) =>
  files.edit({ path: at('greet.txt'), old_text: 'helo', new_text: 'hello' });

/**
 * The lookahead keeps the raw error code out of what the agent is told. As `.` stops at a line
 * break, both phrases have to stand in the first line.
 */
const FULL = expect.stringMatching(/^(?!.*ENOSPC).*disk is full.*free some space/);
const CLOSED = expect.stringMatching(/^(?!.*EACCES).*may not write.*allow writing/);

/**
 * The scope hands the path back unchanged and no task is ensured, so a move goes straight to the
 * turn's own file controller. Names are relative to the project; `at` makes them whole.
 */
function moverOf({ files, at, readMap }: Turn) {
  const deps = {
    ensureMessageTask() {},
    mutationScope: (_operation: string, path: string) => path,
    fileController: () => files,
    readMap,
  };
  return (from: string, to: string) => moveFile({ path: at(from), to: at(to) }, undefined, deps);
}

/**
 * A name that ends in `.txt` becomes a file, any other name a folder, in the order given; a caller
 * therefore names a folder before what lies in it. The null revision says that nothing stood there
 * before.
 */
function byCommand({ files, at }: Turn, ...names: string[]) {
  const changes = names.map((name) => ({
    path: at(name),
    ...(name.endsWith('.txt')
      ? { operation: 'create_file', content: 'Farewell\n' }
      : { operation: 'create_directory', content: null, mode: 0o755 }),
    beforeRevision: null,
  }));
  return files.publish(changes, { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} });
}

test('an unread file is held without a card; once read it is edited, and may be edited again', async () => {
  const turn = openTurn(TREE, 'ask');
  expect(await fix(turn)).toMatchObject({
    started: false,
    code: 'TASK_EXECUTION_HELD',
    text: expect.stringContaining('greet.txt'),
  });
  // The check before the consent has already failed, so the person is not bothered with a change
  // that could not be made.
  expect(turn.person.cards).toEqual([]);
  turn.read('greet.txt');
  expect(await fix(turn)).toMatchObject({ ok: true, value: { applied: true } });
  expect(turn.person.cards).toMatchObject([{ kind: 'edit', label: 'greet.txt', bulkSafe: true }]);
  expect((await turn.files.edit({ path: turn.at('greet.txt'), old_text: 'hello', new_text: 'hi' })).ok).toBe(
    true,
  );
  // Two pairs for three attempts: the held one never reached the journal. The second edit needed
  // no new reading, since the agent knows the text that its own first edit left.
  expect([turn.text('greet.txt'), ...turn.journal]).toEqual([
    'hi\n',
    'edit_file',
    'SUCCEEDED',
    'edit_file',
    'SUCCEEDED',
  ]);
});

const PAGES = ['greet.txt', 'Студия/greet.md'];
test.each([
  ...PAGES.map((name) => ({ name, by: 'its tool' })),
  ...PAGES.map((name) => ({ name, by: 'a command' })),
])(
  'an agent whose change of $name by $by was taken back hears of it at its next one',
  async ({ name, by }) => {
    const before = 'helo\n\nbye\n';
    const { files, at, read, text } = openTurn({ [name]: before });
    const path = at(name);
    const edit = (old_text: string, new_text: string) => files.edit({ path, old_text, new_text });
    read(name);
    if (by === 'its tool') expect(await edit('helo', 'hello')).toMatchObject({ ok: true });
    else {
      const beforeRevision = sha256Hex(before);
      const change = { path, operation: 'edit_file', beforeRevision, content: 'hello\n\nbye\n' };
      const command = { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} } as const;
      expect(await files.publish([change], command)).toBe(true);
    }
    // These are exactly the bytes from before the agent's change, so the file counts as taken back
    // and not merely as changed by somebody.
    writeFileSync(path, before);
    const word = expect.stringContaining('taken it back');
    // `hello` is gone from the file, so this edit fails in finding its text; `bye` is still there,
    // so the next one is held as unread. Either way the agent has to hear why.
    expect(await edit('hello', 'hi')).toMatchObject({ code: 'TASK_FILE_PREFLIGHT_FAILED', text: word });
    expect(await edit('bye', 'Farewell')).toMatchObject({ code: 'TASK_EXECUTION_HELD', text: word });
    read(name);
    expect(await edit('bye', 'Farewell')).toMatchObject({ ok: true });
    // This still fails, as `hello` is not in the file, but the reading in between has told the
    // agent how things stand, so the news is not repeated.
    expect(await edit('hello', 'hi')).toMatchObject({ text: expect.not.stringContaining('taken it back') });
    expect(text(name)).toBe('helo\n\nFarewell\n');
  },
);

test('a change is also missed under the new name that a command of the agent gave its file', async () => {
  const { files, at, read } = openTurn({ 'greet.txt': 'helo\nbye\n' });
  read('greet.txt');
  expect(await files.edit({ path: at('greet.txt'), old_text: 'helo', new_text: 'hello' })).toMatchObject({
    ok: true,
  });
  const path = at('hi.txt');
  const content = 'hello\nbye\n';
  // `movedFrom` ties the new name to the old one. Without that link the edit made in `greet.txt`
  // would not be known for `hi.txt`, and its loss there would pass unnoticed.
  const move = { path, operation: 'create_file', beforeRevision: null, content, movedFrom: at('greet.txt') };
  const command = { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} } as const;
  expect(await files.publish([move], command)).toBe(true);
  writeFileSync(path, 'helo\nbye\n');
  expect(await files.edit({ path, old_text: 'bye', new_text: 'Farewell' })).toMatchObject({
    text: expect.stringContaining('taken it back'),
  });
});

test('who takes back only their own typing takes back no change of the agent', async () => {
  const name = 'Студия/greet.md';
  const { files, at, read, text } = openTurn({ [name]: 'helo\n\nbye\n\nsoon\n' });
  const path = at(name);
  const edit = (old_text: string, new_text: string) => files.edit({ path, old_text, new_text });
  read(name);
  // The two edits cancel each other out: the file says `helo` again, by the agent's own hand.
  // Finding that text later must not be taken for a change undone by the person.
  expect([(await edit('helo', 'hello')).ok, (await edit('hello', 'helo')).ok]).toEqual([true, true]);
  const own = text(name);
  writeFileSync(path, `${own}\nSee you.\n`);
  read(name);
  // Only the person's line `See you.` goes. The file is back at a text that it had before, yet
  // nothing of the agent's is missing, so the edit passes without another reading.
  writeFileSync(path, own);
  expect(await edit('bye', 'Farewell')).toMatchObject({ ok: true });
});

test('an agent whose change is taken back while the card of its next one is open hears of it at once', async () => {
  const turn = openTurn({ 'greet.txt': 'helo\nbye\n' }, 'ask');
  const path = turn.at('greet.txt');
  turn.read('greet.txt');
  expect(await fix(turn)).toMatchObject({ ok: true });
  // The file changes after the first check and before the second one, so it is the check right
  // before the write that finds another revision.
  turn.person.answer = () => {
    writeFileSync(path, 'helo\nbye\n');
    return YES;
  };
  expect(await turn.files.edit({ path, old_text: 'bye', new_text: 'Farewell' })).toMatchObject({
    code: 'TASK_FILE_REVISION_CHANGED',
    text: expect.stringMatching(/nothing was written.*taken it back/s),
  });
});

test.each<[string, (turn: Turn) => unknown, object]>([
  [
    'a No',
    () => ({ decision: 'deny', message: 'Keep it' }),
    { code: 'TASK_EXECUTION_DECLINED', text: expect.stringContaining('“Keep it”') },
  ],
  ['a stop', ({ stop }) => stop.abort(), { code: 'TASK_TURN_CLOSED' }],
  [
    'another text',
    ({ at }) => writeFileSync(at('greet.txt'), 'helo!\n'),
    { code: 'TASK_FILE_REVISION_CHANGED' },
  ],
  [
    'a link',
    ({ at }) => {
      // The link leads to `other.txt`, which holds `helo` too. A write that followed the link
      // would show up as `hello` when the text is read below.
      rmSync(at('greet.txt'));
      symlinkSync('other.txt', at('greet.txt'));
    },
    { code: 'TASK_FILE_ACCESS_CHANGED' },
  ],
])('%s while the card is open writes nothing', async (_name, meanwhile, result) => {
  const turn = openTurn(TREE, 'ask');
  turn.read('greet.txt');
  // A scene that returns nothing counts as a yes, so only the first row refuses; in the others the
  // person agrees and the check after the card has to stop the edit.
  turn.person.answer = () => meanwhile(turn) ?? YES;
  expect(await fix(turn)).toMatchObject({ ok: false, started: false, ...result });
  // The journal stays empty because an action is entered only after the consent and the second
  // check, and none of these scenes gets that far.
  expect([turn.text('greet.txt').includes('hello'), turn.journal]).toEqual([false, []]);
});

test('an edit that finds no room on the disk is known to have failed', async () => {
  const turn = openTurn(TREE, 'ask');
  turn.read('greet.txt');
  fillDisk(turn.root);
  expect(await fix(turn)).toMatchObject({ started: true, text: FULL });
  // The journal closes with FAILED and not with UNKNOWN: a disk without room is known to have left
  // the file as it was.
  expect(turn.journal).toEqual(['edit_file', 'FAILED']);
});

test.each<[string, (turn: Turn) => Promise<unknown>, string[]]>([
  ['a new folder', ({ files, at }) => files.directory({ path: at('docs') }), ['create_directory', 'FAILED']],
  [
    'what a command changed',
    ({ files, at, text }) => {
      const beforeRevision = sha256Hex(text('greet.txt'));
      const change = { path: at('greet.txt'), operation: 'edit_file', beforeRevision, content: 'hello\n' };
      return files.publish([change], { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} });
    },
    [],
  ],
])(
  'where nothing can be written the agent hears of %s why, and what the person has to do',
  async (_name, change, journal) => {
    for (const [code, text] of Object.entries({ ENOSPC: FULL, EACCES: CLOSED })) {
      const turn = openTurn(TREE);
      turn.read('greet.txt');
      fillDisk(turn.root, code);
      expect(await change(turn)).toMatchObject({ ok: false, text });
      expect(turn.journal).toEqual(journal);
      // Comparing the whole folder, and not only the one text, also shows that no temporary file
      // and no half-made `docs` is left behind.
      expect([readdirSync(turn.root).sort(), turn.text('greet.txt')]).toEqual([
        Object.keys(TREE).sort(),
        'helo\n',
      ]);
    }
  },
);

test('an agent whose new folder has a name that a stick does not take hears so', async () => {
  const { root, files, at } = openTurn(TREE);
  // This makes the write fail with EINVAL, as a file system does that refuses the colon in `Plan:
  // spring`. The agent has to hear about the name and not about room or rights.
  fillDisk(root, 'EINVAL');
  expect(await files.directory({ path: at('Plan: spring') })).toMatchObject({
    ok: false,
    text: expect.stringContaining('Choose another name'),
  });
});

test('whole lines that an agent quotes need no second reading where others have changed the file, unless its own change may be gone', async () => {
  const turn = openTurn({ 'days.txt': 'Monday\n  Tuesday: tea\nFriday\n' });
  const path = turn.at('days.txt');
  const change = (old_text: string, new_text: string) => turn.files.edit({ path, old_text, new_text });
  turn.read('days.txt');
  writeFileSync(path, 'Sunday\n  Tuesday: tea\nFriday, late\n');
  // The line now reads `Friday, late`, so `Friday` quotes only a part of it and the agent may not
  // know the rest. The edit has to wait for a reading.
  expect(await change('Friday', 'Saturday')).toMatchObject({ code: 'TASK_EXECUTION_HELD' });
  const news = { ok: true, text: expect.stringContaining('has changed since you read it') };
  // `Tuesday: tea` is a whole line apart from its indentation, so the quote itself proves that the
  // agent knows the line. The edit passes, with word of the other changes.
  expect(await change('Tuesday: tea', 'Tuesday: milk')).toMatchObject(news);
  // The old text comes back and with it `tea`, so the agent's `milk` is gone. The same whole-line
  // quote that passed before is now held, since somebody may have undone it on purpose.
  writeFileSync(path, 'Monday\n  Tuesday: tea\nFriday\n');
  expect(await change('Tuesday: tea', 'Tuesday: milk')).toMatchObject({ code: 'TASK_EXECUTION_HELD' });
});

test('an edit that the person allowed while they changed the file themselves needs no second card, another one does', async () => {
  const turn = openTurn(TREE, 'ask');
  turn.read('greet.txt');
  turn.person.answer = () => {
    writeFileSync(turn.at('greet.txt'), 'helo, you\n');
    return YES;
  };
  expect(await fix(turn)).toMatchObject({ code: 'TASK_FILE_REVISION_CHANGED' });
  // From here the person no longer writes while answering; otherwise the file would change again
  // under each later card.
  turn.person.answer = () => YES;
  expect((await fix(turn)).text).toContain('greet.txt');
  turn.read('greet.txt');
  expect(await fix(turn)).toMatchObject({ ok: true });
  // One card for three attempts: the yes given to the attempt that failed is kept and used for the
  // same edit after the new reading.
  expect([turn.text('greet.txt'), turn.person.cards.length]).toEqual(['hello, you\n', 1]);
  // The file is set back so that the same edit is possible once more. Its yes was used up by the
  // edit that succeeded, so a second card comes.
  writeFileSync(turn.at('greet.txt'), 'helo\n');
  turn.read('greet.txt');
  expect(await fix(turn)).toMatchObject({ ok: true });
  expect(turn.person.cards).toHaveLength(2);
});

test('a change of a house that was allowed while the person drew on is not asked for again, another one is', async () => {
  const house = starter();
  const written = () => JSON.stringify(house);
  const turn = openTurn({ 'home.arch.json': written() }, 'ask');
  /** From the entrance to the last item, so that what the person draws lies in it. */
  const widen = (w: number) => {
    turn.read('home.arch.json');
    // The house is written without line breaks, so `.` spans everything from the entrance to the
    // end of the first list of items. The first `1000` in it is the entrance's width.
    const old_text = /"at":7000,.*?"items":\[.*?\]/.exec(turn.text('home.arch.json'))?.[0] ?? '';
    const new_text = old_text.replace('1000', String(w));
    return turn.files.edit({ path: turn.at('home.arch.json'), old_text, new_text });
  };
  turn.person.answer = () => {
    archAddItem(house.levels[0], 'sofa', [7000, 8000]);
    writeFileSync(turn.at('home.arch.json'), written());
    return YES;
  };
  expect(await widen(1200)).toMatchObject({ code: 'TASK_FILE_REVISION_CHANGED' });
  // The quoted text now holds the sofa, so neither old nor new text equals what the card showed.
  // The yes still counts, because what the agent changes, 1000 to 1200, is the same.
  expect([await widen(1200), turn.person.cards.length]).toMatchObject([{ ok: true }, 1]);
  // `house` never took over the agent's width, so this puts 1000 back and the next change starts
  // from the same place.
  writeFileSync(turn.at('home.arch.json'), written());
  expect(await widen(1300)).toMatchObject({ code: 'TASK_FILE_REVISION_CHANGED' });
  turn.person.answer = () => YES;
  // The yes of the second card was for 1300. A width of 1400 is another change, so it gets a third
  // card, although 1300 was never written.
  expect([await widen(1400), turn.person.cards.length]).toMatchObject([{ ok: true }, 3]);
});

test('an agent may change what it read of a house while the person draws elsewhere in it, and nothing else', async () => {
  const house = starter();
  const written = () => JSON.stringify(house, null, 2);
  const turn = openTurn({ 'home.arch.json': written() });
  const path = turn.at('home.arch.json');
  const change = (old_text: string, new_text: string) => turn.files.edit({ path, old_text, new_text });
  turn.read('home.arch.json');
  for (const [from, to] of [
    [1000, 1100],
    [1100, 1200],
  ] as const) {
    // The sofas go to 7000 and 7700, so that each round changes the file anew between the agent's
    // one reading and its edit.
    archAddItem(house.levels[0], 'sofa', [from * 7, 8000]);
    writeFileSync(path, written());
    expect(
      await change(`"at": 7000,\n          "w": ${from}`, `"at": 7000,\n          "w": ${to}`),
    ).toMatchObject({ ok: true });
    // This takes the agent's width over into `house`. Without it the next `written()` would bring
    // the old width back, and the second round would not find 1100.
    (house.levels[0].openings[0] as Opening).w = to;
    expect(turn.text('home.arch.json')).toBe(written());
  }
  // The table was drawn after the only reading. Its text can be found in the file, but the agent
  // can only have guessed it, so the edit is held.
  archAddItem(house.levels[0], 'table', [7000, 8000]);
  writeFileSync(path, written());
  expect(await change('"kind": "table"', '"kind": "desk"')).toMatchObject({ code: 'TASK_EXECUTION_HELD' });
});

test('what an agent read of one layout of a house is not put into the other one that the person opens meanwhile', async () => {
  const house = starter();
  const write = () => writeFileSync(path, JSON.stringify(house, null, 2));
  const turn = openTurn({ 'home.arch.json': '' });
  const path = turn.at('home.arch.json');
  const named = (n: number) => `Layout ${n}`;
  archLayoutAdd(house, named);
  archLayoutPick(house, 0, named);
  write();
  // Only the first empty list is replaced, so the edit would put something into `stairs` and leave
  // `items` empty. The quote names no layout, so it alone cannot tell where it belongs.
  const old_text = '"stairs": [],\n      "items": []';
  const furnish = () => turn.files.edit({ path, old_text, new_text: old_text.replace('[]', '[{}]') });
  turn.read('home.arch.json');
  // After this pick the part that the agent read as the open layout stands in `alts`. An edit that
  // went by the words alone could land in the layout that is open now.
  archLayoutPick(house, 0, named);
  write();
  const held = await furnish();
  turn.read('home.arch.json');
  // A new name opens no other one.
  house.layoutName = 'Ours';
  write();
  expect([held, await furnish()]).toMatchObject([
    { code: 'TASK_EXECUTION_HELD', text: expect.stringContaining('stands in "alts"') },
    { ok: true },
  ]);
});

test('an agent may change one paragraph of a studio document while the person types in another', async () => {
  const name = 'Студия/Trip.md';
  const turn = openTurn({ [name]: '# Trip\n\nWe leave on Monday.\n\nWe take the trian.\n' });
  const path = turn.at(name);
  const change = (old_text: string, new_text: string) => turn.files.edit({ path, old_text, new_text });
  turn.read(name);
  // The person changes the first paragraph and adds one in the middle, which moves the last one
  // down without touching it. An edit has to go by the paragraph and not by its place.
  writeFileSync(
    path,
    turn.text(name).replace('Monday', 'Tuesday, early').replace('\n\nWe take', '\n\nBring tea.\n\nWe take'),
  );
  // These words are unchanged, but their paragraph now says `Tuesday, early`, which the agent has
  // not read. The paragraph with `trian` is as it was read, so that edit passes.
  expect(await change('We leave on', 'We go on')).toMatchObject({ code: 'TASK_EXECUTION_HELD' });
  expect(await change('trian', 'train')).toMatchObject({ ok: true });
  expect(turn.text(name)).toBe('# Trip\n\nWe leave on Tuesday, early.\n\nBring tea.\n\nWe take the train.\n');
});

test('what the person made longer or took out of a house stays so, whatever the agent remembers of it', async () => {
  const house = starter();
  const [ground] = house.levels;
  const entrance = ground.openings[0] as Opening;
  const written = () => JSON.stringify(house, null, 2);
  archAddItem(ground, 'sofa', [7000, 8000]);
  const remembered = written();
  const turn = openTurn({ 'home.arch.json': remembered });
  const path = turn.at('home.arch.json');
  turn.read('home.arch.json');

  ground.items.pop();
  writeFileSync(path, written());
  // The revision is that of the file as it stands, so the publication is not refused for being out
  // of date. It is refused because the remembered text would bring back the sofa that the person
  // took out.
  const revision = sha256Hex(written());
  const change = { path, operation: 'edit_file', beforeRevision: revision, content: remembered };
  const command = { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} } as const;
  expect(await turn.files.publish([change], command)).toMatchObject({ ok: false });

  // The quote `"at": 7000` is also the beginning of `"at": 70005`. Replacing it there would make
  // 60005 of the person's number, so the edit has to be held although its text is found.
  entrance.at = 70_005;
  archAddItem(ground, 'chair', [7000, 8000]);
  writeFileSync(path, written());
  const edit = { path, old_text: '"at": 7000', new_text: '"at": 6000' };
  expect(await turn.files.edit(edit)).toMatchObject({ code: 'TASK_EXECUTION_HELD' });
  expect(turn.text('home.arch.json')).toBe(written());
});

test('without a task, or past its ceiling, nothing reaches the person', async () => {
  const turn = openTurn(TREE, 'ask');
  turn.read('greet.txt');
  turn.intent.budgetState = 'EXHAUSTED';
  expect((await fix(turn)).code).toBe('TASK_ACTION_BUDGET_EXHAUSTED');
  // Both refusals come before anybody is asked, so the list of cards is still empty after the two
  // attempts.
  Object.assign(turn.intent, NO_TASK);
  expect([(await fix(turn)).code, turn.person.cards]).toEqual(['TASK_CONFIRMATION_REQUIRED', []]);
});

const FREE = { paidAllowed: true };
// In `edits` a paid order gets a card under the plan `{}`, but none with `paidAllowed` or with a
// null plan. In `ask` each order gets one, whatever the plan says.
test.each([
  { mode: 'ask', plan: {}, isPaidAtOnce: true, cards: [undefined] },
  { mode: 'ask', plan: FREE, isPaidAtOnce: true, cards: [undefined] },
  { mode: 'ask', plan: {}, isPaidAtOnce: false, cards: [true] },
  { mode: 'edits', plan: {}, isPaidAtOnce: true, cards: [undefined] },
  { mode: 'edits', plan: {}, isPaidAtOnce: false, cards: [] },
  { mode: 'edits', plan: FREE, isPaidAtOnce: true, cards: [] },
  { mode: 'edits', plan: null, isPaidAtOnce: true, cards: [] },
] as const)(
  'no yes to other changes pays for an order: $mode, plan $plan, paid at once $isPaidAtOnce',
  async ({ mode, plan, isPaidAtOnce, cards }) => {
    const { files, at, intent, person } = openTurn(TREE, mode);
    const order = at(`${randomUUID()}.json`);
    tellOrders((path) => (path === order ? { lines: ['Voice-over, $0.17'], isPaidAtOnce } : undefined));
    if (intent.scope) intent.cardScope = plan && { ...intent.scope, ...plan };
    expect(await files.create({ path: order, content: '{}' })).toMatchObject({ ok: true });
    const asked = person.cards.map(({ creates, change, bulkSafe }) => ({ creates, change, bulkSafe }));
    // `toEqual` treats an undefined property as absent, so a paid order passes when its card lacks
    // `bulkSafe`; only the unpaid order in `ask` has to carry it.
    expect(asked).toEqual(
      cards.map((bulkSafe) => ({ creates: 'order', change: 'Voice-over, $0.17', bulkSafe })),
    );
  },
);

test('an order that moves to its place asks for its price, also when a broken sign makes it no text', async () => {
  const turn = openTurn({});
  const { at, person } = turn;
  const order = `${randomUUID()}.json`;
  // In latin1 `é` is the single byte E9, which is no valid UTF-8 before a quotation mark. The
  // order must be recognised from what is still readable, or it would reach its place without a
  // card.
  writeFileSync(at('order.txt'), Buffer.from('{"text":"caf\xe9"}', 'latin1'));
  tellOrders((path, text) =>
    path === at(order) && text.includes('caf') ? { lines: ['$0.17'], isPaidAtOnce: true } : undefined,
  );
  expect(await moverOf(turn)('order.txt', order)).toMatchObject({ ok: true });
  expect(person.cards).toMatchObject([{ creates: 'order', change: '$0.17' }]);
});

test('an agent that orders a film hears that it is not there yet', async () => {
  // The old order is there so that the folder exists. What is looked at is the sentence about the
  // film, which depends on `render`: the caption has the same `ops` and must not get it.
  const { files, at } = openTurn({ 'Видео/Задания/old.json': '{}' });
  const order = (name: string, more: object) =>
    files.create({
      path: at(`Видео/Задания/${name}.json`),
      content: JSON.stringify({ kind: 'timeline', ops: [{ op: 'text', text: 'Sea', at: 1 }], ...more }),
    });
  const text = expect.stringContaining('the film is being built');
  expect(await order('film', { render: true })).toMatchObject({ ok: true, text });
  expect(await order('caption', {})).not.toMatchObject({ text });
});

test('each order that a command writes among other files has its own card', async () => {
  const { files, at, person } = openTurn({}, 'ask');
  const order = at('order.json');
  tellOrders((path) => (path === order ? { lines: ['Voice-over, $0.17'], isPaidAtOnce: true } : undefined));
  const made = ['a.txt', 'b.txt', 'c.txt', 'order.json'].map((name) => ({
    ...{ path: at(name), operation: 'create_file', beforeRevision: null, content: '{}' },
  }));
  const command = { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} } as const;
  expect(await files.publish(made, command)).toBe(true);
  // The first card counts all four files, the order among them; the second shows the price alone.
  // A yes to the four is therefore not yet a yes to paying.
  expect(person.cards.map(({ change, fileCount }) => change ?? fileCount)).toEqual([4, 'Voice-over, $0.17']);
});

test('a file and a folder are made unread, but in no folder that is missing', async () => {
  const { files, at, text, person } = openTurn(TREE);
  expect(await files.create({ path: at('bye.txt'), content: 'Farewell\n' })).toMatchObject({ ok: true });
  expect(await files.directory({ path: at('docs') })).toMatchObject({ ok: true });
  // A missing folder is not made on the way; it has to be created by an action of its own, as
  // `docs` was.
  expect((await files.create({ path: at('missing/a.txt'), content: '' })).code).toBe(
    'TASK_FILE_PARENT_REQUIRED',
  );
  expect([text('bye.txt'), readdirSync(at('docs')), person.cards]).toEqual(['Farewell\n', [], []]);
});

test('what nothing uses is judged when the turn ends: an import may come before its use, but none is left behind', async () => {
  const page = "import { sum } from './sum.ts';\n\nexport const total = sum(1, 2);\n";
  const { files, at, read } = openTurn({ 'sum.ts': 'export const sum = Math.max;\n', 'page.ts': page });
  read('page.ts');
  const edit = async (old_text: string, new_text: string) =>
    expect(await files.edit({ path: at('page.ts'), old_text, new_text })).toMatchObject({ ok: true });
  const unused = (answer = '') => turnLooks('claude', 'claude-1', answer).qualityLook?.params.unused;
  // At this moment `join` is imported and not used. The edit has to pass all the same, since the
  // next one brings the use: `export const name = join('a', 'b');` above the line of `total`.
  await edit('import', "import { join } from 'node:path';\nimport");
  await edit('total = ', "name = join('a', 'b');\nexport const total = ");
  expect(unused()).toEqual([]);
  // With 3 in place of the call nothing uses `sum` any more, while its import stays. That is what
  // the look at the end has to name, with its file.
  await edit('sum(1, 2)', '3');
  expect(unused()).toEqual(['sum (page.ts)']);
  await edit('total = 3', 'total = sum(1, 2)');
  // The result is dropped on purpose. The call closes the round in which `sum` is used again, so
  // that the next one starts from there and finds the import newly unused.
  unused();
  await edit('sum(1, 2)', '3');
  // The same leftover as before, but now the answer itself speaks of `sum`, so the person already
  // knows and it is not reported.
  expect(unused('The import of `sum` is for the next page.')).toEqual([]);
});

test.each<[string, (turn: Turn) => Promise<unknown>]>([
  ['its tool', ({ files, at }) => files.create({ path: at('bye.txt'), content: 'Farewell\n' })],
  ['a command', (turn) => byCommand(turn, 'bye.txt')],
  ['a command in a new folder', (turn) => byCommand(turn, 'ends', 'ends/bye.txt')],
])(
  'a new file by %s that the person allowed is written, whatever others put beside it meanwhile',
  async (by, create) => {
    const turn = openTurn({}, 'ask');
    turn.person.answer = () => {
      // A new neighbour changes the folder, not the file that was allowed. If the check after the
      // card compared the folder's state, this yes would be lost.
      writeFileSync(turn.at('neighbour.txt'), 'Good day\n');
      return YES;
    };
    // The tool answers with a result object, while a publication that went through gives plain
    // `true`.
    expect(await create(turn)).toEqual(by === 'its tool' ? expect.objectContaining({ ok: true }) : true);
  },
);

test.each([
  ['comes with its first document', YES, ['bread.html']],
  ['is not left behind when that is declined', { decision: 'deny' }, null],
])("a studio's folder %s", async (_what, answer, held) => {
  const { files, at, person } = openTurn(TREE, 'ask');
  person.answer = () => answer;
  // Neither `Студия` nor `Bread` exists yet. Elsewhere a missing folder stops a new file with
  // `TASK_FILE_PARENT_REQUIRED`; here both have to come along, without a card of their own.
  const path = at('Студия/Bread/bread.html');
  expect((await files.create({ path, content: '<h1>Bread</h1>\n' })).ok).toBe(held !== null);
  expect(person.cards).toHaveLength(1);
  // The null is reached only when `Студия` itself is missing. Were it left behind without `Bread`,
  // `readdirSync` would throw, so a No has to leave neither level.
  expect(existsSync(at('Студия')) ? readdirSync(at('Студия/Bread')) : null).toEqual(held);
});

test('a move retires the old name into the backups; a secret and a taken name stay', async () => {
  const turn = openTurn(TREE);
  const { at, text, data } = turn;
  // Three of the four bytes of one character are no valid text. If the move decoded and encoded
  // them, other bytes would come out, so the comparison below shows that it copies bytes.
  writeFileSync(at('cut.txt'), Buffer.from('😀').subarray(0, 3));
  const move = moverOf(turn);
  expect((await move('.env', 'env.txt')).code).toBe('TASK_FILE_PREFLIGHT_FAILED');
  expect(await move('cut.txt', 'photo.jpg')).toMatchObject({ ok: true });
  expect(readFileSync(at('photo.jpg'))).toEqual(Buffer.from('😀').subarray(0, 3));
  // A taken name rejects instead of giving a result with a code, unlike the refused secret above.
  // A caller has to be ready for both.
  await expect(move('greet.txt', 'other.txt')).rejects.toThrow('TASK_MOVE_TARGET_EXISTS');
  const moved = await move('greet.txt', 'welcome.txt');
  expect(moved).toMatchObject({ ok: true, value: { movedFrom: at('greet.txt') } });
  expect([existsSync(at('greet.txt')), text('welcome.txt')]).toEqual([false, 'helo\n']);
  expect(readFileSync((moved.value as { backup: string }).backup, 'utf8')).toBe('helo\n');

  // 125 letters of two bytes each and `.txt` make 254 bytes, one below the 255 that common file
  // systems allow for a name. A backup that merely added something to the old name would not fit.
  const longest = `${'я'.repeat(125)}.txt`;
  writeFileSync(at(longest), 'long\n');
  expect(await move(longest, 'short.txt')).toMatchObject({ ok: true });
  expect([existsSync(at(longest)), text('short.txt')]).toEqual([false, 'long\n']);

  // The person saves the old file in the middle of the move.
  edits.init({
    // The move asks for this folder while it is under way, which makes the callback a place to
    // change the old file after it was read. The old name must then keep the person's text.
    getBackupDir() {
      writeFileSync(at('other.txt'), 'mine');
      return join(data, 'edit-backups');
    },
  });
  expect(await move('other.txt', 'late.txt')).toMatchObject({ ok: false, code: 'TASK_MOVE_SOURCE_CHANGED' });
  expect(text('other.txt')).toBe('mine');
});

test.each<[string, (turn: Turn) => void, string[]]>([
  ['goes', () => {}, ['welcome.txt']],
  [
    'stays once it was changed',
    ({ at }) => writeFileSync(at('greet.txt'), 'mine'),
    ['greet.txt', 'welcome.txt'],
  ],
  ['stays without the new one', ({ at }) => rmSync(at('welcome.txt')), ['greet.txt']],
  [
    'stays while the change may still be taken back',
    ({ at, data }) => {
      // An open record that lists the new name with nothing before it means that undoing would
      // delete that file. If the old name went as well, the text could be lost under both names.
      const id = randomUUID();
      const entries = [{ path: at('welcome.txt'), before: null }];
      const record = { version: 1, id, identity: IDENTITY, status: 'COMMITTING', entries };
      put(join(data, 'edit-backups/transactions', id, 'state.json'), record);
    },
    ['greet.txt', 'welcome.txt'],
  ],
])('after a crash in the middle of a move the old name %s', async (_name, meanwhile, left) => {
  const turn = openTurn(TREE);
  const { at, root, data } = turn;
  const backups = join(data, 'edit-backups');
  const crashed = tempFolder();
  edits.init({
    getBackupDir() {
      // The new name is there, and the old one about to go.
      if (existsSync(at('welcome.txt')) && readdirSync(crashed).length === 0) {
        // The snapshot is taken once, at the first call that finds the new name, so it holds the
        // state between the two halves of the move. The folder stays filled, and later calls skip
        // it.
        cpSync(root, join(crashed, 'project'), { recursive: true });
        cpSync(backups, join(crashed, 'backups'), { recursive: true });
      }
      return backups;
    },
  });
  expect(await moverOf(turn)('greet.txt', 'welcome.txt')).toMatchObject({ ok: true });
  // The move has ended properly here, so the clean-up has to leave its outcome alone.
  await endCutMoves();
  expect([existsSync(at('greet.txt')), existsSync(at('welcome.txt'))]).toEqual([false, true]);

  // Laying the snapshot over the project brings `greet.txt` back beside `welcome.txt`, and the
  // backups bring the state of that moment. `meanwhile` then does what happened between the crash
  // and the next start.
  cpSync(join(crashed, 'project'), root, { recursive: true });
  cpSync(join(crashed, 'backups'), backups, { recursive: true });
  meanwhile(turn);
  // The second start finds nothing to do.
  for (let start = 0; start < 2; start++) await endCutMoves();
  expect(readdirSync(root).filter((name) => /^(greet|welcome)/.test(name))).toEqual(left);
});

test('after a crash, what a script has deleted goes once it is emptied, and stays if it was saved anew', async () => {
  const { at, data } = openTurn({ 'inbox/7.csv': '', 'inbox/8.csv': 'mine' });
  // An empty `to` means that there is no new name, only something to delete. An empty file is
  // taken for one already emptied for that; `8.csv` has content again, so it stays. The note goes
  // in both cases.
  const moves = ['7', '8'].map((day) => ({ from: at(`inbox/${day}.csv`), to: '' }));
  put(join(data, 'edit-backups/moving/cut.json'), { moves });
  await endCutMoves();
  expect([readdirSync(at('inbox')), readdirSync(join(data, 'edit-backups/moving'))]).toEqual([['8.csv'], []]);
});

test('a photo is whole under its new name, also when the full disk takes no note of that', async () => {
  const turn = openTurn({ 'a.jpg': 'photo', 'b.jpg': 'another' });
  const { at, live } = turn;
  // The files are moved but the journal takes no result, so `ok` is false. The agent hears of a
  // failure although the photo stands whole under its new name and the old name is gone.
  Object.assign(live.actions, { finish: () => false });
  expect(await moverOf(turn)('a.jpg', 'sea.jpg')).toMatchObject({ ok: false });
  expect([turn.text('sea.jpg'), existsSync(at('a.jpg'))]).toEqual(['photo', false]);
});

test.each([
  [
    'moves all the same when the person has thrown away another new one',
    false,
    ['b.jpg', 'sea.jpg'],
    'photo',
  ],
  ['keeps its old name alone when the change may still be taken back', true, ['a.jpg', 'b.jpg'], 'photo'],
])('after a crash a photo with an empty new name %s', async (_name, isHalfDone, left, text) => {
  const { at, root, data, text: textOf } = openTurn({ 'a.jpg': 'photo', 'b.jpg': 'another', 'sea.jpg': '' });
  const backups = join(data, 'edit-backups');
  // The cut left `sea.jpg` empty and `lake.jpg` is not there at all. Each pair is judged by
  // itself: `b.jpg` keeps its name, while `a.jpg` can still be put into the empty file.
  const moves = [
    { from: at('b.jpg'), to: at('lake.jpg') },
    { from: at('a.jpg'), to: at('sea.jpg') },
  ];
  put(join(backups, 'moving/cut.json'), { moves });
  const id = randomUUID();
  const entries = moves.map(({ to }) => ({ path: to, before: null }));
  const record = { version: 1, id, identity: IDENTITY, status: 'COMMITTING', entries };
  // With an open record the new names may still be taken back. The empty `sea.jpg` then goes and
  // `a.jpg` stays, so the photo is never without a name.
  if (isHalfDone) put(join(backups, 'transactions', id, 'state.json'), record);
  await endCutMoves();
  expect(readdirSync(root).filter((name) => name.endsWith('.jpg'))).toEqual(left);
  expect(textOf(isHalfDone ? 'a.jpg' : 'sea.jpg')).toBe(text);
});

test('a file of code gets a new name, though its functions stand in the old one and in a copy, too', async () => {
  const total = `export function totalOf(prices: readonly number[]): number {
  let sum = 0;
  for (const price of prices) {
    if (price < 0) throw new RangeError('A price is never negative');
    sum += Math.round(price);
  }
  const discount = prices.length > 10 ? 0.1 : 0;
  return sum * (1 - discount);
}
`;
  const answer = () => turnLooks('claude', 'claude-1', '').duplicateLook;
  // What the tests before this one changed.
  answer();
  const turn = openTurn({ 'cart.ts': total, 'old/copy.ts': total });
  const { files, at, text, read } = turn;
  read('old/copy.ts');
  const moved = await moverOf(turn)('cart.ts', 'basket.ts');
  expect(moved).toMatchObject({ ok: true });
  expect([existsSync(at('cart.ts')), text('basket.ts')]).toEqual([false, total]);
  // The same function stands in `old/copy.ts`, but the move has declared nothing new, so no
  // duplicate is reported.
  expect(answer()?.names.definitions).toEqual([]);
  const again = await files.create({ path: at('cart.ts'), content: total });
  expect(again.text).toContain('basket.ts:1 (totalOf)');
});

test('a file with a TODO of the person becomes TypeScript by a move, and keeps it', async () => {
  const code = '// TODO: real mails. Jonas has a branch\nexport const send = () => {};\n'.concat(
    ...Array.from({ length: 900 }, (_, at) => `export const n${at} = ${at};\n`),
  );
  const turn = openTurn({ 'index.js': code, 'notes.txt': code });
  expect(await moverOf(turn)('index.js', 'index.ts')).toMatchObject({ ok: true });
  expect(turn.text('index.ts')).toBe(code);
  // Nobody has judged this one as code yet.
  expect(await moverOf(turn)('notes.txt', 'notes.ts')).toMatchObject({ ok: false });
});

test('an interrupted batch is undone only when the person accepts every one of its targets', async () => {
  const { at, text, live, access, person, data } = openTurn(TREE, 'auto');
  const ids = [
    edits.proposeEdit({ path: at('greet.txt'), old_text: 'helo', new_text: 'x' }),
    edits.proposeCreate({ path: at('new.txt'), content: '' }),
  ];
  await edits.decideBatch(
    ids.map(idOf),
    IDENTITY,
    () => {},
    () => true,
  );
  const records = join(data, 'edit-backups/transactions');
  const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
  // The batch has really been finished; only its stored state is set back, so the recovery finds
  // written files under a record that never ended.
  writeFileSync(record, readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING'));
  // The crash came between the new file's link and the removal of its temporary name.
  linkSync(at('new.txt'), JSON.parse(readFileSync(record, 'utf8')).entries[1].prepared.temporaryPath);
  const recover = () =>
    recoverFile({
      ...{ ...live, target: at('greet.txt'), authorize: access.authorize },
      actionsFor: () => live.actions,
      validate() {},
    });

  // The choice `0` accepts the undoing and `1` refuses it. The person accepts for `greet.txt` and
  // refuses for `new.txt`, and then neither may be undone: `greet.txt` keeps its `x`.
  person.answer = ({ detail }) => ({ ...YES, choice: detail === at('new.txt') ? '1' : '0' });
  expect([(await recover()).code, text('greet.txt')]).toEqual(['TASK_EXECUTION_DECLINED', 'x\n']);
  person.answer = () => ({ ...YES, choice: '0' });
  expect(await recover()).toMatchObject({ ok: true, value: { restored: true, rereadRequired: true } });
  // Four cards: two targets in the refused attempt and the same two again in the accepted one. The
  // first acceptance of `greet.txt` was not carried over.
  expect([text('greet.txt'), existsSync(at('new.txt')), person.cards.length]).toEqual(['helo\n', false, 4]);
  // The batch is settled now, so another call restores nothing and says so with a code instead of
  // failing.
  expect((await recover()).value).toEqual({ restored: false, code: 'TASK_RECOVERY_NOT_REQUIRED' });
});

/** Of the two files that a cut off message changed, the person has since written the second one anew. */
async function leftHalfDone() {
  const { at, root, text, address, person, data } = openTurn(TREE, 'auto');
  const context = { projectRef: root, conversationRef: 'chat' };
  // The source is derived from the chat and the message `removed`. An offer finds the batch only
  // with the same agent, project, chat and message, which is why one for `another` shows no card.
  const identity = { ...IDENTITY, sourceId: sourceIdOf('claude', context, 'removed') };
  const ids = [
    edits.proposeEdit({ path: at('greet.txt'), old_text: 'helo', new_text: 'x' }),
    edits.proposeEdit({ path: at('other.txt'), old_text: 'helo', new_text: 'x' }),
  ];
  const yes = () => true;
  await edits.decideBatch(ids.map(idOf), identity, yes, yes);
  const records = join(data, 'edit-backups/transactions');
  const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
  const half = readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING');
  writeFileSync(record, half);
  writeFileSync(at('other.txt'), 'mine\n');
  const { wc, instanceId } = address;
  const offer = (qid: string) =>
    offerRestore({ agent: 'claude', chatId: 'chat', qids: [qid], instanceId, wc });
  return { at, root, text, person, offer };
}

test('what a removed message has left half done stays until the person accepts to undo it', async () => {
  const { at, root, text, person, offer } = await leftHalfDone();
  await offer('another');
  expect(person.cards).toEqual([]);
  person.answer = () => ({ decision: 'deny' });
  await offer('removed');
  expect([text('greet.txt'), person.cards.length]).toEqual(['x\n', 1]);
  // The card names both files, also the one that the person has since written anew, so that they
  // see how far the change had reached.
  expect(person.cards[0]?.reviewText).toContain(`${at('greet.txt')}\n${at('other.txt')}`);

  // Another yes, after the disk was full, tries it again.
  person.answer = () => {
    // A card is counted before it is answered, so 2 is the first yes: the disk is filled and the
    // undoing fails. At the third card `callHere` takes over again and the undoing succeeds.
    if (person.cards.length === 2) fillDisk(root);
    else callWith(callHere);
    return { ...YES, choice: '0' };
  };
  await offer('removed');
  await offer('removed');
  // Only `greet.txt` goes back. `other.txt` no longer holds what the batch wrote, so the person's
  // `mine` is kept although they accepted the undoing.
  expect([text('greet.txt'), text('other.txt')]).toEqual(['helo\n', 'mine\n']);
  expect(person.cards.slice(2)).toMatchObject([{ reviewText: expect.stringContaining('на нём есть место') }]);
});

test('nobody is asked about a half done change that the person leaves as it is, or has put back by hand', async () => {
  const left = await leftHalfDone();
  // The choice `1` leaves the files as they are and settles the batch: the second offer shows no
  // card and no recovery plan is left. A plain `deny` does not settle it, and the question comes
  // again.
  left.person.answer = () => ({ ...YES, choice: '1' });
  for (const _time of [1, 2]) await left.offer('removed');
  expect([left.text('greet.txt'), left.person.cards.length]).toEqual(['x\n', 1]);
  expect(edits.recoveryPlan(left.at('greet.txt'))).toBeNull();

  const back = await leftHalfDone();
  // This is the text from before the batch, and `other.txt` holds the person's own. Nothing of the
  // half-done change is left to undo, so there is nothing to ask.
  writeFileSync(back.at('greet.txt'), 'helo\n');
  await back.offer('removed');
  expect([back.text('greet.txt'), back.person.cards]).toEqual(['helo\n', []]);
});

test('an interrupted change of more files than anybody answers for is undone on one yes', async () => {
  const names = Array.from({ length: 40 }, (_, at) => `part-${at}.txt`);
  const { at, text, live, access, person, data } = openTurn(
    Object.fromEntries(names.map((name) => [name, 'helo\n'])),
    'auto',
  );
  const ids = names.map((name) =>
    idOf(edits.proposeEdit({ path: at(name), old_text: 'helo', new_text: 'hello' })),
  );
  const yes = () => true;
  await edits.decideBatch(ids, IDENTITY, yes, yes);
  const records = join(data, 'edit-backups/transactions');
  const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
  writeFileSync(record, readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING'));
  person.answer = () => ({ ...YES, choice: '0' });
  // One file is named as the target, but the recovery covers the whole batch that it belongs to:
  // all 40 files go back and not only `part-7.txt`.
  const recovery = { ...live, target: at('part-7.txt'), authorize: access.authorize, validate() {} };
  expect(await recoverFile({ ...recovery, actionsFor: () => live.actions })).toMatchObject({ ok: true });
  // The set has one member only if all 40 texts are equal, so a single file left at `hello` would
  // show. Unlike the batch of two files, this one has a single card for all of them.
  expect([new Set(names.map(text)), person.cards.length]).toEqual([new Set(['helo\n']), 1]);
  expect(person.cards[0]?.reviewText).toContain(at('part-39.txt'));
});

test('what a command changed is judged as a whole before the first card, and one word names every file', async () => {
  const names = Array.from({ length: 25 }, (_, at) => `part-${at}.txt`);
  const turn = openTurn(Object.fromEntries(names.map((name) => [name, `helo from ${name}\n`])), 'ask');
  const publish = (changed: readonly string[], text = 'hello') =>
    turn.files.publish(
      changed.map((name) => ({
        path: turn.at(name),
        operation: 'edit_file',
        beforeRevision: sha256Hex(turn.text(name)),
        content: `${text} from ${name}\nBye\n`,
      })),
      { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} },
    );
  const { text = '' } = (await publish(names)) as { text?: string };
  // The reason is given once and the 25 files are listed under it. A message for each file would
  // repeat `have not read`, and stopping at the first would hide the other 24.
  expect([names.filter((name) => !text.includes(turn.at(name))), text.match(/have not read/g)]).toEqual([
    [],
    ['have not read'],
  ]);
  // The whole set is checked before anybody is asked, so the person never allows a part of a
  // change that is held for its other files.
  expect(turn.person.cards).toEqual([]);
  turn.read(...names);
  expect(await publish(names)).toBe(true);
  expect([turn.person.cards.length, turn.text('part-24.txt')]).toEqual([1, 'hello from part-24.txt\nBye\n']);

  turn.read(...names);
  turn.person.answer = () => ({ decision: 'deny' });
  expect(await publish(names, 'hi')).toMatchObject({ text: expect.stringMatching(/said no.*\n.*25 files/) });
  expect(await publish(names.slice(0, 1), 'x'.repeat(1_100_000))).toMatchObject({
    text: expect.stringMatching(/1 MB of text into .*part-0\.txt/),
  });
  // The same name 10,001 times is still told as 10001 files: the limit goes by the number of
  // changes, not by how many different paths they have.
  expect(await publish(Array.from({ length: 10_001 }, () => 'part-0.txt'))).toMatchObject({
    text: expect.stringContaining('changed 10001 files'),
  });
});

test('of a long file that a command changed only the changed lines have to be read', async () => {
  const lines = Array.from({ length: 900 }, (_, at) => `line ${at + 1}`);
  const before = lines.join('\n');
  const turn = openTurn({ 'long.txt': before, 'short.txt': 'line 1\n' });
  const changeOf = (name: string, content: string) =>
    ({
      path: turn.at(name),
      operation: 'edit_file',
      beforeRevision: sha256Hex(turn.text(name)),
      content,
    }) as const;
  const publish = () =>
    turn.files.publish(
      [
        changeOf('long.txt', before.replace('line 700\n', 'row 700\n').replace('line 702\n', 'row 702\n')),
        changeOf('short.txt', 'line 1\nline 2\n'),
      ],
      { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} },
    );
  expect(await publish()).toMatchObject({
    text: expect.stringMatching(/long\.txt` \(lines 700 to 702\), `.*short\.txt` \(line 1\) in this turn/),
  });
  turn.read('short.txt');
  const part = { content: lines.slice(699, 702).join('\n'), startLine: 700, numLines: 3, totalLines: 900 };
  turn.readMap.noteReadContent(turn.at('long.txt'), part);
  expect(await publish()).toBe(true);
});

test('a command may draw a chart anew that its agent has not read; a picture that does more is read first', async () => {
  // The 3,000 repeated pairs make a path of some 12,000 characters, which nobody reads with
  // profit. `height` changes only its beginning, and `more` puts in what makes the picture more
  // than a chart.
  const chart = (height: number, more = '') =>
    `<svg viewBox="0 0 9 9">${more}<text>Rain</text>\n<path d="M0 ${height}${' 1 1'.repeat(3_000)}"/></svg>\n`;
  const logo = '<svg><title>Bakery</title><path d="M0 1"/></svg>\n';
  const link = '<a href="https://shop.example">Buy</a>';
  const turn = openTurn({ 'rain.svg': chart(1), 'shop.svg': chart(1, link), 'logo.svg': logo }, 'ask');
  const redraw = (name: string, content: string) =>
    turn.files.publish(
      [
        {
          path: turn.at(name),
          operation: 'edit_file',
          beforeRevision: sha256Hex(turn.text(name)),
          content,
        },
      ],
      { identity: { ...IDENTITY, kind: 'COMMAND' }, assertAlive() {} },
    );
  expect(await redraw('rain.svg', chart(2))).toBe(true);
  expect([turn.text('rain.svg'), turn.person.cards.length]).toEqual([chart(2), 1]);
  const unread = { text: expect.stringContaining('have not read') };
  // Here the link stands in the old picture, so a redraw would drop it unseen. In the last case it
  // comes with the new content instead, and that is held as well: both sides have to be mere
  // charts.
  expect(await redraw('shop.svg', chart(2))).toMatchObject(unread);
  expect(await redraw('logo.svg', chart(2))).toMatchObject(unread);
  expect(await redraw('rain.svg', chart(3, link))).toMatchObject(unread);
});

test('a table that an agent made by a command is made anew unread, until somebody else has changed it', async () => {
  const table = (first: string, rows = 1_500) => `${first}\n${'1;2;3\n'.repeat(rows)}`;
  const turn = openTurn({ 'theirs.csv': table('a') }, 'edits');
  const make = (name: string, content: string) => {
    const isNew = !existsSync(turn.at(name));
    const beforeRevision = isNew ? null : sha256Hex(turn.text(name));
    const operation = isNew ? 'create_file' : 'edit_file';
    return turn.files.publish([{ path: turn.at(name), operation, beforeRevision, content }], {
      identity: { ...IDENTITY, kind: 'COMMAND' },
      assertAlive() {},
    });
  };
  const laterTurn = () => turn.readMap.markTurn();
  const unread = { text: expect.stringContaining('have not read') };
  // The first round creates the file and the two others replace it, each in a later turn. Knowing
  // the file as its own therefore has to outlast the turn in which the agent made it.
  for (const first of ['a', 'b', 'c']) {
    expect(await make('sums.csv', table(first))).toBe(true);
    laterTurn();
  }
  expect(await make('theirs.csv', table('b', 1_000))).toMatchObject(unread);
  // Other bytes than those of the last publication stand there now, so the table no longer counts
  // as the agent's own and is treated like `theirs.csv`, which it never made.
  writeFileSync(turn.at('sums.csv'), table('mine'));
  expect(await make('sums.csv', table('d', 1_000))).toMatchObject(unread);
});
