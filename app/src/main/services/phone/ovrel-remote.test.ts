// The doors as a phone meets them, in the assembled remote.
import { expect, test } from 'vitest';
import type { Line } from '../../../../test/doubles/bot.ts';
import { PIN, pairedPhone, SECRET } from './testing/remote-fixture.ts';

// The rows follow the order of `authorize`: known method, device, size, signature, boot id. `read`
// is signed once and each altered copy keeps its signature, so a changed method or body can't
// pass. 'я' takes two bytes in UTF-8, so the long body is 262,144 bytes and fails on size before
// its signature is looked at. The deep nesting must end in a plain refusal, not in a stack
// overflow.
test('a call is judged in one order, and whatever it holds it gets one closed reason', async () => {
  const { app, phone, desktop } = await pairedPhone();
  const read = await phone.sign('phone-events', { cursor: 0 });
  const cases: [Line, string | undefined][] = [
    [read, undefined],
    [{ ...read, method: 'constructor' }, 'unknown-method'],
    [{ ...read, deviceId: 7 }, 'unknown-device'],
    [{ ...read, deviceId: 'constructor' }, 'unknown-device'],
    [{ ...read, body: 'я'.repeat(131_072) }, 'bad-body'],
    [{ ...read, body: JSON.parse('['.repeat(100_000) + ']'.repeat(100_000)) }, 'bad-signature'],
    [{ ...read, method: 'request-stop' }, 'bad-signature'],
    [{ ...read, signature: read.signature.toUpperCase() }, 'bad-signature'],
    [await phone.sign('lock', { bootId: 'earlier' }), 'stale-boot'],
    [await phone.sign('phone-events', ['a list']), 'bad-cursor'],
    [{ method: 'pair', body: 'a text' }, 'bad-code'],
  ];
  for (const [call, reason] of cases) expect((await app.phoneCall(call)).reason).toBe(reason);
  desktop.setSwitches({ remoteEnabled: false });
  // Walks the real doors instead of a written list, so that a door added later has to obey the
  // switch too. `pair` is among them, although it carries no signature.
  for (const method of Object.keys(app.remote.phone))
    expect(await app.phoneCall({ ...read, method })).toEqual({ ok: false, reason: 'remote-disabled' });
  desktop.setSwitches({ remoteEnabled: true });
  // The same signed call passed in the first row. Switching off dropped every session, and
  // switching on brings none back.
  expect((await app.phoneCall(read)).reason).toBe('session-locked');
});

// A session lasts 900,000 ms. The stop at 600,000 moves its end to 1,500,000, and the snapshot at
// exactly that moment still succeeds because the end is inclusive. That snapshot extends nothing,
// so one millisecond later the board is locked.
test('only a person keeps the remote open; locked, it shows nothing', async () => {
  const { phone, clock } = await pairedPhone();
  clock.now += 600_000;
  await phone.call('request-stop');
  clock.now += 900_000;
  expect(await phone.call('phone-snapshot')).toHaveProperty('cursor');
  clock.now += 1;
  expect(await phone.call('phone-snapshot')).toEqual({
    ok: true,
    locked: true,
    protocolVersion: 1,
    bootId: expect.any(String),
  });
  // Two of these would extend a running session, but a lapsed one is deleted and refused before it
  // could be renewed.
  for (const method of ['phone-chat', 'answer-confirm', 'new-chat'])
    expect((await phone.call(method)).reason).toBe('session-locked');
});

// The session ends at start + 900,000. With the clock 60,000 back, the latest end a session could
// have is start + 840,000, so this one counts as not running.
test('a clock that is set back keeps no remote open', async () => {
  const { phone, clock } = await pairedPhone();
  clock.now -= 60_000;
  expect((await phone.call('phone-chat')).reason).toBe('session-locked');
});

test('a phone catches up by its cursor, or starts anew when that would be wrong or too much', async () => {
  const { phone, desktop, clock } = await pairedPhone();
  const after = (cursor: number) => phone.call('phone-events', { cursor });
  desktop.beat();
  // The second beat changes no status and so adds no event: 'online' stays event 2, and 'sleeping'
  // becomes event 3.
  desktop.beat();
  // No beat follows. The call's own tick notices the silence before the events are read, so the
  // answer already holds the change to 'sleeping'.
  clock.now += 15_001;
  expect(await after(1)).toMatchObject({
    cursor: 3,
    events: [{ payload: { status: 'online' } }, { payload: { status: 'sleeping' } }],
  });
  // Cursor 4 lies ahead of a journal that stands at 3, so the phone gets a whole snapshot instead
  // of an empty list.
  expect(await after(4)).toMatchObject({ resync: true, snapshot: { cursor: 3, presence: 'sleeping' } });
  // 3 + 998 = 1001 events. From cursor 1 exactly 1000 are due and are served; from 0 it would be
  // one more, and the phone must start anew.
  for (let n = 0; n < 998; n++) desktop.chatsChanged();
  expect([(await after(0)).resync, (await after(1)).events.length]).toEqual([true, 1000]);
  // Seventy cards are far below the count of 1000, so here it is the volume of their texts that
  // forces a fresh start.
  for (let n = 0; n < 70; n++) desktop.createConfirm({ text: 'я'.repeat(4096) });
  expect((await after(1001)).resync).toBe(true);
});

test('a card is answered once, as it was shown, by whichever phone comes first', async () => {
  const { phone, pair, ask, run } = await pairedPhone();
  run.shown('c1');
  // Not awaited here: each promise settles only when its card is answered, so waiting now would
  // hang the test.
  const answers = [ask(`curl -H "x: ${SECRET}"`), ask('ls')];
  const [first, second] = (await phone.call('phone-snapshot')).confirms;
  expect(first).toMatchObject({ chatId: 'c1', agent: 'claude', text: expect.not.stringContaining(SECRET) });
  // The fingerprint ties an answer to the text that was shown. With the first card's fingerprint
  // the second stays open, and can still be declined below.
  expect((await phone.answer({ ...second, fingerprint: first.fingerprint }, 'confirm')).reason).toBe(
    'fingerprint-mismatch',
  );
  await phone.answer(first, 'confirm');
  await phone.answer(second, 'decline');
  expect(await Promise.all(answers)).toMatchObject([{ allow: true, remote: true }, { allow: false }]);
  // Repeating the same answer from the same phone is harmless, as after a lost reply. A different
  // answer, or the same one from another phone, is told that the card is already resolved.
  expect(await phone.answer(first, 'confirm')).toEqual({ ok: true, outcome: 'confirmed', duplicate: true });
  expect((await phone.answer(first, 'decline')).reason).toBe('already-resolved');
  expect((await (await pair()).phone.answer(first, 'confirm')).reason).toBe('already-resolved');
});

test('a card under review shows the start of the review, and says that there is more', async () => {
  const { phone, ask } = await pairedPhone();
  void ask('', { kind: 'edit', label: 'a.txt', reviewText: '+ line\n'.repeat(1000) });
  const [card] = (await phone.call('phone-snapshot')).confirms;
  expect(card).toMatchObject({
    text: expect.stringMatching(/ «a\.txt»\?\n\n\+ line/),
    warnings: ['text-cut'],
  });
});

// The pattern is anchored at both ends, so the working directory or a second copy of the command
// from `arguments` would break the match. The command has 2,008 characters and must arrive without
// a 'text-cut' warning.
test("a command comes whole and once, with its review's notes and none of its particulars", async () => {
  const { phone, ask } = await pairedPhone();
  const command = `echo ${'word '.repeat(400)}end`;
  const review = { command, arguments: command, executionContext: { cwd: '/home/ann' }, cost: 'It is paid.' };
  void ask(command, { reviewText: JSON.stringify(review) });
  void ask('ls -la', { label: 'Command: ls -la' });
  expect((await phone.call('phone-snapshot')).confirms).toMatchObject([
    { text: expect.stringMatching(`^[^\n]+\n\nRun\n${command}\n\nIt is paid\\.$`), warnings: [] },
    { text: expect.stringContaining('\n\nCommand: ls -la') },
  ]);
});

test('an unanswered card closes after two minutes in which the phone could be reached, at the desk too', async () => {
  const { ask, clock, desktop, events } = await pairedPhone();
  const answer = ask('ls');
  // The desktop has been silent for five minutes, longer than a card lives. The next beat must
  // renew the card before it sweeps, which gives it a full 120,000 ms from now.
  clock.now += 300_000;
  desktop.beat();
  expect(events.at(-1)).toMatchObject({
    type: 'confirm-pending',
    payload: { expiresAt: clock.now + 120_000 },
  });
  // Beats every ten seconds keep the desktop from counting as away. A longer gap would renew the
  // card again, and it would never expire.
  for (const until = clock.now + 120_000; clock.now <= until; clock.now += 10_000) desktop.beat();
  desktop.beat();
  expect(await answer).toMatchObject({ allow: false, closedReason: 'remote-expired' });
  expect(events.at(-1)?.payload).toMatchObject({ outcome: 'declined', reason: 'expired', pauseTask: true });
});

type Desk = Awaited<ReturnType<typeof pairedPhone>>;

test.each<[string, (desk: Desk) => unknown]>([
  ['the remote goes off', ({ fromPage }) => fromPage('ovrel:switches-set', { remoteEnabled: false })],
  ['the last phone is revoked', ({ fromPage, deviceId }) => fromPage('ovrel:revoke', deviceId)],
  ['the last phone locks itself', ({ phone }) => phone.call('unlock', { pin: `${PIN}0` })],
])('when %s, the cards stay at the desk and no new one leaves it', async (_name, cutOff) => {
  const desk = await pairedPhone();
  const { ask, clock, desktop, events, toPage, phone, logs } = desk;
  // Seven misses don't lock the phone yet. The eighth, made by the third row, does, and so leaves
  // no phone that could answer.
  for (let miss = 1; miss <= 7; miss++) {
    await phone.call('unlock', { pin: '0' });
    clock.now += 60_000;
  }
  void ask('before');
  toPage.length = 0;
  await cutOff(desk);
  expect(events.at(-1)).toMatchObject({ type: 'confirm-resolved', payload: { outcome: 'closed' } });
  void ask('after');
  // Goes past a card's lifetime, so that a card still open would be swept now and show up as a
  // further message to the page.
  clock.now += 120_001;
  desktop.beat();
  expect(toPage.map(([channel]) => channel)).toEqual(['ovrel:changed', expect.stringContaining('request')]);
  expect([JSON.stringify(events).includes('after'), logs]).toEqual([false, []]);
});

test('only the own page changes the remote, and only with a plain yes or no', async () => {
  const { fromPage, toPage } = await pairedPhone();
  toPage.length = 0;
  expect(fromPage('ovrel:pair-begin', undefined, 'foreign')).toEqual({
    ok: false,
    reason: 'untrusted-window',
  });
  // A string, a list and a valid patch with an extra key are each refused whole, and the last line
  // shows that the switch stayed on and the page was told nothing.
  for (const patch of [{ remoteEnabled: 'false' }, [], { remoteEnabled: false, more: true }])
    expect(fromPage('ovrel:switches-set', patch).reason).toBe('bad-switches');
  expect(JSON.stringify(fromPage('ovrel:devices'))).not.toMatch(/[0-9a-f]{32}/);
  expect([fromPage('ovrel:switches').switches, toPage]).toEqual([{ remoteEnabled: true }, []]);
});
