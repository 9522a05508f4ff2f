// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { t } from '../base/i18n.ts';
import { rightDrawerMode, setRightDrawer } from '../frame/side-drawers.ts';
import { newChat } from '../send/fixture.ts';
import { projects } from '../state/projects.ts';
import { cInst, xInst } from '../state/windows.ts';
import { groupOf } from '../windows/lookups.ts';
import { renderAllTabs, setActiveTab } from '../windows/tabs.ts';
import {
  ask,
  besides,
  buttonOf,
  close,
  col,
  one,
  openCards,
  press,
  replies,
  say,
  textOf,
  type,
} from './fixture.ts';
import { answerOpenQuestion, nameAskingChat, onPermClosed } from './permission-center.ts';

let page: ReturnType<typeof openCards>;
// Each test gets a fresh page with no open card and empty records, but the ids of cards go on
// counting, so tests compare with the id that ask returned.
beforeEach(() => {
  page = openCards();
});

test('a tab and the top bar say that an agent waits for the person, as long as a card is open', () => {
  document.body.insertAdjacentHTML(
    'afterbegin',
    '<button class="agent-toggle" data-agent="claude"></button>',
  );
  renderAllTabs();
  // Gives null rather than false when no toggle is marked, because the failed lookup is passed on
  // by "&&". That is why the expected list has null at both ends. True needs the mark on the
  // toggle and the right ending of the tab's title.
  const isMarked = () =>
    one('.agent-toggle.asks') && one('.tab.asks')?.title.endsWith(t('live.waitingAgent', { a: 'Claude' }));
  const seen = [isMarked()];
  ask('rm a');
  seen.push(isMarked());
  // Drawing the tabs anew must not lose the mark of a card that is still open.
  renderAllTabs();
  seen.push(isMarked());
  const row = one('.composer-row');
  // A second composer row stands in the page while the card is answered, and the marks must go all
  // the same.
  const copy = row.cloneNode(true) as HTMLElement;
  copy.classList.add('composer-ghost');
  row.after(copy);
  press('Deny');
  expect([...seen, isMarked()]).toEqual([null, true, true, null]);
});

test('an agent’s `code` is drawn as code on a question, and on a command each sign stays', () => {
  // Lists what was drawn as code elements. For the command it has to be empty, since there the
  // backticks are part of what will run. In the question's prose, a pair of backticks becomes
  // code, while the tag and the three loose backticks remain plain text.
  const shown = () => [...document.querySelectorAll('.perm-card code')].map(({ textContent }) => textContent);
  const permId = ask('echo `date`');
  expect([shown(), one('.perm-card').textContent?.includes('`date`')]).toEqual([[], true]);
  close(permId, 'stop');
  const parts = [{ look: 'prose', values: ['Ran `npm test`, <b>all</b> ``` green'] }] as const;
  ask('', { kind: 'question', parts, checklist: [{ id: 'a', label: '`a.ts` is whole' }] });
  expect([shown(), textOf('.perm-value')]).toEqual([
    ['npm test', 'a.ts'],
    'Ran npm test, <b>all</b> ``` green',
  ]);
});

test('a file that a result names opens from its card, and none where a press chooses an option', () => {
  // The text mixes real files with near misses. "on/off" has a slash but no file ending, "npm
  // test" is code but no file, and "reports/fees 2.png" breaks at its blank. The full stop after
  // the last name is not part of the link.
  const result = 'Ran `npm test` on/off, see `charts/sales.svg` and reports/fees 2.png, reports/fees.png.';
  const parts = [{ look: 'prose', values: [result] }] as const;
  // The file in the checklist label becomes no link: a press on that label is meant for its tick
  // box.
  ask('', { kind: 'question', parts, checklist: [{ id: 'a', label: '`a.ts` is whole' }] });
  const links = [...document.querySelectorAll<HTMLElement>('.perm-card .md-file')];
  expect(links.map(({ title }) => title)).toEqual(['charts/sales.svg', 'reports/fees.png']);
});

test('a file in a folder whose name has a blank is a link with its whole name', async () => {
  // Replaces the fixture's resolveFile, which finds nothing. This one answers with a path whose
  // folder has a blank in its name.
  const resolveFile = async () => ({ ok: true, path: '/p/Family history/Names.csv', moved: true });
  Object.assign(window, { sundrel: { ...window.sundrel, resolveFile } });
  const parts = [{ look: 'prose', values: ['See Family history/Names.csv, please.'] }] as const;
  ask('', { kind: 'question', parts, checklist: [{ id: 'a', label: 'It is whole' }] });
  const link = one('.perm-card .md-file');
  // The link is drawn before the path is resolved, and its text grows afterwards, hence the wait.
  // The whole sentence is compared as well, so that "Family" doesn't stand there twice.
  await vi.waitFor(() => expect(link.textContent).toBe('Family history/Names.csv'));
  expect([link.title, textOf('.perm-value')]).toEqual([
    'Family history/Names.csv',
    'See Family history/Names.csv, please.',
  ]);
});

test('a second Enter neither sends the draft nor answers the next card, and a letter goes on with the draft', () => {
  const input = one<HTMLTextAreaElement>('.agent-col[data-instance-id="claude-1"] .input');
  // Hides the fixture's type within this test: it sends a key to whatever has the focus instead of
  // filling the card's field.
  const type = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  ask('rm a');
  const next = ask('rm b');
  // A click from code moves no focus, so the button gets it first, as it would from a person at
  // the keyboard.
  buttonOf('Allow').focus();
  press('Allow');
  type('Enter');
  // After the second Enter the next card must still be open and the focus must not be in the
  // composer. The letter that follows is what takes it there.
  expect([document.activeElement === input, one('.perm-card').dataset.permId]).toEqual([false, next]);
  type('a');
  expect(document.activeElement).toBe(input);
});

test("the card of a change names the file's folder, since each package has an index.ts", () => {
  // One project lies inside the other. A file of the inner one is told from that one, and since it
  // has no name, its last folder "old" is shown instead.
  projects.push(
    { path: '/p', name: 'Shop', enabled: true },
    { path: '/p/packages/old', name: '', enabled: true },
  );
  // Raises a card, reads its line about the place and closes it, so that the next call finds its
  // own card in front.
  const place = (detail: string, more?: Partial<PermissionCard>) => {
    const permId = ask(detail, { kind: 'edit', label: 'index.ts', ...more });
    const shown = textOf('.perm-more > div');
    close(permId, 'stop');
    return shown;
  };
  // The baseline is whatever a card shows for a path outside both projects. A move within one
  // folder has to show the same, as the place tells nothing new there.
  const none = place('/elsewhere/index.ts');
  expect([
    place('/p/packages/cart/src/index.ts'),
    place('/p/index.ts'),
    place('/p/packages/old/src/index.ts'),
    place('/p/packages/old/a.ts\n/p/packages/old/src/b.ts', { label: '', fileCount: 2 }),
    place('/p/a.ts → /p/index.ts', { movedFrom: '/p/a.ts' }),
  ]).toEqual([
    'In the folder “Shop/packages/cart/src”',
    'In the folder “Shop”',
    'In the folder “old/src”',
    'In the folder “old”',
    none,
  ]);
  // The list is shared by the tests of this module, so what was pushed is taken out again.
  projects.length = 0;
});

test('cards wait in order, and words typed on the first survive the arrival and close of others', () => {
  const first = ask('rm a');
  press('Reply');
  // The blanks around the words are there on purpose: the reply is expected without them.
  type(' keep it ');
  const [second, third] = [ask('rm b'), ask('rm c')];
  expect(textOf('.perm-queue')).toBe('2 more waiting');
  // The second card closes while it waits behind the first. The person is told by a toast, and the
  // words begun on the first card stay as they are.
  close(second, 'timeout');
  expect(textOf('.toast')).toBe('No answer came in time, so this was not done: Delete “b”?');
  press('Send');
  expect([textOf('.perm-what'), textOf('.perm-queue')]).toEqual(['Delete “c”?', '']);
  // A click with detail 2 is the second half of a double click, here the one on the card before.
  // It must not allow "c".
  buttonOf('Allow').dispatchEvent(new MouseEvent('click', { detail: 2 }));
  // The button is kept so that it can be pressed after its card has closed. That press sends
  // nothing, and the close for an answer given elsewhere adds no toast to the one from the
  // timeout.
  const late = buttonOf('Allow');
  close(third, 'remote-answered');
  late.click();
  expect(replies).toEqual([{ permId: first, decision: 'deny', message: 'keep it' }]);
  expect([one('.perm-card'), document.querySelectorAll('.toast').length]).toEqual([null, 1]);
});

// Short words of consent allow the command. A condition or a question after "Reply" denies it and
// hands the words to the agent, so "Yes, but only the first" is not taken for a yes.
test.each([
  ['Yes, go ahead', { decision: 'allow' }],
  ['OK', { decision: 'allow' }],
  ['Run it', { decision: 'allow' }],
  ['Yes, but only the first', { decision: 'deny', message: 'Yes, but only the first' }],
  ['Why?', { decision: 'deny', message: 'Why?' }],
])('“Reply” with %j to a command answers %j', (words, answer) => {
  const permId = ask('rm a');
  press('Reply');
  type(words);
  press('Send');
  expect(replies).toEqual([{ permId, ...answer }]);
});

test('a message takes the card away whose yes it makes void, and a press that came too late hears of it', () => {
  const toasts = () => [...document.querySelectorAll('.toast')].map((each) => each.textContent);
  const overtaken = 'The agent reads your message first, and asks again if needed. Closed: Delete “a”?';
  // Closed before any press: the toast alone explains why the card is gone.
  close(ask('rm a'), 'overtaken');
  expect([one('.perm-card'), toasts()]).toEqual([null, [overtaken]]);
  // Here the person has already pressed when the close arrives. The same toast must come a second
  // time, or they would believe that their yes had counted.
  const pressed = ask('rm a');
  press('Allow');
  close(pressed, 'overtaken');
  expect(toasts()).toEqual([overtaken, overtaken]);
  const late = ask('rm a');
  press('Allow');
  // Another reason for a late close has words of its own, so only the last toast is looked at.
  close(late, 'outdated');
  expect(toasts().at(-1)).toContain('The film has changed meanwhile');
});

test('a card for no window is denied, and a rejected reply is told', () => {
  // No window bears this instance id, so nobody could ever answer. The denial goes out without a
  // press, and the agent isn't left waiting.
  const permId = ask('ls', { instanceId: 'claude-9' });
  expect(replies).toEqual([{ permId, decision: 'deny' }]);
  const rejected = ask('rm a');
  press('Allow');
  // The press was made, but its reply was turned down. The person has to learn that their yes did
  // not take effect.
  close(rejected, 'review-not-shown');
  expect(textOf('.toast')).toContain('could not be accepted');
});

test.each(['claude', 'codex'] as const)(
  'a %s turn that a reload moved to another window asks there, not in its former one',
  (agent) => {
    // The engine goes on asking under claude-2 while its turn is shown in claude-1. The
    // turnStarted event carries both ids, and cards that come for the engine's id must be drawn in
    // the window of the other.
    const engineIid = 'claude-2';
    const moved = { instanceId: 'claude-1', engineIid, resumed: true } as const;
    const turn = { agent, chatId: 'c1', qid: 'q1', appTurnId: 't1', text: 'hello', extraProfiles: [] };
    if (agent === 'codex') xInst('claude-1').chat = newChat('c1');
    page.event({ kind: 'turnStarted', ...turn, ...moved, settings: { web: true, fork: false } });
    const permId = ask('rm a', { instanceId: engineIid });
    const late = ask('rm b', { instanceId: engineIid });
    expect([page.first, page.second].map((each) => each.querySelectorAll('.perm-card').length)).toEqual([
      1, 0,
    ]);
    // The close names the engine's id as well and must find the waiting card in the window it was
    // moved to. The queue mark is empty after that.
    onPermClosed({ permId: late, instanceId: engineIid, reason: 'stop' });
    expect(textOf('.perm-queue')).toBe('');
    press('Allow');
    expect(replies).toEqual([{ permId, decision: 'allow' }]);
  },
);

// The ways to leave are functions, because this table is built before openCards has made the page
// that they change.
test.each([
  ['the next turn', () => [false, true].map((isBusy) => col().classList.toggle('is-busy', isBusy))],
  ['another chat', () => Object.assign(cInst('claude-1'), { chat: newChat('other') })],
])('an allowed class passes its own kind in its own window, and is gone in %s', (_where, leave) => {
  // The class holds for the running answer, so the column must be busy before it is granted.
  col().classList.add('is-busy');
  const first = ask('cat a', { bulkSafe: true });
  // Was waiting when the class was allowed. It goes through at once, marked byClass like the later
  // "ls", whereas the card that was pressed carries no such mark.
  const waiting = ask('cat d', { bulkSafe: true });
  press('Allow such actions in this answer');
  const second = ask('ls', { bulkSafe: true });
  // Nothing from here on is let through: this one lacks bulkSafe, "cp a b" has it but is of
  // another kind, claude-2 is another window, and "cat c" comes after the class has ended.
  ask('cat b');
  ask('cp a b', { bulkSafe: true });
  const elsewhere = ask('cat a', { bulkSafe: true, instanceId: 'claude-2' });
  onPermClosed({ permId: elsewhere, instanceId: 'claude-2', reason: 'stop' });
  leave();
  ask('cat c', { bulkSafe: true });
  expect(replies).toEqual([
    { permId: first, decision: 'allow' },
    { permId: waiting, decision: 'allow', byClass: true },
    { permId: second, decision: 'allow', byClass: true },
  ]);
});

test('a review is shown whole, with what would deceive the eye spelled out', () => {
  // A sign that reverses the reading direction, a tag and a length far beyond one portion. Drawn
  // in pieces, the text must read the same when joined, with the hidden sign spelled out.
  const command = `make <b>\u202e${'x'.repeat(100_000)}`;
  // The arguments are JSON inside the JSON of the review, so they are parsed a second time. The
  // headline takes the purpose from the description, without its first word and its full stop.
  const args = JSON.stringify({ description: 'Чтобы собрать сайт.' });
  const permId = ask('make', { reviewText: JSON.stringify({ command, arguments: args, cost: 'Costs $1' }) });
  expect(textOf('.perm-what')).toBe('Run a command in order to собрать сайт?');
  expect([textOf('.perm-raw'), textOf('.perm-note')]).toEqual([
    command.replace('\u202e', '⟨U+202E⟩'),
    'Costs $1',
  ]);
  press('Allow');
  expect(replies).toEqual([{ permId, decision: 'allow', reviewShown: true }]);
  // A review that can't be parsed is shown exactly as it came.
  ask('make', { reviewText: 'not a record' });
  expect(textOf('.perm-raw')).toBe('not a record');
});

test('a costly model of a sub-agent takes a second step', () => {
  const permId = ask('', { kind: 'subagent', choices: [{ id: 'small' }, { id: 'large', confirm: true }] });
  // The first press on the costly model only opens a second step, and Back leaves it without a
  // reply. One reply at the end proves that neither of them answered.
  for (const name of ['large…', 'Back', 'large…', 'Yes, use large']) press(name);
  expect(replies).toEqual([{ permId, decision: 'allow', choice: 'large' }]);
});

test('words that were typed before the click on an option go with it, and a secret goes alone', () => {
  const qOptions = [{ qid: '0', label: 'Accept', description: '', said: 'plan' } as const];
  // Both rounds type before they choose. In the first, the typing after the click goes on with the
  // earlier words and keeps the option chosen. In the second, the click empties the field, so the
  // secret reaches neither the reply nor the words beside it.
  for (const qIsSecret of [false, true]) {
    ask('Plan', { kind: 'question', qOptions, ...(qIsSecret && { qIsSecret }) });
    type('Take the newest open one');
    press('Accept');
    if (!qIsSecret) type('Take the newest open one.');
    press('Send');
  }
  expect(replies).toMatchObject([{ choice: '0' }, { choice: '0' }]);
  // toMatchObject would let an extra message pass, so its absence is checked by itself.
  expect(replies.map(({ message }) => message)).toEqual([undefined, undefined]);
  expect(besides).toEqual(['Take the newest open one.']);
});

test('an option goes with the marks of the checklist, own words go alone', () => {
  const question = {
    kind: 'question',
    qOptions: [{ qid: '0', label: 'Accept the marked', description: '', said: 'result' }],
    checklist: ['a', 'b'].map((id) => ({ id, label: id })),
  } as const;
  const first = ask('Done?', question);
  // Blanks alone are no answer and leave Send disabled.
  type('  ');
  expect(buttonOf('Send').disabled).toBe(true);
  // The boxes start ticked, so this click takes the tick from "a", and the reply holds a: false,
  // b: true.
  one('.perm-tick input').click();
  press('Accept the marked');
  one('.perm-foot .primary').click();
  const second = ask('Done?', question);
  press('Accept the marked');
  // Typed after the click, these words take the choice back. The reply then has neither a choice
  // nor marks.
  type('not yet');
  one('.perm-foot .primary').click();
  // As it is dictated.
  const third = ask('Done?', question);
  // From here the answers come through the composer. A plain acceptance or the option's number
  // picks the option with its untouched marks, while "Yes, but shorter." goes as words.
  answerOpenQuestion(col(), 'Accept.', one<HTMLTextAreaElement>('.input'));
  const fourth = ask('Done?', question);
  answerOpenQuestion(col(), 'Yes, I accept.', one<HTMLTextAreaElement>('.input'));
  const fifth = ask('Done?', question);
  answerOpenQuestion(col(), 'Yes, but shorter.', one<HTMLTextAreaElement>('.input'));
  const sixth = ask('Done?', question);
  answerOpenQuestion(col(), '1', one<HTMLTextAreaElement>('.input'));
  expect(replies).toEqual([
    { permId: first, decision: 'allow', choice: '0', marks: { a: false, b: true } },
    { permId: second, decision: 'allow', message: 'not yet' },
    { permId: third, decision: 'allow', choice: '0', marks: { a: true, b: true } },
    { permId: fourth, decision: 'allow', choice: '0', marks: { a: true, b: true } },
    { permId: fifth, decision: 'allow', message: 'Yes, but shorter.' },
    { permId: sixth, decision: 'allow', choice: '0', marks: { a: true, b: true } },
  ]);
});

test('words to a card that was answered on the phone stay in the field, whatever is pressed on the next one', () => {
  const first = ask('make');
  // The words are for the first card, but the phone is quicker. They may neither get lost nor be
  // sent along when the unrelated next card is allowed.
  say('Да, но сначала копию');
  close(first, 'remote-answered');
  ask('make all');
  press('Allow');
  expect([one<HTMLTextAreaElement>('.input').value, besides]).toEqual(['Да, но сначала копию', []]);
});

test('an answer that is still being written when its question closes goes on in the field of the chat', () => {
  const input = one<HTMLTextAreaElement>('.input');
  input.value = 'A draft';
  const first = ask('Which?', { kind: 'question' });
  type('The two old ones');
  // This question closes while it waits behind the first, so the answer being written on the first
  // stays there and the draft is unchanged.
  close(ask('And when?', { kind: 'question' }), 'stop');
  expect(input.value).toBe('A draft');
  close(first, 'stop');
  // The unsent answer is put after the draft with a blank line between, so neither text overwrites
  // the other.
  expect(input.value).toBe('A draft\n\nThe two old ones');
  // What was typed as a secret must not turn up in the chat's field. An answer that was sent isn't
  // carried over either, so the draft is the same at the end.
  const secret = ask('Password?', { kind: 'question', qIsSecret: true });
  type('hunter2');
  close(secret, 'stop');
  ask('Which?', { kind: 'question' });
  type('All');
  press('Send');
  expect(input.value).toBe('A draft\n\nThe two old ones');
});

test('a "Yes" that was begun before the card came, or that goes with a quote, is no answer to a change', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const answer = () => answerOpenQuestion(col(), 'Yes', input);
  // The word stands in the field before the card arrives, so it can't be meant for it, and the
  // first call must refuse it.
  input.value = 'Yes';
  ask('/p/a.md', { kind: 'edit' });
  expect([answer(), replies]).toEqual([false, []]);
  const inst = cInst('claude-1');
  // A quote means that the "Yes" replies to the quoted text. Once it is gone, the same word sent
  // again does allow the change.
  inst.quotes = [{ text: 'Shall I go on?' }] as typeof inst.quotes;
  expect([answer(), replies]).toEqual([false, []]);
  inst.quotes = [];
  expect([answer(), replies[0]?.decision]).toEqual([true, 'allow']);
});

test('a "Yes" in another window on the same chat accepts its plan, and in one on another chat it does not', () => {
  // The clone serves as a second window; its own instance id is what tells the two apart.
  const other = col().cloneNode(true) as HTMLElement;
  other.dataset.instanceId = 'claude-2';
  col().after(other);
  const input = other.querySelector('.input') as HTMLTextAreaElement;
  ask('Plan', {
    kind: 'question',
    qOptions: [{ qid: '0', label: 'Accept', description: '', said: 'accept' }],
  });
  // Two different chats at first, so the "Yes" must not reach the plan. Then both windows share
  // one chat, and the same word accepts it.
  cInst('claude-1').chat = newChat('same');
  cInst('claude-2').chat = newChat('other');
  expect([answerOpenQuestion(other, 'Yes', input), replies.length]).toEqual([false, 0]);
  cInst('claude-2').chat = cInst('claude-1').chat;
  answerOpenQuestion(other, 'Yes', input);
  expect(replies).toEqual([expect.objectContaining({ decision: 'allow', choice: '0' })]);
});

test('in another window, too, a "Yes" counts only if it was begun after the card came, and only for a card in sight', () => {
  const other = col().cloneNode(true) as HTMLElement;
  other.dataset.instanceId = 'claude-2';
  col().after(other);
  cInst('claude-1').chat = newChat('same');
  cInst('claude-2').chat = cInst('claude-1').chat;
  const input = other.querySelector('.input') as HTMLTextAreaElement;
  const answer = () => answerOpenQuestion(other, 'Yes', input);
  // Begun before the card came, the word is refused in the second window too.
  input.value = 'Yes';
  ask('/p/a.md', { kind: 'edit' });
  expect([answer(), replies]).toEqual([false, []]);
  // Puts the asking window in the background. The first "Yes" is then taken but answers nothing:
  // it only brings the card into sight. The next one, given with the card in view, allows the
  // change.
  setActiveTab(groupOf(other), 'claude-2');
  expect([answer(), replies, col().matches('.is-bg')]).toEqual([true, [], false]);
  expect([answer(), replies[0]?.decision]).toEqual([true, 'allow']);
});

test('a "Yes" that was begun before the plan came, or that goes with a quote, reaches the agent as words', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const qOptions = [{ qid: '0', label: 'Accept', description: '', said: 'accept' } as const];
  // Raises a plan, answers it and takes the reply out of the record, so each call returns its own.
  // Unlike a change, a question hears words too: a "Yes" that can't count as acceptance goes to
  // the agent as a message.
  const answerPlan = () => {
    ask('Plan', { kind: 'question', qOptions });
    answerOpenQuestion(col(), 'Yes', input);
    return replies.pop();
  };
  input.value = 'Yes';
  expect(answerPlan()).toMatchObject({ message: 'Yes' });
  const inst = cInst('claude-1');
  inst.quotes = [{ text: 'Shall I go on?' }] as typeof inst.quotes;
  expect(answerPlan()).toMatchObject({ message: 'Yes' });
  inst.quotes = [];
  expect(answerPlan()).toMatchObject({ choice: '0' });
});

test('the composer answers only the question that its own chat asks, and only with a text that fits', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const inst = cInst('claude-1');
  const { chat } = inst;
  const turn = { agent: 'claude', chatId: 'c1', qid: 'q1', appTurnId: 't1', text: 'hello' } as const;
  page.event({
    kind: 'turnStarted',
    ...turn,
    extraProfiles: [],
    instanceId: 'claude-1',
    settings: { web: true, fork: false },
  });
  ask('rm a');
  const permId = ask('Which?', { kind: 'question' });
  // The question waits behind the command and isn't in front, so the composer doesn't answer it
  // until it is opened.
  expect(answerOpenQuestion(col(), 'this one with the tower', input)).toBe(false);
  press('Open the question');
  // One character over the 2,000 that fit.
  expect(answerOpenQuestion(col(), 'x'.repeat(2_001), input)).toBe(false);
  // With another chat in the window, the card says where it comes from, and the composer's words
  // are no longer for it.
  inst.chat = newChat('other');
  nameAskingChat('claude-1');
  expect([textOf('.perm-chat'), answerOpenQuestion(col(), 'this', input)]).toEqual([
    'From another chat: “New chat”',
    false,
  ]);
  inst.chat = chat;
  // Read before nameAskingChat runs, so it still shows the plain hint. The field then invites an
  // answer and returns to the plain hint once the question is answered.
  const hints = [input.placeholder];
  nameAskingChat('claude-1');
  hints.push(input.placeholder);
  expect(answerOpenQuestion(col(), 'this\none', input)).toBe(true);
  expect([...hints, input.placeholder]).toEqual([
    'Write to Claude',
    'Answer the question above',
    'Write to Claude',
  ]);
  expect(textOf('.work-note.lifted.own-words')).toBe('this\none');
  expect(replies).toEqual([{ permId, decision: 'allow', message: 'this\none' }]);
  // The answered question stays in the feed, and the command that it had overtaken is in front
  // again.
  expect([textOf('.perm-asked button'), textOf('.perm-what')]).toEqual(['Answered', 'Delete “a”?']);
  answerOpenQuestion(col(), 'No, keep it.', input);
  expect([...document.querySelectorAll('.own-words')].at(-1)?.textContent).toBe('No, keep it.');
  const parts = [{ name: 'Goal', values: ['Mend it'], look: 'main' }] as const;
  // A question that timed out is quoted by its label and its main part, so that the person knows
  // which one is meant.
  close(ask('Plan', { kind: 'question', label: 'Plan', parts }), 'timeout');
  expect([...document.querySelectorAll('.work-note.lifted')].at(-1)?.textContent).toBe(
    'Nobody answered “Plan: Mend it” in time. Write to the agent to go on.',
  );
});

test('what is written under a question of the workspace itself goes to the agent, and only an option answers it', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const qOptions = [{ qid: '0', label: 'Accept', description: '', said: 'accept' } as const];
  ask('Undo an interrupted change', { kind: 'question', qOptions, hearsNoWords: true });
  expect([answerOpenQuestion(col(), 'List the files', input), replies, input.placeholder]).toEqual([
    false,
    [],
    'Write to Claude',
  ]);
  // Such a card has no field, and the composer's hint doesn't invite an answer. Only words that
  // name an option are taken.
  expect(document.querySelector('.perm-card input')).toBeNull();
  expect([answerOpenQuestion(col(), 'Accept', input), replies]).toMatchObject([true, [{ choice: '0' }]]);
});

test("a line of the agent's never stands where the card's own do", () => {
  // The agent's values copy the card's own headings, and one mark copies the name of the list of
  // files. None of them may appear among the real headings and names, and "a.js, b.js" remains a
  // single entry.
  ask('', {
    kind: 'question',
    label: 'Plan',
    reviewText: 'the same in plain text',
    parts: [
      { look: 'words', name: 'Request', mark: '[1]', values: ['Help'] },
      { look: 'heading', name: 'Bounds' },
      { mark: 'May change', values: ['Help\n\nBounds'] },
      { look: 'files', name: 'May change', values: ['a.js, b.js', 'c.js'] },
    ],
  });
  const texts = (selector: string) =>
    [...document.querySelectorAll(`.perm-card ${selector}`)].map(({ textContent }) => textContent);
  expect([texts('.perm-heading'), texts('.perm-name'), texts('.perm-file'), texts('.perm-said')]).toEqual([
    ['Bounds'],
    ['Request[1]', 'May change'],
    ['a.js, b.js', 'c.js'],
    ['Request[1]Help'],
  ]);
});

test('after an answer was chosen with the mouse Enter sends it, and words typed then take its place', () => {
  const qOptions = [{ qid: '0', label: 'All year', description: '' }];
  // A detail of 1 stands for the mouse and 0 for the keyboard; only the mouse moves the focus away
  // from the option.
  const choose = (detail: number) =>
    buttonOf('All year').dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  const pressEnter = (repeat = false) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, repeat }),
    );
  const first = ask('When?', { kind: 'question', qOptions });
  choose(1);
  expect([replies, one('.perm-card .field input').getAttribute('placeholder')]).toEqual([
    [],
    'Not sent yet: press Enter or “Send”',
  ]);
  // The focus went to the field with the click, and Enter there sends the chosen option while the
  // field is empty.
  pressEnter();
  const second = ask('When?', { kind: 'question', qOptions });
  choose(1);
  expect(document.activeElement).toBe(one('.perm-card .field input'));
  type('In spring');
  pressEnter();
  // Nobody takes back by a passing word what they have just marked.
  ask('Done?', { kind: 'question', qOptions, checklist: [{ id: 'a', label: 'a' }] });
  // With a checklist the focus stays out of the field, so stray typing can't replace the marks.
  // Enter on the option itself sends it.
  choose(1);
  expect(document.activeElement).not.toBe(one('.perm-card .field input'));
  buttonOf('All year').focus();
  pressEnter();
  // A held Enter on the option itself only chooses.
  ask('When?', { kind: 'question', qOptions });
  buttonOf('All year').focus();
  // A key event made by a script causes no click, so this Enter chooses nothing and sends nothing.
  // The option is chosen by the next step, and the held Enter after that must not send it: the
  // record ends with three replies.
  pressEnter();
  choose(0);
  pressEnter(true);
  expect(document.activeElement).toBe(buttonOf('All year'));
  expect(replies).toEqual([
    { permId: first, decision: 'allow', choice: '0' },
    { permId: second, decision: 'allow', message: 'In spring' },
    expect.objectContaining({ choice: '0', marks: { a: true } }),
  ]);
});

test.each([
  ['an option', {}, () => press('All year'), '→ All year'],
  ['own words', {}, () => type('In spring'), '→ In spring'],
  ['a secret', { qIsSecret: true }, () => type('pass'), undefined],
] as const)('what the person answered stays in the feed: %s', (_, more, answer, shown) => {
  // The answer must stand both in the feed and in the source text of the question, except for a
  // secret, which leaves no trace in either.
  const qOptions = [{ qid: '0', label: 'All year', description: '' }];
  ask('When?', { kind: 'question', qOptions, ...more });
  answer();
  press('Send');
  expect(textOf('.perm-answer')).toBe(shown);
  expect(one('.perm-asked').dataset.source).toBe(shown ? `When?\n\n${shown}` : 'When?');
});

test('a card puts away the drawer that lies over it', () => {
  let layOut = () => {};
  // The stub keeps the callback of the observer, and layOut runs it by hand once the rectangles
  // below are in place.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(report: () => void) {
        layOut = report;
      }
      observe() {}
    },
  );
  document.body.insertAdjacentHTML('beforeend', '<div id="right-drawer"></div>');
  // The drawer begins at 700. A card that ends there only touches it and leaves it open, while one
  // that reaches 900 lies under it by 200 and closes it.
  const modeWithCardUpTo = (right: number) => {
    setRightDrawer('folders');
    const permId = ask('rm a');
    one('.perm-card').getBoundingClientRect = () => new DOMRect(0, 0, right, 500);
    one('#right-drawer').getBoundingClientRect = () => new DOMRect(700, 0, 256, 500);
    layOut();
    close(permId, 'stop');
    return rightDrawerMode();
  };
  const modes = [modeWithCardUpTo(700), modeWithCardUpTo(900)];
  // Before the check, so that a failure doesn't leave the stub to later tests.
  vi.unstubAllGlobals();
  expect(modes).toEqual(['folders', '']);
});
