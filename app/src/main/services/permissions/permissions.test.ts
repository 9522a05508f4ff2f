import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { PermissionCard } from '../../../shared/channels/permissions.ts';
import { t } from '../../core/i18n.ts';
import { tellOrders } from './change-in-words.ts';
import {
  acceptOrReject,
  type CalledCard,
  createPermissions,
  type PermissionRequest,
  type PhonePorts,
  type RemoteCard,
  unansweredWord,
} from './permissions.ts';

const SECRET = `sk-ant-api03-${'a1B2'.repeat(12)}`;
let data = '';
beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
});
afterEach(() => {
  vi.useRealTimers();
});

function open(phone: PhonePorts = {}) {
  const centre = createPermissions();
  const sent: Record<string, unknown[]> = { 'perm:request': [], 'perm:closed': [] };
  const wc = {
    send: (channel: string, what: unknown) => sent[channel]?.push(what),
    isDestroyed: () => false,
  };
  const listeners = new Map<string, (event: { sender: unknown }, ...sent: never[]) => void>();
  const on = listeners.set.bind(listeners);
  let changeOf: (event: { sender: unknown }, ...asked: never[]) => unknown = () => {};
  const handle = (_channel: string, answer: typeof changeOf) => {
    changeOf = answer;
  };
  centre.register({ handle, on, validateSender: () => true }, phone);
  const card = () => sent['perm:request']?.at(-1) as PermissionCard;
  const asked = {
    agent: 'claude',
    instanceId: 'claude-1',
    wc,
    kind: 'command',
    label: 'mv',
    detail: 'mv a b',
  } as const;
  return {
    ...centre,
    wc,
    card,
    closes: sent['perm:closed'],
    changeOf: (sender: unknown, place: number) =>
      changeOf({ sender }, ...([card().permId, place] as unknown as never[])),
    ask: (more: Partial<PermissionRequest> = {}) => centre.request({ ...asked, ...more }),
    reply: (reply: object, sender: unknown = wc) =>
      listeners.get('perm:reply')?.({ sender }, { permId: card().permId, ...reply } as never),
    sayBeside: (words: string, sender: unknown = wc) =>
      listeners.get('perm:beside')?.({ sender }, card().permId as never, words as never),
  };
}

test.each<[Partial<PermissionRequest>, string]>([
  [{ principal: 'DeepSeek' }, 'principal-invalid'],
  [{ principal: '' }, 'principal-invalid'],
  [{ signal: AbortSignal.abort() }, 'stop'],
  [{ reviewText: ' \n' }, 'review-unavailable'],
  [{ reviewText: `echo ${SECRET}` }, 'review-unavailable'],
  [{ reviewText: 'я '.repeat(349_526) }, 'review-unavailable'],
  [{ wc: { send() {}, isDestroyed: () => true } }, 'window-gone'],
  [{ instanceId: '' }, 'window-gone'],
])('a request that can not be shown closes at once (%#)', async (asked, closedReason) => {
  const centre = open();
  expect(await centre.ask(asked)).toEqual({ allow: false, closedReason });
  expect(centre.card()).toBeUndefined();
});

const review = { reviewText: 'mv a b' };
const question = {
  kind: 'question',
  qOptions: [{ label: `${'x '.repeat(100)}1` }, { label: `${'x '.repeat(100)}2` }],
} as const;
const models = { kind: 'subagent', choices: [{ id: 'small' }] } as const;
const yes = { decision: 'allow' };
const seen = { ...yes, reviewShown: true };
const long = 'no '.repeat(900);
const shut = (closedReason: string) => ({ allow: false, closedReason });

test('what the person answers on a card is kept with the turn, except a secret', async () => {
  const kept: string[][] = [];
  const centre = open({ keepAnswer: (...answer) => kept.push(answer) });
  const answer = async (said: object, more: Partial<PermissionRequest> = {}) => {
    const settled = centre.ask({ kind: 'question', qOptions: [{ id: 'a', label: 'By name' }], ...more });
    centre.reply({ ...yes, ...said });
    await settled;
  };
  await answer({ choice: '0' });
  await answer({ message: ' By weight ' });
  await answer({ message: 'hunter2' }, { qIsSecret: true });
  await answer({ decision: 'deny' });
  await answer({ decision: 'deny', message: 'Darker' }, { kind: 'edit', qOptions: undefined });
  await answer({}, { kind: 'edit', qOptions: undefined });
  expect(kept).toEqual([
    ['claude-1', '→ By name', 'choice'],
    ['claude-1', 'By weight', 'words'],
    ['claude-1', 'Darker', 'words'],
  ]);
});

test('what is said beside a yes is handed out once, masked, and only while its turn runs', async () => {
  const centre = open();
  const settled = centre.ask();
  centre.sayBeside('From elsewhere', {});
  centre.sayBeside(`Hurry, ${SECRET}`);
  centre.reply(yes);
  expect(await settled).toEqual({ allow: true });
  centre.sayBeside('Too late');
  const [words, again] = [centre.takeBeside('claude-1'), centre.takeBeside('claude-1')];
  expect([words, again]).toEqual([expect.stringMatching(/said: Hurry, (?!.*a1B2)/), undefined]);
  void centre.ask();
  centre.sayBeside('Hurry');
  centre.cancelFor('claude-1', 'turn-end');
  expect(centre.takeBeside('claude-1')).toBeUndefined();
});

test('a plain no stands for the same card until the person says more, or the next turn begins', async () => {
  const centre = open();
  let tries = 0;
  const isShown = async (more: Partial<PermissionRequest> = {}, answer: object = {}) => {
    const before = centre.card()?.permId;
    const settled = centre.ask({ reviewText: `mv a b, try ${++tries}`, ...more });
    const shown = centre.card()?.permId !== before;
    if (shown) centre.reply(answer);
    expect(await settled).toMatchObject({ allow: 'decision' in answer });
    return shown;
  };
  expect([await isShown(), await isShown(), await isShown()]).toEqual([true, false, false]);
  expect(await isShown({ detail: 'mv a c' }, seen)).toBe(true);
  expect([await isShown({ cwd: '/web' }), await isShown({ cwd: '/web' })]).toEqual([true, false]);
  expect([await isShown({ instanceId: 'claude-2' }), await isShown()]).toEqual([true, false]);
  await isShown(question, { ...seen, choice: '0' });
  expect([await isShown(), await isShown()]).toEqual([true, false]);
  centre.hearPerson('claude-1');
  expect([await isShown({}, { message: 'First save it.' }), await isShown()]).toEqual([true, true]);
  centre.cancelFor('claude-1', 'turn-end');
  expect(await isShown()).toBe(true);
});

test.each<[string, Partial<PermissionRequest>, object, object]>([
  ['a yes', {}, { ...yes, message: 'dropped' }, { allow: true }],
  ['anything else is a no', {}, { decision: true }, { allow: false }],
  ['long words are cut', {}, { message: long }, { allow: false, message: long.slice(0, 2000) }],
  [
    'words are masked',
    {},
    { message: SECRET },
    { allow: false, message: expect.not.stringContaining('a1B2a1B2') },
  ],
  ['an unseen review', review, yes, shut('review-not-shown')],
  ['an unproven class', review, { ...yes, byClass: true }, shut('review-not-shown')],
  [
    'a proven class',
    { ...review, bulkSafe: true },
    { ...yes, byClass: true },
    { allow: true, byClass: true },
  ],
  ['long words on a review', review, { message: long }, shut('review-answer-too-long')],
  ['yes, but', review, { ...seen, message: 'only a' }, shut('review-choice-required')],
  ['a long answer', question, { ...yes, message: long }, shut('question-answer-too-long')],
  ['an own answer', question, { ...yes, message: ` ${SECRET}` }, { allow: true, message: ` ${SECRET}` }],
  ['the whole label', question, { ...yes, choice: '1' }, { allow: true, choice: question.qOptions[1].label }],
  ['an empty answer', { ...question, ...review }, seen, shut('review-choice-required')],
  ['a model', models, { ...yes, choice: 'small' }, { allow: true, choice: 'small' }],
  ['a model never offered', models, { ...yes, choice: 'big' }, { allow: true }],
  [
    'the same on a review',
    { ...models, ...review },
    { ...seen, choice: 'big' },
    shut('review-choice-required'),
  ],
  [
    'marks',
    { kind: 'question', checklist: ['a', 'b'].map((id) => ({ id, label: id })) },
    { ...yes, marks: { a: true, z: true } },
    { allow: true, marks: { a: true, b: false } },
  ],
])('%s', async (_name, asked, reply, expected) => {
  const centre = open();
  const answer = centre.ask(asked);
  centre.reply({ ...seen }, {});
  centre.reply(reply);
  centre.reply(seen);
  expect(await answer).toEqual(expected);
  expect(centre.closes).toHaveLength('closedReason' in expected ? 1 : 0);
});

test('no secret reaches the card or the log, and a full log is moved aside', () => {
  const log = join(data, 'permission-cards.log');
  writeFileSync(log, 'x'.repeat(524_289));
  const centre = open();
  void centre.ask({
    principal: 'gpt',
    label: SECRET,
    detail: `${SECRET} ${'y '.repeat(3000)}`,
    argv: [SECRET],
  });
  expect(centre.card().detailCut).toBe(true);
  expect(JSON.stringify(centre.card()) + readFileSync(log, 'utf8')).not.toContain('a1B2a1B2');
  expect(JSON.parse(readFileSync(log, 'utf8'))).toMatchObject({ who: 'gpt', kind: 'command', mode: 'ask' });
  expect(statSync(`${log}.1`).size).toBe(524_289);
});

test('a change of many files names them all, and shows each to its own page when asked', async () => {
  const centre = open();
  const names = Array.from({ length: 200 }, (_, at) => `/home/anna/shop/src/pages/${at}.ts`).join('\n');
  const changes = Array.from({ length: 200 }, (_, at) => ({ oldText: 'a', newText: `b${at}` }));
  void centre.ask({ kind: 'edit', detail: names, fileCount: 200, changes });
  const { detail, change } = centre.card();
  expect([detail, change]).toEqual([names, undefined]);
  expect(await centre.changeOf(centre.wc, 199)).toBe('− a\n+ b199');
  expect(await centre.changeOf({}, 199)).toBe('');
});

test('a stop, the end of the turn, a reload and an hour each close their cards, and none sounds like a No', async () => {
  vi.useFakeTimers();
  const centre = open();
  const stop = new AbortController();
  const answers = [
    centre.ask({ signal: stop.signal }),
    centre.ask(),
    centre.ask({ keepAfterTurn: true }),
    centre.ask({ instanceId: 'claude-2', wc: { ...centre.wc } }),
  ];
  stop.abort();
  centre.cancelFor('claude-1', 'turn-end');
  centre.cancelForWc(centre.wc, 'reload');
  vi.advanceTimersByTime(3_600_000);
  const all = await Promise.all(answers);
  expect(all).toEqual(['stop', 'turn-end', 'reload', 'timeout'].map(shut));
  expect(unansweredWord(all[0])).toContain('did not answer');
  expect(unansweredWord({})).toBeNull();
});

test('the phone answers only the card it showed, and the window then drops it', async () => {
  const closeRemoteCard = vi.fn();
  const centre = open({
    publishRemoteCard: () => ({ ok: true, card: { fingerprint: 'f' } }),
    closeRemoteCard,
  });
  const fromPhone = (fingerprint: string) =>
    centre.replyFromRemote({ permId: centre.card().permId, ...yes, fingerprint });
  void centre.ask(question);
  expect(fromPhone('f')).toEqual({ ok: false, reason: 'question-local-only' });
  const answer = centre.ask(review);
  expect(fromPhone('g')).toEqual({ ok: false, reason: 'fingerprint-mismatch' });
  expect(fromPhone('f')).toEqual({ ok: true });
  expect(await answer).toEqual({ allow: true, remote: true });
  expect(centre.closes).toMatchObject([{ reason: 'remote-answered' }]);
  expect(closeRemoteCard.mock.calls).toEqual([[centre.card().permId, 'answered']]);
});

test('edits that are allowed until the answer ends leave out moves and orders', () => {
  tellOrders((path) =>
    path.endsWith('/picture.json') ? { lines: ['Picture: a cat'], isPaidAtOnce: true } : undefined,
  );
  const centre = open();
  const isOffered = (detail: string, movedFrom?: string) => {
    const changes = [{ newText: '{}' }];
    void centre.ask({ kind: 'edit', label: '', detail, movedFrom, changes, bulkSafe: true });
    return centre.card().bulkSafe === true;
  };
  expect([isOffered('/p/a.md'), isOffered('/p/b.md', '/p/a.md'), isOffered('/p/picture.json')]).toEqual([
    true,
    false,
    false,
  ]);
});

test('the card of an order asks for the order, not for its file', () => {
  tellOrders((path) =>
    path.endsWith('/order.json') ? { lines: ['Picture: a cat'], isPaidAtOnce: true } : undefined,
  );
  const centre = open();
  const file = { kind: 'edit', creates: 'file', changes: [{ newText: '{}' }] } as const;
  void centre.ask({ ...file, label: 'order.json', detail: '/p/order.json' });
  expect(centre.card()).toMatchObject({ creates: 'order', change: 'Picture: a cat' });
  void centre.ask({ ...file, creates: undefined, label: 'order.json', detail: '/p/order.json' });
  expect(centre.card().creates).toBe('order');
  void centre.ask({ ...file, label: 'other.json', detail: '/p/other.json' });
  expect(centre.card()).toMatchObject({ creates: 'file', change: '{}' });
});

test('the card of a change says whether it meets a protected place', () => {
  const centre = open();
  const marks = ['/p/a.txt', '/p/a.txt\n/p/.env', '/p/.env → /p/a.txt'].map((detail) => {
    void centre.ask({ kind: 'edit', label: 'a.txt', detail });
    return centre.card().isProtected;
  });
  expect(marks).toEqual([undefined, true, true]);
});

test('desk and phone show what a yes lets be written, masked; whoever is away is called to where the card is', async () => {
  const shown: RemoteCard[] = [];
  const callPerson = vi.fn();
  const endCall = vi.fn();
  const centre = open({
    callPerson,
    endCall,
    publishRemoteCard(card) {
      shown.push(card);
      return { ok: true, card: { fingerprint: 'f' } };
    },
  });
  const edit = { kind: 'edit', label: 'a.txt', detail: '/p/a.txt' } as const;
  const lines = (word: string) => `same\n${word}\nkey ${SECRET}\nend`;
  void centre.ask({ ...edit, changes: [{ oldText: lines('old'), newText: lines('new') }] });
  void centre.ask({ ...edit, creates: 'file', changes: [{ newText: `key ${SECRET}` }] });
  void centre.ask({ ...edit, changes: [{ oldText: 'x'.repeat(2000), newText: 'short' }] });
  expect(shown.map(({ text }) => text)).toEqual([
    expect.stringMatching(/a\.txt»\?\n\/p\/a\.txt\n\n− old\n\+ new$/),
    expect.stringMatching(/a\.txt»\?\n\/p\/a\.txt\n\nkey (?!.*B2)/),
    expect.stringMatching(/x…\n\+ short$/),
  ]);
  expect(shown[0]?.text.split('\n')[0]).not.toBe(shown[1]?.text.split('\n')[0]);
  expect(shown.map(({ warnings }) => warnings)).toEqual([[], [], ['text-cut']]);
  expect(centre.card().change).toMatch(/x…\n\+ short$/);
  expect(callPerson.mock.calls.splice(0)).toMatchObject(shown.map(() => [{ isOnPhone: true }]));
  const parts = [{ name: 'Goal', values: ['Mend the\ntests'], look: 'main' }] as const;
  void centre.ask({ ...question, label: 'The plan', reviewText: 'Goal: Mend the tests', parts });
  const { permId } = centre.card();
  expect(callPerson.mock.calls).toEqual([
    [
      {
        permId,
        agent: 'claude',
        instanceId: 'claude-1',
        label: 'The plan: Mend the tests',
        isOnPhone: false,
        isPlan: false,
        isYes: expect.any(Function),
      },
    ],
  ]);
  centre.cancelFor('claude-1', 'stop');
  expect(endCall.mock.calls).toEqual([...shown.map((card) => [card.permId]), [permId]]);
  // Without a phone the change itself waits there.
  void open({ callPerson }).ask(edit);
  expect(callPerson.mock.lastCall).toMatchObject([{ label: t('perm.what.edit', { name: 'a.txt' }) }]);
});

test('who is called for a question of the agent reads its options, as a message can answer it', () => {
  const callPerson = vi.fn();
  void open({ callPerson }).ask({
    ...question,
    reviewText: 'Which walk?\n\nThe agent recommends: The castle',
    qOptions: [{ label: 'Castle', description: '3 hours, steep' }, { label: 'River' }],
    hearsMessages: true,
  });
  const label = 'Which walk?\n\nThe agent recommends: The castle\n\n– Castle (3 hours, steep)\n– River';
  expect(callPerson.mock.lastCall).toMatchObject([{ label }]);
});

test('a message counts as a mere yes to a plan or a step, and never to a question of the agent', () => {
  const callPerson = vi.fn();
  const parts = [{ name: 'Goal', values: ['Перенести прогулки на час'], look: 'main' }] as const;
  const plan = { ...question, reviewText: 'Перенести прогулки', parts, qOptions: acceptOrReject('plan') };
  const yes = ['Yes, go ahead', 'Да, переноси', 'Այո, սկսիր'];
  const others = ['Yes, but only the castle', 'Нет', 'How far are you?'];
  const heard = (card: object) => {
    void open({ callPerson }).ask(card);
    const [{ isYes }] = callPerson.mock.lastCall as [CalledCard];
    return [...yes, ...others].filter(isYes);
  };
  expect(heard(plan)).toEqual(yes);
  expect(heard({ label: 'make', detail: 'make' })).toEqual(['Yes, go ahead', 'Այո, սկսիր']);
  expect(heard({ ...question, qOptions: [{ label: 'Yes' }], hearsMessages: true })).toEqual([]);
  expect(heard({ ...plan, qOptions: acceptOrReject('undo'), keepAfterTurn: true })).toEqual([]);
});

test('the phone reads a command in words and as one would type it, with its folder and the notes of its review', () => {
  const shown: RemoteCard[] = [];
  const callPerson = vi.fn();
  const centre = open({
    callPerson,
    publishRemoteCard(card) {
      shown.push(card);
      return { ok: true, card: { fingerprint: 'f' } };
    },
  });
  const line = "node --test 'a b'";
  void centre.ask({
    label: line,
    detail: line,
    typed: { line, project: '/home/me/web', folder: 'app' },
    reviewText: JSON.stringify({
      command: { executable: '/usr/bin/node', argv: [] },
      note: 'It has the network.',
    }),
  });
  const place = t('perm.card.folder', { name: 'web/app' });
  const inWords = t('perm.step.node', { prog: 'node' });
  const [told, ...rest] = shown[0]?.text.split('\n\n') ?? [];
  expect([told?.toLowerCase(), ...rest]).toEqual([inWords, line, place, 'It has the network.']);
  expect(callPerson.mock.lastCall).toMatchObject([{ label: told }]);
  void centre.ask({ label: 'run', detail: `make \u202e${'\n'.repeat(99)}rm -rf docs` });
  expect(shown[1]?.text).toContain('make ⟨U+202E⟩\n⟨↵ × 99⟩\nrm -rf docs');
});

test('a publication in doubt can be closed from the phone, but not answered', async () => {
  const centre = open({
    publishRemoteCard() {
      throw new Error('broker');
    },
  });
  const answer = centre.ask();
  const { permId } = centre.card();
  expect(centre.replyFromRemote({ permId, ...yes, fingerprint: '' })).toEqual({
    ok: false,
    reason: 'not-published',
  });
  centre.closeFromRemote({ permId, reason: 'remote-expired' });
  expect(await answer).toEqual(shut('remote-expired'));
});
