// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { AccessLevel, PermMode } from '../../shared/channels/access.ts';
import { setUiLang } from '../base/i18n.ts';
import { forgetCalls } from '../state/testing/play-calls.ts';
import { cInst, claudeInstances, codexInstances, xInst } from '../state/windows.ts';
import { drawAgentWindow } from '../windows/agent-window.ts';
import { accessLevelsList, levelFromSaved } from './access-list.ts';
import { getCodexCfgPersist } from './defaults.ts';
import { autoEffortFor, complexityOf } from './effort-rules.ts';
import { claudeSendChoice, codexSendChoice } from './send-choice.ts';
import { startComposer } from './start.ts';

/**
 * Builds an access level from an id and the older stored words that mean the same. Both text keys
 * are derived from the id: 'plan' gives access.plan.name and access.plan.sub.
 */
const level = (id: string, legacy: string[], more: Partial<AccessLevel> = {}): AccessLevel =>
  ({ id, nameKey: `access.${id}.name`, subKey: `access.${id}.sub`, legacy, ...more }) as AccessLevel;
/**
 * The two flags decide the fallbacks checked below: nothing saved leads to the isDefault level
 * 'folder', and an unknown word leads to the isSafest level 'plan'.
 */
const LEVELS = [
  level('plan', ['read', 'read-only'], { isSafest: true }),
  level('folder', ['mid', 'workspace-write'], { isDefault: true }),
  level('full', ['danger-full-access']),
];
const models = (ids: string[]) => ids.map((id) => ({ id, name: id, ru: 'common', lim: 'common' }));

/**
 * A log of what the stubs of the main process were told, in call order. Tests compare the whole
 * array, so an extra call or a swapped order fails them too.
 */
let asked: unknown[];
/**
 * The sandbox stubs read this when they are called, so a test can assign a new answer halfway
 * through and the next call gets it.
 */
let granted: { ok: boolean; value?: string };
let body: HTMLElement;

// The window registries and localStorage outlive a single test, so both are emptied first. The
// bridge and the page must stand before startComposer runs, and the last wait lets the promises it
// started finish.
beforeEach(async () => {
  localStorage.clear();
  for (const registry of [claudeInstances, codexInstances]) registry.clear();
  [asked, granted] = [[], { ok: false }];
  Object.assign(window, {
    sundrel: {
      setUiLang: async () => {},
      accessLevels: async () => ({ ok: true, levels: LEVELS }),
      permGet: async () => ({ ok: true, value: 'edits' }),
      permSet: async ({ agent, value }: { agent: string; value: PermMode }) => {
        asked.push(`${agent} ${value}`);
        return { ok: true, value };
      },
      // The arguments are joined into one string, so agent and chat id show up in the log as 'look
      // again: claude c1'.
      outboxKick: (...chat: string[]) => void asked.push(`look again: ${chat.join(' ')}`),
      cxsandboxGet: async () => granted,
      cxsandboxSet: async ({ value }: { value: string }) => {
        asked.push(value);
        return granted;
      },
      claudeModels: () => models(['claude-haiku-5-5', 'claude-sonnet-5-6', 'claude-opus-5-6']),
      codexModels: () => models(['gpt-6.1-terra', 'gpt-6.1-sol', 'gpt-6.2-sol']),
    },
  });
  setUiLang('en');
  document.body.innerHTML =
    '<main class="agents"><section class="group"><div class="gbody"></div></section></main>';
  body = document.querySelector('.gbody') as HTMLElement;
  forgetCalls();
  startComposer();
  await settled();
});

/**
 * A timer fires only after the promise callbacks already queued have run. The stubs answer at
 * once, so one such turn is enough for a chain of calls to them.
 */
const settled = () => new Promise((done) => setTimeout(done));
const open = (agent: string, n = 1): HTMLElement => {
  const col = drawAgentWindow(agent, `${agent}-${n}`);
  body.append(col);
  return col;
};
/**
 * Clicks the first match whose text contains the given words, or simply the first one when no text
 * is given. No match means no click and no error: a wrong selector shows only in the expectations
 * that follow.
 */
const press = async (root: ParentNode, selector: string, text?: string) => {
  const found = [...root.querySelectorAll<HTMLElement>(selector)];
  found.find((element) => !text || element.textContent?.includes(text))?.click();
  await settled();
};
/**
 * Names of the rows in the open menu, with a star before each selected one, as in '*Work in the
 * folder'. With no menu open the list is empty.
 */
const rows = (selector: string) =>
  [...document.querySelectorAll(`.planpop ${selector}`)].map(
    (row) => `${row.classList.contains('sel') ? '*' : ''}${row.querySelector('.acc-name')?.textContent}`,
  );

// Each row says one thing in the three languages.
test.each([
  ['hard', 'There is a race condition in the queue', 'В очереди состояние гонки', 'Հերթում մրցավիճակ կա'],
  ['hard', 'Find the deadlock', 'Найди взаимную блокировку', 'Գտիր փոխադարձ արգելափակումը'],
  ['hard', 'Why does it leak memory?', 'Откуда утечка памяти?', 'Որտեղի՞ց է հիշողության արտահոսքը'],
  [
    'hard',
    'Migrate the database to Postgres',
    'Перенеси базу данных на Postgres',
    'Տեղափոխիր տվյալների բազան Postgres',
  ],
  [
    'hard',
    'Port this module to another language',
    'Перепиши этот модуль на другой язык',
    'Տեղափոխիր այս մոդուլն այլ լեզվի',
  ],
  ['hard', 'Port the parser to Rust', 'Перенеси парсер на Rust', 'Վերաշարադրիր ծրագիրը Rust-ով'],
  ['hard', 'Design a schema for orders', 'Спроектируй схему заказов', 'Նախագծիր պատվերների սխեման'],
  [
    'hard',
    'Refactor the cart module and keep its tests',
    'Сделай рефакторинг модуля корзины, тесты сохрани',
    'Վերակառուցիր զամբյուղի մոդուլը, թեստերը պահպանիր',
  ],
  ['hard', 'Memory grows, find the leak', 'В приложении утекает память', 'Հիշողության արտահոսք կա'],
  ['hard', 'Migrate the database', 'Сделай миграцию базы', 'Փոխադրիր տվյալների բազան'],
  [
    'normal',
    'Optimise the images of the project',
    'Оптимизируй картинки проекта',
    'Օպտիմալացրու նախագծի նկարները',
  ],
  ['normal', 'What is an algorithm?', 'Что такое алгоритм?', 'Ի՞նչ է ալգորիթմը'],
  ['normal', 'What is a deadlock?', 'Что такое дедлок?', 'Ի՞նչ է դեդլոքը'],
  ['normal', 'Research names for a cat', 'Исследуй имена для кота', 'Հետազոտիր կատվի անունները'],
  [
    'normal',
    'Refactor a variable’s name',
    'Сделай рефакторинг имени переменной',
    'Ռեֆակտորինգ արա փոփոխականի անունը',
  ],
  [
    'normal',
    'Optimise the images in this folder',
    'Оптимизируй картинки в этой папке',
    'Օպտիմալացրու այս պանակի նկարները',
  ],
  [
    'normal',
    'Open port 8080 in the service',
    'Открой порт 8080 в сервисе',
    'Բացիր 8080 պորտը ծառայության մեջ',
  ],
  ['normal', 'Show the colours of the design system', 'Покажи цвета', 'Ցույց տուր գույները'],
  ['easy', 'Thank you!', 'Спасибо!', 'Շնորհակալություն։'],
])('%s: %s', (complexity, ...said) => {
  // All three languages must agree. 'What is a deadlock?' names a hard subject, but its opening
  // marks it as a definition, so it stays normal. The Armenian thanks gets medium effort and is
  // still easy, because complexityOf has its own list of Armenian small talk.
  expect(said.map((text) => complexityOf(text))).toEqual([complexity, complexity, complexity]);
});

// Work words are looked for before small talk, so thanks 'за помощь' gets high. Stems match inside
// longer words: 'кодекс' contains 'коде' and gets high, while 'design' must end there, so
// 'designer' stays medium. The length limit is inclusive: 140 letters pass, 141 mean high.
test.each([
  ['Спасибо!', 'low'],
  ['Здравствуйте', 'low'],
  ["what's new?", 'low'],
  ['спасибо за помощь', 'high'],
  ['как настроение', 'medium'],
  ['покажи код', 'high'],
  ['кодекс чести', 'high'],
  ['designer', 'medium'],
  ['nice design', 'high'],
  ['у'.repeat(140), 'medium'],
  ['у'.repeat(141), 'high'],
])('«%s» asks for %s effort', (text, effort) => {
  expect(autoEffortFor(text)).toBe(effort);
});

test('an attachment always means work; only hard words make it hard', () => {
  // One attachment of any shape is enough: only the length of the list is looked at, and it
  // outweighs the small talk in 'hi'.
  expect(autoEffortFor('hi', [{}])).toBe('high');
  expect(['hi', 'fix it', 'refactor it'].map((text) => complexityOf(text))).toEqual([
    'easy',
    'normal',
    'hard',
  ]);
  // Puts 300 equal lines under a short question. As table rows they all drop out, because each has
  // a neighbour with the same mark and count: 'Ann\t12,50' counts as one tab. What is left is 15
  // characters, far below the 1500 that make a text hard.
  const asked = (line: string) => complexityOf(`Who buys most?\n${`${line}\n`.repeat(300)}`);
  expect(['Ann\t12,50', '2026-01-02;Ann;12,50;;', 'Ann,"1, Main St",12.5'].map(asked)).toEqual([
    'normal',
    'normal',
    'normal',
  ]);
  // A comma or semicolon followed by a space separates no cells, so these lines stay in. 300 lines
  // of 57 characters, line break included, come to over 17,000 and the text is hard.
  expect(asked('The sum is wrong, as it was last year; nobody knows why.')).toBe('hard');
});

test('a stored level is translated; an unknown word narrows access', async () => {
  await accessLevelsList();
  const saved = [null, 'workspace-write', 'read', 'danger-full-access', 'weird'];
  // null takes the default level, 'workspace-write' and 'read' are found among the legacy words,
  // and 'weird' belongs to no level, so it ends at 'plan'.
  expect(saved.map((word) => levelFromSaved(word))).toEqual(['folder', 'folder', 'plan', 'full', 'plan']);
  // With no levels to choose from there is nothing to translate to, and the word comes back as it
  // was saved.
  expect(levelFromSaved('weird', [])).toBe('weird');
});

test('each broken field of the stored settings falls back alone', () => {
  localStorage.setItem('codex:cfg', JSON.stringify({ effort: 'turbo', web: 'yes', model: 'gpt-6.1-terra' }));
  // 'turbo' is no effort and becomes 'low', 'yes' is no boolean and becomes true, and the known
  // model is kept. The two fields that were never stored get their defaults as well.
  expect(getCodexCfgPersist()).toMatchObject({
    effort: 'low',
    web: true,
    model: 'gpt-6.1-terra',
    autoModel: true,
    lastAutoModel: 'gpt-6.1-sol',
  });
});

test('the automatic choice goes with the message and leaves the own pick alone', () => {
  open('claude');
  const { cfg } = cInst('claude-1');
  const pick = cfg?.model;
  // 'refactor' together with a text free of naming words makes the task hard, which leads to the
  // strongest model of the stub list, and the same word asks for high effort.
  expect(claudeSendChoice('claude-1', 'refactor the whole parser', [], [])).toEqual({
    model: 'claude-opus-5-6',
    effort: 'high',
  });
  // The choice is returned for this one message; the model in the window's settings must still be
  // the one it had before.
  expect(cfg?.model).toBe(pick);
  // With both automatic switches off, the same kind of hard request goes out with the window's own
  // model and effort.
  Object.assign(cfg ?? {}, { autoModel: false, autoEffort: false, effort: 'low' });
  expect(claudeSendChoice('claude-1', 'refactor it', [], [])).toEqual({ model: pick, effort: 'low' });
  // A window of another agent on the Codex side: its subModel is sent, and the effort stays 'low'
  // although autoEffort is on.
  xInst('gpt-1').cfg = { subModel: 'own', effort: 'low', autoEffort: true };
  expect(codexSendChoice('gpt-1', 'gpt', 'refactor it', [], [])).toEqual({ model: 'own', effort: 'low' });
});

test('a level picked in one window is kept for new ones, not forced on others', async () => {
  const [first] = [open('claude'), open('claude', 2)];
  await press(first, '.cur-access');
  // 'plan' is missing among the access rows because reading only is offered as 'Planning' among
  // the permission rows. The star at 'Edits by itself' comes from the 'edits' that permGet
  // answers.
  expect(rows('.acc-list .acc-row')).toEqual(['*Work in the folder', 'Full access']);
  expect(rows('.perm-row')).toEqual(['Planning', 'Ask', '*Edits by itself', 'Works by itself']);
  await press(document, '.acc-row', 'Full access');
  open('claude', 3);
  // The second window was seeded with its own copy before the pick and keeps 'folder'. The third
  // is opened afterwards and starts from the changed default.
  expect(['claude-1', 'claude-2', 'claude-3'].map((id) => cInst(id).cfg?.mode)).toEqual([
    'full',
    'folder',
    'full',
  ]);
  expect([first.querySelector('.cur-access')?.textContent, document.querySelector('.planpop')]).toEqual([
    'Edits by itself · Full access',
    null,
  ]);
});

test('reading only is left to where the window was before, and each window shows that its agent works by itself', async () => {
  const [col, other] = [open('claude'), open('claude', 2)] as const;
  // Puts the window on full access first, so that leaving 'Planning' has a level other than the
  // default to return to.
  cInst('claude-1').cfg = { ...cInst('claude-1').cfg, mode: 'full' };
  await press(col, '.cur-access');
  await press(document, '.perm-row', 'Planning');
  // Planning changes only this window's level: the log is still empty, so the shared permission
  // mode was not touched.
  expect([cInst('claude-1').cfg?.mode, asked]).toEqual(['plan', []]);
  await press(col, '.cur-access');
  await press(document, '.perm-row', 'Works by itself');
  // Leaving it brings back 'full', not the default 'folder', and only now is the mode sent, once.
  expect([cInst('claude-1').cfg?.mode, asked]).toEqual(['full', ['claude auto']]);
  // The permission mode belongs to the agent, so the second window shows it too, without having
  // been clicked. It is still on 'folder' and shows no level beside the mode.
  expect([col, other].map((each) => each.querySelector('.cur-access')?.textContent)).toEqual([
    'Works by itself · Full access',
    'Works by itself',
  ]);
  // So does the model's menu, which leads to the same choice.
  await press(other, '.cur-model');
  expect(document.querySelector('.planpop > button.menu-row small')?.textContent).toBe('Works by itself ›');
});

test('a level picked while an answer runs is shown as the next one until that answer ends', async () => {
  const col = open('claude');
  const words = () => col.querySelector('.cur-access')?.textContent;
  // The class alone stands for a running answer here; no message is sent.
  col.classList.add('is-busy');
  await press(col, '.cur-access');
  await press(document, '.perm-row', 'Planning');
  expect(words()).toBe('Next: Planning');
  col.classList.remove('is-busy');
  // No click follows the removal of the class, so the label has to catch up by itself. Polling
  // allows it to do so a little later.
  await expect.poll(words).toBe('Planning');
});

test('the queue looks again at what it held back under another permission mode', async () => {
  const col = open('claude');
  // The window needs a chat, since its id is what the queue is told to look at again.
  cInst('claude-1').chat = { id: 'c1', title: '', messages: [], updatedAt: 0 };
  await press(col, '.cur-access');
  await press(document, '.perm-row', 'Ask');
  // The order counts: the new mode is saved first, and only then does the queue look again.
  expect(asked).toEqual(['claude ask', 'look again: claude c1']);
});

test('Codex gets full access only when the main process grants it', async () => {
  const col = open('codex');
  const pickFull = async () => {
    await press(col, '.cur-access');
    await press(document, '.acc-row', 'Full access');
  };
  // beforeEach left the answer at ok: false, so this pick is refused and the window stays on
  // 'folder'.
  await pickFull();
  expect(xInst('codex-1').cfg?.sandbox).toBe('folder');
  // The answer comes in Codex's own word, which the legacy list of the 'full' level translates.
  granted = { ok: true, value: 'danger-full-access' };
  await pickFull();
  expect(xInst('codex-1').cfg?.sandbox).toBe('full');
  granted = { ok: true, value: 'sandboxed' };
  // Opening the menu is enough to ask for the grant again: without any pick the window goes from
  // 'full' back to 'folder'.
  await press(col, '.cur-access');
  expect(xInst('codex-1').cfg?.sandbox).toBe('folder');
});

test('the chip names model and effort, and a pick turns the automatic choice off', async () => {
  const col = open('claude');
  await settled();
  expect(col.querySelector('.cur-model')?.textContent).toBe('claude-sonnet-5-6 balanced');
  await press(col, '.cur-model');
  await press(document, '.acc-row', 'claude-opus-5-6');
  await press(col, '.cur-model');
  await press(document, '.menu-row', 'Effort');
  await press(document, '.acc-row', 'thorough');
  expect(col.querySelector('.cur-model')?.textContent).toBe('claude-opus-5-6 thorough');
  // Each pick switches off its own automatic choice; otherwise the next message could go out with
  // another model or effort than the one picked.
  expect(cInst('claude-1').cfg).toMatchObject({ autoModel: false, autoEffort: false });
});

test('a second press while a menu is being read does not close it', async () => {
  const chip = open('claude').querySelector<HTMLElement>('.cur-model');
  // Both clicks come in the same turn, with no wait between them, so the second arrives before the
  // menu has finished loading.
  for (let press = 0; press < 2; press++) chip?.click();
  await settled();
  expect(document.querySelectorAll('.planpop')).toHaveLength(1);
});

test('a list above the composer keeps the keyboard until it closes', async () => {
  const col = open('claude');
  await press(col, '.cur-access');
  // Sends the key to whatever has the focus and returns the name of the row focused afterwards, so
  // a run of calls records the path of the focus.
  const key = (name: string, shiftKey = false) => {
    const event = { key: name, shiftKey, bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', event));
    return document.activeElement?.querySelector('.acc-name')?.textContent;
  };
  const all = [...document.querySelectorAll('.planpop .acc-name')].map(({ textContent }) => textContent);
  expect(document.activeElement?.classList.contains('sel')).toBe(true);
  const start = all.indexOf(document.activeElement?.querySelector('.acc-name')?.textContent ?? '');
  // Takes as many steps as there are rows, with ArrowDown and Tab in turn, so the walk passes the
  // end and stops where it began. With six rows and a start at index 2 the expected order is 3, 4,
  // 5, 0, 1, 2.
  const down = all.map((_, n) => key(n % 2 ? 'Tab' : 'ArrowDown'));
  expect(down).toEqual([...all.slice(start + 1), ...all.slice(0, start + 1)]);
  // at() accepts -1, so the step up is also right when the start is the first row: it wraps to the
  // last.
  expect([key('ArrowUp'), key('ArrowDown')]).toEqual([all.at(start - 1), all[start]]);
  key('Escape');
  // Escape has to do two things: remove the menu and give the focus back to the chip that opened
  // it.
  expect([document.querySelector('.planpop'), document.activeElement?.className]).toEqual([
    null,
    'cur-access',
  ]);

  // Levels of thought that are folded are no stop on the way.
  await press(col, '.cur-model');
  const rows = [...document.querySelectorAll<HTMLElement>('.planpop .menu-row')];
  // Rows inside a hidden block are left out, so the first two buttons are neighbours for the
  // keyboard, even if folded levels stand between them in the page.
  const [effort, access] = rows.filter((row) => row.matches('button') && !row.closest('[hidden]'));
  effort?.focus();
  key('ArrowDown');
  expect(document.activeElement).toBe(access);

  // Who has chosen writes on.
  document.querySelector<HTMLElement>('.planpop .acc-row')?.click();
  expect(document.activeElement?.className).toBe('input');
});
