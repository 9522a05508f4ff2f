/*
 * Tests when “Go on” carries on an earlier order and when it needs a plan card of its own. The
 * cases build a chat of messages and turns, then look at the task the new turn reads, at what its
 * calls return, or at the cards the person was shown. The person's answers wait in
 * person.reactions and are queued before the calls that ask. The later cases follow work that was
 * cut off: whose words go into the plan, what the result says about changed files, and what may be
 * deleted.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { STUDIO_QUOTE_HEAD } from '../../../../shared/studio-docs.ts';
import { setUiLang } from '../../../core/i18n.ts';
import { cancelFor } from '../../permissions/permissions.ts';
import { confirmedTurn, openChat, PAGE } from '../testing/turn.ts';

// The tests below compare English card texts. void drops what setUiLang returns, since Vitest
// would take a returned function for a teardown.
beforeAll(() => void setUiLang('en'));

const [YES, NO] = [{ option: 0 }, { option: 1 }];
const ORDER = 'Give the page the title Bakery.';

test.each([
  'Go on',
  'Continue, please.',
  'Yes, go on!',
  'Go on, the page is still missing',
  'Try again',
  'Продолжай',
  'Давай дальше',
  'Продолжить',
  'Շարունակիր',
  'Շարունակել',
])('%j after a stop needs no second plan card, and the step still has its own', async (words) => {
  const { tools, startTurn, person, page, restart } = await confirmedTurn();
  tools.stop();
  restart();
  const next = startTurn(words);
  expect(await next.read()).toMatchObject({
    source: { text: 'Give the page a new title.' },
    intent: { ready: true, approval: 'CURRENT' },
  });
  // “skip” answers the card of the first edit, YES that of the edit in the next turn.
  person.reactions.push('skip', YES);
  expect(await next.edit('Old', 'Bakery')).toMatchObject({ code: 'TASK_EXECUTION_DECLINED' });
  // That no was a mistake, and stands only for its turn.
  cancelFor('claude-1', 'turn-end');
  const last = startTurn(words);
  await last.read();
  expect(await last.edit('Old', 'Bakery')).toMatchObject({ ok: true });
  // One question card for three turns: the plan was confirmed once, while each edit asked anew.
  expect([page(), person.cards.map(({ kind }) => kind)]).toEqual([
    '<title>Bakery</title>\n',
    ['question', 'edit', 'edit'],
  ]);
});

test.each([
  ['says more', ['Go on, but without tests']],
  ['asks', ['Go on?']],
  ['is a mere yes', ['Yes']],
  ['follows another wish, which has no plan', ['And translate the page.', 'Go on']],
])('a message that %s has to have its own plan', async (_what, messages) => {
  const { startTurn, page } = await confirmedTurn();
  // The messages start their turns in order, and the last turn tries the edit. In the last row “Go
  // on” follows the wish to translate, so the confirmed plan further up doesn't count.
  const turns = messages.map((words) => startTurn(words));
  expect(await turns.at(-1)?.edit('Old', 'Bakery')).toMatchObject({ code: 'TASK_CONFIRMATION_REQUIRED' });
  expect(page()).toBe(PAGE);
});

// The extra message stands between the confirmed plan and the final “Go on”. The quoted wish cuts
// the two apart; a quote that begins with STUDIO_QUOTE_HEAD doesn't.
test.each([
  ['"Go on" beside a quoted passage', false, 'Go on', { quotes: ['And translate the page.'] }],
  ["one beside a studio's own note", true, 'Go on', { quotes: [`${STUDIO_QUOTE_HEAD}Folder: /home/me`] }],
  ['the words of the button "Continue"', true, 'Continue from where you stopped.', { goesOnWith: 'm1' }],
])('"Go on" behind %s needs no plan card: %s', async (_what, isReady, text, more) => {
  const { startTurn, message } = await confirmedTurn();
  message(text, more);
  expect((await startTurn('Go on').read()).intent.ready).toBe(isReady);
});

test.each([
  ['was stopped before it had a plan', { cut: 'stopped' }, 'Give the page a new title.'],
  ['was answered', {}, 'Go on'],
] as const)('"Go on" after a message that %s: the plan is for %j', async (_what, answer, text) => {
  const { startTurn, message } = openChat('ask');
  message('Give the page a new title.', { quotes: [`${STUDIO_QUOTE_HEAD}Folder: /home/me`] });
  message('Which one?', { role: 'bot', ...answer });
  const next = startTurn('Go on');
  // A stopped answer leaves the order open, so the order's text is the source; after a finished
  // answer “Go on” stands for itself. Neither chat has a confirmed plan, so the edit is refused
  // both times.
  expect((await next.read()).source.text).toBe(text);
  expect(await next.edit('Old', 'Bakery')).toMatchObject({ code: 'TASK_CONFIRMATION_REQUIRED' });
});

test('"Go on" after a declined plan opens no way around the no', async () => {
  const { startTurn, person } = openChat('ask');
  // NO declines the first plan, YES confirms the one proposed after “Go on”.
  person.reactions.push(NO, YES);
  await startTurn().propose();
  const next = startTurn('Go on');
  expect(await next.edit('Old', 'Bakery')).toMatchObject({ code: 'TASK_CONFIRMATION_REQUIRED' });
  expect(await next.propose()).toMatchObject({ next: 'CONFIRMED_CONTINUE_NOW' });
});

test('"Go on" after an accepted result is a new wish', async () => {
  const { startTurn, edit, call, person } = await confirmedTurn();
  person.reactions.push(YES, YES);
  await edit('Old', 'Bakery');
  await call('task_accept', { resultText: 'The title is Bakery' });
  expect((await startTurn('Go on').read()).intent.ready).toBe(false);
});

test('"Go on" means the newest plan, also when an earlier one is open again', async () => {
  const file = { checkRef: 'title', kind: 'FILE_TEXT_EQUALS_V1', target: 'index.html' };
  // The plan gets a check of the page's full text, so that a later edit can break what was
  // accepted.
  const { startTurn, edit, call, person } = await confirmedTurn(({ requirements }) => ({
    requirements: requirements.map((one) => ({ ...one, checkRefs: ['title'] })),
    verifiers: [{ ...file, expectedText: '<title>Bakery</title>\n' }],
  }));
  person.reactions.push(YES, YES, YES, YES);
  await edit('Old', 'Bakery');
  await call('task_verify', { checkRef: 'title' });
  await call('task_accept', { resultText: 'The title is Bakery' });
  const next = startTurn('Go on');
  await next.propose();
  // This fails the check of the accepted plan.
  expect(await next.edit('Bakery', 'Cafe')).toMatchObject({ ok: true });
  // This is the id of the second task. It has to come back after the stop, not that of the
  // accepted task, whose check no longer holds now that the title is Cafe.
  const { taskId } = (await next.read()).intent;
  next.tools.stop();
  expect((await startTurn('Go on').read()).intent).toMatchObject({ ready: true, taskId });
});

// The order's words join the new ones after “died” and “failed”, but not after “stopped”. “Go on”
// adds no words, and the same order sent again stands there once, not twice.
test.each([
  ['died', 'and the opening hours', [ORDER, 'and the opening hours']],
  ['failed', 'and the opening hours', [ORDER, 'and the opening hours']],
  ['stopped', 'and the opening hours', ['and the opening hours']],
  ['died', 'Go on', [ORDER]],
  ['died', ORDER, [ORDER]],
] as const)('below an order whose answer has %s, “%s” makes a task of %j', async (cut, text, words) => {
  const { startTurn, message, person } = openChat('ask');
  message(ORDER);
  message('I look.', { role: 'bot', cut, appTurnId: 't1', done: ['other.html'] });
  const turn = startTurn(text);
  // YES confirms the plan, NO declines the result. The result card has been shown by then, and its
  // text is what the test reads.
  person.reactions.push(YES, NO);
  expect(await turn.propose()).toMatchObject({ ok: true });
  await turn.call('task_accept', { resultText: 'The title is there' });
  const [plan, result] = person.cards;
  expect(plan?.parts?.flatMap(({ look, values }) => (look === 'words' ? values : []))).toEqual(words);
  expect(result?.reviewText).toContain(
    cut === 'stopped' ? 'No file was changed in this answer' : 'Done before the work was cut off: other.html',
  );
});

// With no change noted, a failed answer is said to have changed nothing, while for one that died
// no such claim is made.
test.each([
  ['died', false],
  ['failed', true],
] as const)(
  'without a noted change in an answer that has %s, “no file was changed” is told: %j',
  async (cut, isTold) => {
    const { startTurn, message, person } = openChat('ask');
    message(ORDER);
    message('I look.', { role: 'bot', cut, appTurnId: 't1' });
    const turn = startTurn('Go on');
    person.reactions.push(YES, NO);
    await turn.propose();
    await turn.call('task_accept', { resultText: 'The title is there' });
    const told = person.cards.at(-1)?.reviewText;
    expect(told).toContain('The title is there');
    expect(told?.includes('No file was changed in this answer')).toBe(isTold);
  },
);

test('what was changed before a crash is a change of the answer that goes on with it', async () => {
  const { startTurn, message, at } = openChat('auto');
  message(ORDER);
  message('The page first.', { role: 'bot', cut: 'died', appTurnId: 't1', done: [at('other.html')] });
  const turn = startTurn('Go on');
  // This text isn't on the page, so the edit fails and publishes nothing. The one change counted
  // below is other.html from the answer that died.
  expect(await turn.edit('Nothing of this', 'Bakery')).toMatchObject({ ok: false });
  expect(turn.turnSteps.trace().publishedChanges).toHaveLength(1);
});

test.each(['died', undefined] as const)(
  'a question below an order needs no quoted words if its answer has %s',
  async (cut) => {
    const { startTurn, message } = openChat('edits');
    message(ORDER);
    // Spreading undefined adds no key, so in the second row the answer carries no cut at all.
    message('I look.', { role: 'bot', ...(cut && { cut }) });
    const turn = startTurn('Are you still there?');
    expect(await turn.edit('Old', 'Bakery')).toMatchObject({ ok: cut === 'died' });
  },
);

test.each([
  ['Go on', true],
  ['And name the page in it', false],
])(
  'below cut-off work “%s” lets the agent clear away what it had made for it: %j',
  async (text, isDeleted) => {
    const { startTurn, message, at, root, data } = openChat('auto');
    const remove = { executable: 'rm', argv: ['probe.js'], cwd: root };
    const first = startTurn(ORDER, { commandTools: true });
    const probe = { path: at('probe.js'), content: 'let title;\n' };
    expect(await first.call('file_create', probe)).toMatchObject({ ok: true });
    first.tools.close();
    // The note of made files lies on disk and outlasts the closed turn. It alone doesn't allow the
    // deletion: the second row has the same note, but a new wish, and is refused.
    expect(readFileSync(join(data, 'made-files.json'), 'utf8')).toContain('probe.js');
    message('I look.', { role: 'bot', cut: 'died', appTurnId: 't1' });
    const next = startTurn(text, { commandTools: true });
    expect((await next.call('command', remove)).ok).toBe(isDeleted);
  },
);
