/*
 * Follows a message's attachments from intake through the spool and the chat's store to their
 * removal, on real files in a temporary home. Each test gets a fresh home and a stand-alone chat
 * store that copies into a `vault` folder and can be told to refuse. Records come from the outbox
 * fixture, so the tests see the same fields that the attachment code sets and clears.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Attachment, OutboxRecord } from '../outbox-types.ts';
import { ensureDirs, spoolDir } from '../records/outbox-journal.ts';
import { transition } from '../records/outbox-record.ts';
import { TERMINAL } from '../records/outbox-states.ts';
import { type Home, openHome, putNew } from '../testing/outbox-fixture.ts';
import * as atts from './outbox-atts.ts';

let home: Home;
let picture: string;
/**
 * While null, the store saves. An empty object makes it refuse plainly, and a `code` is added to
 * the refusal to tell a full disk from other failures.
 */
let storeError: { code?: string } | null;
const vault = (name: string): string => join(home.dir, 'vault', name);

beforeEach(() => {
  home = openHome();
  ensureDirs();
  mkdirSync(join(home.dir, 'vault'));
  // The capital extension shows that the copy's name and `ext` are lowered while the shown name
  // keeps its case.
  picture = join(home.dir, 'uploads', 'cat.PNG');
  writeFileSync(picture, 'a cat');
  storeError = null;
  // The attachment code holds one configuration for the whole module, so each test has to replace
  // the one that points to the previous home.
  atts.init({
    log: (text) => home.logs.push(text),
    spoolDir,
    ensureDirs,
    isAttachment: (path) => path.startsWith(join(home.dir, 'uploads')),
    isReadable: (path) => path.startsWith(join(home.dir, 'uploads')),
    fileNote: (name, path) => `${name} at ${path}`,
    damaged: () => home.damaged,
    terminal: TERMINAL,
    chatStore: () => ({
      saveAttachment: (_agent, _chat, name, source) => {
        if (storeError) return { ok: false, error: 'refused', ...storeError };
        copyFileSync(source, vault(name));
        return { ok: true };
      },
      attachmentPath: (_agent, _chat, name) => ({ ok: true, path: vault(name) }),
      deleteAttachment: (_agent, _chat, name) => {
        rmSync(vault(name));
        return { ok: true };
      },
    }),
  });
});
afterEach(() => home.remove());

const image = (path = picture) => ({ kind: 'image', path });
const text = (length: number) => ({ kind: 'text', name: 'a.txt', content: 'x'.repeat(length) });

function take(given: unknown): Attachment[] {
  const taken = atts.intakeAtts('q1', given);
  if ('error' in taken) throw new Error(taken.error);
  return taken.atts;
}
const putWith = (given: unknown, fields: Partial<OutboxRecord> = {}) =>
  putNew({ atts: take(given), ...fields });

test('attachments are taken in their order, pictures as private copies', () => {
  const song = join(home.dir, 'uploads', 'song.mp3');
  // The text is exactly as long as allowed. The picture's copy ends in `-1` because it is the
  // second attachment, not the second picture.
  expect(take([text(65_536), image(), { kind: 'file', name: 'song', path: song }])).toMatchObject([
    { kind: 'text', truncated: false },
    { kind: 'image', name: 'cat.PNG', spool: 'q1-1.png', ext: '.png' },
    { kind: 'text', name: 'song', content: `song at ${song}`, truncated: false, path: song },
  ]);
  expect(readdirSync(spoolDir())).toEqual(['q1-1.png']);
});

test.each([
  ['too many', () => Array(9).fill(text(1)), 'attsTooMany'],
  ['a text too long', () => [text(65_537)], 'attTooBig'],
  ['a picture from elsewhere', () => [image('/etc/cat.png')], 'attBad'],
  ['a kind of picture no agent reads', () => [image(`${picture}.gif`)], 'attBad'],
  [
    'a folder named like a picture',
    () => [image(mkdirSync(`${picture}.png`, { recursive: true }))],
    'attBad',
  ],
  ['a picture that is gone', () => [image(join(dirname(picture), 'gone.png'))], 'attUnreadable'],
  ['nothing', () => [null], 'attBad'],
])('refused, and no copy stays: %s', (_, given, error) => {
  // The items are built inside the test because `picture` is set only in `beforeEach`, after the
  // table has been read.
  const items = given();
  // A single bad item is put behind a good picture, so a copy already exists when the refusal
  // comes and its removal is really tested. The nine texts go in alone, as their number is refused
  // before anything is copied.
  expect(atts.intakeAtts('q1', items.length > 1 ? items : [image(), ...items])).toEqual({ error });
  expect(readdirSync(spoolDir())).toEqual([]);
});

test('the spool has a bound', () => {
  writeFileSync(join(spoolDir(), 'q0-0.png'), '');
  // Sets the size without writing the data. Four bytes remain, and the picture has five.
  truncateSync(join(spoolDir(), 'q0-0.png'), 200 * 1024 * 1024 - 4);
  expect(atts.intakeAtts('q1', [image()])).toEqual({ error: 'attNoSpace' });
});

test('a picture moves from the spool to its chat and is shown from there', () => {
  const r = putWith([image()]);
  expect(atts.attView(r)).toEqual([{ kind: 'image', name: 'cat.PNG', path: join(spoolDir(), 'q1-0.png') }]);
  expect(atts.moveAttsToVault(r)).toEqual({ ok: true });
  expect(atts.attLine(r)).toEqual([{ kind: 'image', name: 'cat.PNG', att: 'q1-0.png' }]);
  // Both copies exist now, and the spool's is preferred until `cleanSpool` clears its name from
  // the record; then the same call gives the vault's path.
  expect(atts.filePathOf(r.atts[0] as Attachment, r)).toBe(join(spoolDir(), 'q1-0.png'));
  atts.cleanSpool(r);
  expect(readdirSync(spoolDir())).toEqual([]);
  expect(atts.attView(r)).toMatchObject([{ att: 'q1-0.png', path: vault('q1-0.png') }]);
  expect(atts.filePathOf(r.atts[0] as Attachment, r)).toBe(vault('q1-0.png'));
  atts.dropVault(r);
  expect(existsSync(vault('q1-0.png'))).toBe(false);
});

test('a picture that changed or found no room does not go', () => {
  const r = putWith([image()]);
  // A used-up quota counts as a lack of space, just like a full disk.
  storeError = { code: 'EDQUOT' };
  expect(atts.moveAttsToVault(r)).toEqual({ ok: false, reason: 'attNoSpace' });
  storeError = {};
  expect(atts.moveAttsToVault(r)).toEqual({ ok: false, reason: 'attachment:cat.PNG' });
  // As long as the old content, so only the hash can tell that the picture changed.
  writeFileSync(join(spoolDir(), 'q1-0.png'), 'a dog');
  expect(atts.brokenPicture(r)?.name).toBe('cat.PNG');
});

test('a message of the first format is moved and shown by its paths', () => {
  // Here `spool` is an absolute path and there is no content hash, so the picture only has to be
  // readable.
  const old: Attachment = { kind: 'image', name: 'cat', spool: picture, ext: '.png' };
  const r = putNew({ atts: [{ ...old, vault: picture }] });
  expect(atts.attLine(r)).toEqual([{ kind: 'image', name: 'cat', path: picture }]);
  const unmoved = putNew({ qid: 'q2', atts: [old] });
  expect(atts.moveAttsToVault(unmoved)).toEqual({ ok: true });
  // The store's name comes from the source file, not from the record's `cat`.
  expect(existsSync(vault('cat.PNG'))).toBe(true);
});

test('the sweep takes only copies that no living message needs, and none after damage', () => {
  const living = putWith([image()]);
  // A failed message can still be sent again, so its copy has to survive the sweep. The canceled
  // q2 and the unknown q3 give theirs up.
  transition(living, 'failed');
  transition(putNew({ qid: 'q2' }), 'canceled');
  for (const orphan of ['q2-0.png', 'q3-0.jpeg']) writeFileSync(join(spoolDir(), orphan), '');
  home.damaged = true;
  atts.sweepSpool();
  // All three files stay, though two of them would be swept without the damage.
  expect(readdirSync(spoolDir())).toHaveLength(3);
  home.damaged = false;
  atts.sweepSpool();
  expect(readdirSync(spoolDir())).toEqual(['q1-0.png']);
});
