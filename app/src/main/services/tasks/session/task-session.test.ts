import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import { enable } from '../../evidence/project/testing/enabled-project.ts';
import { projectFolder } from '../../evidence/project/testing/project-folder.ts';
import type { ActionRecorder, TaskPlan } from '../contract/task-contract.ts';
import { confirmedTurn, openChat, PAGE, statusLine } from '../testing/turn.ts';

const [YES, NO] = [{ option: 0 }, { option: 1 }];
const KEY = `sk-ant-api03-${'aB3'.repeat(20)}`;
const COMPLETE = { claim: 'TASK_COMPLETE', requirementIds: [] };
const requiring = (more: object) => (plan: TaskPlan) => ({
  requirements: [{ ...plan.requirements[0], ...more }],
});
const scoped = (more: object) => (plan: TaskPlan) => ({ scope: { ...plan.scope, ...more } });
const creating =
  (...targets: string[]) =>
  ({ scope, impact }: TaskPlan) => ({
    scope: {
      ...scope,
      operations: ['create_directory', 'create_file', 'command'].slice(targets.length > 1 ? 0 : 1),
      targets,
    },
    impact: targets.map((target) => ({ ...impact[0], target })),
  });

test("the example plan of the tool's description goes through the doors, and only the person's yes completes it", async () => {
  const turn = await confirmedTurn();
  turn.person.reactions.push(YES, YES);
  expect(await turn.edit('Old', 'Bakery')).toMatchObject({ ok: true });
  expect(turn.page()).toBe('<title>Bakery</title>\n');
  expect(await turn.call('task_result', COMPLETE)).toMatchObject({
    code: 'TASK_RESULT_NOT_SUPPORTED',
    value: { reasons: ['REQUIREMENTS_OPEN'] },
    word: expect.stringContaining('varnolt_task_accept'),
  });
  expect(turn.tools.completionState()).toMatchObject({ openRequirementCount: 1, acceptanceState: 'MISSING' });
  const open = statusLine(turn);
  await turn.call('task_accept', { resultText: 'The title is Bakery' });
  expect(await turn.call('task_result', COMPLETE)).toMatchObject({ ok: true });
  expect(turn.tools.completionState()).toMatchObject({ openRequirementCount: 0, acceptanceState: 'GIVEN' });
  expect(turn.person.cards.map(({ kind }) => kind)).toEqual(['question', 'edit', 'question']);
  expect(new Set([...open, ...statusLine(turn)]).size).toBe(2);
  expect(turn.tools.childInput({ prompt: 'Look' })?.prompt).toMatch(
    /^Look\n\nVARNOLT parent task context.*\n\{"taskId"/,
  );
  // The next message has no plan yet.
  const next = turn.startTurn('And once more.');
  expect(await next.edit('Bakery', 'Other')).toMatchObject({
    code: 'TASK_CONFIRMATION_REQUIRED',
    word: expect.any(String),
  });
  expect([next.tools.completionState()?.taskState, next.tools.childInput({ prompt: 'Look' })]).toEqual([
    'UNCONFIRMED',
    { prompt: expect.stringMatching(/^Look\n\nChange files only with the varnolt_file_ tools/) },
  ]);
});

test('work that a crash cut off is taken back, done again and accepted', async () => {
  const turn = await confirmedTurn(creating('docs', 'docs/a.md'));
  const { person, at, data, bindingOf, restart } = turn;
  const make = ({ call }: Pick<typeof turn, 'call'>) => {
    person.reactions.push(YES);
    return call('file_mkdir', { path: at('docs') });
  };
  const accept = ({ call }: Pick<typeof turn, 'call'>) => call('task_accept', { resultText: 'Made' });
  vi.spyOn(turn.tools.recorder() as ActionRecorder, 'finish').mockReturnValue(false);
  await make(turn);
  // It may still be at work.
  expect(await accept(turn)).toMatchObject({ code: 'TASK_ACCEPTANCE_UNAVAILABLE' });
  const records = join(data, 'edit-backups/transactions');
  const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
  writeFileSync(record, readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING'));

  restart();
  const userSource = { ...bindingOf().userSource, messageRef: 'm1' };
  const again = turn.startTurn(undefined, { userSource });
  expect(await accept(again)).toMatchObject({ code: 'TASK_BATCH_ROLLED_BACK' });
  expect(existsSync(at('docs'))).toBe(false);
  await again.read();
  expect(await make(again)).toMatchObject({ ok: true });
  person.reactions.push(YES);
  expect(await accept(again)).toMatchObject({ ok: true });
  expect(again.tools.completionState()).toMatchObject({ actionState: 'SETTLED', acceptanceState: 'GIVEN' });
});

test('a step that ended together with its agent keeps no work from being accepted', async () => {
  const { tools, bindingOf, startTurn, person } = await confirmedTurn();
  tools.openRecorder()?.begin('search', 'TOOL', {});
  tools.close();
  const userSource = { ...bindingOf().userSource, messageRef: 'm1' };
  const again = startTurn(undefined, { userSource });
  person.reactions.push(YES);
  expect(await again.call('task_accept', { resultText: 'Made' })).toMatchObject({ ok: true });
});

test("an answer to the next message says nothing of an earlier message's open task", async () => {
  const turn = await confirmedTurn();
  const next = turn.startTurn('And how long is the other page?');
  await next.edit('Old', 'Other');
  expect(statusLine(next)).toEqual(['Не изменено: index.html']);
});

test.each([
  ['in the turn that it joined', true],
  ['in a turn of its own', false],
])('who accepts a result after another message reads that it counts: %s', async (_when, isJoined) => {
  const turn = await confirmedTurn();
  turn.person.reactions.push(YES, NO);
  await turn.edit('Old', 'Bakery');
  await turn.call('task_accept', { resultText: 'The title is Bakery' });
  const words = 'Sorry, that was the wrong button: I accept it.';
  const next = isJoined ? turn : turn.startTurn(words);
  if (isJoined) turn.tools.prepareSource('attempt', turn.message(words));
  turn.tools.reconcileSources();
  turn.person.reactions.push(YES);
  expect(await next.call('task_accept', { resultText: 'The title is Bakery' })).toMatchObject({ ok: true });
  expect(statusLine(next)).toEqual(['Всё по задаче подтверждено: 1 из 1.']);
});

test('an answer tells of its task, also when the connection broke between the last step and its words', async () => {
  const { edit, call, person, tools, bindingOf, startTurn } = await confirmedTurn();
  person.reactions.push(YES, YES);
  await edit('Old', 'Bakery');
  await call('task_accept', { resultText: 'The title is Bakery' });
  tools.close();
  const userSource = { ...bindingOf().userSource, messageRef: 'm1' };
  const rest = startTurn(undefined, { userSource, hasActed: true });
  expect(statusLine(rest)).toEqual(['Всё по задаче подтверждено: 1 из 1.']);
  expect(statusLine(startTurn('How long is the page?', { hasActed: true }))).toEqual([]);
});

test('a turn that goes on after its connection broke has its plan in hand, and a later one reads it first', async () => {
  const { person, tools, readMap, bindingOf, startTurn } = await confirmedTurn();
  tools.close();
  const userSource = { ...bindingOf().userSource, messageRef: 'm1' };
  const held = { code: 'TASK_EXECUTION_HELD' };
  expect(await startTurn(undefined, { userSource }, readMap).edit('Old', 'Bakery')).toMatchObject(held);
  person.reactions.push(YES);
  const rest = startTurn(undefined, { userSource, hasActed: true }, readMap);
  expect(await rest.edit('Old', 'Bakery')).toMatchObject({ ok: true });
});

test('who accepts a result and then writes on reads nowhere that it is not confirmed', async () => {
  const turn = await confirmedTurn();
  turn.person.reactions.push(YES, YES);
  await turn.edit('Old', 'Bakery');
  await turn.call('task_accept', { resultText: 'The title is Bakery' });
  turn.tools.prepareSource('attempt', turn.message('Now a letter to the baker, please.'));
  turn.tools.reconcileSources();
  expect(statusLine(turn)).toEqual([]);
});

test.each([
  ['as it is', {}, false, 0],
  ['with other words', { text: 'The title names the street.', note: 'As you wrote' }, false, 1],
  ['and works on after that', {}, true, 1],
])(
  'who has accepted a result and its sequel reads nowhere that one is not confirmed, unless the agent takes the first one up %s',
  async (_how, more, worksOn, lines) => {
    const turn = await confirmedTurn();
    const { person, edit, call, tools, message, propose, read } = turn;
    person.reactions.push(YES, YES);
    await edit('Old', 'Bakery');
    await call('task_accept', { resultText: 'The title is Bakery' });
    tools.prepareSource('attempt', message('I accept it. Now the other page, too.'));
    tools.reconcileSources();
    person.reactions.push(...Array(4).fill(YES));
    const { taskId, revision: expectedRevision, sources } = (await read()).selectedTask ?? {};
    const sourceRefs = sources?.slice(-1).map(({ sourceId }) => sourceId);
    const both = ({ requirements: [first], scope, impact }: TaskPlan) => ({
      requirements: [
        { ...first, ...more },
        { ...first, id: 'R2', text: 'The other page has a title.', sourceRefs },
      ],
      scope: { ...scope, targets: ['index.html', 'other.html'] },
      impact: [...impact, { ...impact[0], target: 'other.html', requirementIds: ['R2'] }],
      expansion: { what: 'One more page', why: 'You asked for it', cost: 'None' },
    });
    expect(await propose(both, { taskId, expectedRevision })).toMatchObject({ ok: true });
    expect(await edit('Old', 'Rolls', 'other.html')).toMatchObject({ ok: true });
    expect(await call('task_accept', { resultText: 'Done', requirementIds: ['R2'] })).toMatchObject({
      ok: true,
    });
    if (worksOn) await edit('Rolls', 'Cakes', 'other.html');
    expect(statusLine(turn)).toHaveLength(lines);
  },
);

test.each([
  ['not asked about again', [], ['По задаче подтверждено ещё не всё: 1 из 2.']],
  ['accepted', [YES], []],
])('an accepted point still counts once the other one is mended and %s', async (_how, answers, lines) => {
  const { person, edit, call, tools } = await confirmedTurn(({ requirements: [first], scope, impact }) => ({
    requirements: [first, { ...first, id: 'R2', text: 'The other page has a title.' }],
    scope: { ...scope, targets: ['index.html', 'other.html'] },
    impact: [...impact, { ...impact[0], target: 'other.html', requirementIds: ['R2'] }],
  }));
  person.reactions.push(YES, YES, { ...YES, unmark: ['R2'] }, YES, ...answers);
  await edit('Old', 'Bakery');
  await edit('Old', 'Rolls', 'other.html');
  await call('task_accept', { resultText: 'Both have a title' });
  expect(await edit('Rolls', 'Cakes', 'other.html')).toMatchObject({ ok: true });
  for (const _ of answers) await call('task_accept', { resultText: 'It says Cakes', requirementIds: ['R2'] });
  expect(statusLine({ tools })).toEqual(lines);
});

test.each([
  ['a picture that it ordered, and a house', ['Медиа/Задания/vase.json', 'cabin.arch.json'], 2, [], 0],
  ['half of what it planned', ['Медиа/Задания/vase.json', 'cabin.arch.json'], 1, [], 1],
  ['the picture and a text', ['Медиа/Задания/vase.json', 'vase.md'], 2, [], 1],
  ['a house that the person then did not accept', ['cabin.arch.json'], 1, [{ option: 0, unmark: ['R1'] }], 1],
])(
  'what the studio shows anyway is not told to be unconfirmed: %s',
  async (_what, names, made, answers, lines) => {
    const { startTurn, at, person } = openChat('ask');
    mkdirSync(at('Студия/May/Медиа/Задания'), { recursive: true });
    const { call, propose, tools } = startTurn();
    const targets = names.map((name) => `Студия/May/${name}`);
    person.reactions.push(YES);
    await propose(creating(...targets));
    for (const path of targets.slice(0, made).map(at)) {
      person.reactions.push(YES);
      expect(await call('file_create', { path, content: '{}\n' })).toMatchObject({ ok: true });
    }
    person.reactions.push(...answers);
    for (const _ of answers) await call('task_accept', { resultText: 'The cabin is there' });
    expect(statusLine({ tools })).toHaveLength(lines);
  },
);

test('nor when the chat was moved, and its house stayed in the first project', async () => {
  const { startTurn, root, person } = openChat('ask');
  const first = projectFolder({ 'Студия/May/cabin.arch.json': '{"area":40}\n' });
  enable(root, first);
  const { call, propose, readMap, tools } = startTurn('Make the cabin larger.');
  const path = join(first, 'Студия/May/cabin.arch.json');
  person.reactions.push(YES, YES);
  await propose(({ scope, impact }) => ({
    scope: { ...scope, targets: [path] },
    impact: [{ ...impact[0], target: path }],
  }));
  readMap.noteReadOutput(path, readFileSync(path, 'utf8'));
  expect(await call('file_edit', { path, old_text: '40', new_text: '50' })).toMatchObject({ ok: true });
  expect(statusLine({ tools })).toEqual([]);
});

test.each([
  ['by words before anything came of it', ['words'], 0],
  ['by words while the card of a change waited', ['late words'], 0],
  ['with a no to the only change', ['no'], 0],
  ['after a change was made', ['yes', 'words'], 1],
  ['with a no to the second change', ['yes', 'no'], 1],
  ['never: the agent did nothing', [], 1],
  ['never: the words asked for more', ['more'], 1],
])('who called the task off has nothing left to confirm: %s', async (_when, steps, count) => {
  const { edit, page, person, tools, message } = await confirmedTurn();
  const write = (text = 'Ой, нет, не надо, оставь как было.') =>
    tools.prepareSource('attempt', message(text));
  for (const step of steps) {
    if (step === 'words') write();
    else if (step === 'more') write('And put a euro sign behind it.');
    else {
      const shown = person.cards.length;
      const editing = edit(page().slice(7, -9), `New ${shown}`);
      await vi.waitFor(() => expect(person.cards.length).toBeGreaterThan(shown));
      if (step === 'late words') write();
      else person.react(step === 'yes' ? YES : 'skip');
      await editing;
    }
  }
  tools.reconcileSources();
  expect(statusLine({ tools }).filter((line) => !line.startsWith('Не изменено'))).toHaveLength(count);
});

test('a declined plan changes nothing, and may not be proposed again as it is', async () => {
  const chat = openChat('ask');
  const turn = chat.startTurn();
  chat.person.reactions.push(NO);
  expect(await turn.propose()).toMatchObject({ ok: true, next: 'DECLINED_STOP' });
  expect(await turn.propose()).toMatchObject({
    code: 'TASK_PROPOSAL_REJECTED_OPTION',
    word: expect.any(String),
  });
  // Nothing that the agent could do in this turn leads on, and each refusal says so.
  const untilNextMessage = { word: expect.stringMatching(/their next message opens a new plan/i) };
  expect(await turn.propose(requiring({ text: 'Another' }))).toMatchObject({
    code: 'TASK_SOURCE_ALREADY_BOUND',
    ...untilNextMessage,
  });
  expect(await turn.edit('Old', 'New')).toMatchObject({
    code: 'TASK_CONFIRMATION_REQUIRED',
    ...untilNextMessage,
  });
  expect([chat.page(), chat.person.cards.length, statusLine(turn)]).toEqual([PAGE, 1, []]);
});

test.each(['debt', 'lineMeasures', 'documentLaw', 'impactProfile'])(
  'a plan with a faulty %s is answered with a form that goes through',
  async (part) => {
    const chat = openChat('ask');
    const turn = chat.startTurn();
    const { word = '' } = await turn.propose(() => ({ [part]: {} }));
    const form = word.slice(word.indexOf('{')).replace('<sourceId>', (await turn.read()).source.sourceId);
    chat.person.reactions.push(YES);
    expect(await turn.propose(() => ({ [part]: JSON.parse(form) }))).toMatchObject({ ok: true });
  },
);

test.each([
  ['task_accept', { resultText: 'Done', requirementIds: ['R9'] }, 'varnolt_task_status'],
  ['task_accept', { resultText: `Use ${KEY}` }, 'password'],
  ['task_block', { requirementId: 'R9', reason: 'No' }, 'varnolt_task_status'],
  ['task_verify', { checkRef: 'none' }, 'plan.verifiers'],
  ['task_result', { claim: 'REQUIREMENTS_MET', requirementIds: [] }, 'REQUIREMENTS_MET names'],
  ['task_accept', { resultText: 7 }, 'type and its length'],
  ['file_recover', { path: 'index.html' }, 'absolute path'],
])('a mistaken %s %j is answered with what to do', async (tool, input, word) => {
  const { call, person } = await confirmedTurn();
  expect((await call(tool, input)).word).toContain(word);
  expect(person.cards).toHaveLength(1);
});

test.each([
  [requiring({ checkRefs: ['none'] }), {}, 'TASK_VERIFIER_UNSUPPORTED'],
  [requiring({ text: 'Done', acceptance: ' Done' }), {}, 'TASK_REQUIREMENT_UNVERIFIABLE'],
  [requiring({ text: `Use ${KEY}` }), {}, 'TASK_PLAN_UNREVIEWABLE'],
  [
    (plan: TaskPlan) => ({ ...requiring({ id: 'AUTONOMY' })(plan), impact: [] }),
    {},
    'TASK_REQUIREMENT_DUPLICATE',
  ],
  [
    (plan: TaskPlan) => ({ ...plan, impact: plan.impact.map((entry) => ({ ...entry, target: '.' })) }),
    {},
    'TASK_IMPACT_FOLDER',
  ],
  [scoped({ exclusions: ['index.html'] }), {}, 'TASK_SCOPE_INVALID'],
  [scoped({ exclusions: ['**/*.css'] }), {}, 'TASK_SCOPE_INVALID'],
  [scoped({ targets: ['*.html'] }), {}, 'TASK_SCOPE_INVALID'],
  [scoped({ operations: ['edit_file', 'move_file'] }), {}, 'TASK_SCOPE_INVALID'],
  [
    ({ scope, impact }: TaskPlan) => ({
      scope: { ...scope, targets: ['new.html'] },
      impact: [{ ...impact[0], target: 'new.html' }],
    }),
    {},
    'TASK_SCOPE_INVALID',
  ],
  [
    ({ scope, impact }: TaskPlan) => ({
      scope: { ...scope, operations: ['command'], targets: ['findings.docx'] },
      impact: [{ ...impact[0], target: 'findings.docx' }],
    }),
    {},
    'TASK_SCOPE_INVALID',
  ],
  [creating('news/may.html'), {}, 'TASK_SCOPE_INVALID'],
  [creating('news', 'news/2026/may.html'), {}, 'TASK_SCOPE_INVALID'],
  [undefined, { taskId: 'other', expectedRevision: 1 }, 'TASK_NOT_SELECTED'],
  [undefined, { expectedRevision: 1 }, 'TASK_REVISION_CONFLICT'],
])('a faulty proposal writes nothing and shows no card (%#)', async (change, named, code) => {
  const chat = openChat('ask');
  expect(await chat.startTurn().propose(change, named)).toMatchObject({ ok: false, code });
  expect(chat.person.cards).toEqual([]);
  expect(chat.journal).toThrow('ENOENT');
});

test('a plan whose folders are missing hears of all of them at once', async () => {
  const { startTurn, at } = openChat('ask');
  const reply = await startTurn().propose(creating('news/2026/may.html', 'letters/june.html'));
  const folders = ['news', 'news/2026', 'letters'].map(at).join(', ');
  expect(JSON.stringify(reply)).toContain(`${folders}. Add create_directory`);
});

test('a plan may be widened with the revision that was read before a look or a change, and not after another plan', async () => {
  const { read, edit, propose, person, write } = await confirmedTurn();
  const { taskId, revision: expectedRevision } = (await read()).selectedTask ?? {};
  const widen = (name: string) => {
    write({ [name]: PAGE });
    const also = ({ scope, impact }: TaskPlan) => ({
      scope: { ...scope, targets: ['index.html', name] },
      impact: [...impact, { ...impact[0], target: name }],
      expansion: { what: name, why: 'It has the same title.', cost: 'One more change.' },
    });
    return propose(also, { taskId, expectedRevision });
  };
  person.reactions.push(YES, YES);
  expect(await edit('Old', 'Bakery')).toMatchObject({ ok: true });
  expect(await widen('menu.html')).toMatchObject({ ok: true });
  expect(await widen('news.html')).toMatchObject({ code: 'TASK_REVISION_CONFLICT' });
});

test.each([
  ['table.csv', 'a,b\n'.repeat(600_000), /too large for an edit.*Add command/, 'command'],
  ['old.txt', Buffer.from('caf\xe9', 'latin1'), /no edit can change it.*Add command/, 'command'],
  ['.env', 'KEY=1\n', /only the user changes it/, 'move_file'],
])(
  'a plan to change %s, which no edit can, is refused before its card; a script for a table or a move is not',
  async (name, content, why, operation) => {
    const { startTurn, person, at } = openChat('ask');
    writeFileSync(at(name), content);
    const changing =
      (...more: string[]) =>
      ({ scope, impact }: TaskPlan) => ({
        scope: { ...scope, operations: ['edit_file', ...more], targets: ['index.html', name] },
        impact: [...impact, { ...impact[0], target: name }],
      });
    const turn = startTurn();
    expect(await turn.propose(changing())).toMatchObject({
      code: 'TASK_SCOPE_INVALID',
      fields: { rule: expect.stringMatching(why) },
    });
    expect(person.cards).toEqual([]);
    person.reactions.push(YES);
    expect(await turn.propose(changing('create_file', operation))).toMatchObject({ ok: true });
  },
);

test.each([
  ['together with its new folder', ['news', 'news/may.html']],
  ["without the studio's folder, which comes with it", ['Студия/May/may.html']],
])('a new file may be planned %s', async (_how, targets) => {
  const { startTurn, person } = openChat('ask');
  person.reactions.push(YES);
  expect(await startTurn().propose(creating(...targets))).toMatchObject({ next: 'CONFIRMED_CONTINUE_NOW' });
});

test('a message that is sent again goes on under the plan that the person confirmed for it', async () => {
  const chat = openChat('ask');
  const userSource = chat.message('Give the page a new title.');
  chat.person.reactions.push(YES, YES);
  await chat.startTurn('', { userSource }).propose();
  await chat.startTurn('Now another title.').propose();
  const again = chat.startTurn('', { userSource });
  expect((await again.read()).intent).toMatchObject({ ready: true });
  expect(chat.person.cards).toHaveLength(2);
});

test('two messages that are sent again go on under the plan that the person confirmed for both', async () => {
  const chat = openChat('ask');
  const userSource = chat.message('Give the page a new title.');
  const second = chat.message('The footer too.');
  const { tools, propose } = chat.startTurn('', { userSource });
  tools.prepareSource('attempt', second);
  tools.reconcileSources();
  chat.person.reactions.push(YES, YES);
  await propose();
  tools.stop();
  const again = chat.startTurn('', { userSource });
  await again.read();
  again.tools.prepareSource('another attempt', second);
  expect(await again.edit('Old', 'Bakery')).toMatchObject({ ok: true });
});

test('the person is not asked to confirm a plan that serves only the newest of their messages', async () => {
  const chat = await confirmedTurn();
  const next = chat.startTurn('Make it shorter.');
  const { taskId, revision: expectedRevision } = (await next.read()).selectedTask ?? {};
  expect(await next.propose(undefined, { taskId, expectedRevision })).toMatchObject({
    code: 'TASK_REQUIREMENT_SOURCE',
    fields: { rule: expect.stringMatching(/no requirement serves: user:\w+\./) },
  });
  expect(chat.person.cards).toHaveLength(1);
});

test('a confirmed plan changes only by name, with its reasons', async () => {
  const turn = await confirmedTurn();
  const { taskId, revision: expectedRevision } = (await turn.read()).selectedTask ?? {};
  const again = async (change: (plan: TaskPlan) => object) =>
    (await turn.propose(change, { taskId, expectedRevision })).code;
  expect((await turn.propose()).code).toBe('TASK_SOURCE_ALREADY_BOUND');
  expect(await again(requiring({ text: 'Less' }))).toBe('TASK_REQUIREMENT_CHANGED_WITHOUT_NOTE');
  expect(await again(scoped({ targets: ['index.html', 'other.html'] }))).toBe(
    'TASK_PROPOSAL_EXPANSION_UNPRICED',
  );
  turn.person.reactions.push({ words: 'Keep it short' });
  expect(await again(requiring({ text: 'Less', note: 'Simpler' }))).toBeUndefined();
  expect((await turn.read()).selectedTask).toMatchObject({
    phase: 'DRAFT',
    sources: [{}, { text: 'Keep it short' }],
  });
});

test.each([
  [{ operations: ['create_file'] }, 'TASK_OPERATION_OUTSIDE_CONFIRMED_SCOPE'],
  [{ targets: ['other.html'] }, 'TASK_FILE_OUTSIDE_CONFIRMED_SCOPE'],
  [{ exclusions: ['index.html'] }, 'TASK_FILE_EXCLUDED_BY_CONFIRMED_SCOPE'],
  [{ exclusions: ['*.css'] }, 'TASK_FILE_EXCLUSION_UNREADABLE'],
])('with the bounds %j an edit is refused as %s, and journalled once', async (scope, code) => {
  const turn = await confirmedTurn((plan) => ({ ...scoped(scope)(plan), impact: [] }));
  expect(await turn.edit('Old', 'New')).toMatchObject({ ok: false, code, word: expect.any(String) });
  expect(readControlDeliverySummary().records.filter(({ refusalCode }) => refusalCode === code)).toHaveLength(
    1,
  );
  expect(turn.page()).toBe(PAGE);
});

test('after a compaction a change is held until the agent has read its task again', async () => {
  const turn = await confirmedTurn();
  turn.readMap.forget('compaction');
  expect(await turn.edit('Old', 'New')).toMatchObject({ started: false });
  expect((await turn.read()).recoveryPacket).toMatchObject({
    files: ['index.html'],
    openRequirements: [{ id: 'R1' }],
  });
  turn.person.reactions.push(YES);
  expect(await turn.edit('Old', 'New')).toMatchObject({ ok: true });
});

test('a check that failed runs again only on a changed file, and its pass goes stale', async () => {
  const verifier = {
    checkRef: 'title',
    kind: 'FILE_TEXT_EQUALS_V1',
    target: 'index.html',
    expectedText: 'new',
  };
  const turn = await confirmedTurn((plan) => ({
    ...requiring({ checkRefs: ['title'] })(plan),
    verifiers: [verifier],
  }));
  const words = [turn.tools.completionState()?.checkState];
  async function verify() {
    const { code, outcome } = (await turn.call('task_verify', { checkRef: 'title' })) as {
      code?: string;
      outcome?: string;
    };
    words.push(turn.tools.completionState()?.checkState);
    return code ?? outcome;
  }
  expect([await verify(), await verify()]).toEqual(['FAILED', 'TASK_VERIFIER_UNCHANGED_FAILURE']);
  writeFileSync(turn.at('index.html'), 'new');
  expect(await verify()).toBe('SUCCEEDED');
  writeFileSync(turn.at('index.html'), 'newer');
  expect([...words, turn.tools.completionState()?.checkState]).toEqual([
    'MISSING',
    'FAILED',
    'FAILED',
    'PASSED',
    'STALE',
  ]);
});

test.each(['ask', 'edits'] as const)(
  'in the mode %s a change that was cut short before the memory began anew is undone on a yes for each file',
  async (mode) => {
    const { startTurn, setMode, person, at, data } = openChat('edits');
    const docs = { path: at('docs') };
    const first = startTurn();
    expect(await first.call('file_mkdir', docs)).toMatchObject({ ok: true });
    const records = join(data, 'edit-backups/transactions');
    const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
    const unfinished = readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING');
    writeFileSync(record, unfinished.replace(/"taskId":"[^"]*"/, '"taskId":"task:of-the-old-memory"'));

    setMode(mode);
    const recover = () => startTurn('Go on.').call('file_recover', docs);
    person.reactions.push(NO, YES);
    expect(await recover()).toMatchObject({ ok: false });
    expect(existsSync(docs.path)).toBe(true);
    expect(await recover()).toMatchObject({ ok: true, value: { restored: true } });
    expect([existsSync(docs.path), person.cards.length]).toEqual([false, 2]);
  },
);

test('in the mode ask too, a later task undoes a change that was cut short, on a yes for each file', async () => {
  const planned = (plan: TaskPlan) => ({
    ...scoped({ operations: ['create_directory'], targets: ['docs'] })(plan),
    impact: [{ ...plan.impact[0], target: 'docs' }],
  });
  const { call, person, at, data, startTurn, tools } = await confirmedTurn(planned);
  vi.spyOn(tools.recorder() as ActionRecorder, 'finish').mockReturnValue(false);
  person.reactions.push(YES);
  // The first change in an area of the plan is answered with what there is to know of it.
  for (const _ of [1, 2]) await call('file_mkdir', { path: at('docs') });
  const records = join(data, 'edit-backups/transactions');
  const record = join(records, readdirSync(records)[0] ?? '', 'state.json');
  writeFileSync(record, readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING'));

  for (const [name, input] of [
    ['task_accept', { resultText: 'The folder is there' }],
    ['task_review', { findings: [] }],
  ] as const)
    expect((await startTurn().call(name, input)).word).toMatch(/cut off in the middle.*next message/);

  const later = startTurn('Now something else.');
  person.reactions.push(YES, YES);
  await later.propose(planned);
  expect(await later.call('file_recover', { path: at('docs') })).toMatchObject({ ok: true });
  expect([existsSync(at('docs')), person.cards.length]).toEqual([false, 4]);
});

test('a planned move goes through at once, and each card says what its yes will do', async () => {
  const names = ['other.html', 'about.html', 'assets'];
  const { call, person, at, page } = await confirmedTurn((plan) => ({
    ...scoped({ operations: ['move_file', 'create_file', 'create_directory'], targets: names })(plan),
    impact: names.map((target) => ({ ...plan.impact[0], target })),
    searchReceipts: [
      {
        target: 'about.html',
        searched: ['.'],
        found: ['other.html', 'index.html'],
        whyNotReuse: 'It is renamed',
      },
    ],
  }));
  person.reactions.push(YES, YES);
  const { value } = await call('file_move', { path: at('other.html'), to: at('about.html') });
  expect(value).toMatchObject({ movedFrom: at('other.html') });
  expect(await call('file_mkdir', { path: at('assets') })).toMatchObject({ ok: true });
  expect(page('about.html')).toBe(PAGE);
  expect(person.cards[0]?.reviewText).toMatch(/other\.html, index\.html; .*: It is renamed/);
  expect(person.cards.slice(1)).toMatchObject([
    { movedFrom: at('other.html'), detail: `${at('other.html')} → ${at('about.html')}` },
    { creates: 'folder', label: 'assets' },
  ]);
});

test('a file that each package has needs no search in the plan', async () => {
  const { startTurn, person, at } = openChat('ask');
  for (const name of ['a', 'b', 'c', 'new']) mkdirSync(at(name));
  for (const name of ['a', 'b', 'c']) writeFileSync(at(`${name}/index.js`), `run('${name}');\n`);
  const { call, propose } = startTurn();
  person.reactions.push(YES, YES);
  await propose(creating('new/index.js'));
  expect(await call('file_create', { path: at('new/index.js'), content: 'start();\n' })).toMatchObject({
    ok: true,
  });
});

test('under one plan a page gets its script, and a second script like that one, but not under the next plan', async () => {
  const names = ['about.html', 'about.js', 'contact.js', 'team.js'];
  const planned = (plan: TaskPlan) => ({
    ...scoped({ operations: ['create_file'], targets: names })(plan),
    impact: names.map((target) => ({ ...plan.impact[0], target })),
  });
  const { call, person, at, readMap, startTurn } = await confirmedTurn(planned);
  readMap.noteReadOutput(at('index.html'), PAGE);
  const parts = ['title', 'prices', 'courses', 'team', 'news', 'shop', 'help', 'map', 'phone'];
  const shared = parts
    .map((name) => `document.querySelector('#${name}').textContent = '${name}';`)
    .join('\n');
  person.reactions.push(YES, YES, YES);
  const create = (name: string, content: string) => call('file_create', { path: at(name), content });
  expect([
    await create('about.html', '<h1>About</h1>\n'),
    await create('about.js', `${shared}\n`),
    await create('contact.js', `${shared}\nlocation.hash = 'contact';\n`),
  ]).toMatchObject([{ ok: true }, { ok: true }, { ok: true }]);

  // The first turn was stopped before its answer.
  const later = startTurn('Now something else.');
  person.reactions.push(YES);
  await later.propose((plan) => ({ ...planned(plan), objective: 'Another page' }));
  const team = { path: at('team.js'), content: `${shared}\nlocation.hash = 'team';\n` };
  expect(await later.call('file_create', team)).toMatchObject({
    ok: false,
    text: expect.stringContaining('`about.js`, `contact.js`'),
  });
});

test.each([
  ['What is this page for?', false],
  ['Почему заголовок старый? Кто его писал?', false],
  ['Could the title be Bakery?', false],
  ['Could you call it Bakery?', true],
  ['Можешь сделать новый заголовок?', true],
  ['Rename it, OK?', true],
])('in the mode edits the message %j lets a change through: %s', async (message, lands) => {
  const { startTurn, page } = openChat('edits');
  const { edit, tools } = startTurn(message);
  expect(await edit('Old', 'Bakery')).toMatchObject(
    lands ? { ok: true } : { ok: false, word: expect.stringContaining('asks something') },
  );
  // The agent has heard what became of its change, so its answer need not.
  expect([page().includes('Bakery'), tools.isChangeSettled()]).toEqual([lands, true]);
});

test.each([
  ['There is room now.', true],
  ['Why is the title old?', false],
  ["Don't change the page.", false],
])(
  'a change held under %j belongs to the plan that the last turn left open: %s',
  async (message, ordered) => {
    const { tools, edit } = (await confirmedTurn()).startTurn(message);
    expect([(await edit('Old', 'Bakery')).code, tools.isChangeSettled()]).toEqual([
      'TASK_CONFIRMATION_REQUIRED',
      ordered,
    ]);
  },
);

test('only what the person confirmed on a card stays theirs when the mode confirms the rest', async () => {
  const { setMode, propose, read, tools, person, at } = await confirmedTurn();
  const confirmed = tools.intentState()?.cardScope;
  expect(confirmed?.targets).toEqual(['index.html']);
  setMode('edits');
  const { taskId, revision } = (await read()).selectedTask ?? {};
  const expansion = { what: 'A second page', why: 'It has the same title', cost: 'One change' };
  const wider = (plan: TaskPlan) => ({
    ...scoped({ targets: ['index.html', 'other.html'] })(plan),
    expansion,
    lineMeasures: { version: 1, items: [{ target: 'index.html', lines: 9000, why: 'It is easier' }] },
  });
  expect(await propose(wider, { taskId, expectedRevision: revision })).toMatchObject({ ok: true });
  expect(tools.intentState()).toMatchObject({ scope: { targets: { length: 2 } }, cardScope: confirmed });
  expect(tools.mutationFacts(at('index.html'))).toMatchObject({ confirmed: true, lineMeasure: null });
  expect(person.cards).toHaveLength(1);
});

test.each(['an answer', 'a message'])(
  'a change that %s overtakes while its card waits is not made: the card goes, and the agent hears why',
  async (words) => {
    const { call, edit, person, page, tools, message } = await confirmedTurn();
    await call('task_question', {
      id: 'q',
      question: 'Which?',
      recommendation: 'A',
      options: [{ label: 'A', description: 'a' }],
    });
    const editing = edit('Old', 'Bakery');
    await vi.waitFor(() => expect(person.cards).toHaveLength(3));
    if (words === 'an answer') person.react(YES, person.cards[1]);
    else tools.prepareSource('attempt', message('Rather call it Two.'));
    expect(await editing).toMatchObject({
      started: false,
      word: expect.stringContaining('answered or wrote'),
    });
    expect(page()).toBe(PAGE);
  },
);

test.each(['an answer', 'a message'])(
  'a plan that %s overtakes while its card waits is confirmed by no yes: the card goes, and the agent proposes again',
  async (words) => {
    const { startTurn, person, message } = openChat('ask');
    const { call, propose, tools } = startTurn();
    await call('task_question', { id: 'q', question: 'Which?', recommendation: 'A', options: [] });
    const proposing = propose();
    await vi.waitFor(() => expect(person.cards).toHaveLength(2));
    if (words === 'an answer') person.react({ words: 'Blue' }, person.cards[0]);
    else tools.prepareSource('attempt', message('Like on this picture.'));
    expect(await proposing).toMatchObject({
      ok: false,
      word: expect.stringContaining('propose the plan again'),
    });
    tools.reconcileSources();
    person.reactions.push(YES);
    expect(await propose()).toMatchObject({ ok: true, next: 'CONFIRMED_CONTINUE_NOW' });
    expect(tools.intentState()?.ready).toBe(true);
  },
);

test('who says "Go on" while the agent works takes nothing of the plan back, whether the agent has heard it yet or not', async () => {
  const { edit, page, person, tools, message } = await confirmedTurn();
  person.reactions.push(YES, YES);
  tools.prepareSource('attempt', message('Давай, давай.'));
  expect(await edit('Old', 'One')).toMatchObject({ ok: true });
  tools.reconcileSources();
  expect(await edit('One', 'Two')).toMatchObject({ ok: true });
  expect([page(), person.cards.length]).toEqual(['<title>Two</title>\n', 3]);
  tools.prepareSource('next', message('Давай, и подвал тоже.'));
  expect(await edit('Two', 'Three')).toMatchObject({ code: 'TASK_CONFIRMATION_REQUIRED' });
});

test('what the person says beside a yes reaches the agent with it, and takes nothing of the plan back', async () => {
  const { startTurn, person, page } = openChat('ask');
  const { propose, edit, read, call } = startTurn();
  person.reactions.push({ option: 0, beside: 'Yes, but hurry' }, { option: 0, beside: 'Then the footer' });
  expect(await propose()).toMatchObject({
    next: 'CONFIRMED_CONTINUE_NOW',
    word: 'On the card the user also said: Yes, but hurry',
  });
  const { word } = await edit('Old', 'New');
  expect([word, page(), (await read()).intent.ready]).toEqual([
    'On the card the user also said: Then the footer',
    PAGE.replace('Old', 'New'),
    true,
  ]);
  expect(await call('task_read')).not.toHaveProperty('word');
});

test('no plan is shown while a message is on its way that would make its yes void', async () => {
  const { startTurn, person, message } = openChat('ask');
  const { propose, tools } = startTurn();
  tools.prepareSource('attempt', message('The footer too.'));
  person.reactions.push(YES);
  expect(await propose()).toMatchObject({ ok: false, code: 'TASK_SOURCE_RECEIPTS_PENDING' });
  expect(person.cards).toHaveLength(0);
  tools.reconcileSources();
  expect(await propose()).toMatchObject({ ok: true, next: 'CONFIRMED_CONTINUE_NOW' });
  expect(tools.intentState()?.ready).toBe(true);
});

test.each([
  ['task_accept', { resultText: 'The title is Bakery' }],
  ['task_review', { findings: [] }],
])(
  'the card of a %s goes with a message that makes its yes void, and the agent hears why',
  async (tool, input) => {
    const { call, edit, person, tools, message } = await confirmedTurn();
    person.reactions.push(YES);
    await edit('Old', 'Bakery');
    const asking = call(tool, input);
    await vi.waitFor(() => expect(person.cards).toHaveLength(3));
    tools.prepareSource('attempt', message('Like on this picture.'));
    person.react(YES, person.cards[2]);
    expect(await asking).toMatchObject({ ok: false, word: expect.stringContaining('answered or wrote') });
  },
);

test('a new file that the person has deleted meanwhile is told to be undone', async () => {
  const { startTurn, at } = openChat('edits');
  const { call, tools } = startTurn();
  for (const name of ['print.css', 'menu.css'])
    expect(await call('file_create', { path: at(name), content: name })).toMatchObject({ ok: true });
  rmSync(at('print.css'));
  const send = vi.fn(() => true);
  tools.reportStatus(tools.captureStatus(), 'turn', send, () => true);
  expect(send).toHaveBeenCalledWith({ type: 'undone', files: [at('print.css')] });
});

test('nobody is asked to accept a change that they have taken back, before the agent has heard of it', async () => {
  const { call, edit, person, at, tools } = await confirmedTurn();
  person.reactions.push(YES, YES);
  await edit('Old', 'Bakery');
  writeFileSync(at('index.html'), PAGE);
  const send = vi.fn(() => true);
  tools.reportStatus(tools.captureStatus(), 'turn', send, () => true);
  expect(send).toHaveBeenCalledWith({ type: 'undone', files: [at('index.html')] });
  const accept = () => call('task_accept', { resultText: 'The title is Bakery' });
  expect(await accept()).toMatchObject({ ok: false, word: expect.stringContaining('taken back') });
  expect(person.cards).toHaveLength(2);
  expect(await accept()).toMatchObject({ ok: true });
});

test('a stop closes the open card, and no later call does anything', async () => {
  const chat = openChat('ask');
  const turn = chat.startTurn();
  const proposal = turn.propose();
  await expect.poll(() => chat.person.cards).toHaveLength(1);
  expect((await turn.propose()).code).toBe('TASK_PROPOSAL_PENDING');
  turn.tools.stop();
  expect([(await proposal).code, (await turn.call('task_read')).code, turn.tools.intentState()]).toEqual([
    'TASK_TURN_CLOSED',
    'TASK_TURN_CLOSED',
    null,
  ]);
  expect(chat.journal()).not.toContain('DECIDE');
});

test('an edit may delete all of a file and fill an empty one, but names what it replaces', async () => {
  const turn = openChat('edits').startTurn();
  const { inputSchema } = turn.tools.specs().find(({ name }) => name === 'varnolt_file_edit') ?? {};
  expect(JSON.stringify(inputSchema)).not.toMatch(/_text":{[^}]*minLength/);
  expect((await turn.edit('', 'New')).ok).toBe(false);
  expect((await turn.edit('Old', '')).ok).toBe(true);
});

test('any arguments get a code, and so does a memory that is closed', async () => {
  const chat = openChat('ask');
  for (const args of [null, 7, 'text', [], { extra: 1 }, { path: {}, plan: [], findings: 1 }]) {
    const turn = chat.startTurn();
    for (const { name } of turn.tools.specs())
      expect(await turn.call(name.slice(8), args), name).toMatchObject({
        ok: false,
        code: expect.stringMatching(/^TASK_(CONTRACT_FIELDS|ACCEPTANCE_UNAVAILABLE)$/),
      });
  }
  expect((await chat.startTurn().call('task_read', { half: '\ud83d' })).code).toBe('TASK_TOOL_ARGUMENTS');
  expect((await chat.startTurn('Hi', { fileTools: false }).edit('Old', 'New')).code).toBe(
    'TASK_TOOL_NOT_GRANTED',
  );
  const damaged = openChat('edits');
  mkdirSync(join(damaged.data, 'task-memory'));
  writeFileSync(join(damaged.data, 'task-memory', 'tasks.jsonl'), '{');
  expect((await damaged.startTurn().edit('Old', 'New')).code).toBe('TASK_STORE_TORN_RECORD');
});

test('a plan for a file outside the projects opens no look into the folder there', async () => {
  const { startTurn, person, data, root } = openChat('ask');
  mkdirSync(join(data, 'away'));
  writeFileSync(join(data, 'away/private.txt'), '');
  const { propose } = startTurn();
  const away = join(data, 'away/new.txt');
  // Nothing of it could be done, as after the project's folder was renamed.
  expect(await propose(creating(away))).toMatchObject({ fields: { rule: expect.stringContaining(root) } });
  expect(person.cards).toEqual([]);
  person.reactions.push(YES);
  const answer = await propose(creating(away, 'new.html'));
  expect(answer).toMatchObject({ next: 'CONFIRMED_CONTINUE_NOW' });
  expect(JSON.stringify(answer)).not.toContain('private.txt');
});
