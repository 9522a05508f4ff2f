import { execFileSync } from 'node:child_process';
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { projectFolder, type Tree, writeTree } from '../project/testing/project-folder.ts';
import { createReadMap } from './agent-read-map.ts';

function reading(tree: Tree) {
  const root = projectFolder(tree);
  const map = createReadMap();
  const at = (name: string) => join(root, name);
  return { root, map, at, state: (name: string) => map.readStateOf(at(name)) };
}

test('portions of one revision join in any order; another revision throws them away', () => {
  const { root, map, at, state } = reading({ a: 'one two three' });
  map.noteReadOutput(`${root}//./a`, 'three');
  map.noteReadOutput(at('a'), 'one ');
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
  expect(map.partialReads()).toEqual([{ path: at('a'), covered: 9, total: 13 }]);
  map.noteReadOutput(at('a'), 'two ');
  expect(state('a').read).toEqual({ fullFile: true, readEnd: 13, revision: sha256Hex('one two three') });
  writeTree(root, { a: 'one two four' });
  map.noteReadOutput(at('a'), 'four');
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
  expect(state('a').confirmedRead?.ranges).toEqual([
    [0, 8],
    [23, 28],
  ]);
  map.noteReadOutput(at('a'), 'THREE and more\n');
  expect(state('a').read?.fullFile).toBe(true);

  // Also after a change of its own.
  const text = 'one\nTWO\nTHREE and more\nfour\n';
  const [revision, total] = [sha256Hex(text), text.length];
  map.expectOwnWrite(at('a'), { file: { revision, total, ranges: [[0, total]], fullFile: true } });
  writeTree(root, { a: text });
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
  execFileSync('mkfifo', [at('pipe')]);
  for (const output of ['xx', '', 'y']) map.noteReadOutput(at('a'), output);
  for (const name of ['binary', 'latin', 'ring', 'pipe', 'gone', '.']) map.noteReadOutput(at(name), 'a');
  map.noteReadContent(at('a'), { content: 'xxx', startLine: 1, numLines: 1, totalLines: 1 });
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
  expect(map.noteReadSlice(at('a'), masked, { ...slice, offset: 1 })).toBe(false);
  expect(map.noteReadSlice(at('a'), masked, slice)).toBe(true);
  expect(state('a').read).toEqual({ fullFile: false, readEnd: 8, revision });
  const exact = (totalChars: number) => ({ revision, contentMatchesSource: true, totalChars });
  expect([map.noteReadSlice(at('b'), exact(21), slice), state('b').read]).toEqual([true, null]);
  map.noteReadSlice(at('b'), exact(20), slice);
  expect(state('b')).toMatchObject({ read: { fullFile: true }, readNames: ['a'] });
});

test('a listing counts while it names everything that the folder holds', () => {
  const { root, map, at, state } = reading({ 'a b': '', 'sub/c': '', 'node_modules/x': '' });
  mkdirSync(at('empty'));
  expect(map.noteListingOutput(root, 'a b\nsub')).toBe(false);
  expect(map.noteListingOutput(at('empty'), 'ls: not permitted')).toBe(false);
  expect(map.noteListingOutput(at('empty'), execFileSync('ls', ['-la', at('empty')]).toString())).toBe(true);
  expect(map.noteListingOutput(root, `more\n${at('a b')}\nsub/\r\nempty`)).toBe(true);
  expect(state('new')).toMatchObject({ parentListed: true, listedNames: ['empty'] });
  writeTree(root, { foreign: '' });
  expect(state('new')).toMatchObject({ parentListed: false, listingsInTurn: 2 });
});

test('a name with a line end in it is listed too', () => {
  const { root, map } = reading({ 'Icon\r': '', 'two\nlines': '' });
  expect(map.noteListingOutput(root, 'Icon\r\ntwo')).toBe(false);
  for (const option of ['-1', '-la'])
    expect(map.noteListingOutput(root, execFileSync('ls', [option, root]).toString())).toBe(true);
});

test("what the workspace makes when the person opens a studio is no name of an agent's listing", () => {
  const { root, map, at, state } = reading({ 'a.md': '', 'emptied/.order.json': '[]' });
  map.noteListingOutput(root, 'a.md\nemptied');
  writeTree(root, { 'Студия/Fair/a.html': '' });
  expect(state('b.md').parentListed).toBe(true);
  map.noteListingOutput(at('Студия/Fair'), 'a.html');
  writeTree(at('Студия/Fair'), { '.order.json': '["a.html"]', 'Медиа/timeline.json': '{}' });
  expect(state('Студия/Fair/b.html').parentListed).toBe(true);
  expect(map.noteListingOutput(at('emptied'), '.order.json')).toBe(true);
});

test.each([
  ['Студия/Fair', 'Медиа/timeline.json', true],
  ['Студия/Fair', 'page.html', false],
  ['notes', 'Медиа/timeline.json', false],
])('whoever adds a file to %s, which holds only %s, needs no look first: %s', (folder, held, needsNone) => {
  const { state } = reading({ [`${folder}/${held}`]: '' });
  expect(state(`${folder}/new.html`).parentListed).toBe(needsNone);
});

test('its own write is known to the turn once exactly that stands on disk', () => {
  const { root, map, at, state } = reading({});
  const expectFile = (name: string) =>
    map.expectOwnWrite(at(name), {
      entry: name,
      file: { revision: sha256Hex('new'), total: 3, ranges: [[0, 3]], fullFile: true },
    });
  // An empty folder needs no listing first.
  expect(state('a').parentListed).toBe(true);
  expectFile('a');
  expect(state('a').read).toBeNull();
  writeTree(root, { a: 'new' });
  expect(state('a')).toMatchObject({ read: { fullFile: true }, parentListed: true });
  map.expectOwnWrite(at('dir'), { entry: 'dir/', directory: true });
  mkdirSync(at('dir'));
  expect(state('dir/x').parentListed).toBe(true);
  expectFile('b');
  writeTree(root, { b: 'other', foreign: '' });
  expect(state('b')).toMatchObject({ read: null, parentListed: false });
});

test('a compaction forgets the reads but not that some were partial; a new turn forgets that too', () => {
  const { root, map, at, state } = reading({ a: 'one two' });
  map.noteReadOutput(at('a'), 'one');
  expect([map.noteAreaBrief(root), map.noteAreaBrief(root), map.forget('k')]).toEqual([true, false, true]);
  expect(state('a')).toMatchObject({ read: null, areaBriefServed: false });
  expect([map.forget('k'), map.partialReadCount()]).toEqual([false, 1]);
  map.markTurn();
  expect([map.partialReadCount(), map.compactions()]).toEqual([0, 1]);
});

test('a search that finds a line is no reading that stopped short, also in a file known in part from earlier', () => {
  const { map, at, state } = reading({ a: 'one\ntwo\nthree\n' });
  map.noteReadOutput(at('a'), 'one\n');
  const { files } = map.seen();
  map.markTurn();
  map.recallFiles(files);
  map.noteHits(at('a'), new Set(['three']));
  expect(map.partialReads()).toEqual([]);
  expect(state('a').confirmedRead?.ranges).toHaveLength(2);
});
