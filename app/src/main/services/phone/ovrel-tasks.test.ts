/*
 * Sends tasks, files, stops and new chats through a paired phone and checks what reaches the
 * outbox, the engine and the phone's own list. Most tests first show a chat with `run.shown`,
 * because a task for a chat that isn't open is refused. The outbox works on after a call returns,
 * so `settled` is awaited before a turn is ended or its outcome is read.
 */
import { readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Line } from '../../../../test/doubles/bot.ts';
import { settled } from '../outbox/testing/outbox-run-fixture.ts';
import { PIN, pairedPhone, SECRET } from './testing/remote-fixture.ts';

/**
 * A valid task that the tests send as it is or with single fields replaced. Its key stays 'k', so
 * sending it again counts as a repeat unless the test shows otherwise.
 */
const TASK = { kind: 'send-to-agent', requestKey: 'k', agent: 'claude', chatId: 'c1', text: 'hello' };
const records = async () => [...(await import('../outbox/records/outbox-record.ts')).allRecs()];

test("a task runs once, under the column's rights and with the chat's last model; its answer is told once", async () => {
  const { phone, run, events } = await pairedPhone();
  // The refusal doesn't use up the key: the same task is accepted below, once the chat is open.
  expect(await phone.call('submit-request', TASK)).toMatchObject({ ok: false, reason: 'chat-not-open' });
  // Gives the chat a last model. The phone's task takes over the model and effort, but neither
  // `mode: 'full'` nor the fork; its rights come from the column shown below.
  run.submit('typed', {
    settings: { model: 'big', effort: 'high', mode: 'full', fork: true },
    brainSel: { a: 1 },
  });
  await settled();
  run.end(run.engine.started[0], { clean: true, answer: 'one' });
  run.shown('c1', { mode: 'folder', web: true });
  const { requestId } = await phone.call('submit-request', TASK);
  // Within one run the key alone decides, so even a different text gets the first request's id
  // back.
  expect(await phone.call('submit-request', { ...TASK, text: 'other' })).toEqual({
    ok: true,
    requestId,
    duplicate: true,
  });
  await settled();
  run.end(run.engine.started[1], { clean: true, answer: 'two' });
  // The first record is the typed message. `more` has to be empty, or the repeated request was
  // queued as well.
  const [, rec, ...more] = await records();
  expect([rec?.settings, rec?.brainSel, more]).toEqual([
    { model: 'big', effort: 'high', mode: 'folder', web: true, fork: false },
    { a: 1, enabledProfiles: [] },
    [],
  ]);
  // Two turns have ended, but only the second answered the phone.
  expect(events.filter(({ type }) => type === 'answer-ready')).toHaveLength(1);
  expect((await phone.call('phone-snapshot')).requests).toMatchObject([
    { state: 'failed', error: 'chat-not-open' },
    { state: 'sent' },
  ]);
});

test('a task that the phone repeats after a restart is queued once', async () => {
  const { phone, run, restart } = await pairedPhone();
  // Each round sends the same task and then restarts, so the second one meets a record left by an
  // earlier run.
  for (const _start of [1, 2]) {
    run.shown();
    expect(await phone.call('submit-request', TASK)).toMatchObject({ ok: true });
    restart();
    await phone.unlock(PIN);
  }
  expect(await records()).toHaveLength(1);
  // A phone that was restarted as well counts its keys anew.
  run.shown();
  // The same key with a new text is a new task here, unlike a repeat within one run, where the key
  // was enough.
  await phone.call('submit-request', { ...TASK, text: 'other' });
  expect((await records()).map(({ text }) => text)).toEqual(['hello', 'other']);
});

test('the phone hears of the answer to its own message, not of the one before it, also after a restart', async () => {
  const { phone, run, events, restart } = await pairedPhone();
  run.submit('typed');
  await settled();
  // The running turn refuses to take in the phone's message, which therefore waits for a turn of
  // its own.
  run.engine.inject = () => ({ ok: false, reason: 'refused' });
  await phone.call('submit-request', TASK);
  restart();
  const heard = () => events.filter(({ type }) => type === 'answer-ready').length;
  const after: number[] = [];
  // Ending the typed turn tells the phone nothing; ending its own turn gives the one event. Hence
  // 0, then 1.
  for (const at of [0, 1]) {
    run.end(run.engine.started[at], { clean: true, answer: 'done' });
    await settled();
    after.push(heard());
  }
  const again = { agent: 'claude', chatId: 'c1', instanceId: 'w1', text: 'again' };
  // Neither a stopped turn nor one that broke off is told as an answer, so the count stays at 1.
  for (const stopped of [true, false]) {
    run.outbox.submit(`phone-again-${stopped}`, again, run.page);
    await settled();
    run.end(run.engine.started.at(-1), { clean: false, stopped, answer: 'half' });
    await settled();
  }
  expect([...after, heard()]).toEqual([0, 1, 1]);
});

test('what cannot be sent is refused with its own word, and nothing is queued', async () => {
  const { phone, run, pair } = await pairedPhone({ refuseYes: (_chat, words) => words === 'Yes' });
  run.shown();
  const file = ({ ref, name, size }: Line) => ({ kind: 'ref', ref, name, size });
  const inline = { kind: 'text', name: 'a.txt', text: 'a', size: 1 };
  // Uploaded by a second phone. To the first one the reference is unknown, since a file belongs to
  // the phone that sent it.
  const others = await (await pair()).phone.upload('a.txt', Buffer.from('a'));
  // Each row spoils one thing in an otherwise valid task. Nine and eleven attachments meet two
  // different limits, each with its own word.
  const cases: [Line, string][] = [
    [{ kind: 'run' }, 'unknown-kind'],
    [{ requestKey: '' }, 'bad-request-key'],
    [{ text: 'a'.repeat(4097) }, 'bad-text'],
    [{ text: 'Yes' }, 'answer-card'],
    [{ agent: 'gpt' }, 'agent-not-writable'],
    [{ chatId: '../c1' }, 'bad-chat'],
    [{ attachments: [{ ...inline, name: '.env' }] }, 'secret-file'],
    [{ attachments: [{ ...inline, kind: 'ref', ref: SECRET }] }, 'secret-shaped-ref'],
    [{ attachments: [file(others)] }, 'attachment-unknown'],
    [{ attachments: [file(await phone.upload('a.zip', Buffer.from('a')))] }, 'attachment-kind'],
    [{ attachments: Array(9).fill(inline) }, 'attsTooMany'],
    [{ attachments: Array(11).fill(inline) }, 'too-many-attachments'],
  ];
  for (const [fields, reason] of cases)
    expect((await phone.call('submit-request', { ...TASK, ...fields })).reason).toBe(reason);
  expect(await records()).toEqual([]);
});

// The secret starts after 32,755 × 2 = 65,510 characters, with 198,000 more behind it. If the text
// were cut first, a secret split by the cut would leave a piece that the mask no longer
// recognises.
test('a long text file is masked before it is cut, and says that it is cut', async () => {
  const { phone, run } = await pairedPhone();
  run.shown();
  await phone.send('claude', 'c1', '', {
    '../NOTES.MD': Buffer.from(`${'a '.repeat(32_755)}${SECRET} ${'b '.repeat(99_000)}`),
  });
  const [attachment] = (await records())[0]?.atts ?? [];
  expect(attachment).toMatchObject({
    kind: 'text',
    truncated: true,
    content: expect.not.stringContaining('aB3x'),
  });
});

test('a photo that an agent copies into the project can be read there by whoever reads the other files', async () => {
  const { phone, run } = await pairedPhone();
  run.shown();
  await phone.send('claude', 'c1', '', { 'buoy.png': Buffer.from('a picture') });
  // Written the plain way, this file has the mode that any new file gets here. The upload must
  // have the same one, so two files give a single mode.
  writeFileSync(join(run.uploads, 'usual'), '');
  const files = readdirSync(run.uploads, { withFileTypes: true }).filter((entry) => entry.isFile());
  const modes = files.map(({ name }) => statSync(join(run.uploads, name)).mode);
  expect([modes.length, new Set(modes).size]).toEqual([2, 1]);
});

// In latin1 the 'ü' is the single byte 0xFC, which is not valid UTF-8. Decoded as UTF-8 it would
// arrive as a replacement character.
test('a table in an old encoding arrives readable', async () => {
  const { phone, run } = await pairedPhone();
  run.shown();
  await phone.send('claude', 'c1', '', { 'farms.csv': Buffer.from('Hof Neumüller', 'latin1') });
  expect((await records())[0]?.atts).toMatchObject([{ kind: 'text', content: 'Hof Neumüller' }]);
});

test('the snapshot lists only the newest tasks that fit, without what was attached', async () => {
  const { phone } = await pairedPhone();
  const attachments = [{ kind: 'text', name: 'a.txt', text: 'content', size: 7 }];
  // No chat is shown, so each task is refused and still listed, and the shared key makes no
  // duplicates. A text is 8,192 bytes: 31 of them take 253,952, and 32 would reach 262,144. The
  // oldest nine drop out, and the newest stands last.
  for (let n = 1; n <= 40; n++)
    await phone.call('submit-request', { ...TASK, text: 'я'.repeat(4096), attachments });
  const { requests } = await phone.call('phone-snapshot');
  expect([requests.length, requests.at(-1).requestId]).toEqual([31, expect.stringMatching(/-40$/)]);
  expect(JSON.stringify(requests)).not.toContain('content');
});

test("a stop cancels what waits, and never ends another chat's turn", async () => {
  // The callback uses `stopped`, which this same statement declares. That works only because it
  // runs later, at the first stop.
  const { phone, run, liveTurns, stopped } = await pairedPhone({
    stops: { claude: (id) => stopped.push(id) > 0, codex: () => JSON.parse('') },
  });
  const stop = (chatId: string, agent = 'claude') => phone.call('request-stop', { agent, chatId });
  // A busy engine leaves the task for c1 waiting while the live turn belongs to c2. Stopping c1
  // empties its queue and reports `stopped: false`, since no turn was ended.
  run.engine.isBusy = true;
  run.submit('waits');
  liveTurns.begin('claude', 't1', 'c2', 'w1');
  expect([await stop('c1'), stopped, run.shown()]).toEqual([{ ok: true, stopped: false }, [], []]);
  expect([await stop('c2'), stopped]).toEqual([{ ok: true, stopped: true }, ['w1']]);
  // The stop for codex fails, and the phone must hear of it instead of getting a plain ok.
  liveTurns.begin('codex', 't2', 'x1', 'w2');
  expect(await stop('x1', 'codex')).toEqual({ ok: false, reason: 'stop-failed' });
});

// The window's word isn't enough: c2 is reported as made but isn't open, so it is refused. An
// answer with an extra field is ignored altogether, and the wait then runs out.
test.each([
  [
    { ok: true, chatId: 'c1' },
    { ok: true, agent: 'claude', chatId: 'c1' },
  ],
  [
    { ok: true, chatId: 'c2' },
    { ok: false, reason: 'chat-not-open' },
  ],
  [{ ok: false }, { ok: false, reason: 'window-refused' }],
  [
    { ok: true, chatId: 'c1', token: 'nc-9' },
    { ok: false, reason: 'window-no-reply' },
  ],
])("the window's answer %j to a new chat gives %j", async (answer, reply) => {
  // Answers from within `send`, echoing the request's own fields so that the answer finds its
  // request. `fromPage` is declared further down, so nothing may be sent with a request before the
  // fixture is ready.
  const send = (_channel: string, request: unknown) =>
    request && fromPage('ovrel:new-chat-done', { ...request, ...answer });
  const { phone, run, fromPage } = await pairedPhone({
    newChatWaitMs: 1,
    getPage: () => ({ send, isDestroyed: () => false }),
  });
  run.shown();
  expect(await phone.call('new-chat', { agent: 'claude' })).toEqual(reply);
});
