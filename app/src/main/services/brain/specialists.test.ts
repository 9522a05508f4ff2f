/*
 * Checks how a method is cut into sections and how the library answers requests for them. The
 * cutting is tried on short strings, the refusals on a temporary tree with one good and one
 * oversized method. The last test opens the shipped library itself, so editing its texts can break
 * it without any change in code.
 */
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { writeTree } from '../evidence/project/testing/project-folder.ts';
import { cutSections } from './method-sections.ts';
import { openLibrary } from './specialists.ts';

// In the first row the three backticks don't close the fence of four, so `## no` stays inside
// `[a-b]`.
test.each([
  [
    'Intro\n## [a-b] Title\n1. ````\n```\n## no\n   ````\n## 3. Steps\n### no\n## Plain',
    ['entry', 'a-b', '3', 'Plain'],
  ],
  ['\n\n## One\r\n', ['One']],
  ['## One\n```\n~~~\n', undefined],
  ['No heading', undefined],
])('the sections of %j', (text, ids) => expect(cutSections(text)?.map(({ id }) => id)).toEqual(ids));

test.each([
  [['../cook', 'soup'], 'SPECIALIST_UNKNOWN'],
  [['constructor', 'soup'], 'SPECIALIST_UNKNOWN'],
  [['cook', '..'], 'SPECIALIST_SKILL_UNKNOWN'],
  [['cook', 'soup', null, 'sources'], 'SPECIALIST_FILE_UNKNOWN'],
  [['cook', 'soup', 'none'], 'SPECIALIST_SECTION_UNKNOWN'],
  [['cook', 'feast'], 'SPECIALIST_UNREADABLE'],
])('reading %j is refused', ([id, skill, section, file], code) => {
  const root = tempFolder();
  // `feast` is padded to 512,001 bytes, one more than the library reads, and `soup` has no
  // `sources.md`.
  writeTree(root, { 'cook/soup/method.md': '## A', 'cook/feast/method.md': '## A'.padEnd(512_001) });
  expect(() => openLibrary(root).read(id, skill, section, file)).toThrow(code);
});

test('every shipped skill stands in its map, and each of its sections says when to read it', () => {
  const library = openLibrary();
  expect(library.available()).toBe(true);
  for (const { id, about, skills } of library.list()) {
    expect(about).not.toBe('');
    // Sets are compared both ways: a skill without a place in the map fails, and so does a mapped
    // name without a folder.
    expect(new Set(library.map(id).map?.match(/(?<=`)[a-z]+-[a-z-]+(?=`)/g))).toEqual(new Set(skills));
    for (const skill of skills)
      for (const file of ['method', 'sources'])
        for (const { when } of library.read(id, skill, null, file).sections ?? [])
          expect(when, skill).toBeTruthy();
  }
});
