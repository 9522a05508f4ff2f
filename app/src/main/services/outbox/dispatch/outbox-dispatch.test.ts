/*
 * Drives the outbox with a fake engine and checks when a message starts a turn, joins the running
 * one, waits or is discarded. The tests submit messages, let the queue come to rest with settled,
 * and end turns by hand. What the engine was given is then read from its started and injected
 * lists, and what the windows were told from the run's events. Setting isBusy keeps a message
 * queued while the mode, account or window around it changes; a kick makes its chat look again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openRun, type Run, settled } from '../testing/outbox-run-fixture.ts';

let dir: string;
let run: Run;
let account: string;
// The outbox's modules keep state of their own, such as the config set by init, so they are reset
// before the run is opened. The account is read through a function, which lets a test change it
// midway.
beforeEach(async () => {
  dir = tempFolder();
  account = 'me';
  vi.resetModules();
  run = await openRun(dir, { currentAcct: () => account });
});

/**
 * Only messages that started a turn of their own; those that joined a running one are in the
 * engine's injected list.
 */
const sent = () => run.engine.started.map(({ text }) => text);

test('a message queued under another mode waits for the person, and the ones behind it wait too', async () => {
  // Busy during the submit, so the message is queued with its mode instead of starting at once.
  // The next submit then shows the window in another mode.
  run.engine.isBusy = true;
  const held = run.submit('held', { modeNow: { mode: 'folder', web: false } });
  run.engine.isBusy = false;
  run.submit('behind', { modeNow: { mode: 'full', web: false } });
  await settled();
  expect(sent()).toEqual([]);
  expect(run.shown('c1', { mode: 'full' })[0]).toMatchObject({ text: 'held', hold: 'mode' });

  // Back at the approved mode it goes without a word.
  run.shown('c1', { mode: 'folder' });
  await settled();
  expect(sent()).toEqual(['held']);
  expect(run.shown('c1', { mode: 'folder' })[0]).toMatchObject({ text: 'held', state: 'sent', hold: null });
  run.end(run.engine.started[0], { clean: true, answer: 'ok' });
  await settled();
  expect(sent()).toEqual(['held']);
  const told = run.events.flatMap((event) => (event.kind === 'state' ? [event.rec] : []));
  // This one was written under full access while the window now shows folder, so the end of the
  // turn before it does not let it go.
  const behind = told.findLast(({ text }) => text === 'behind');
  expect(behind).toMatchObject({ state: 'queued', hold: 'mode' });
  expect(run.outbox.decide('claude', held, 'discard')).toEqual({ ok: true });
  // Sending it again is the person's consent: it starts although the window's mode is still not
  // the one it was written under.
  expect(run.outbox.decide('claude', behind?.qid ?? '', 'resend')).toEqual({ ok: true });
  await settled();
  expect(sent()).toEqual(['held', 'behind']);
});

test('a message from away is told with what its window has to say, once, also when it joins a turn', async () => {
  vi.resetModules();
  // Stands for what the window says about a message; its reply names the window, the chat and the
  // text, so the expectations below can tell which call it came from.
  const asked = vi.fn(async (instanceId: string, chatId: string, text: string) => [
    `${instanceId} ${chatId}: the studio of “${text}”`,
  ]);
  run = await openRun(dir, { windowQuotes: asked });
  run.shown('c1');
  run.submit('typed', { crid: 'm1' });
  await settled();
  run.end(run.engine.started[0], { clean: true, answer: 'ok' });
  for (const [text, crid] of [
    ['from the phone', 'phone-1'],
    ['and from Telegram', 'telegram-1'],
  ] as const) {
    run.outbox.submit(crid, { agent: 'claude', chatId: 'c1', instanceId: 'w1', text }, run.page);
    await settled();
  }
  // Three messages but two calls: the one typed in the window is not asked about. The first from
  // away starts a turn, the second joins it.
  expect(asked).toHaveBeenCalledTimes(2);
  expect(sent()).toEqual(['typed', expect.stringContaining('w1 c1: the studio of “from the phone”')]);
  expect(run.engine.injected).toMatchObject([{ text: expect.stringContaining('of “and from Telegram”') }]);
});

test('a message that is removed no longer holds up the ones behind it', async () => {
  run.engine.isBusy = true;
  // Its mode is full, while the window ends up at folder with the message behind it. That second
  // message would fit the window, yet it may not overtake this one.
  const held = run.submit('held', { modeNow: { mode: 'full' } });
  run.submit('behind', { modeNow: { mode: 'folder' } });
  run.engine.isBusy = false;
  run.outbox.kick('claude', 'c1');
  await settled();
  expect(sent()).toEqual([]);
  // No kick follows: discarding the held message must itself set the chat going.
  run.outbox.decide('claude', held, 'discard');
  await settled();
  expect(sent()).toEqual(['behind']);
});

test('a message sent again runs under the rights that its window shows now', async () => {
  // Both the message's mode and its settings carry these rights. On the resend the model stays,
  // and mode and web are taken from what the window shows.
  const written = { mode: 'full', web: true };
  const qid = run.submit('work', { modeNow: written, settings: { model: 'm', ...written } });
  await settled();
  run.end(run.engine.started[0], { clean: false, answer: '' });
  run.shown('c1', { mode: 'folder', web: false });
  run.outbox.decide('claude', qid, 'resend');
  await settled();
  const starts = run.events.filter((event) => event.kind === 'turnStarted');
  expect(starts.map(({ settings }) => settings)).toEqual([
    { model: 'm', mode: 'full', web: true, fork: false },
    { model: 'm', mode: 'folder', web: false, fork: false },
  ]);
});

test('the permission mode and the account must be those of the moment it was queued', async () => {
  run.engine.isBusy = true;
  run.submit('one');
  run.submit('for codex', { agent: 'codex' });
  run.engine.isBusy = false;
  // Each message now has one thing changed since it was queued: the permission mode for claude,
  // the account for codex.
  run.perm.claude = 'auto';
  account = 'someone else';
  run.outbox.kick('claude', 'c1');
  run.outbox.kick('codex', 'c1');
  await settled();
  expect(sent()).toEqual([]);
  // With its account back the codex message goes, while the permission mode for claude is still
  // another one.
  account = 'me';
  run.outbox.kick('codex', 'c1');
  await settled();
  expect(sent()).toEqual(['for codex']);
});

test('a turn starts where the chat is shown; unseen only when nobody would have to be asked', async () => {
  run.engine.isBusy = true;
  run.submit('ask');
  run.perm.claude = 'auto';
  run.submit('alone', { chatId: 'c2', instanceId: 'w2' });
  // Neither chat has a window now. The second message was queued under auto, where nobody has to
  // be asked, so it may start unseen.
  run.outbox.detachInstance('w1');
  run.outbox.detachInstance('w2');
  run.engine.isBusy = false;
  await settled();
  run.outbox.kick('claude', 'c2');
  await settled();
  // Back to the mode in which the first message was queued, so that the missing window is all that
  // still holds it.
  run.perm.claude = 'ask';
  run.outbox.kick('claude', 'c1');
  await settled();
  expect(sent()).toEqual(['alone']);
  run.outbox.attach(run.page, 'claude', 'c1', 'w5', {});
  await settled();
  expect(sent()).toEqual(['alone', 'ask']);
  const starts = run.events.filter((event) => event.kind === 'turnStarted');
  // The unseen turn keeps the window it was submitted from; the other gets the one that was
  // attached later.
  expect(starts.map(({ instanceId }) => instanceId)).toEqual(['w2', 'w5']);
});

test('a message with its own specialists starts the next turn, and the close of one frees the other chats', async () => {
  run.submit('one');
  await settled();
  // Specialists can't be added to a turn that is already running, so this message waits for its
  // end, and the one behind it waits as well instead of joining.
  run.submit('with specialists', { extraProfiles: ['designer'] });
  run.submit('behind it');
  run.engine.isBusy = true;
  run.submit('other chat', { chatId: 'c2', instanceId: 'w2' });
  await settled();
  expect(run.engine.injected).toEqual([]);
  run.engine.isBusy = false;
  run.end(run.engine.started[0], { clean: true, answer: 'ok' });
  await settled();
  // The end of the first turn lets two chats go on: its own, with the next message in line, and
  // the one that was waiting for the engine.
  expect(sent()).toEqual(['one', 'with specialists', 'other chat']);
  run.end(run.engine.started[1], { clean: true, answer: 'ok' });
  await settled();
  expect(sent().at(-1)).toBe('behind it');
});

test('a scheduled task waits for the end of the running turn, and what the person writes meanwhile goes past it', async () => {
  run.submit('one');
  await settled();
  const task = { agent: 'claude', chatId: 'c1', instanceId: 'w1', text: 'task' };
  run.outbox.submit('timed-1', task, run.page);
  // Submitted after the task but joined to the running turn at once: a waiting task does not hold
  // back what the person writes.
  run.submit('a correction');
  await settled();
  expect(run.engine.injected.map(({ text }) => text)).toEqual(['a correction']);
  run.end(run.engine.started[0], { clean: true, answer: 'ok' });
  await settled();
  expect(sent()).toEqual(['one', 'task']);
});

test('a start that is refused frees its column for the chat that waited for it, and is not tried again itself', async () => {
  let refuse = () => {};
  // A start that stays open and keeps the engine busy until the test refuses it. Each new start
  // replaces refuse, so a call reaches the latest one.
  run.engine.start = () => {
    run.engine.isBusy = true;
    return new Promise((answer) => {
      refuse = () => {
        run.engine.isBusy = false;
        answer({ ok: false, reason: 'notReady' });
      };
    });
  };
  run.submit('refused');
  run.submit('other chat', { chatId: 'c2' });
  await settled();
  expect(sent()).toEqual(['refused']);
  // Two rounds refuse the two messages; the third is there to show a second attempt, if there were
  // one.
  for (let n = 0; n < 3; n++) {
    refuse();
    await settled();
  }
  expect(sent()).toEqual(['refused', 'other chat']);
});

test('a refused start also frees the column for a message that could not join its own turn', async () => {
  run.submit('turn', { chatId: 'c2', instanceId: 'w2' });
  await settled();
  // The message can't join the running turn and stays queued. The engine is busy again before that
  // turn ends, so the end doesn't start it either.
  run.engine.inject = () => ({ ok: false, reason: 'noAck' });
  run.submit('next', { chatId: 'c2', instanceId: 'w2' });
  run.engine.isBusy = true;
  run.end(run.engine.started[0], { clean: true, answer: 'ok' });
  await settled();
  run.engine.isBusy = false;
  // The start of "refused" is the second on the list and fails. Its failure has to wake the other
  // chat, since nothing else here does.
  run.engine.start = async () => ({ ok: run.engine.started.length > 2, reason: 'notReady' });
  run.submit('refused');
  await settled();
  expect(sent()).toEqual(['turn', 'refused', 'next']);
});

test('a message that joins a turn brings its documents, its pictures and what its column allows', async () => {
  run.submit('one', { modeNow: { mode: 'folder' } });
  await settled();
  // The engine notes what it was offered and then refuses it, so the test can check both the
  // content and the reason shown on the message that stays queued.
  run.engine.inject = () => ({ ok: false, reason: 'modeChanged' });
  const atts = [
    { kind: 'text', name: 'a.txt', content: 'A', truncated: true },
    { kind: 'text', name: 'b.txt', content: 'B' },
  ];
  run.submit('read', { atts, modeNow: { mode: 'folder' } });
  await settled();
  // Documents stand before the message's own words, a blank line between them, and only the
  // truncated one says that it is shown in part. Neither is a picture, so there are no image
  // paths.
  expect(run.engine.injected[0]).toMatchObject({
    text: 'Прикреплён файл «a.txt»:\nA\n…(файл показан частично)\n\nПрикреплён файл «b.txt»:\nB\n\nread',
    imagePaths: [],
    modeNow: { mode: 'folder' },
  });
  expect(run.shown('c1', { mode: 'folder' })[1]).toMatchObject({ state: 'queued', reason: 'modeChanged' });
});

test('stopping a chat discards what waits and leaves the running turn to its own end', async () => {
  run.submit('running');
  await settled();
  // Without this refusal the second message would join the running turn, and nothing would be left
  // waiting to discard.
  run.engine.inject = () => ({ ok: false, reason: 'noAck' });
  run.submit('waiting');
  await settled();
  expect(run.outbox.cancelChat('claude', 'c1', '')).toEqual({ ok: true });
  expect(run.shown()).toMatchObject([{ text: 'running', state: 'sent' }]);
  expect(run.events.flatMap((event) => (event.kind === 'state' ? [event.rec] : [])).at(-1)).toMatchObject({
    text: 'waiting',
    state: 'canceled',
    reason: 'stopped',
  });
});

test('with full autonomy a turn that died with the computer asleep goes on by itself, once', async () => {
  let woke = true;
  vi.resetModules();
  run = await openRun(dir, { wokeRecently: () => woke });
  run.perm.claude = 'auto';
  const fail = async () => {
    run.end(run.engine.started.at(-1), { clean: false, answer: '' });
    await settled();
  };
  run.submit('work', { modeNow: { mode: 'full' } });
  await settled();
  await fail();
  expect(sent()).toEqual(['work', expect.stringMatching(/^\[App: interrupted\].*\n\nwork$/)]);
  // The flag set by the first resend stays with the message, so this failure is left to the person
  // although the computer still counts as just woken.
  await fail();
  expect(sent()).toHaveLength(2);

  // Folder access is not enough to go on alone, even under auto and after a wake.
  run.submit('careful', { modeNow: { mode: 'folder' }, chatId: 'c2' });
  await settled();
  await fail();
  woke = false;
  run.submit('later', { modeNow: { mode: 'full' }, chatId: 'c3' });
  await settled();
  await fail();
  // "work" twice, "careful" once and "later" once: the last had full access, but no recent wake.
  expect(sent()).toHaveLength(4);
});
