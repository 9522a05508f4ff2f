/*
 * Checks how older chats' files reach the one library of their project, and which paths count as a
 * chat's studio. Each test builds a throwaway project on disk, calls `mediaHome` and reads the
 * folders back. The first call for a studios folder does the move and is remembered for as long as
 * the module is loaded, so a test needs a project of its own to see a move.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { configurePlaces } from '../files/index.ts';
import { mediaHome, okStudio } from './media-home.ts';
import { jsonAt, LIBRARY, put } from './testing/studio.ts';

function openProject() {
  const project = tempFolder();
  configurePlaces({ getEnabledRoots: () => [project] });
  return { project, library: join(project, LIBRARY), at: (path: string) => join(project, 'Студия', path) };
}

test("older chats' files move into the library with their captions, and montages follow a new name", () => {
  const { library, at } = openProject();
  for (const chat of ['A', 'B']) {
    put(at(`${chat}/Медиа/a.jpg`), chat);
    put(at(`${chat}/Медиа/.media.json`), { items: { 'a.jpg': { prompt: chat } }, [chat]: true });
    put(at(`${chat}/Медиа/Видео/Шкала/montage.json`), { clips: [{ file: 'a.jpg' }], 'a.jpg': 1 });
  }
  put(at('A/Медиа/Звук/Мой голос/voice.wav'), 'voice');
  const job = put(at('A/Медиа/Задания/job.json'), {});
  put(join(library, '.media.json'), '{"items": {"old.jpg": {"prompt": "half writ');

  // Asking about chat A moves the files of chat B as well, since the move takes the whole studios
  // folder.
  expect(mediaHome(at('A'))).toBe(at('Медиатека проекта'));
  expect(
    ['a.jpg', 'a (B).jpg', 'Звук/Мой голос/voice.wav'].map((name) =>
      readFileSync(join(library, name), 'utf8'),
    ),
  ).toEqual(['A', 'B', 'voice']);
  expect(jsonAt(join(library, '.media.json'))).toEqual({
    items: { 'a.jpg': { prompt: 'A' }, 'a (B).jpg': { prompt: 'B' } },
    A: true,
    B: true,
  });
  // B's a.jpg met A's and became 'a (B).jpg'. Only the clip's `file` follows; the key of the same
  // name stays.
  expect(['A', 'B'].map((chat) => jsonAt(at(`${chat}/Медиа/Видео/Шкала/montage.json`)))).toEqual([
    { clips: [{ file: 'a.jpg' }], 'a.jpg': 1 },
    { clips: [{ file: 'a (B).jpg' }], 'a.jpg': 1 },
  ]);
  const setAside = readdirSync(library).find((name) => name.includes('unreadable')) ?? '';
  expect([readFileSync(join(library, setAside), 'utf8'), existsSync(job)]).toEqual([
    expect.stringContaining('half writ'),
    true,
  ]);
});

test.each(['A', 'A/Медиа', 'A/Медиа/Звук'])('a link at %s empties no folder of the person', (link) => {
  const { library, at } = openProject();
  const outside = tempFolder();
  const keys = [put(join(outside, 'id_work'), 'key'), put(join(outside, 'Медиа/id_work'), 'key')];
  mkdirSync(join(at(link), '..'), { recursive: true });
  symlinkSync(outside, at(link));
  // The move walks all chats, so asking about B still meets the link at A.
  mediaHome(at('B'));
  expect([...keys, library].map(existsSync)).toEqual([true, true, false]);
});

test('nothing is moved into a library that leads out of the project', () => {
  const { at } = openProject();
  const picture = put(at('A/Медиа/a.jpg'), 'A');
  symlinkSync(tempFolder(), at('Медиатека проекта'));
  mediaHome(at('A'));
  expect(existsSync(picture)).toBe(true);
});

test("only a chat's folder in an enabled project is a studio", () => {
  const { project, at } = openProject();
  // The path ending in `/..` has a studios folder as its parent by name, so only the check for
  // `..` refuses it.
  const others = [
    project,
    `${at('')}/..`,
    at('A/B'),
    join(project, '.git/Студия/A'),
    join(tempFolder(), 'Студия/A'),
    'Студия/A',
    7,
  ];
  expect([okStudio(at('A')), others.filter(okStudio), mediaHome(project)]).toEqual([true, [], project]);
});
