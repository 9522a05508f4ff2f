/*
 * Follows what a turn knows of a file through changes by itself and by its commands, and checks
 * which lines the word of a held change tells it to read. Ranges are character offsets with an
 * open end, and knowledge holds only for the exact text it was noted for. So the tests of writes
 * announce the change first, then write the file, and ask the read map last. The tests of the word
 * start from changed ranges and expect line numbers counted from 1.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { resultingText } from '../changes/agent-change-facts.ts';
import { createReadMap, gapsIn } from '../reads/agent-read-map.ts';
import { changedLines, leftAlone } from './changed-part.ts';
import { knownAfterCommand, noteVerdict, partialReadParams, wordParams } from './read-map-upkeep.ts';
import { enabledProject } from './testing/enabled-project.ts';

/** Ten lines of ten characters. */
const TEXT = [...'abcdefghij'].map((letter) => `${letter.repeat(9)}\n`).join('');
const piece = (letter: string, newText: string) => ({
  oldText: letter.repeat(9),
  newText,
  replaceAll: false,
});

// In the third case b and i each shrink by 8. The changed part runs from 10 to 89 in the old text
// and ends at 73 in the new one. Rows c to h inside it were never read, so all of it is dropped,
// even the new X and Y; what stays is 0 to 10 and the tail, moved from 89 to 73. Had everything
// been read, nothing would be lost.
test.each([
  ['one piece inside what was read', [[20, 60]], [piece('d', 'X')], [[20, 52]]],
  [
    'one piece outside it',
    [[0, 10]],
    [piece('f', 'XY')],
    [
      [0, 10],
      [50, 52],
    ],
  ],
  [
    'two pieces with an unread middle',
    [
      [0, 20],
      [80, 100],
    ],
    [piece('b', 'X'), piece('i', 'Y')],
    [
      [0, 10],
      [73, 84],
    ],
  ],
  ['two pieces of a file read whole', [[0, 100]], [piece('b', 'X'), piece('i', 'Y')], [[0, 84]]],
])('after its own write of %s the turn knows the right parts', (_, read, replacements, ranges) => {
  const { at, write } = enabledProject({ 'a.txt': TEXT });
  const map = createReadMap();
  const revision = sha256Hex(TEXT);
  for (const [from = 0, to = 0] of read) {
    const file = {
      revision,
      total: 100,
      ranges: [...(map.readStateOf(at('a.txt')).confirmedRead?.ranges ?? []), [from, to] as const],
      fullFile: false,
    };
    // The file already has this revision, so the expectation holds at once and the next round can
    // add its range to the confirmed ones.
    map.expectOwnWrite(at('a.txt'), file);
  }
  const change = { kind: 'EDIT', format: 'REPLACEMENTS' as const, newText: '', replacements };
  // This has to come before the write, because the resulting text and the moved ranges are worked
  // out from the text still on disk.
  noteVerdict(map, at('a.txt'), change, { outcome: 'DELIVERED' });
  write({ 'a.txt': resultingText(change, TEXT, 1000) ?? '' });
  expect(map.readStateOf(at('a.txt')).confirmedRead).toEqual({
    revision: sha256Hex(readFileSync(at('a.txt'))),
    ranges,
  });
});

// Row c shrinks from ten characters to three, so d moves from 30 to 23; e shrinks to two, so f
// moves from 50 to 35. The new rows stay unknown although the whole old text was read, because
// OUTPUT means that the agent hasn't seen them.
test.each([
  [
    'replaced words',
    TEXT.replace('ccccccccc', 'XY').replace('eeeeeeeee', 'Z'),
    [
      [0, 20],
      [23, 33],
      [35, 85],
    ],
  ],
  [
    'added a line',
    TEXT.replace('c\n', 'c\nnew\n'),
    [
      [0, 30],
      [34, 104],
    ],
  ],
])('of what a program has changed (%s) the turn knows the lines that were left alone', (_, after, ranges) => {
  const { at, write } = enabledProject({ 'a.txt': TEXT });
  const map = createReadMap();
  map.noteReadOutput(at('a.txt'), TEXT);
  const change = {
    kind: 'EDIT',
    format: 'WHOLE_FILE' as const,
    newText: after,
    byCommand: 'OUTPUT' as const,
  };
  noteVerdict(map, at('a.txt'), change, { outcome: 'DELIVERED' });
  write({ 'a.txt': after });
  expect(map.readStateOf(at('a.txt')).confirmedRead?.ranges).toEqual(ranges);
});

test.each([
  ['DELIVERED', 'new', true],
  ['DELIVERED', "somebody else's", undefined],
  ['HELD', 'new', undefined],
])('a new file that is %s and then holds %j counts as read: %s', (outcome, onDisk, fullFile) => {
  const { at, write } = enabledProject({});
  const map = createReadMap();
  // DELIVERED only sets up an expectation, which is bound to the digest of the new text. Other
  // bytes on disk don't meet it, and HELD sets up none.
  noteVerdict(map, at('a.txt'), { kind: 'CREATE', format: 'WHOLE_FILE', newText: 'new' }, { outcome });
  write({ 'a.txt': onDisk });
  expect(map.readStateOf(at('a.txt')).read?.fullFile).toBe(fullFile);
});

test('the word names the unread lines of the judged file, and the files read in part', () => {
  const { at, write } = enabledProject({ 'a.txt': TEXT });
  const revision = sha256Hex(TEXT);
  const lines = (readTo: number, currentRevision = revision) =>
    wordParams(at('a.txt'), {
      fragmentRanges: [[20, 70]],
      currentRevision,
      confirmedRead: { revision, ranges: [[0, readTo]] },
    }).readLines;
  expect([lines(40), lines(62), lines(100), lines(40, 'older')]).toEqual([
    'lines 5 to 7',
    'line 7',
    'lines 3 to 7',
    'the part that you change',
  ]);
  const long = `${'x'.repeat(99)}\n`.repeat(600);
  write({ 'long.txt': long });
  const whole = { fragmentRanges: [[0, long.length]] as const, currentRevision: sha256Hex(long) };
  // Each line takes 100 bytes, so 250 of them fill a part of 25,000 bytes.
  expect(wordParams(at('long.txt'), whole).readLines).toBe(
    'lines 1 to 250, then by themselves lines 251 to 500, then by themselves lines 501 to 600',
  );
  const numbered = Array.from({ length: 2000 }, (_, line) => `line ${1001 + line}\n`).join('');
  write({ 'lock.txt': numbered });
  // Each line is ten characters long. The first two places lie 31 characters apart and are read at
  // one go; the third is over 17,000 further on, beyond the limit of 4000, so it gets a reading of
  // its own.
  const places = [26, 30, 1800].map((line) => [line * 10, line * 10 + 9] as const);
  const facts = { fragmentRanges: places, currentRevision: sha256Hex(numbered) };
  expect(wordParams(at('lock.txt'), facts).readLines).toBe('lines 27 to 31, then by themselves line 1801');
  expect(partialReadParams(() => [{ path: at('a.txt'), covered: 5, total: null }])).toEqual({
    readFiles: ['a.txt (5 of ? characters)'],
  });
  expect(partialReadParams(undefined).readFiles).toBe('some of the files of this turn');
});

test('the named lines, printed by a shell, count as read though the file has such a line twice', () => {
  const text = 'a {\n  x\n}\nb {\n  x\n}\n';
  const { at } = enabledProject({ 'a.txt': text });
  const map = createReadMap();
  const at2 = text.lastIndexOf('  x');
  const facts = { fragmentRanges: [[at2, at2 + 3]] as const, currentRevision: sha256Hex(text) };
  expect(wordParams(at('a.txt'), facts).readLines).toBe('lines 4 to 6');
  map.noteReadOutput(at('a.txt'), 'b {\n  x\n}\n');
  expect(map.readStateOf(at('a.txt')).confirmedRead?.ranges).toEqual([[10, 20]]);
});

const PHOTO = `<img src="data:image/png;base64,${'A'.repeat(60_000)}">`;
const FILM = PHOTO.replace('image/png', 'video/mp4');
/**
 * At 3000 characters the icon is shorter than the 4000 across which near places are joined, so
 * it's the long line itself that splits the readings around it.
 */
const ICON = `<img src="data:image/png;base64,${'B'.repeat(3000)}">`;

test.each([
  [
    'a page that gets new words before its photos and a paragraph behind them',
    ['<p>one', PHOTO, '<p>two', `${PHOTO}2`, '<p>three', `${PHOTO}3`, '</html>'],
    ['<p>ONE', PHOTO, '<p>two', `${PHOTO}2`, '<p>three', `${PHOTO}3`, '<p>new', '</html>'],
    'line 1, then by themselves line 5',
  ],
  [
    'a paragraph that moves from before a photo to behind it',
    ['<p>one', '<p>two', PHOTO, '<p>three', '</html>'],
    ['<p>two', PHOTO, '<p>three', '<p>one', '</html>'],
    'line 1, then by themselves line 4',
  ],
  [
    'words around a small picture that stands there twice',
    ['<p>one', ICON, '<p>two', ICON, '<p>three'],
    ['<p>ONE', ICON, '<p>TWO', ICON, '<p>THREE', '<p>new'],
    'line 1, then by themselves line 3, then by themselves line 5',
  ],
  [
    'one more photo among others',
    ['<h1>', '<i>', PHOTO, '</i>', '<i>', `${PHOTO}2`, '</i>', '<i>', `${PHOTO}3`, '</i>'],
    [
      '<h1>',
      '<i>',
      PHOTO,
      '</i>',
      '<i>',
      ICON,
      '</i>',
      '<i>',
      `${PHOTO}2`,
      '</i>',
      '<i>',
      `${PHOTO}3`,
      '</i>',
    ],
    'lines 4 to 5',
  ],
  [
    'a comment put before minified code, and another source map',
    [PHOTO, '//# a.map'],
    ['// licence', PHOTO, '//# b.map'],
    'line 2',
  ],
])('%s: no long line has to be read that stays as it is', (_, before, after, readLines) => {
  const [text, newText] = [before, after].map((lines) => `${lines.join('\n')}\n`) as [string, string];
  const { at } = enabledProject({ 'a.html': text });
  const fragmentRanges = changedLines(text, newText);
  expect(wordParams(at('a.html'), { fragmentRanges, currentRevision: sha256Hex(text) }).readLines).toBe(
    readLines,
  );
  const map = createReadMap();
  // Takes the line numbers out of the word and reads just those lines. No changed part may be
  // unread after that, or a turn that did as it was told would still be short of something.
  for (const [, from = '', to = from] of readLines.matchAll(/(\d+)(?: to (\d+))?/g))
    map.noteReadOutput(at('a.html'), `${before.slice(Number(from) - 1, Number(to)).join('\n')}\n`);
  expect(gapsIn(fragmentRanges, map.readStateOf(at('a.html')).confirmedRead?.ranges ?? [])).toEqual([]);
});

test.each([
  [['<h1>', '<p>one'], 'line 3'],
  [['<h1>', '<p>one', '<p>two'], 'line 1'],
])("nobody has to read a photo that they take out of a studio's page, leaving %j", (left, readLines) => {
  const text = ['<h1>', '<p>one', '<p>two', PHOTO].join('\n');
  const name = 'Студия/Fair/page.html';
  const { at } = enabledProject({ [name]: text });
  const fragmentRanges = changedLines(text, `${left.join('\n')}\n`);
  const facts = { fragmentRanges, currentRevision: sha256Hex(text) };
  expect(wordParams(at(name), facts).readLines).toBe(readLines);
});

test("whoever has read one line of a studio's page may exchange the film on it", () => {
  const name = 'Студия/Fair/page.html';
  const text = ['<h1>', FILM, '</html>'].join('\n');
  const { at } = enabledProject({ [name]: text });
  const map = createReadMap();
  map.noteReadOutput(at(name), '<h1>\n');
  const changed = changedLines(text, text.replace('AAA', 'BBB'));
  expect(gapsIn(changed, map.readStateOf(at(name)).confirmedRead?.ranges ?? [])).toEqual([]);
});

test("a photo and a film that a command has put into a studio's page may be changed by the next one", () => {
  const name = 'Студия/Fair/page.html';
  const [text, newText] = ['<h1>\n@@\n', `<h1>\n${PHOTO}\n${FILM}\n`];
  const { at, write } = enabledProject({ [name]: text });
  const map = createReadMap();
  map.noteReadOutput(at(name), text);
  // Has to be asked while the old text is on disk; the function it returns is called after the
  // write. The heading was left alone and the two new lines are pictures, so together they cover
  // the whole file.
  const noteKnown = knownAfterCommand(map, at(name), 'EDIT', newText, true);
  write({ [name]: newText });
  noteKnown();
  expect(map.readStateOf(at(name)).read?.fullFile).toBe(true);
});

test('of lines that all have twins only those count as touched that a command changes', () => {
  const lines = [...'abbbbbbbbc'].map((line) => `${line}\n`);
  const after = lines.with(2, 'x\n').with(7, 'x\n').join('');
  // Lines are two characters long, so the changed ones, with index 2 and 7, start at 4 and 14. The
  // equal lines between them must not be taken as changed.
  expect(changedLines(lines.join(''), after)).toEqual([
    [4, 6],
    [14, 16],
  ]);
});

test('what was read in thousands of pieces moves with a change of every second line', () => {
  const lines = Array.from({ length: 40_000 }, (_, index) => `${index}\n`);
  const [text, half] = [lines.join(''), lines.map((line, index) => (index % 2 ? line : `x${line}`)).join('')];
  const read = leftAlone(text, half, [[0, text.length]]);
  expect(read).toHaveLength(20_000);
  // The second step takes the ranges that the first one gave, as offsets in half. The new first
  // line has four characters, so each range moves by 4 and none is lost or joined.
  expect(leftAlone(half, `new\n${half}`, read)).toEqual(read.map(([from, to]) => [from + 4, to + 4]));
  expect(gapsIn(changedLines(text, half), changedLines(text, half))).toEqual([]);
});
