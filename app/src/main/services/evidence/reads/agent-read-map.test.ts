/*
 * Checks what the read map believes an agent knows of a file, as offsets into one revision of its
 * text. Each test writes real files, notes reads, writes or cuts as tools would, and asks for the
 * state afterwards. The order matters: asking for the state also settles expected writes against
 * the disk, so such a question can change what later steps find.
 */
import { execFileSync } from 'node:child_process';
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { projectFolder, type Tree, writeTree } from '../project/testing/project-folder.ts';
import { createReadMap } from './agent-read-map.ts';

/**
 * Gives each test its own folder and an empty map, so no reading leaks from one test into the
 * next. `at` builds the full path that the map resolves to its key.
 */
function reading(tree: Tree) {
  const root = projectFolder(tree);
  const map = createReadMap();
  const at = (name: string) => join(root, name);
  return { root, map, at, state: (name: string) => map.readStateOf(at(name)) };
}

test('portions of one revision join in any order; another revision throws them away', () => {
  const { root, map, at, state } = reading({ a: 'one two three' });
  // The odd spelling must resolve to the same key as `at('a')`, or the portions would end up in
  // two records. `three` is found at 8 to 13, `one ` below at 0 to 4.
  map.noteReadOutput(`${root}//./a`, 'three');
  map.noteReadOutput(at('a'), 'one ');
  // Tells of lines without bringing their text, so it must neither close the gap from 4 to 8 nor
  // add to the confirmed ranges.
  map.noteReadLines(at('a'));
  expect(state('a')).toMatchObject({
    read: { fullFile: false },
    confirmedRead: {
      ranges: [
        [0, 4],
        [8, 13],
      ],
    },
  });
  // Fills 4 to 8; the three ranges then join to 0 to 13, the whole length.
  map.noteReadOutput(at('a'), 'two ');
  expect(state('a').read).toEqual({ fullFile: true, readEnd: 13, revision: sha256Hex('one two three') });
  writeTree(root, { a: 'one two four' });
  map.noteReadOutput(at('a'), 'four');
  // The text is a single line and that line has changed, so nothing of the old ranges is carried
  // over. Only `four` at 8 to 12 is known, and `readEnd` is 0 because no range starts at the
  // beginning.
  expect(state('a')).toMatchObject({
    read: { fullFile: false, readEnd: 0 },
    confirmedRead: { ranges: [[8, 12]] },
  });
});

test('who reads again what another program has changed still knows the other lines', () => {
  const { root, map, at, state } = reading({ a: 'one\ntwo\nthree\nfour\n' });
  map.noteReadOutput(at('a'), 'one\ntwo\nthree\nfour\n');
  writeTree(root, { a: 'one\ntwo\nTHREE and more\nfour\n' });
  map.noteReadOutput(at('a'), 'one');
  // The first two lines still stand at 0 to 8. The third grew from 6 to 15 characters with its
  // line break, so `four` moved from 14 to 23 and its range moved with it.
  expect(state('a').confirmedRead?.ranges).toEqual([
    [0, 8],
    [23, 28],
  ]);
  map.noteReadOutput(at('a'), 'THREE and more\n');
  expect(state('a').read?.fullFile).toBe(true);

  // Also after a change of its own.
  const text = 'one\nTWO\nTHREE and more\nfour\n';
  const [revision, total] = [sha256Hex(text), text.length];
  // Only an expectation: nothing counts until exactly this revision is found on disk.
  map.expectOwnWrite(at('a'), { revision, total, ranges: [[0, total]], fullFile: true });
  writeTree(root, { a: text });
  // This question is needed for the steps below: it settles the write and keeps its text. Were the
  // file changed again first, the expected revision would never be found and no lines could be
  // carried over.
  expect(state('a').read?.fullFile).toBe(true);
  writeTree(root, { a: text.replace('four', 'five') });
  map.noteReadOutput(at('a'), 'five\n');
  expect(state('a').read?.fullFile).toBe(true);
});

test('what can’t be proven leaves no record', () => {
  const { map, at, state } = reading({
    a: 'xxx\n',
    binary: Buffer.from('a\0'),
    latin: Buffer.from([97, 233]),
  });
  symlinkSync(at('ring'), at('ring'));
  // Opening a pipe without a writer would block, so the map has to turn it away without waiting
  // for content.
  execFileSync('mkfifo', [at('pipe')]);
  // `xx` fits at two places in `xxx`, the empty output at any, and `y` at none, so no offset can
  // be told.
  for (const output of ['xx', '', 'y']) map.noteReadOutput(at('a'), output);
  for (const name of ['binary', 'latin', 'ring', 'pipe', 'gone', '.']) map.noteReadOutput(at(name), 'a');
  map.noteReadContent(at('a'), { content: 'xxx', startLine: 1, numLines: 1, totalLines: 1 });
  // `readsInTurn` counts over the whole map, so the zero also covers the names of the loop above.
  expect(state('a')).toMatchObject({ read: null, confirmedRead: null, readsInTurn: 0 });
});

test('of a text with masked secrets only the unchanged beginning counts', () => {
  const { map, at, state } = reading({});
  const revision = sha256Hex('');
  const slice = { offset: 0, requestedOffset: 0, end: 20, truncated: false };
  const masked = {
    revision,
    contentMatchesSource: false,
    totalChars: 20,
    sourcePrefixEnd: 8,
    sourceTotalChars: 30,
  };
  // The offset 1 doesn't fit the requested 0, so the slice is malformed and nothing is noted.
  expect(map.noteReadSlice(at('a'), masked, { ...slice, offset: 1 })).toBe(false);
  expect(map.noteReadSlice(at('a'), masked, slice)).toBe(true);
  // 20 characters were shown, but past 8 the masked text no longer lines up with the source, so
  // `readEnd` stops there.
  expect(state('a').read).toEqual({ fullFile: false, readEnd: 8, revision });
  const exact = (totalChars: number) => ({ revision, contentMatchesSource: true, totalChars });
  // The slice ends at 20 of 21 and yet isn't marked as truncated: it is well formed, hence true,
  // but leaves no record.
  expect([map.noteReadSlice(at('b'), exact(21), slice), state('b').read]).toEqual([true, null]);
  map.noteReadSlice(at('b'), exact(20), slice);
  expect([state('b').read?.fullFile, state('b').hasRead(at('a'))]).toEqual([true, true]);
});

test('its own write is known to the turn once exactly that stands on disk', () => {
  const { root, map, at, state } = reading({});
  const expectFile = (name: string) =>
    map.expectOwnWrite(at(name), { revision: sha256Hex('new'), total: 3, ranges: [[0, 3]], fullFile: true });
  expectFile('a');
  expect(state('a').read).toBeNull();
  writeTree(root, { a: 'new' });
  expect(state('a').read?.fullFile).toBe(true);
  expectFile('b');
  writeTree(root, { b: 'other' });
  // Other text stands there than was expected, so the turn doesn't know it.
  expect(state('b').read).toBeNull();
});

test('a compaction forgets the reads but not that a tool cut some short; a new turn forgets that too', () => {
  const { root, map, at, state } = reading({ a: 'one two' });
  map.noteReadOutput(at('a'), 'one');
  map.noteCutShort(at('a'));
  // The second brief for the same folder is no longer new, and the key `k` is counted for the
  // first time.
  expect([map.noteAreaBrief(root), map.noteAreaBrief(root), map.forget('k')]).toEqual([true, false, true]);
  expect(state('a')).toMatchObject({ read: null, areaBriefServed: false });
  // The same event told twice counts once. The cut reading outlives the compaction, as `forget`
  // doesn't clear that store.
  expect([map.forget('k'), map.partialReadCount()]).toEqual([false, 1]);
  map.markTurn();
  expect([map.partialReadCount(), map.compactions()]).toEqual([0, 1]);
});

test('a file was read in part that a tool cut short, until the agent goes back to it or changes it', () => {
  const { map, at } = reading({ a: 'one\ntwo\nthree\n' });
  // `one\n` makes 4 of the 14 characters.
  const partial = [{ path: at('a'), covered: 4, total: 14 }];
  for (const goBack of [
    () => map.noteReadOutput(at('a'), 'three\n'),
    () => map.noteHits(at('a'), new Set(['two'])),
    () => map.expectOwnWrite(at('a'), null),
  ]) {
    map.markTurn();
    map.noteReadOutput(at('a'), 'one\n');
    expect(map.partialReads()).toEqual([]);
    // Has to come after the reading, since each noted portion removes the mark again.
    map.noteCutShort(at('a'));
    expect(map.partialReads()).toEqual(partial);
    goBack();
    expect(map.partialReads()).toEqual([]);
  }
  map.noteReadOutput(at('a'), 'one\ntwo\nthree\n');
  // The whole file is known by now, so there is nothing that a cut could have kept from the agent.
  map.noteCutShort(at('a'));
  expect(map.partialReads()).toEqual([]);
});
