/*
 * Drives `submit` against a journal and spool in a home directory made for each test, and compares
 * three things: the answer, the lines written and the effects that followed. The configured
 * collaborators that tell somebody push a line into `home.events`, so the order of effects can be
 * checked as one list. `beforeEach` sets `seq` back to 0 and configures attachments, pump and
 * intake before a test may submit. The last test feeds stored records into `remotePayload` to see
 * what a message without a composer inherits.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import * as pump from '../dispatch/outbox-pump.ts';
import { ensureDirs, readRaw, spoolDir } from '../records/outbox-journal.ts';
import { getRec, hasCrid, rebindCrid } from '../records/outbox-record.ts';
import { TERMINAL } from '../records/outbox-states.ts';
import { type Home, openHome } from '../testing/outbox-fixture.ts';
import * as atts from './outbox-atts.ts';
import { init, submit } from './outbox-intake.ts';
import { remotePayload } from './remote-payload.ts';

let home: Home;
/**
 * Counts the numbers handed out by `nextSeq`, so a test can also see that a refused message used
 * none up.
 */
let seq: number;
const payload = { agent: 'claude', chatId: 'c1', instanceId: 'w1', text: 'hello' };

beforeEach(() => {
  home = openHome();
  seq = 0;
  atts.init({
    log: () => {},
    spoolDir,
    ensureDirs,
    isAttachment: () => true,
    isReadable: () => true,
    fileNote: () => '',
    damaged: () => false,
    terminal: TERMINAL,
    // Throws so that a submit which reached for the chat store would fail its test instead of
    // passing on an empty answer.
    chatStore: () => {
      throw new Error('not used');
    },
  });
  // The pump is one module shared by the tests here, so it is reset before it gets a runner that
  // writes to the new home.
  pump.reset();
  pump.init({ log: () => {} }, async (agent, chatId) => void home.events.push(`run ${agent}/${chatId}`));
  init({
    load: () => {},
    now: () => 1000,
    runId: 'run1',
    agents: new Set(['claude', 'codex']),
    safeId: /^[A-Za-z0-9][A-Za-z0-9._-]{0,63}$/,
    nextSeq: () => ++seq,
    policySnap: () => ({ perm: 'ask' }),
    currentAcct: () => 'acct1',
    giveToChat: (path) => path,
    subscribe: () => home.events.push('subscribed'),
    watch: (instanceId) => home.events.push(`watch ${instanceId}`),
    announce: (rec) => home.events.push(`announce ${rec.crid}`),
    storeChat: () => {},
    damaged: () => false,
  });
});
afterEach(() => home.remove());

const written = (): string[] => readRaw().raw.split('\n').filter(Boolean);

test('a message is on disk before anyone hears of it, and once only', () => {
  const modeNow = { mode: 'folder', web: true };
  // The model of 100 characters is cut to 64, and `mode` is dropped because 5 is not text.
  const first = submit('r1', { ...payload, modeNow, settings: { model: 'm'.repeat(100), mode: 5 } });
  // The id can be a literal because it is `q` and the first 16 hex digits of the SHA-256 of `r1`;
  // neither clock nor chance has a part in it.
  expect(first).toEqual({ ok: true, qid: 'q82f3e9c695dc6b8d' });
  expect(home.events).toEqual(['watch w1', 'announce r1', 'run claude/c1']);
  // The request id decides, not the words: the second text is dropped and the first answer comes
  // back with `dup`.
  expect(submit('r1', { ...payload, text: 'other' })).toEqual({ ...first, dup: true });
  expect(written()).toHaveLength(1);
  expect(JSON.parse(written()[0] as string)).toMatchObject({
    t: 'put',
    at: 1000,
    rec: {
      crid: 'r1',
      acct: '',
      seq: 1,
      settings: { model: 'm'.repeat(64), web: false, fork: false },
      modeSnap: { ...modeNow, perm: 'ask' },
    },
  });
});

test('a request id that was forgotten still finds its message', () => {
  const first = submit('r1', payload);
  // Registering 512 other ids pushes `r1` out of the remembered ones. The record itself stays, so
  // `submit` must find it by the id it derives from `r1` and bind the two again.
  for (let n = 0; n < 512; n++) rebindCrid(`x${n}`, 'q');
  expect(hasCrid('r1')).toBe(false);
  expect(submit('r1', payload)).toEqual({ ...first, dup: true });
  expect(hasCrid('r1')).toBe(true);
});

test('without a request id the same words are two messages', () => {
  // Codex is used because `submit` fills `acct` for that agent alone; a Claude record would hold
  // an empty string.
  const codex = { ...payload, agent: 'codex' };
  const answers = [submit('', codex), submit(undefined, codex)];
  const [a, b] = answers.map((answer) => (answer.ok ? answer.qid : ''));
  expect(a).not.toBe(b);
  expect(getRec(a as string)).toMatchObject({ crid: null, acct: 'acct1', seq: 1 });
});

/**
 * One character more than is accepted: 262,145 is refused here, and `long.slice(1)` with 262,144
 * is taken below.
 */
const long = 'x'.repeat(262_145);
test.each([
  ['agent', '', { ...payload, agent: 'gpt' }],
  ['chatId', '', { ...payload, chatId: '../c1' }],
  ['instanceId', '', { ...payload, instanceId: 'w'.repeat(65) }],
  ['clientRequestId', 'r'.repeat(81), payload],
  ['textTooLong', '', { ...payload, text: long }],
  ['textTooLong', '', { ...payload, quotes: Array(17).fill({ text: 'q' }) }],
  ['attBad', '', { ...payload, atts: [{}] }],
  ['empty', '', { ...payload, text: '', quotes: ['', {}] }],
  ['agent', '', null],
])('refuses with %s and writes nothing', (error, crid, sent) => {
  expect(submit(crid, sent)).toEqual({ ok: false, error });
  // Refusals come before a sequence number is drawn, so besides the journal and the events the
  // counter must be untouched, too.
  expect([written(), home.events, seq]).toEqual([[], [], 0]);
});

test('what just fits is taken', () => {
  // Seventeen entries, but the empty one is filtered out before the count, which leaves the 16
  // that are allowed.
  const quotes = ['', ...Array(16).fill({ text: 'q' })];
  // The number goes first as it is no text, then the 40 names are cut to 32. Too many profiles
  // shorten the list; too many quotes refuse the message.
  const extraProfiles = [1, ...Array(40).fill('p')];
  const answer = submit('r'.repeat(80), { ...payload, text: long.slice(1), quotes, extraProfiles });
  expect(answer.ok && getRec(answer.qid)?.quotes).toHaveLength(16);
  expect(answer.ok && getRec(answer.qid)?.extraProfiles).toHaveLength(32);
});

test('a full disk refuses the message whole, and it can be sent again', () => {
  const picture = join(home.dir, 'cat.png');
  writeFileSync(picture, 'a cat');
  const sent = { ...payload, atts: [{ kind: 'image', path: picture }] };
  // Made while the disk still works, so that the spool directory exists when it is listed after
  // the refusal.
  ensureDirs();
  home.diskFails = true;
  expect(submit('r1', sent)).toEqual({ ok: false, error: 'disk' });
  expect([readdirSync(spoolDir()), home.events]).toEqual([[], []]);
  home.diskFails = false;
  // No `dup` here: the refused try left no record under this id, so the same request counts as
  // new.
  expect(submit('r1', sent)).toEqual({ ok: true, qid: 'q82f3e9c695dc6b8d' });
});

test("a message from the phone takes the person's lasting specialists and rules, also in a new chat", () => {
  const brainSel = { enabledProfiles: ['editor', 'tester'], personal: { claude: 'Be brief.' } };
  submit('r1', { ...payload, brainSel, extraProfiles: ['tester'], settings: { model: 'm' } });
  const column = { agent: 'claude', chatId: 'c1', instanceId: 'w1', modeNow: { web: false } };
  const lasting = { ...brainSel, enabledProfiles: ['editor'] };
  expect(remotePayload(column, 'And now?')).toMatchObject({ brainSel: lasting, settings: { model: 'm' } });
  // No record exists for `c2`, so no model is inherited and the settings are just `modeNow`. The
  // selections still come, as they are taken from the agent's newest message in any chat.
  const { settings, ...inNewChat } = remotePayload({ ...column, chatId: 'c2' }, 'Hello');
  expect([settings, inNewChat.brainSel]).toEqual([{ web: false }, lasting]);
  expect(remotePayload({ ...column, agent: 'codex' }, 'Hello').brainSel).toBeNull();
});
