// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test } from 'vitest';
import type { CardClosed, PermissionCard } from '../../shared/channels/permissions.ts';
import type { Answer } from '../../shared/said-words.ts';
import { setCurrentLang } from '../../shared/ui-lang.ts';
import { t } from '../base/i18n.ts';
import { permReply } from '../bridge/perm-reply.ts';
import { newChat, openPage } from '../send/fixture.ts';
import { projects } from '../state/projects.ts';
import { type PendingClaude, pending } from '../state/turns.ts';
import { cInst, xInst } from '../state/windows.ts';
import { colOfInstance } from '../windows/lookups.ts';
import { renderAllTabs } from '../windows/tabs.ts';
import { placeOfNamed } from './perm-question-card.ts';
import { answerOpenQuestion, nameAskingChat, onPermClosed, onPermRequest } from './permission-center.ts';

let replies: Record<string, unknown>[] = [];
/** What the agent reads beside a yes. */
let besides: string[] = [];
let raised = 0;
let page: ReturnType<typeof openPage>;
const col = () => colOfInstance('claude-1') as HTMLElement;
const one = <T extends HTMLElement>(selector: string) => document.querySelector(selector) as T;
const textOf = (selector: string) => one(selector)?.textContent;
const buttonOf = (name: string) =>
  [...col().querySelectorAll('button')].find((button) =>
    [
      button.textContent,
      button.ariaLabel,
      button.querySelector('.perm-number + span > div')?.textContent,
    ].includes(name),
  ) as HTMLButtonElement;
const press = (name: string) => buttonOf(name).click();
const close = (permId: string, reason: CardClosed['reason']) =>
  onPermClosed({ permId, instanceId: 'claude-1', reason });

function ask(detail: string, more?: Partial<PermissionCard>): string {
  raised += 1;
  onPermRequest({
    permId: `p${raised}`,
    instanceId: 'claude-1',
    kind: 'command',
    label: '',
    detail,
    ...more,
  });
  return `p${raised}`;
}

/** Whether the words agree to a plan, whose card shows the person's request. */
function isYesToPlan(words: string, objective = '', request = ''): boolean {
  const qOptions = [{ qid: '0', label: t('ep.accept'), description: '', said: 'plan' }] as const;
  const card = { permId: 'p', instanceId: 'claude-1', kind: 'question', label: '', detail: '' } as const;
  const parts = [
    { look: 'words', values: [request] },
    { look: 'main', values: [objective] },
  ] as const;
  return placeOfNamed({ ...card, parts, qOptions }, words) === 0;
}

function type(text: string): void {
  const field = one<HTMLInputElement>('.perm-card .field input');
  field.value = text;
  field.dispatchEvent(new Event('input'));
}

/** Types words into the chat's field, or leaves the same ones there, and sends them. */
function say(words: string): boolean {
  const input = one<HTMLTextAreaElement>('.input');
  if (input.value !== words) {
    input.value = words;
    input.dispatchEvent(new Event('input'));
  }
  return answerOpenQuestion(col(), words, input);
}

const speak = (lang: string) => {
  localStorage.setItem('ui:lang', lang);
  setCurrentLang(lang);
};

beforeEach(() => {
  speak('en');
  page = openPage();
  [replies, besides] = [[], []];
  Object.assign(window.sundrel, {
    sendPermReply: (...args: Parameters<typeof permReply>) => replies.push(permReply(...args)),
    sayBeside: (_: string, words: string) => besides.push(words),
  });
});
afterEach(() => {
  for (let at = 1; at <= raised; at++) close(`p${at}`, 'stop');
});

test('a tab and the top bar say that an agent waits for the person, as long as a card is open', () => {
  document.body.insertAdjacentHTML(
    'afterbegin',
    '<button class="agent-toggle" data-agent="claude"></button>',
  );
  renderAllTabs();
  const isMarked = () =>
    one('.agent-toggle.asks') && one('.tab.asks')?.title.endsWith(t('live.waitingAgent', { a: 'Claude' }));
  const seen = [isMarked()];
  ask('rm a');
  seen.push(isMarked());
  renderAllTabs();
  seen.push(isMarked());
  const row = one('.composer-row');
  const copy = row.cloneNode(true) as HTMLElement;
  copy.classList.add('composer-ghost');
  row.after(copy);
  press('Deny');
  expect([...seen, isMarked()]).toEqual([null, true, true, null]);
});

test('an agent’s `code` is drawn as code on a question, and on a command each sign stays', () => {
  const shown = () => [...document.querySelectorAll('.perm-card code')].map(({ textContent }) => textContent);
  ask('echo `date`');
  expect([shown(), one('.perm-card').textContent?.includes('`date`')]).toEqual([[], true]);
  close(`p${raised}`, 'stop');
  const parts = [{ look: 'prose', values: ['Ran `npm test`, <b>all</b> ``` green'] }] as const;
  ask('', { kind: 'question', parts, checklist: [{ id: 'a', label: '`a.ts` is whole' }] });
  expect([shown(), textOf('.perm-value')]).toEqual([
    ['npm test', 'a.ts'],
    'Ran npm test, <b>all</b> ``` green',
  ]);
});

test('a file that a result names opens from its card, and none where a press chooses an option', () => {
  const parts = [{ look: 'prose', values: ['`npm test` ran, see `charts/sales.svg`'] }] as const;
  ask('', { kind: 'question', parts, checklist: [{ id: 'a', label: '`a.ts` is whole' }] });
  const links = [...document.querySelectorAll<HTMLElement>('.perm-card .md-file')];
  expect(links.map(({ title }) => title)).toEqual(['charts/sales.svg']);
});

test('a second Enter neither sends the draft nor answers the next card, and a letter goes on with the draft', () => {
  const input = one<HTMLTextAreaElement>('.agent-col[data-instance-id="claude-1"] .input');
  const type = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  ask('rm a');
  const next = ask('rm b');
  buttonOf('Allow').focus();
  press('Allow');
  type('Enter');
  expect([document.activeElement === input, one('.perm-card').dataset.permId]).toEqual([false, next]);
  type('a');
  expect(document.activeElement).toBe(input);
});

test("the card of a change names the file's folder, since each package has an index.ts", () => {
  projects.push(
    { path: '/p', name: 'Shop', enabled: true },
    { path: '/p/packages/old', name: '', enabled: true },
  );
  const place = (detail: string, more?: Partial<PermissionCard>) => {
    const permId = ask(detail, { kind: 'edit', label: 'index.ts', ...more });
    const shown = textOf('.perm-more > div');
    close(permId, 'stop');
    return shown;
  };
  const none = place('/elsewhere/index.ts');
  expect([
    place('/p/packages/cart/src/index.ts'),
    place('/p/index.ts'),
    place('/p/packages/old/src/index.ts'),
    place('/p/a.ts → /p/index.ts', { movedFrom: '/p/a.ts' }),
  ]).toEqual(['In the folder Shop/packages/cart/src', 'In the folder Shop', 'In the folder old/src', none]);
  projects.length = 0;
});

test('cards wait in order, and words typed on the first survive the arrival and close of others', () => {
  const first = ask('rm a');
  press('Reply');
  type(' keep it ');
  const [second, third] = [ask('rm b'), ask('rm c')];
  expect(textOf('.perm-queue')).toBe('2 more waiting');
  close(second, 'timeout');
  expect(textOf('.toast')).toBe('No answer came in time, so this was not done: Delete b?');
  press('Send');
  expect([textOf('.perm-what'), textOf('.perm-queue')]).toEqual(['Delete c?', '']);
  buttonOf('Allow').dispatchEvent(new MouseEvent('click', { detail: 2 }));
  const late = buttonOf('Allow');
  close(third, 'remote-answered');
  late.click();
  expect(replies).toEqual([{ permId: first, decision: 'deny', message: 'keep it' }]);
  expect([one('.perm-card'), document.querySelectorAll('.toast').length]).toEqual([null, 1]);
});

test('a message takes the card away whose yes it makes void, and a press that came too late hears of it', () => {
  const toasts = () => [...document.querySelectorAll('.toast')].map((each) => each.textContent);
  const overtaken = 'The agent reads your message first, and asks again if needed. Closed: Delete a?';
  close(ask('rm a'), 'overtaken');
  expect([one('.perm-card'), toasts()]).toEqual([null, [overtaken]]);
  const pressed = ask('rm a');
  press('Allow');
  close(pressed, 'overtaken');
  expect(toasts()).toEqual([overtaken, overtaken]);
  const late = ask('rm a');
  press('Allow');
  close(late, 'outdated');
  expect(toasts().at(-1)).toContain('The film has changed meanwhile');
});

test('a card for no window is denied, and a rejected reply is told', () => {
  const permId = ask('ls', { instanceId: 'claude-9' });
  expect(replies).toEqual([{ permId, decision: 'deny' }]);
  const rejected = ask('rm a');
  press('Allow');
  close(rejected, 'review-not-shown');
  expect(textOf('.toast')).toContain('could not be accepted');
});

test.each(['claude', 'codex'] as const)(
  'a %s turn that a reload moved to another window asks there, not in its former one',
  (agent) => {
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
    onPermClosed({ permId: late, instanceId: engineIid, reason: 'stop' });
    expect(textOf('.perm-queue')).toBe('');
    press('Allow');
    expect(replies).toEqual([{ permId, decision: 'allow' }]);
  },
);

test.each([
  ['the next turn', () => [false, true].map((isBusy) => col().classList.toggle('is-busy', isBusy))],
  ['another chat', () => Object.assign(cInst('claude-1'), { chat: newChat('other') })],
])('an allowed class passes its own kind in its own window, and is gone in %s', (_where, leave) => {
  col().classList.add('is-busy');
  const first = ask('cat a', { bulkSafe: true });
  const waiting = ask('cat d', { bulkSafe: true });
  press('Allow such actions');
  const second = ask('ls', { bulkSafe: true });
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

test.each([
  ['en', 'Allow such actions.'],
  ['ru', 'Разрешать такие действия'],
  ['ru', 'Да, разрешаю все такие действия.'],
  ['hy', 'Թույլատրել նման գործողությունները։'],
])(
  'who says the words of the link that allows a class of actions has pressed it, in %s: %s',
  (lang, words) => {
    speak(lang);
    const input = one<HTMLTextAreaElement>('.input');
    const first = ask('/p/Sound', { kind: 'edit', creates: 'folder', bulkSafe: true });
    expect(buttonOf(t('perm.card.allowRun'))).toBeTruthy();
    answerOpenQuestion(col(), words, input);
    const second = ask('/p/a.md', { kind: 'edit', bulkSafe: true });
    // No such choice stands on this card.
    ask('/p/.env', { kind: 'edit', isProtected: true });
    expect(answerOpenQuestion(col(), words, input)).toBe(true);
    expect(replies).toEqual([
      { permId: first, decision: 'allow' },
      { permId: second, decision: 'allow', byClass: true },
    ]);
  },
);

test('a review is shown whole, with what would deceive the eye spelled out', () => {
  const command = `make <b>\u202e${'x'.repeat(100_000)}`;
  const args = JSON.stringify({ description: 'Чтобы собрать сайт.' });
  const permId = ask('make', { reviewText: JSON.stringify({ command, arguments: args, cost: 'Costs $1' }) });
  expect(textOf('.perm-what')).toBe('Run a command in order to собрать сайт?');
  expect([textOf('.perm-raw'), textOf('.perm-note')]).toEqual([
    command.replace('\u202e', '⟨U+202E⟩'),
    'Costs $1',
  ]);
  press('Allow');
  expect(replies).toEqual([{ permId, decision: 'allow', reviewShown: true }]);
  ask('make', { reviewText: 'not a record' });
  expect(textOf('.perm-raw')).toBe('not a record');
});

test('a costly model of a sub-agent takes a second step', () => {
  const permId = ask('', { kind: 'subagent', choices: [{ id: 'small' }, { id: 'large', confirm: true }] });
  for (const name of ['large…', 'Back', 'large…', 'Yes, use large']) press(name);
  expect(replies).toEqual([{ permId, decision: 'allow', choice: 'large' }]);
});

test.each([
  ['result', 'Хотела дату поменять, а впрочем, нет. Принимаю, спасибо.', 'Да уж принимаю, сижу и любуюсь'],
  ['result', 'Принимаю документ, больше ничего не нужно.', 'Принимаю.'],
  ['result', 'Ну вот, фамилия написана правильно', 'Принимаю.'],
  ['result', 'Принимаю. Дата неправильная.', 'Принимаю.'],
  ['plan', 'Исправь дату, принимаю', 'Принимаю.'],
  ['plan', 'Принимаю, секунду', 'Принимаю.'],
  ['plan', 'Ой, как много. Хотела ещё телефон, а впрочем, нет. Принимаю, спасибо.', 'Тьфу ты, принимаю'],
] as const)(
  'words around "Принимаю" keep the card of a %s, which asks for that word alone',
  (said, words, again) => {
    speak('ru');
    const qOptions = [{ qid: '0', label: 'Принять', description: '', said }] as const;
    ask('Готово?', { kind: 'question', qOptions });
    const input = one<HTMLTextAreaElement>('.input');
    const say = (told: string) => {
      input.value = told;
      input.dispatchEvent(new Event('input'));
      answerOpenQuestion(col(), told, input);
      return replies.map(({ choice }) => choice);
    };
    expect([say(words), textOf('.perm-card [role="status"]')]).toEqual([
      [],
      expect.stringContaining('скажите «Принимаю»'),
    ]);
    expect(say(again)).toEqual(['0']);
  },
);

test.each([
  ['Супер, принимаю. Теперь давай письмо директору', true],
  ['I accept. Now the letter, please.', true],
  ['Ой, прямо заслушаешься! Принимаю. А теперь прочитайте мне газетную вслух', true],
  ['Не принимаю. Теперь исправь дату', false],
  ['Принимаю только первое. Теперь исправь дату', false],
  ['Good. Now the tests fail.', false],
  ['Принимаю, умница. А теперь скажи, сколько у меня всего колонок набралось?', true],
  ['Принимаю, но теперь исправь дату', false],
  ['Принимаю, если исправишь дату. А теперь скажи, сколько колонок', false],
])('whoever accepts a result and has the next wish says both at once: %s', (words, isAccepted) => {
  const qOptions = [{ qid: '0', label: 'Accept the marked', description: '', said: 'result' }] as const;
  ask('Done?', { kind: 'question', qOptions });
  // What isn't taken by the card goes on as a message.
  expect(answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'))).toBe(!isAccepted);
  expect(replies).toMatchObject([isAccepted ? { choice: '0' } : { message: words }]);
});

test.each(['Спасибо. В третьем абзаце ошибка', 'Хорошо, поменяй дату', 'Не очень хорошо', 'Сделано криво'])(
  'what is still wrong with a result reaches the agent at once: %s',
  (words) => {
    const qOptions = [{ qid: '0', label: 'Принять', description: '', said: 'result' }] as const;
    ask('Готово?', { kind: 'question', qOptions });
    answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
    expect(replies).toMatchObject([{ message: words }]);
  },
);

test("a number chooses the answer that stands under it, unless the agent's question is about a number", () => {
  const qOptions = ['Below the books', 'Above the books'].map((label, at) => ({
    ...{ qid: String(at), label, description: '' },
  }));
  for (const label of ['Where does the price go?', 'How many rows?']) {
    ask('', { kind: 'question', label, qOptions });
    answerOpenQuestion(col(), '2', one<HTMLTextAreaElement>('.input'));
  }
  expect(replies).toMatchObject([{ choice: '1' }, { message: '2' }]);
});

test('an option goes with the marks of the checklist, own words go alone', () => {
  const question = {
    kind: 'question',
    qOptions: [{ qid: '0', label: 'Accept the marked', description: '', said: 'result' }],
    checklist: ['a', 'b'].map((id) => ({ id, label: id })),
  } as const;
  const first = ask('Done?', question);
  type('  ');
  expect(buttonOf('Send').disabled).toBe(true);
  one('.perm-tick input').click();
  press('Accept the marked');
  one('.perm-foot .primary').click();
  const second = ask('Done?', question);
  press('Accept the marked');
  type('not yet');
  one('.perm-foot .primary').click();
  // As it is dictated.
  const third = ask('Done?', question);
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

test.each([
  ['edit', 'Yes, I allow it.', 'allow'],
  ['edit', 'Thanks, looks good.', 'allow'],
  ['edit', 'Yes go ahead', 'allow'],
  ['edit', 'Go on with the tests', undefined],
  ['edit', 'No.', 'deny'],
  ['edit', 'Yes, but shorter.', 'unclear'],
  ['edit', 'И это тоже разрешаю, чего уж там.', 'allow'],
  ['edit', 'Разрешаю и это, ставь на место.', 'allow'],
  ['edit', 'Разрешаю и это, ставь только пять.', 'unclear'],
  ['edit', 'Разрешаю, ага, держи карман шире', 'unclear'],
  ['edit', 'Сделай копию. Разрешаю.', 'unclear'],
  ['edit', 'Allow. Scratch that.', 'unclear'],
  ['edit', 'My boss said, allow', 'unclear'],
  ['command', 'И это тоже разрешаю, чего уж там.', 'unclear'],
  ['command', 'Yes, allow.', 'allow'],
  ['command', 'Yes, run it.', 'allow'],
  ['command', "Don't allow.", 'deny'],
  ['command', 'Да, разрешаю скопировать.', 'allow'],
  ['command', 'Можно Разрешаю', 'allow'],
  ['command', 'Разрешаю выполнить эту команду.', 'allow'],
  ['command', 'Разрешаю скопировать, но не сюда.', 'unclear'],
  ['command', 'Не разрешаю копировать.', 'deny'],
  ['subagent', 'Allow', undefined],
] as const)('to the card of a %s the words %j mean %s', (kind, words, decision) => {
  speak(/[а-я]/.test(words) ? 'ru' : 'en');
  ask(kind === 'command' ? 'cp a.md b.md' : '/p/a.md', { kind });
  expect(say(words) ? (replies[0]?.decision ?? 'unclear') : undefined).toBe(decision);
});

test('a mere yes runs no command and is no message, which would take back the plan', () => {
  ask('make', { kind: 'command' });
  const input = one<HTMLTextAreaElement>('.input');
  input.value = 'Yes.';
  expect([answerOpenQuestion(col(), input.value, input), replies]).toEqual([true, []]);
  expect(textOf('.perm-card [role="status"]')).toContain('say “Allow”');
  input.dispatchEvent(new Event('input'));
  expect(one('.perm-card [role="status"]')).toBeNull();
  answerOpenQuestion(col(), 'Yes. Allow.', input);
  expect(replies).toMatchObject([{ decision: 'allow' }]);
});

test.each([
  ['en', 'Please.', undefined],
  ['en', 'Yes, write it, please.', 'allow'],
  ['en', 'Change it.', undefined],
  ['en', 'Yes, change it.', 'allow'],
  ['ru', 'Да ну!', undefined],
  ['ru', 'Ну, давай.', 'allow'],
  ['ru', 'Пожалуйста.', undefined],
  ['ru', 'Спасибо, пожалуйста.', undefined],
  ['ru', 'Да, создавай, пожалуйста.', 'allow'],
  ['ru', 'Ага, так и делай.', 'allow'],
  ['ru', 'Да, создай.', 'allow'],
  ['ru', 'Да, это то, что нужно!', 'allow'],
  ['ru', 'Я согласен, начни.', 'allow'],
  ['ru', 'Да, разрешаю создать.', 'allow'],
  ['ru', 'Меняйте, пожалуйста.', 'allow'],
  ['ru', 'Не сохраняйте.', 'deny'],
  ['ru', 'Не, подожди.', 'deny'],
  ['ru', 'Постойте!', 'deny'],
  ['ru', 'Сделай хороший план.', undefined],
  ['ru', 'Хорошо, тогда сделай план.', undefined],
  ['ru', 'Меняй план.', undefined],
  ['ru', 'Сделай всё красиво.', undefined],
  ['ru', 'Создай класс.', undefined],
  ['ru', 'Можно, конечно. Делай, всё хорошо.', 'allow'],
  ['ru', 'Я не согласен.', 'deny'],
  ['ru', 'Вот так.', undefined],
  ['ru', 'И так хорошо.', undefined],
  ['ru', 'Можешь не делать.', undefined],
  ['ru', 'Нет, спасибо.', 'deny'],
  ['ru', 'Отмена. Не создавай этот файл.', 'deny'],
  ['hy', 'Խնդրում եմ։', undefined],
  ['hy', 'Այո, խնդրում եմ։', 'allow'],
  // Several cards may come, and the person speaks of all of them.
  ['ru', 'Да, ставь все.', 'allow'],
  ['ru', 'Да, всё меняйте, пожалуйста.', 'allow'],
  ['ru', 'Да, вставь их все туда.', 'allow'],
  ['ru', 'Да, удаляй все.', undefined],
  ['ru', 'Да, отправь всё.', undefined],
  ['ru', 'Да, оставь все.', undefined],
  ['ru', 'Да, переставь все.', undefined],
  ['ru', 'Да, вставь туда дату.', undefined],
  ['ru', 'Да, вставь все красиво.', undefined],
  ['ru', 'Вставь все.', undefined],
  ['en', 'Yes, put them all in.', 'allow'],
  ['en', 'Yes, change all of them.', 'allow'],
  ['en', 'Yes to all.', 'allow'],
  ['en', 'Yes, delete all of them.', undefined],
  ['en', 'Yes, put them in the other file.', undefined],
  ['en', 'Yes, put it off.', undefined],
  ['hy', 'Այո, բոլորը ավելացրու։', 'allow'],
])('a yes has many forms, and a polite word alone decides nothing, in %s: %j', (lang, words, decision) => {
  speak(lang);
  ask('/p/a.md', { kind: 'edit' });
  answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  expect(replies).toEqual(decision ? [expect.objectContaining({ decision })] : []);
});

test.each([
  ['Да, я согласна с этим планом.', true],
  ['Да, сохраните.', false],
  ['Да, план меня устраивает.', true],
  ['Да-да, всё так.', true],
  ['Ой, да, записывайте, пожалуйста.', true],
  ['Да, Claude, начинайте.', true],
  ['Да, убирайте.', false],
  ['Всё правильно поняли, записывайте.', true],
  ['Норм, погнали.', true],
  ['Ага, супер, принимаю, побежали.', true],
  ['Короче, да.', true],
  ['Господи, да. Пишите уже.', true],
  ['Хорошо, делайте уже.', true],
  ['Давай уже потом.', false],
  ['Господи, как можно!', false],
  ['Ага. Ну да, всё верно, делайте.', true],
  ['Так, хорошо, ну конечно, записывайте.', true],
  ['Ну я же сказала, да, делайте.', true],
  ['Я же сказала.', false],
  ['Да, ну его.', false],
  ['Сделайте, ну, красиво.', false],
  ['Сделайте, ну красиво.', false],
  ['Да, ну нет.', false],
  ['Давай короче.', false],
  ['Делай круто.', false],
  ['Да, выполняй план.', true],
  ['Хорошо, давай этот план.', true],
  ['Да, измени план.', false],
  ['Да, удали этот план.', false],
  ['как это сделать', false],
  ['Как правильно начать', false],
  ['Меняй всё.', false],
  ['Добавь этот файл.', false],
  ['Уберите.', false],
  ['Хорошо, меняй план.', false],
  ['Да, подождите.', false],
  ['Да, только короче.', false],
  ['Нет, меняй план.', false],
  ['Мне план не нравится.', false],
  ['Всё хорошо?', false],
])('to a plan «%s» is a yes: %s', (words, isYes) => {
  speak('ru');
  ask('План', {
    kind: 'question',
    qOptions: [{ qid: '0', label: 'Принять', description: '', said: 'plan' }],
  });
  const answer = () => answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  answer();
  if (replies.length === 0) answer();
  expect(replies).toMatchObject([isYes ? { choice: '0' } : { message: words }]);
});

const PLAN = {
  kind: 'question',
  qOptions: [{ qid: '0', label: 'Accept', description: '', said: 'plan' }],
  parts: [{ look: 'main', values: ['Order the hats'] }],
} as const;

test.each([
  'Yes, go with twenty of them then',
  'Yes, but shorter',
  'Да, бери двадцать тогда',
  'Ну давай, только побыстрее',
  'Да, вперёд, и пораньше закончи',
  'Ну полетели',
  'Хорошо, только не тяни до вечера',
  'Ладно уж, валяй, три так три',
  'Мне нравится, но побыстрее',
  'Ой, ну начинайте, голубчик, а я пока чай поставлю',
  'Отлично придумано',
  'Да, вот теперь верно, начинайте, а я пока чаю попью.',
  'Да, добавь карту',
  'Լավ, բայց արագ',
])('an unclear yes to a plan costs one word more, and the agent reads it, too: %s', (words) => {
  const accept = { decision: 'allow', choice: '0' };
  ask('', PLAN);
  expect([say(words), replies, textOf('.perm-card [role="status"]')?.includes('say “Accept”')]).toEqual([
    true,
    [],
    true,
  ]);
  say('Да');
  expect([replies, besides]).toMatchObject([[accept], [words]]);
  // Chosen on the card.
  ask('', PLAN);
  say(words);
  press('Accept');
  press('Send');
  expect([replies, besides, one<HTMLTextAreaElement>('.input').value]).toMatchObject([
    [accept, accept],
    [words, words],
    '',
  ]);
  // Said in the card's own field, and sent again as a wish.
  ask('', PLAN);
  type(words);
  press('Send');
  expect(replies).toHaveLength(2);
  press('Send');
  expect([replies[2], besides]).toMatchObject([{ message: words }, [words, words]]);
});

const THOUGHTS = 'Семнадцать центов, это сколько, рублей пятнадцать? Дешевле булочки!';
test.each([
  ['plan', `${THOUGHTS} Принимаю.`, 'allow'],
  ['plan', `${THOUGHTS} ${'Ого. '.repeat(25)} Только без спешки. Принимаю.`, 'unclear'],
  ['plan', 'Принимаю. А это сколько?', 'own words'],
  ['plan', 'Принимаю? Объясните мне, что это значит', 'own words'],
  ['result', `${THOUGHTS} Принимаю.`, 'allow'],
  ['command', `${THOUGHTS} Разрешаю.`, 'unclear'],
  ['command', `${'Ого. '.repeat(25)} Разрешаю.`, 'unclear'],
] as const)('who asks and wonders aloud before the yes to a %s has said it: %s', (said, words, meant) => {
  const qOptions = [{ qid: '0', label: 'Принять', description: '', said: said as Answer }];
  ask('make', said === 'command' ? {} : { kind: 'question', qOptions });
  expect(say(words)).toBe(true);
  const [reply] = replies;
  expect(reply?.choice ? 'allow' : reply ? 'own words' : 'unclear').toBe(meant);
  expect(besides).toEqual(meant === 'allow' ? [words] : []);
});

test.each([
  'Разрешаю. Ой, отмена.',
  'Когда сделаешь копию, разрешаю',
  'When the tests pass, allow.',
  'Allow. Cancel that.',
  'При условии, что есть копия, разрешаю',
  'As long as it costs nothing, allow.',
  'Երբ պատճենես, թույլատրում եմ։',
])('a yes that is put off or taken back in the same breath allows nothing: %s', (words) => {
  ask('make');
  say('Да');
  expect([say(words), replies]).toEqual([true, []]);
  say('Хватит спрашивать, разрешаю!');
  expect([replies, besides]).toMatchObject([[{ decision: 'allow' }], [words]]);
});

test('words to a card that was answered on the phone stay in the field, whatever is pressed on the next one', () => {
  const first = ask('make');
  say('Да, но сначала копию');
  close(first, 'remote-answered');
  ask('make all');
  press('Allow');
  expect([one<HTMLTextAreaElement>('.input').value, besides]).toEqual(['Да, но сначала копию', []]);
});

test.each(['Make it three days', 'Пусть поход будет на три дня', 'Сколько это стоит?'])(
  'a wish without a yes in it goes to the agent at once: %s',
  (words) => {
    ask('', PLAN);
    say(words);
    expect([replies, besides]).toMatchObject([[{ message: words }], []]);
  },
);

test('an answer that is still being written when its question closes goes on in the field of the chat', () => {
  const input = one<HTMLTextAreaElement>('.input');
  input.value = 'A draft';
  const first = ask('Which?', { kind: 'question' });
  type('The two old ones');
  close(ask('And when?', { kind: 'question' }), 'stop');
  expect(input.value).toBe('A draft');
  close(first, 'stop');
  expect(input.value).toBe('A draft\n\nThe two old ones');
  const secret = ask('Password?', { kind: 'question', qIsSecret: true });
  type('hunter2');
  close(secret, 'stop');
  ask('Which?', { kind: 'question' });
  type('All');
  press('Send');
  expect(input.value).toBe('A draft\n\nThe two old ones');
});

test.each([
  ['ru', true, ['Да, переносите.', 'Да, перенеси, пожалуйста.', 'Хорошо, переносите.']],
  ['ru', true, ['Да, хочу.', 'Да-да, перенеси!', 'ok go', 'давай', 'Ладно, давай.', 'Ну ладно, переноси.']],
  ['ru', true, ['Да переноси конечно', 'Давай, переноси.', 'Переносите.', 'Да, перенеси их.', 'Да)']],
  ['ru', false, ['Хорошо, удали этот файл.', 'Ладно, отправь мне.', 'Переносите план.']],
  ['ru', false, ['Сделай, пожалуйста, красиво.', 'Сделай, как я хотела.', 'Давай удали']],
  ['ru', false, ['Да нет, не надо.', 'Давай потом.', 'Да, но сначала переведи.', 'Да, озвучивайте?']],
  [
    'ru',
    false,
    ['Озвучивайте.', 'Да, озвучивайте.', 'Да, переводи план.', 'Да, озвучь красиво.', 'Ладно, не переноси.'],
  ],
  ['ru', false, ['Может, да.', 'Отлично, исправь.', 'Да, переносите в другую папку.', 'Ладно, потом.']],
  ['en', true, ['ok go', 'Go for it!', 'Sure, do it.', 'Yes, move them.', 'Alright, move it.']],
  ['en', true, ['go ahead, move it', 'Looks good to me.']],
  ['en', false, ['Ok, now delete it.', 'Alright, fix it.', 'Ok, send it.']],
  ['en', false, ['Ok, but first translate it.', 'No go.', 'Ok, go?', 'Go slower.', 'Copy it.']],
  ['en', true, ['Correct.', 'Yes, correct, thanks.']],
  [
    'en',
    false,
    ['Great, now this file.', 'Correct this file.', 'Please correct this file.', 'Now please correct.'],
  ],
  ['en', false, ["Ok, don't move it.", 'Sure, later.', 'Not sure.', 'Yes, move it elsewhere.']],
  ['hy', true, ['Այո, տեղափոխիր։', 'Լավ, տեղափոխեք։', 'Հա', 'ok']],
  // A wish that the plan doesn't name would be lost behind the yes.
  ['ru', false, ['Да, сократи.', 'Да, перепиши.', 'Да, исправь это.', 'Да, удали их.', 'Да, опубликуй.']],
  [
    'en',
    false,
    ['Yes, shorten it.', 'Yes, fix that, then go ahead.', 'Yes, delete them all.', 'Yes, deploy.'],
  ],
  ['hy', false, ['Այո, կրճատիր։', 'Այո, ջնջեք։']],
  ['ru', false, ['Давай я.', 'Можно я это', 'Хорошо, пиши мне.', 'Ладно, всё.', 'Разрешаю отменить.']],
  ['hy', false, ['Թարգմանեք։', 'Լավ, ջնջիր այս ֆայլը։', 'Ոչ, պետք չէ։', 'Այո, բայց հետո։']],
])('what was offered is agreed to in the words of the offer, in %s: %s %j', (lang, isYes, answers) => {
  speak(lang);
  const plan = { ru: 'Перенести', en: 'Move', hy: 'Տեղափոխել' }[lang];
  expect(answers.filter((words) => isYesToPlan(words, plan))).toEqual(isYes ? answers : []);
});

test.each([
  [
    'ru',
    'Ну да, ну да. Ага, ага. Вот это да! Ой, да ладно. Хорошо тебе. Ладно тебе. Скорее да. Да, этот файл. Всё так же.',
  ],
  ['en', "Sure, sure. Oh sure. Yes, just that. Ok, that's all. Yes, stop. Is it ok. Great, just great."],
])(
  'what only begins like a yes or is bitter agrees neither to a plan nor to a change, in %s',
  (lang, answers) => {
    speak(lang);
    const isYes = (words: string) => {
      const permId = ask('/p/a.md', { kind: 'edit' });
      answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
      close(permId, 'stop');
      return replies.length > 0 || isYesToPlan(words, 'Fix the stop button');
    };
    expect(answers.split(/(?<=[.!]) /).filter(isYes)).toEqual([]);
  },
);

/** What people say to a plan, each beside what sounds nearly the same and is none. */
const YES_OR_NOT: readonly (readonly [lang: string, yes: string, not: string])[] = [
  ['ru', 'Да.', 'Да нет.'],
  ['ru', 'Да, ладно.', 'Да ладно!'],
  ['ru', 'Да, пожалуйста.', 'Да, но короче, пожалуйста.'],
  ['ru', 'Да, печатайте.', 'Не печатайте.'],
  ['ru', 'Да, напечатайте.', 'Да, напечатайте два.'],
  ['ru', 'Да, готовьте.', 'Да, готовьте другой.'],
  ['ru', 'Да, удаляйте.', 'Да, удаляйте остальное.'],
  ['ru', 'Всё верно, удаляйте.', 'Да, всё, кроме писем, удаляйте.'],
  ['ru', 'Разрешаю удалить.', 'Разрешаю посмотреть.'],
  ['ru', 'Да, добавляйте.', 'Да, и ещё добавьте дату.'],
  ['ru', 'Да, конечно, делайте.', 'Да, если это бесплатно, делайте.'],
  ['ru', 'Верно.', 'Верно ли?'],
  ['ru', 'Верно, правьте.', 'Верно переведите.'],
  ['ru', 'Правильно. Печатайте.', 'Правильно ли печатать.'],
  ['ru', 'Совершенно верно.', 'Совершенно неверно.'],
  ['ru', 'Абсолютно точно.', 'Абсолютно не то.'],
  ['ru', 'Полностью согласна.', 'Не полностью согласна.'],
  ['ru', 'Вполне подходит.', 'Вполне можно и без этого.'],
  ['ru', 'Вы всё правильно поняли.', 'Вы всё неправильно поняли.'],
  ['ru', 'Да, вы правильно поняли.', 'Вы правильно поняли?'],
  ['ru', 'Ты всё правильно понял.', 'Ты хороший.'],
  ['ru', 'Ну создавайте уже.', 'Уже создали?'],
  ['ru', 'Пишите уже, пожалуйста.', 'Уже хорошо.'],
  ['ru', 'Создавайте.', 'Создавайте, только без картинок.'],
  ['ru', 'Угу, давай.', 'Давай не сейчас.'],
  ['ru', 'Ну давайте.', 'Давайте сначала обсудим.'],
  ['ru', 'Ок, дальше.', 'Ок, дальше?'],
  ['ru', 'Ладно, дальше.', 'Ладно, дальше я.'],
  ['ru', 'Давай дальше.', 'Дальше.'],
  ['ru', 'Хорошо, давай дальше.', 'Хорошо, что дальше?'],
  ['ru', 'Всё так.', 'Всё так плохо.'],
  ['ru', 'Всё так, пишите.', 'Всё не так, пишите.'],
  ['ru', 'Да, всё верно, записывайте.', 'Верно всё, кроме второго.'],
  ['ru', 'Можете приступать.', 'Можете показать.'],
  ['ru', 'Приступайте.', 'Сначала покажи.'],
  ['ru', 'Естественно.', 'Естественно, нет.'],
  ['ru', 'Само собой, делайте.', 'Само собой не получится.'],
  ['ru', 'Я за.', 'Я за другой план.'],
  ['ru', 'Поддерживаю.', 'Поддерживаю, но позже.'],
  ['ru', 'Ладно, пишите.', 'Ладно, забудьте.'],
  ['ru', 'Принимается.', 'Не принимается.'],
  ['ru', 'Да, делай всё.', 'Да, делай всё иначе.'],
  ['ru', 'Давай.', 'Ну всё, давай.'],
  ['ru', 'Делай, дорогой.', 'Давай, дорогой.'],
  ['ru', 'Хорошо, делай уже.', 'Всё уже хорошо.'],
  ['ru', 'Да, так и надо.', 'Да, надо же!'],
  ['ru', 'Даю добро.', 'Не даю добро.'],
  ['ru', 'Да, этот план.', 'Да, это…'],
  ['en', 'Aye, go on then.', 'Yes, the'],
  ['en', 'Great.', 'Yes, "great".'],
  ['en', 'Yes.', 'Yes and no.'],
  ['en', 'Yes, please do.', 'Yes, but not now.'],
  ['en', 'Yes, go on.', 'Go on about the garden.'],
  ['en', 'Ok, carry on.', 'Carry on with the old plan.'],
  ['en', 'Yes, print it.', 'Yes, print it twice.'],
  ['en', "That's exactly right.", "That's not right."],
  ['en', 'Exactly right.', 'Not exactly right.'],
  ['en', 'That is fine.', 'That is not fine.'],
  ['en', 'That’s right, go ahead.', 'That’s all.'],
  ['en', 'Absolutely right, go ahead.', 'Absolutely not.'],
  ['en', 'Definitely.', 'Definitely not.'],
  ['en', 'Sure thing.', 'Sure, later.'],
  ['en', 'Great, go ahead.', 'All wrong, start again.'],
  ['en', "Yes, let's do that.", "Let's do that later."],
  ['en', 'Yes, do it all.', 'Yes, do it all again.'],
  ['en', 'Do it.', 'Do it without pictures.'],
  ['en', 'Yes, delete it.', 'Yes, and also delete the old file.'],
  ['ru', 'Давай, переноси.', 'Давай завтра.'],
  ['ru', 'Да, дописывайте.', 'Да, дописывайте, только без картинок.'],
  ['ru', 'Да, печатайте их.', 'Нет, везде.'],
  ['ru', 'да допиши', 'да план допиши'],
  ['ru', 'хорошо выкладывай', 'хорошо останавливай'],
  ['ru', 'Ладно, можете публиковать.', 'Да, можно поменять.'],
  ['ru', 'Отличный план, поехали.', 'Красиво сделай.'],
  ['ru', 'Да, переложи.', 'Да, отложи.'],
  ['en', 'Good plan.', 'Good plan?'],
  ['en', 'The plan looks good, go ahead.', 'The plan needs work.'],
  ['en', 'Yes, rename them all.', 'Yes, change the plan.'],
  ['en', 'yes thats right', 'Yeah, right.'],
  ['en', 'Right, carry on.', 'Do it the right way.'],
  ['en', 'Sure, why not.', 'Why not.'],
  ['en', 'Sounds good, thanks.', 'Sounds good, just not the last step.'],
  ['hy', 'Այո, տպիր։', 'Այո, չեղարկիր։'],
  ['hy', 'Սկսի՛ր։', 'Սկսե՞լ։'],
  ['hy', 'Եղավ։', 'Չեղավ։'],
  ['hy', 'Առաջ։', 'Առաջ, բայց հետո։'],
  ['en', '👍🏽', '👎'],
  ['en', '+', '+ a copy'],
  ['ru', 'Да 👍', '👍, но короче'],
  // The plan says it in another word.
  ['en', 'Yes, remove them.', 'Yes, replace them.'],
  ['ru', 'Да, перенеси.', 'Да, отправь.'],
  // The workspace is in another language than the person's words.
  ['en', 'Да, переносите.', 'Да, но сначала сделайте копию.'],
  ['hy', 'Yes, move them.', 'Yes, move them to the archive.'],
  // An answer of any length is judged at once.
  ['ru', 'Да, так и делай! '.repeat(100), `${'Да, так и делай! '.repeat(100)}Но позже.`],
];

test.each(YES_OR_NOT)('in %s, «%s» agrees to a plan, and «%s» does not', (lang, yes, not) => {
  speak(lang);
  const plans =
    'Переложить, Удалить, Дописать, Напечатать, Подготовить, Исправить, Опубликовать, Print, Rename, Move, Delete, Տպել'.split(
      ', ',
    );
  const isYes = (words: string) => plans.some((plan) => isYesToPlan(words, plan));
  expect([yes, not].map(isYes)).toEqual([true, false]);
});

test.each([
  [
    'Поменять местами главы «Берёзовка» и «Покровское»',
    ['Да, меняй местами', 'Да, поменяйте их местами.', 'да меняй главы местами пожалуйста'],
    [
      'Да, меняй местами, но потом',
      'Да, меняй местами заголовки',
      'Да, меняй местами красиво',
      'Меняй местами?',
    ],
  ],
  [
    'Вставить семь фотографий в документ «Деревни»',
    ['Да, вставляй фотографии', 'Да, вставляй эти фотографии'],
    [
      'Да, удаляй фотографии',
      'Да, вставляй документ',
      'Да, вставляй фотографию',
      'Да, вставляй фотографии в этот файл',
    ],
  ],
  // Agreeing to a part is no yes to the rest.
  ['Удалить черновики и письма', ['Да, удаляй'], ['Да, удаляй черновики', 'Да, удаляй письма']],
  [
    'Удалить черновики папки «Письма»',
    ['Да, удаляй черновики'],
    ['Да, удаляй папку Письма', 'Да, удаляй всё, кроме писем'],
  ],
  [
    'Order a picture of a coffee cup',
    ['Yes, order it', 'Да, заказывай'],
    ['Yes, order two', 'Order it later'],
  ],
  ['Заменить фото на видео', ['Да, замени фото'], ['Да, замени фото на это', 'Да, замени видео']],
  ['Поменять даты похода', ['Меняй, говорю.'], ['Я говорю', 'Меняй, говорю, заголовки']],
  ['Исправить дату', ['Да, поправь'], ['Да, замени', 'Да, не исправь дату']],
  ['Убрать номера глав на странице', ['Убирай', 'Да, стирай'], ['Собирай', 'Убери картинки']],
  ['Собрать письма в один файл', ['Собирайте'], ['Стирай']],
  [
    'Insert the seven photos into the text',
    ['Yes, insert the photos'],
    ['Yes, delete the photos', 'Yes, insert the text'],
  ],
  ['Delete the folder icons', ['Yes, delete the folder icons'], ['Yes, delete the other icons']],
  // Behind a clear yes any verb counts that is the plan's own, and none that only resembles it.
  [
    'Вернуть водокачку',
    ['Да, возвращай, голубчик, возвращай.', 'Да, верни водокачку'],
    ['Да, верни как было', 'Да, возвращай главы'],
  ],
  ['Подобрать фотографии', ['Да, подбирай', 'Да, подбери'], ['Да, разбирай', 'Да, подбирай другие']],
  ['Набрать текст', ['Да, набирай'], ['Да, собери']],
  ['Закрыть страницу', ['Да, закрывай'], ['Да, открывай', 'Закрой']],
  // "Wait", "Stop it" and "Sorry" share only some letters with the plan.
  ['Поставить фотографии', ['Да, поставьте'], ['Постой', 'Да постой ты']],
  ['Переставить главы', ['Да, переставляй'], ['Перестань', 'Простите']],
  ['Послать письмо', [], ['Послушайте']],
  ['Отменить бронь', [], ['Да, меняй']],
  ['Отправить письма', ['Отправляй'], ['Да, правь']],
  ['Убрать повторы', ['Убирай'], ['Да бери, бери']],
  ['Удлинить текст', ['Да, удлини'], ['Да, удаляй']],
  ['Publish the page', ['Yes, post it'], ['Yes, postpone it']],
  ['Հավաքել լուսանկարները', ['Այո, հավաքիր'], ['Այո, հանիր']],
  ['Отклеить надпись', ['Да, отклеивай'], ['Да, приклеивай']],
  ['Оставить четыре главы', [], ['Да, оставь', 'Да, так и оставь', 'Оставляй']],
  ['Не показывать даты', [], ['Да, показывай']],
  ['Check the dates', ['Yes, check them', 'Yes, check the dates'], ['Yes, check the letters']],
  ['Keep four chapters', [], ['Yes, keep it']],
  ['Delete everything except the reports', [], ['Yes, delete the reports', 'Yes, delete everything']],
  ['Ավելացնել լուսանկարները տեքստում', ['Այո, ավելացրու լուսանկարները։'], ['Այո, ջնջիր լուսանկարները։']],
])('a yes in words of the plan itself agrees to “%s”', (objective, yes, not) => {
  const agreed = [...yes, ...not].filter((words) => isYesToPlan(words, objective));
  expect(agreed).toEqual(yes);
});

test.each([
  [
    [
      'Дополни путеводитель.',
      'Вставить фотографии в путеводитель по смыслу',
      'Пять фотографий стоят в тексте',
    ],
    ['Да, давай быстрее', 'Ладно, вставляй.', 'Да, по смыслу', 'Ну наконец-то, да!'],
    ['Вставляй шесть.', 'Вставляй 1', 'Да, вставляй фотографию', 'Да, по одной', 'Да, быстрее покажи'],
  ],
  [
    ['Поход перенесли. Поменяй даты везде, и на странице.', 'Перенести поход на 21–23 августа', ''],
    ['Да, меняй даты', 'Да, я же сказала, не тяни', 'Хорошо, жду'],
    [
      'Да, на 23 августа',
      'Да, меняй страницу',
      'Я же сказала',
      'Да сколько можно!',
      'Быстрее',
      'Ага, конечно',
      'Хорошо, я сама',
    ],
  ],
  // Another order, and talk that may be for somebody else in the room, agree to nothing.
  [
    ['Напиши тёте Вере.', 'Написать письмо тёте Вере, остальное не менять', ''],
    [
      'Да, пиши письмо',
      'Пиши, милая, мне некогда',
      'Да пиши же наконец',
      'Разрешаю написать',
      'Ну что же, дружочек, пиши',
    ],
    [
      'Да, сокращай',
      'Да, меняй',
      'Хорошо, исправляй',
      'Да, пиши. Печатай.',
      'Разрешаю удалить',
      'Да, милая',
      'Да, мой хороший',
      'Так и оставь',
      'Да что же это',
      'Да, мне некогда',
      'Давай подожду',
      'Пиши просто',
      'Да блин!',
    ],
  ],
  [
    ['Перенеси встречу.', 'Перенести встречу с 5 мая на 7 мая', ''],
    ['Да, на 7 мая'],
    ['Да, 5 мая', 'Да, на 5 мая', 'Да, переноси файлы'],
  ],
  [
    ['Разбери папку.', 'Разложить письма по годам, ничего не удалять', ''],
    ['Что ж, раскладывай', 'Да, по годам'],
    ['Да, удаляй', 'Удаляй', 'Да что ж'],
  ],
  // Whoever repeats what was asked for refuses a plan that does something else.
  [
    ['Покажи файлы. Сделай копию.', 'Удалить старые файлы', ''],
    ['Да, удаляй'],
    ['Покажи', 'Да, покажи файлы', 'Сделай копию', 'Да, копию'],
  ],
  [['Show me the photos', 'Sort the photos', ''], ['Yes, sort them'], ['Yes, show them', 'Show the photos']],
  // What can't be taken back is agreed to only where the plan names it.
  [
    ['Change the dates.', 'Move the hike to 21–23 August', ''],
    ['Yes, hurry up', 'Change them', 'Да, пиши'],
    ['Yes, to the 23rd', 'Hurry up', 'Change the page', 'Да, удаляй', 'Хорошо, отправляй'],
  ],
] as const)('a chatty yes that brings nothing new agrees to the plan that answers %j', (card, yes, not) => {
  const [request, plan] = card;
  const isYes = (words: string) => isYesToPlan(words, plan, request);
  expect([...yes, ...not].filter(isYes)).toEqual(yes);
});

test.each([
  ['Перенести отчёты в архив', '', ['перенеси', 'переноси', 'перемести']],
  ['Озвучка рассказа', '', ['озвучь', 'озвучивай']],
  ['Удаление старых блюд', '', ['удали', 'удаляй']],
  ['Fix the links', '', ['исправь', 'fix it', 'fix them']],
  ['Թարգմանել նամակը', '', ['թարգմանիր', 'թարգմանեք']],
  // What the person asked for counts as well, and not what they forbade.
  ['Поход 21–23 августа', 'Поход перенесли. Поменяй даты везде, и на странице.', ['меняй']],
  ['Путеводитель', 'Пожалуйста, вставьте фотографии и исправьте ошибки', ['исправь', 'fix it', 'fix them']],
  ['Оглавление', 'Напиши, как удалить старое. Не меняй заголовки!', []],
])('who repeats what the plan is about agrees to it: %s %s', (objective, request, orders) => {
  const known =
    'перенеси, переноси, озвучь, озвучивай, удали, удаляй, меняй, исправь, перемести, fix it, fix them, թարգմանիր, թարգմանեք';
  const agreed = known.split(', ').filter((order) => isYesToPlan(order, objective, request));
  expect(agreed).toEqual(orders);
});

test.each([
  ['Yes, order it.', 'allow'],
  ['Place the order, please.', 'allow'],
  ['Да, заказывайте.', 'allow'],
  ['Да, сделай этот заказ.', 'allow'],
  ['Այո, պատվիրեք։', 'allow'],
  ['Yes.', 'unclear'],
  ['Да, рисуй.', 'unclear'],
  ['Yes, order two.', 'unclear'],
  ['Да, закажи ещё.', 'unclear'],
  ['Да, но закажи другую.', 'unclear'],
  ['Заказывай, голубчик, плачу.', 'allow'],
  ['Разрешаю, мой хороший.', 'allow'],
  ['Да, голубчик.', 'unclear'],
  ['Ну да, рисуй, я же сказала.', 'unclear'],
  ['Озвучивай, голубчик, куда деваться', 'unclear'],
  ['Да конечно рисуй я же тебе уже три раза это сказала', 'unclear'],
  ['Да, заказывай, шесть центов не деньги!', 'unclear'],
  ['Да, заказывай, только не эту', 'unclear'],
  ['Рисуй, если дешевле.', 'unclear'],
  ['Да, и напиши письмо сыну.', 'unclear'],
  ['The order looks good', 'unclear'],
  ['Сижу и плачу', 'unclear'],
  ['Плачу', 'unclear'],
  ['Это разрешено', 'unclear'],
  ['Сколько это стоит?', undefined],
  ['Перечитай ещё вторую главу', undefined],
  ['Не заказывай.', 'deny'],
  ["No, don't order it.", 'deny'],
])('to the card of a paid order %j means %s', (words, meant) => {
  ask('/p/cup.json', { kind: 'edit', label: 'cup.json', creates: 'order', movedFrom: '/p/notes.json' });
  expect(textOf('.perm-what')).toBe('Place this order?');
  const isAnswer = answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  expect(isAnswer ? (replies[0]?.decision ?? 'unclear') : undefined).toBe(meant);
});

test.each([
  [
    'allow',
    [
      'Дописывай',
      'Да, вносите.',
      'Ставь.',
      'Вставляйте',
      'Добавляй',
      'Исправляй',
      'Да, создавай, и больше не спрашивай.',
    ],
  ],
  [
    'allow',
    [
      'Да разрешаю я, разрешаю',
      'Да, разрешаю, и всё на сегодня, спасибо',
      'Разрешай',
      'Разрешаю, только не спрашивай каждый раз',
      'Разрешаю, и пойду чайник поставлю',
      "Yes, and don't ask me again.",
    ],
  ],
  ['unclear', ['Ничего не поняла, но разрешаю', "I don't know, but go ahead"]],
  ['unclear', ['Да, создавайте, конечно, только я в этих значках ничего не понимаю.', 'Да, а я пойду']],
  ['unclear', ['Да всё, всё', 'Теперь исправляй этот файл', 'Теперь меняй эту страницу']],
  ['deny', ['Не разрешай', 'Не меняй', 'Стоп']],
  // Nobody knows all that people say for yes: it costs them a word, not the plan.
  ['unclear', ['Да, удали файл', 'Да, отправляй', 'Yes, delete it', 'Давай, запускай']],
  [
    'unclear',
    ['Удаляй', 'Отправляй.', 'Да, рисуй кота', 'Разрешаю всё это безобразие', 'Да, шуруй', 'Fix it'],
  ],
  // Nor whether "only faster" or "shorter" takes the yes back.
  ['unclear', ['Разрешаю, но короче', 'Да, только побыстрее', 'Да, сначала прочти', 'Да, и про цену']],
  ['unclear', ['Да, только я хочу короче', 'Yes, but I want it shorter', 'Да, только я сначала прочту']],
  ['unclear', ['Ладно, на сегодня всё', 'Давай, всё на сегодня', 'Ставь, но в конец', 'Yes, later']],
  // Few words may be a yes that nobody has thought of.
  ['unclear', ['Ну полетели', 'Не спрашивай', 'Спасибо', 'Поставь красиво', 'Перечитай главу']],
  [
    'message',
    ['Что это?', 'Да, а это что?', 'Перечитай ещё вторую главу', `Да. ${'Ещё письмо. '.repeat(20)}`],
  ],
])('said to the card of a change, this is taken as %s: %j', (meant, answers) => {
  const input = one<HTMLTextAreaElement>('.input');
  const taken = answers.map((words) => {
    const permId = ask('/p/a.md', { kind: 'edit' });
    input.value = words;
    const isAnswer = answerOpenQuestion(col(), words, input);
    input.value = '';
    input.dispatchEvent(new Event('input'));
    close(permId, 'stop');
    return [words, isAnswer ? (replies.pop()?.decision ?? 'unclear') : 'message'];
  });
  expect(taken).toEqual(answers.map((words) => [words, meant]));
});

test('an order that the person gave before allows the change that it led to', () => {
  const chat = Object.assign(newChat('c1'), { messages: [{ role: 'user', text: 'Убери второй абзац' }] });
  cInst('claude-1').chat = chat;
  const timelineEl = document.createElement('div');
  const turn = { instanceId: 'claude-1', chat, timelineEl } as unknown as PendingClaude;
  ask('/p/a.md', { kind: 'edit' });
  const answer = (words: string) => {
    say(words);
    return replies.length;
  };
  expect(answer('Да, убирай.')).toBe(0);
  pending.set('turn', turn);
  try {
    expect([answer('Да, отправляй.'), answer('Да, убирай.')]).toEqual([0, 1]);
  } finally {
    pending.delete('turn');
  }
});

test.each([
  ...['Не дописывай.', 'Не ставь', "Don't add it.", 'Не вставляй, сначала допиши.', 'Մի ավելացրու։'],
  ...['Поле было не совхозное, а колхозное Остальное можно писать', 'It was not the farm but the mill.'],
])('who forbids or corrects a step denies it, and the agent reads how: %s', (words) => {
  ask('/p/a.md', { kind: 'edit' });
  expect(answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'))).toBe(true);
  expect(replies).toMatchObject([{ decision: 'deny', message: words }]);
});

test('"this one too" is a yes to the change that is asked for right after another yes', () => {
  const turn = { instanceId: 'claude-1' } as PendingClaude;
  pending.set('turn', turn);
  const input = one<HTMLTextAreaElement>('.input');
  const meaning = (words: string, first?: string, more: Partial<PermissionCard> = { kind: 'edit' }) => {
    if (first) {
      ask('/p/a.md', { kind: 'edit' });
      press(first);
    }
    replies = [];
    const permId = ask('/p/b.md', more);
    input.value = words;
    const isAnswer = answerOpenQuestion(col(), words, input);
    close(permId, 'stop');
    input.value = '';
    input.dispatchEvent(new Event('input'));
    return isAnswer ? (replies[0]?.decision ?? 'unclear') : 'message';
  };
  try {
    const yes = ['И это тоже.', 'Это тоже', 'И этот', 'Тоже да', 'This one too.', 'And that', 'Սա էլ։'];
    expect(yes.filter((words) => meaning(words, 'Allow') !== 'allow')).toEqual([]);
    const others = [
      'Запиши это тоже',
      'И это тоже удали',
      'Это тоже?',
      'Это тоже неправильно',
      'And that title',
    ];
    expect(others.filter((words) => meaning(words, 'Allow') === 'allow')).toEqual([]);
    expect(meaning('Это тоже', 'Deny')).toBe('unclear');
    expect(meaning('Это тоже', 'Allow', { kind: 'command' })).toBe('unclear');
    pending.set('turn', { ...turn });
    expect(meaning('Это тоже')).toBe('unclear');
  } finally {
    pending.delete('turn');
  }
});

test('an unclear answer to a step stays in the field with its card, and goes to the agent with the decision', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const answer = (words: string) => [say(words), input.value, replies.length];
  ask('make');
  expect(answer('Да, только побыстрее')).toEqual([true, 'Да, только побыстрее', 0]);
  expect(input.value.slice(input.selectionStart, input.selectionEnd)).toBe('Да, только побыстрее');
  // A mere yes tells the agent nothing, however often it is sent.
  expect([answer('Да'), answer('Да')]).toEqual([
    [true, 'Да', 0],
    [true, 'Да', 0],
  ]);
  press('Allow');
  expect([input.value, replies, besides]).toMatchObject([
    '',
    [{ decision: 'allow' }],
    ['Да, только побыстрее'],
  ]);
  ask('make');
  expect([answer('Да, но короче'), answer('Да, но короче')]).toEqual([
    [true, 'Да, но короче', 1],
    [true, '', 2],
  ]);
  expect([replies[1], besides.length]).toMatchObject([{ decision: 'deny', message: 'Да, но короче' }, 1]);
});

test.each([
  ['a new file', { creates: 'file' }, 'Да, удаляй.'],
  ['a move', { movedFrom: '/p/b.md' }, 'Yes, delete it.'],
  ['a command', { kind: 'command' }, 'Да, перезапусти.'],
  ['a command to copy', { kind: 'command', detail: 'cp a.md b.md' }, 'Разрешаю удалить.'],
] as const)('an order to do something else lets nothing happen: %s', (_, card, words) => {
  ask('/p/a.md', { kind: 'edit', ...card });
  answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  expect(replies).toEqual([]);
});

test.each([
  ['a change', {}, 'Да, меняй все.'],
  ['a move', { movedFrom: '/p/b.md' }, 'Да, переноси все.'],
  ['a command', { kind: 'command' }, 'Да, запускай все.'],
] as const)('an order about "all" agrees only to the card that does as it says: %s', (_, card, agreed) => {
  for (const words of ['Да, меняй все.', 'Да, переноси все.', 'Да, запускай все.']) {
    const permId = ask('/p/a.md', { kind: 'edit', ...card });
    answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
    expect(replies.splice(0)).toEqual(words === agreed ? [{ permId, decision: 'allow' }] : []);
    close(permId, 'stop');
  }
});

test('thanks accept a result and no plan, and praise takes nothing back', () => {
  speak('ru');
  const choice = (said: Answer, words: string) => {
    const qOptions = [{ qid: '0', label: 'Принять', description: '', said }];
    const permId = ask('Готово?', { kind: 'question', qOptions });
    answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
    close(permId, 'stop');
    return replies.pop()?.choice;
  };
  expect(choice('accept', 'Спасибо большое!')).toBeUndefined();
  expect(choice('result', 'Спасибо большое!')).toBe('0');
  expect(choice('result', 'Очень красиво получилось, спасибо тебе большое!')).toBe('0');
  expect(choice('result', 'Ой, как хорошо! Спасибо вам.')).toBe('0');
  expect(choice('result', 'Как красиво получилось!')).toBe('0');
  expect(choice('result', 'Ой, как хорошо-то получилось. Ну спасибо вам.')).toBe('0');
  expect(choice('result', 'Очень большое получилось.')).toBeUndefined();
  expect(choice('result', 'Как хорошо было раньше.')).toBeUndefined();
  expect(choice('accept', 'Не очень. Вот и всё.')).toBeUndefined();
  const kept = [
    'Ну хорошо, давайте так, спасибо.',
    'Пусть так и будет',
    'Хорошо, милый, так и оставим.',
    'Очень хорошо написал, спасибо',
    'Да, голубчик',
    'Принимаю, красота какая',
    'Принимаю. Спасибо, Claude, ты молодец.',
    'Ну, сойдёт.',
    'Вот теперь всё верно.',
    'Да, правильно, теперь верно.',
    'Вот это другое дело!',
    "That's right now.",
    'Принимаю, спасибо, всё, до завтра!',
    'Всё прекрасно, принимаю, большое спасибо, вы мне очень помогли!',
    'Принимаю отмеченное, спасибо.',
    'Ընդունում եմ, շնորհակալություն, ցտեսություն։',
    'Leave it like that, thanks.',
  ];
  const changed = [
    'Давайте так, но короче',
    'Давай так везде',
    'Оставь так, а дату поменяй',
    'Очень хорошо написал, теперь напиши сыну',
    'Ну спасибо, голубчик',
    'Голубчик',
    'Leave it',
  ];
  expect([...kept, ...changed].filter((words) => choice('result', words) === '0')).toEqual(kept);
  expect(choice('result', 'Хорошо, теперь эту страницу.')).toBeUndefined();
  expect(choice('result', 'Отлично! Теперь план.')).toBeUndefined();
  expect(choice('result', 'Да, это то, что нужно.')).toBe('0');
  expect(choice('undo', 'Всё отлично, спасибо!')).toBeUndefined();
  expect(choice('result', 'Да, исправь.')).toBeUndefined();
  expect(choice('undo', 'Да, принимаю работу.')).toBeUndefined();
  expect(choice('undo', 'Да, всё работает.')).toBeUndefined();
  expect(choice('undo', 'Да, всё в порядке, спасибо.')).toBeUndefined();
  expect(choice('undo', 'Да, откати, спасибо.')).toBe('0');
});

test('a correction reaches a model by key with its card: as a message it would wait for the turn, and the turn for the card', () => {
  col().dataset.agent = 'deepseek';
  const words = 'The entry costs 50, and children pay nothing';
  ask('/p/a.md', { kind: 'edit' });
  expect(say(words)).toBe(true);
  ask('/p/b.md', { kind: 'edit' });
  for (const held of [[], [{ decision: 'deny', message: 'Да, шуруй' }]]) {
    say('Да, шуруй');
    expect(replies).toMatchObject([{ decision: 'deny', message: words }, ...held]);
  }
});

test.each([
  ['Тьфу ты. Разрешаю', 1],
  ['Ёлки-палки, да разрешаю я!', 1],
  ['Oh for goodness sake. Allow.', 1],
  ['Если без даты, разрешаю', 0],
  ['Вход 50 рублей, разрешаю', 0],
  ['Двадцать штук, разрешаю', 0],
  ['Разрешаю удалить', 0],
  ['Разрешаю. Ой, ошиблась окном.', 0],
  ['Разрешаю, минутку', 0],
  ['Никогда. Разрешаю', 0],
  ['Сомневаюсь! Разрешаю', 0],
  ['Allow, and take it back', 0],
  ['Муж сказал, разрешаю', 0],
  ['Let me think. Allow.', 0],
  ['Maybe. Allow.', 0],
])('once the card has told its word, a sigh before that word changes nothing: %s', (words, allowed) => {
  ask('/p/a.md', { kind: 'edit' });
  const input = one<HTMLTextAreaElement>('.input');
  for (const said of ['Да, шуруй', words]) {
    input.value = said;
    input.dispatchEvent(new Event('input'));
    answerOpenQuestion(col(), said, input);
  }
  expect(replies).toHaveLength(allowed);
});

test.each([
  ['Ага, конечно, принимаю, полетели', '0'],
  ['Да, полетели', undefined],
  ['Да, принимаю, добавь карту', '0'],
  ['Да, принимаю, вход 50 рублей', '0'],
  ['Да, принимаю, вход пятьдесят рублей', '0'],
  ['Принимаю, если без карты', undefined],
])('once a plan has asked for its word, other words beside it change nothing: %s', (words, choice) => {
  ask('План', {
    kind: 'question',
    qOptions: [{ qid: '0', label: 'Принять', description: '', said: 'plan' }],
  });
  const input = one<HTMLTextAreaElement>('.input');
  for (const said of ['Да, шуруй', words]) {
    input.value = said;
    input.dispatchEvent(new Event('input'));
    answerOpenQuestion(col(), said, input);
  }
  expect(replies.pop()?.choice).toBe(choice);
});

test('a No with more words refuses a command, and the agent reads them', () => {
  ask('make', { kind: 'command' });
  expect([say('No idea'), replies]).toEqual([true, []]);
  say('No, wait. I read it first.');
  expect(replies).toMatchObject([{ decision: 'deny', message: 'No, wait. I read it first.' }]);
});

test.each([
  ['an order that costs money', '/p/order.json', { kind: 'edit', creates: 'order' }],
  ['a change to a protected place', '/p/.env', { kind: 'edit', isProtected: true }],
  ['a command', 'make', { kind: 'command' }],
] as const)('a yes to something else is no consent to %s', (_, label, card) => {
  ask(label, card);
  for (const words of [
    'Thanks, looks good.',
    'Yes',
    'Yes, fix it',
    'Да, выполняй план.',
    'Разрешаю прочесть',
  ])
    say(words);
  expect(replies).toEqual([]);
  say('I allow it');
  expect(replies).toHaveLength(1);
});

test('a "Yes" that was begun before the card came, or that goes with a quote, is no answer to a change', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const answer = () => answerOpenQuestion(col(), 'Yes', input);
  input.value = 'Yes';
  ask('/p/a.md', { kind: 'edit' });
  expect([answer(), replies]).toEqual([false, []]);
  const inst = cInst('claude-1');
  inst.quotes = [{ text: 'Shall I go on?' }] as typeof inst.quotes;
  expect([answer(), replies]).toEqual([false, []]);
  inst.quotes = [];
  expect([answer(), replies[0]?.decision]).toEqual([true, 'allow']);
});

test('a "Yes" that was begun before the plan came, or that goes with a quote, reaches the agent as words', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const qOptions = [{ qid: '0', label: 'Accept', description: '', said: 'accept' } as const];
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
  expect(answerOpenQuestion(col(), 'this one with the tower', input)).toBe(false);
  press('Open the question');
  expect(answerOpenQuestion(col(), 'x'.repeat(2_001), input)).toBe(false);
  inst.chat = newChat('other');
  nameAskingChat('claude-1');
  expect([textOf('.perm-chat'), answerOpenQuestion(col(), 'this', input)]).toEqual([
    'From another chat: “New chat”',
    false,
  ]);
  inst.chat = chat;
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
  expect([textOf('.perm-asked button'), textOf('.perm-what')]).toEqual(['Answered', 'Delete a?']);
  answerOpenQuestion(col(), 'No, keep it.', input);
  expect([...document.querySelectorAll('.own-words')].at(-1)?.textContent).toBe('No, keep it.');
  const parts = [{ name: 'Goal', values: ['Mend it'], look: 'main' }] as const;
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
  expect(document.querySelector('.perm-card input')).toBeNull();
  expect([answerOpenQuestion(col(), 'Accept', input), replies]).toMatchObject([true, [{ choice: '0' }]]);
});

test("a line of the agent's never stands where the card's own do", () => {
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
  const choose = (detail: number) =>
    buttonOf('All year').dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  const pressEnter = () =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  const first = ask('When?', { kind: 'question', qOptions });
  choose(1);
  expect(replies).toEqual([]);
  pressEnter();
  const second = ask('When?', { kind: 'question', qOptions });
  choose(1);
  expect(document.activeElement).toBe(one('.perm-card .field input'));
  type('In spring');
  pressEnter();
  // A held Enter on the option itself only chooses.
  ask('When?', { kind: 'question', qOptions });
  buttonOf('All year').focus();
  choose(0);
  expect(document.activeElement).toBe(buttonOf('All year'));
  expect(replies).toEqual([
    { permId: first, decision: 'allow', choice: '0' },
    { permId: second, decision: 'allow', message: 'In spring' },
  ]);
});

test.each([
  ['an option', {}, () => press('All year'), '→ All year'],
  ['own words', {}, () => type('In spring'), '→ In spring'],
  ['a secret', { qIsSecret: true }, () => type('pass'), undefined],
] as const)('what the person answered stays in the feed: %s', (_, more, answer, shown) => {
  const qOptions = [{ qid: '0', label: 'All year', description: '' }];
  ask('When?', { kind: 'question', qOptions, ...more });
  answer();
  press('Send');
  expect(textOf('.perm-answer')).toBe(shown);
  expect(one('.perm-asked').dataset.source).toBe(shown ? `When?\n\n${shown}` : 'When?');
});
