// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { ChatMessage } from '../../shared/chat-records.ts';
import type { StepOutcome } from '../../shared/turn-events.ts';
import { type ProjectEntry, projects } from '../state/projects.ts';
import { runTurn } from '../turns/fixture.ts';
import { applyCompaction } from './compaction-line.ts';
import type { FeedTurn } from './feed-turn.ts';
import { appendFeedStep, closeFeedFold, closeFeedStep, type ToolEvent } from './fold.ts';
import {
  idleLiveAction,
  setPrinted,
  setReadProgress,
  setWriteProgress,
  thinkingLiveAction,
  writingLiveAction,
} from './live-phase.ts';
import { addBotText } from './saved-answer.ts';
import { finishStepMark, type StepRow, stepsWeight } from './step-row.ts';
import { collectWorkLog } from './work-log.ts';

/**
 * The helpers below read this variable when they are called, so they work on the turn that
 * beforeEach has just made.
 */
let turn: FeedTurn;
beforeEach(() => {
  turn = runTurn().turn;
});

const textOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent);
/**
 * Adds a step and, when it has an id, enters its row in turn.steps, where a later close looks it
 * up. Steps without an id stay open for the whole test.
 */
const step = (actKind: string, actName: string, label = `${actKind} ${actName}`, toolId = ''): StepRow => {
  const row = appendFeedStep(turn, { actKind, actName, label, ...(toolId && { toolId }) } as ToolEvent);
  if (toolId) turn.steps.set(toolId, row);
  return row;
};
const close = (toolId: string, outcome: StepOutcome) => closeFeedStep(turn, { toolId, outcome });
/**
 * Mark, label and class names in one string, so a single comparison covers all that a row shows,
 * as in "✓test step done".
 */
const look = (row: StepRow) => `${row.textContent} ${row.className}`;

test('the same action in a row is one row that counts it', () => {
  // Eight equal steps join into one row. The step on b.ts then stands between, so the next a.ts
  // starts a row of its own instead of raising the count to 9.
  for (let n = 0; n < 8; n += 1) step('read', 'a.ts');
  step('read', 'b.ts');
  step('read', 'a.ts');
  expect(textOf('.step')).toEqual(['▸read a.ts ×8', '▸read b.ts', '▸read a.ts']);
  // The weight counts repeats and not rows: 8 + 1 + 1.
  expect(stepsWeight(document.querySelectorAll<StepRow>('.step'))).toBe(10);
});

test('a row shows the worst end of its repeats; a doubt can be settled later', () => {
  const row = step('cmd', '', 'test', '1');
  // The entries run in order, so look sees the row after all three closes. A settled row refuses a
  // second end and stays a success, and an id that no step has is refused too.
  expect([close('1', 'SUCCEEDED'), close('1', 'FAILED'), close('none', 'FAILED'), look(row)]).toEqual([
    true,
    false,
    false,
    '✓test step done',
  ]);
  // A repeat opens the settled row again: the mark goes back to running and the count to 2.
  step('cmd', '', 'test', '2');
  expect(look(row)).toBe('▸test ×2 step');
  close('2', 'UNKNOWN');
  expect(look(row)).toBe('·test ×2 step unconfirmed');
  // The late FAILED settles the doubt in mark and class, yet the call returns false and
  // _lastOutcome stays at UNKNOWN.
  expect([close('2', 'FAILED'), look(row), row._lastOutcome]).toEqual([
    false,
    '✕test ×2 step done failed',
    'UNKNOWN',
  ]);
});

test('a row still open at the end says how the turn ended', () => {
  const row = step('cmd', '', 'test', '1');
  finishStepMark(row);
  expect([look(row), row.title]).toEqual(['·test step unconfirmed', 'The agent did not say how this ended']);
  // Finishing a second time replaces the first verdict, and the title that explained the doubt has
  // to go with it.
  finishStepMark(row, { interrupted: true });
  expect([look(row), row.title]).toEqual(['⏹test step aborted', '']);
});

test('folds tell what was done; a note ends their run', () => {
  step('read', 'a.ts');
  expect(textOf('.fold-head')).toEqual(['Read “a.ts”']);
  step('read', 'b.ts');
  // Reading and searching share a fold, while changing files gets another one.
  step('search', 'src');
  step('edit', 'a.ts');
  expect(textOf('.fold-head')).toEqual(['Read 2 files, looked through the folder “src”', 'Changed “a.ts”']);
  // Although the fold of changes came in between, this joins the first fold, as both belong to the
  // same run. With src and lib the places differ, so the head names no folder any more.
  step('search', 'lib');
  expect(textOf('.fold-head')[0]).toBe('Read 2 files, looked through the files');
  closeFeedFold(turn);
  // After the close the same kinds start new folds. The two earlier heads stay in the feed, which
  // makes this one index 2.
  step('write', 'b.ts');
  step('other', '', 'Asks you to accept the result');
  expect(textOf('.fold-head')[2]).toBe('Created “b.ts”, asks you to accept the result');
  closeFeedFold(turn);
  for (const name of ['Sound', 'Tasks']) step('folder', name);
  step('write', 'voice.json');
  expect(textOf('.fold-head')[3]).toBe('Created 2 folders, created “voice.json”');
  closeFeedFold(turn);
  // Here the place searched is a file, so the head says "Searched in" and does not call it a
  // folder.
  step('search', 'Class plan.md');
  expect(textOf('.fold-head')[4]).toBe('Searched in “Class plan.md”');
});

test('files of one name in different folders are different files, by whatever path the agent names them', () => {
  const read = (...files: string[]) =>
    appendFeedStep(turn, { actKind: 'read', actName: 'fare.ts', label: 'Reads fare.ts', files });
  // Four paths, two files: a/fare.ts is the tail of /shop/a/fare.ts, and ./b/fare.ts is that of
  // /shop/b/fare.ts once the dot is gone.
  for (const file of ['/shop/a/fare.ts', '/shop/b/fare.ts', 'a/fare.ts', './b/fare.ts']) read(file);
  expect(textOf('.fold-head')).toEqual(['Read 2 files']);
  // One step may carry several files; both are new here, so 2 becomes 4.
  read('c/fare.ts', 'c/fee.ts');
  expect(textOf('.fold-head')).toEqual(['Read 4 files']);
  // This step names no file, so the number is no longer known and the head drops it.
  step('read', '', 'cat d/*.ts');
  expect(textOf('.fold-head')).toEqual(['Read files']);
});

test("a file of another project is named with that, also in a saved answer, since the chat's own may have the same", () => {
  // The list is an import that the feed code shares, so its content is replaced in place; it
  // cannot be assigned anew.
  projects.splice(0, projects.length, ...['/c/orders', '/c/van'].map((path) => ({ path }) as ProjectEntry));
  Object.assign(turn.chat ?? {}, { project: '/c/orders' });
  const edit = (label: string, actName: string, ...files: string[]) => {
    // The joined paths differ in the three calls below, which gives each step an id of its own.
    const toolId = files.join();
    turn.steps.set(toolId, appendFeedStep(turn, { toolId, actKind: 'edit', actName, label, files }));
    close(toolId, 'SUCCEEDED');
  };
  const names = ['order.rs', 'van/src/order.rs'];
  const files = ['/c/orders/src/order.rs', '/c/van/src/order.rs'];
  // The agent gives the bare name order.rs; that the file lies in the other project shows in its
  // path alone.
  edit('Edits order.rs', 'order.rs', ...files.slice(1));
  expect(textOf('.fold-head')).toEqual(['Changed “van/src/order.rs”']);
  edit('Edits order.rs', 'order.rs', ...files.slice(0, 1));
  edit('Edits order.rs, order.rs', 'order.rs', ...files);
  const rows = [`✓Edits ${names[1]}`, '✓Edits order.rs', `✓Edits ${names.join(', ')}`];
  expect(textOf('.step')).toEqual(rows);
  // What the live feed drew is collected here and drawn again below, where the same three rows
  // must come out.
  const work = collectWorkLog(turn) ?? { items: [] };
  // Chats of before have only the file's own name.
  const earlier = { k: 'step', text: 'Edits order.rs ×2', n: 2, f: files.slice(1) };
  // Behind the arrow both files carry their project's folder, while the rows of edits keep the
  // plain order.rs for the chat's own.
  const command = { k: 'step', text: 'Command: make', c: files };
  const feed = document.querySelector('.agent-history') as HTMLElement;
  // Without this the live rows would still be found among those of the saved answer.
  feed.replaceChildren();
  addBotText(feed, 'Done', { role: 'bot', work: { items: [...work.items, earlier, command] } });
  expect(textOf('.step')).toEqual([
    ...rows,
    `✓Edits ${names[1]} ×2`,
    `✓Command: make → orders/src/order.rs ${names[1]}`,
  ]);
});

test('a fold calls a file changed only once the change has landed', () => {
  // Each entry is one event, and the head is read right after it. Running, unknown and repeated
  // edits all leave "Asked to"; the success of id 2 turns it into "Changed". The refused edit at
  // the end adds nothing, since one change has already landed.
  const heads = [
    () => step('edit', '', 'Edits a.ts', '1'),
    () => close('1', 'UNKNOWN'),
    () => step('edit', '', 'Edits a.ts', '2'),
    () => close('2', 'SUCCEEDED'),
    () => step('cmd', '', 'Command: cargo test', '3'),
    () => close('3', 'DECLINED'),
    () => step('edit', '', 'Edits a.ts', '4') && close('4', 'DECLINED'),
  ].map((event) => {
    event();
    return textOf('.fold-head').join();
  });
  expect(heads).toEqual([
    ...Array(3).fill('Asked to change a file'),
    'Changed a file',
    'Changed a file, command: cargo test',
    ...Array(2).fill('Changed a file, asked to run a command'),
  ]);
});

test('a refused look is told as such until another one goes through', () => {
  step('read', 'a.ts', 'for f in $(ls); do cat $f; done', '1');
  close('1', 'DECLINED');
  step('web', '', 'Searches the web', '2');
  close('2', 'DECLINED');
  // Both requests were refused, so neither may be told as done.
  expect(textOf('.fold-head')).toEqual(['Asked to read a file, asked to search the web']);
  step('read', 'a.ts', 'cat a.ts', '3');
  close('3', 'SUCCEEDED');
  // One read that went through clears the whole head of refusals, the one about the web included.
  expect(textOf('.fold-head')).toEqual(['Read “a.ts”']);
});

test('a file that has only got another name is not called changed', () => {
  // The step has the kind edit; movedFrom beside the new path is what makes the head say "Moved".
  const move = { movedFrom: '/p/appeals.csv', files: ['/p/old appeals.csv'], toolId: '1' };
  const moving = { actKind: 'edit', actName: 'appeals.csv', label: 'Moves appeals.csv', ...move } as const;
  turn.steps.set('1', appendFeedStep(turn, moving));
  close('1', 'SUCCEEDED');
  expect(textOf('.fold-head')).toEqual(['Moved “appeals.csv”']);
});

test('a file that a later command moves is known by its last name only', () => {
  const rows = ['1', '2'].map((id) => step('cmd', '', `Command: mv ${id}`, id));
  // The first command is credited with two files. The second one reports stock.test.ts as gone,
  // which takes that name from the first row and lowers its count from 2 to 1; the new name counts
  // for the second row.
  closeFeedStep(turn, {
    toolId: '1',
    ok: true,
    changed: 2,
    changedNames: ['rolls/stock.test.ts', 'rolls/a.ts'],
  });
  const moved = { changed: 1, changedNames: ['rolls/rolls.test.ts'], goneNames: ['rolls/stock.test.ts'] };
  closeFeedStep(turn, { toolId: '2', ok: true, ...moved });
  expect(rows.map(({ _changed, _changedNames }) => [_changed, _changedNames])).toEqual([
    [1, ['rolls/a.ts']],
    [1, ['rolls/rolls.test.ts']],
  ]);
});

// The count of 171 is far above the two names that are known. When their common folder is reported
// gone, the count must drop to 0, not to 171 - 2 = 169.
test('of very many files whose folder a later command moves none is left at the old place', () => {
  const row = step('cmd', '', 'Command: mv a sales', '1');
  step('cmd', '', 'Command: mv sales shop', '2');
  closeFeedStep(turn, {
    toolId: '1',
    ok: true,
    changed: 171,
    changedNames: ['/p/sales/a.ts', '/p/sales/b.ts'],
  });
  closeFeedStep(turn, { toolId: '2', ok: true, goneNames: ['/p/sales'] });
  expect([row._changed, row._changedNames]).toEqual([0, []]);
});

test('a command that the person refused is told neither as run nor as failed', () => {
  const row = step('cmd', '', 'Command: cargo test', '1');
  // The outcome outweighs ok: false, which by itself would read as a failure; the row gets the
  // mark of doubt and not the cross.
  closeFeedStep(turn, { toolId: '1', ok: false, outcome: 'DECLINED' });
  expect([...textOf('.fold-head'), look(row)]).toEqual([
    'Asked to run a command',
    '·Command: cargo test step unconfirmed',
  ]);
});

// The head is the same whether or not the label brings its own "Command: ".
test.each(['cargo test', 'Command: cargo test'])('a running command labelled %j is named', (label) => {
  step('cmd', '', label, '1');
  expect(textOf('.fold-head')).toEqual(['Command: cargo test']);
  close('1', 'SUCCEEDED');
  // With one command ended and another running, the head tells both, and the prefix of the second
  // label is cut off behind "next:".
  step('cmd', '', 'Command: rg fare', '2');
  expect(textOf('.fold-head')).toEqual(['Ran a command, next: rg fare']);
});

test('a long fold shows five rows and the rest on demand', () => {
  // The labels differ, so the steps do not join into one counted row. Eight rows less the five
  // shown leave "3 more steps".
  for (let n = 0; n < 8; n += 1) step('cmd', '', `command ${n}`);
  const head = document.querySelector<HTMLElement>('.fold-head');
  head?.click();
  expect([document.querySelectorAll('.step:not(.is-hidden)').length, textOf('.fold-more')]).toEqual([
    5,
    ['3 more steps'],
  ]);
  // The wish to see all rows holds for later ones as well: the added step is not hidden, and the
  // button does not come back.
  document.querySelector<HTMLElement>('.fold-more')?.click();
  step('cmd', '', 'one more');
  expect([document.querySelectorAll('.is-hidden').length, textOf('.fold-more')]).toEqual([0, []]);
  expect(document.querySelector('.fold')?.className).toBe('fold open');
});

test('the live line says the one thing that matters now, and stays the same element', () => {
  // Taken once before the first phase. The texts are read from this element throughout, so a line
  // that was swapped for a new one would show up as stale text.
  const line = document.querySelector('.live-step');
  const phases = [
    () => writingLiveAction(turn),
    () => step('cmd', ''),
    () => writingLiveAction(turn),
    () => step('todo', ''),
    () => setReadProgress(turn, { current: 100, total: 500 }),
    () => setReadProgress(turn, { current: 501, total: 500 }),
    () => setPrinted(turn, 'Price 7 of 16'),
    () => setPrinted(turn, ''),
    () => setWriteProgress(turn, 3, 40),
    () => idleLiveAction(turn),
    () => thinkingLiveAction(turn, 'The plan'),
  ].map((event) => {
    event();
    return line?.textContent;
  });
  expect(phases).toEqual([
    'Writing the answer',
    'Running a command',
    'Running a command',
    'Running a command',
    'Reading a file: 100 of 500',
    'Reading a file: 100 of 500',
    'Price 7 of 16',
    'Running a command',
    'Changing files: 3 of 40',
    'Thinking',
    'The plan',
  ]);
  // The line is still in the page and has no element after it, although steps were added
  // meanwhile.
  expect([line?.isConnected, line?.nextElementSibling]).toEqual([true, null]);
});

test('a file read to its end is told by its step', () => {
  const row = step('read', 'a.ts');
  step('read', 'a.ts');
  // With 5 of 5 read there is no progress left to show: the call answers false and the words go to
  // the row, behind its count.
  expect(setReadProgress(turn, { current: 5, total: 5, fullFile: true }, row)).toBe(false);
  expect(look(row)).toBe('▸read a.ts ×2, the whole file read step');
});

test('compaction is one line that changes in place and ends the fold', () => {
  step('cmd', '');
  // The second phase finds the row of the first and changes its text. The line closed the fold, so
  // the next command opens a second one.
  for (const phase of ['start', 'done']) applyCompaction(turn, phase);
  step('cmd', '');
  expect([textOf('.feed-line'), textOf('.fold-head').length]).toEqual([
    ['The chat’s memory has been compacted'],
    2,
  ]);
});

test('a work log is bounded, and holds no piece of an entry', () => {
  // Notes go straight into the timeline, because the log is collected from the elements there.
  const note = (text: string) =>
    turn.timelineEl.insertAdjacentHTML('beforeend', `<div class="work-note">${text}</div>`);
  // A turn without any work has no log, rather than an empty one.
  expect(collectWorkLog(turn)).toBeNull();
  note('x'.repeat(2500));
  for (let n = 0; n < 400; n += 1) note(`${n}`);
  const log = collectWorkLog(turn);
  // There are 401 notes, of which 300 are kept, and the first is among them. Its 2500 characters
  // are cut to 2000 and an ellipsis.
  expect([log?.items.length, log?.cut, log?.items[0]?.text]).toEqual([300, true, `${'x'.repeat(2000)}…`]);
});

test.each([
  ['failed', '⏹1 step, stopped'],
  ['died', '⏹1 step, stopped'],
  ['stopped', '✓1 step taken'],
] as const)('the work above an answer that was cut as %s has the head %s', (cut, head) => {
  const feed = document.querySelector('.agent-history') as HTMLElement;
  feed.replaceChildren();
  // The step carries no state of its own, so the kind of cut alone decides between "stopped" and
  // "taken".
  addBotText(feed, 'One', { role: 'bot', work: { items: [{ k: 'step', text: 'cat a.md' }] }, cut });
  expect(textOf('.works-summary')).toEqual([head]);
});

test.each([
  [[{ text: 'npm test', st: 'a' }], '⏹1 step, stopped'],
  // Nobody knows how many of the three failed.
  [[{ text: 'npm test ×3', st: 'f', n: 3 }], '✕3 steps, some without success'],
  [
    [
      { text: 'npm test', st: 'f' },
      { text: 'git push', st: 'u' },
    ],
    '✕2 steps, some without success',
  ],
  [[{ text: 'sed -i s/a/b/ a.md', st: 'u', g: 1 }], '·1 step'],
  [[{ text: 'sed -i s/a/b/ a.md', st: 'u', g: 1 }, { text: 'cat a.md' }], '✓2 steps taken'],
])('the head over the steps %o reads %s', (steps, words) => {
  const feed = document.querySelector('.agent-history') as HTMLElement;
  feed.replaceChildren();
  const items = steps.map((item) => ({ k: 'step', ...item }));
  // The cut is the same for all cases, which leaves the states and counts of the steps to decide
  // the head.
  addBotText(feed, '', { role: 'bot', work: { items }, cut: 'stopped' });
  expect(textOf('.works-summary')).toEqual([words]);
});

test('a saved answer looks as it did at its end', () => {
  const feed = document.querySelector('.agent-history') as HTMLElement;
  feed.replaceChildren();
  // The first note and the 8 + 1 steps fall under one head of 9. The lifted notes and the message
  // q1 split the work into further blocks; q2 is not in the map of taken messages and does not
  // appear.
  const items = [
    { k: 'note', text: 'Before' },
    { k: 'step', text: 'read', n: 8 },
    { k: 'step', text: 'test', st: 'f' },
    { k: 'note', text: '**Lifted** ⟦ПАМЯТЬ: tea⟧', l: 1 },
    { k: 'user', text: 'And this', qid: 'q1' },
    { k: 'user', text: 'Unknown', qid: 'q2' },
    { k: 'step', text: 'write' },
    { k: 'note', text: 'Without the list', l: 1, p: 1 },
    { k: 'think', text: 'Old thought' },
    { k: 'step', text: 'odd', st: 'x', c: ['out/fees.xlsx'] },
  ];
  // The text is shown from character 8 on: "Before. " has eight, so "Done." remains and the
  // opening is not told twice.
  const message: ChatMessage = {
    role: 'bot',
    text: 'Before. Done.',
    work: { items, cut: true, from: 8 } as never,
    rescued: true,
  };
  const taken = new Map([['q1', { role: 'user', text: 'And this' }]]);
  addBotText(feed, 'Before. Done.', message, undefined, undefined, undefined, taken);
  // A block of work is represented by its summary, any other part by its whole text.
  const shown = [...(feed.querySelector('.bubble')?.children ?? [])].map((part) =>
    (part.querySelector('.works-summary') ?? part).textContent?.trim(),
  );
  expect(shown).toEqual([
    'The window restarted; the answer was saved without it',
    '✕9 steps, 1 without success',
    'Lifted',
    'And this',
    '✓1 step taken',
    'Without the list',
    '·1 step',
    'Done.',
    '',
  ]);
  // A changed file is named behind the arrow without its folder: out/fees.xlsx becomes fees.xlsx.
  expect(textOf('.step').at(-1)).toMatch(/odd → fees\.xlsx$/);
  // Comes from cut in the saved work, which says that the log was shortened.
  expect(textOf('.work-note.service')).toEqual(['The rest of the work is not recorded: it is too long']);
});
