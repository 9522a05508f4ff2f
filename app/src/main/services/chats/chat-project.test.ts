/*
 * Checks which folder a chat works in and what its agent is told, against a real chat store and
 * real folders. Each row of the table writes a chat with its fields and then asks for its project.
 * The second half follows one chat without a project while the enabled folders change around it,
 * so its calls depend on their order.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { configurePlaces } from '../files/index.ts';
import { chatProject } from './chat-project.ts';
import * as chats from './chat-store/index.ts';
import { openStore } from './testing/chat-store-fixture.ts';

test('a chat works in its own project, and in none while that is closed; without one it stays where it began', () => {
  const data = tempFolder();
  openStore({ data });
  const at = (name: string) => join(data, name);
  // `away` and `stick` are never created, so they are missing from the disk. `off` exists but
  // isn't enabled.
  for (const name of ['shop', 'site', 'off']) mkdirSync(at(name));
  // The disk of "away" was pulled out a moment ago, that of "stick" before the workspace started.
  configurePlaces({
    getEnabledRoots: () => ['away', 'shop', 'site'].map(at),
    getAwayRoots: () => [at('stick')],
  });
  // The places are shared by the whole module, so they must be emptied for later tests.
  onTestFinished(() => configurePlaces({ getEnabledRoots: () => [] }));
  const question = { role: 'user', cid: 'q1', text: 'Hi' } as const;

  // Rows hold the stored fields, the expected folder and a piece of the note. A project wins over
  // `cwd`, and a trailing slash still means the same folder.
  for (const [fields, folder, note] of [
    [{}, 'shop', 'shop'],
    [{ project: at('site') }, 'site', 'site'],
    [{ cwd: at('site') }, 'site', 'site'],
    [{ project: at('shop'), cwd: at('site') }, 'shop', 'shop'],
    [{ project: `${at('site')}/` }, 'site', 'site'],
    [{ project: at('off') }, undefined, 'off is closed to you: the user has switched it off, or removed it'],
    [{ project: at('away') }, undefined, 'away is closed to you: its folder is not there'],
    [{ project: at('stick') }, undefined, 'stick is closed to you: its folder is not there'],
  ] as const) {
    // The id is built from the row's values, so every row starts a new chat.
    const chatId = `c${JSON.stringify(fields).length}${folder}${note.length}`;
    expect(chats.appendMessage('claude', chatId, question, fields)).toEqual({ ok: true });
    // A note with a space in it is the closed case, where the path follows `project` without a
    // colon.
    expect(chatProject('claude', chatId)).toEqual({
      ...(folder && { folder: at(folder) }),
      note: expect.stringContaining(`project${note.includes(' ') ? ' ' : ': '}${at(note)}`),
    });
  }
  // `away` comes first in the list but isn't there, so `shop` is the first that can be opened.
  expect(chatProject('claude', undefined).folder).toBe(at('shop'));

  expect(chats.appendMessage('claude', 'loose', question, {})).toEqual({ ok: true });
  const foldersOf = (...names: string[]) => {
    configurePlaces({ getEnabledRoots: () => names.map(at) });
    return chatProject('claude', 'loose').folder;
  };
  // The first call stores `shop` as the chat's work folder, and the second keeps it although
  // `site` now comes first. The third has only `site` and works there without storing it, so the
  // fourth returns to `shop`.
  expect([
    foldersOf('shop'),
    foldersOf('site', 'shop'),
    foldersOf('site'),
    foldersOf('site', 'shop'),
  ]).toEqual(['shop', 'shop', 'site', 'shop'].map(at));
  configurePlaces({ getEnabledRoots: () => [] });
  expect(chatProject('claude', 'unknown')).toEqual({ note: '' });
});
