/*
 * Applies a spelling choice to a stored preferences file and compares the whole result, so a lost
 * or an extra key fails.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { createPreferences } from './preferences.ts';

test('the browser is told to open no connection ahead, and keeps what it has stored', () => {
  const profile = tempFolder();
  const file = join(profile, 'Default', 'Preferences');
  mkdirSync(join(profile, 'Default'));
  // `net` already has a key, which is lost if the object is replaced instead of merged.
  writeFileSync(file, '{"net":{"own":1},"zoom":2}');
  const preferences = createPreferences(profile);
  preferences.chooseSpelling(['hy']);
  // Reads back the choice that the line above stored.
  preferences.apply();
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    net: { own: 1, network_prediction_options: 2 },
    zoom: 2,
    extensions: { theme: { system_theme: 1 } },
    spellcheck: { dictionaries: ['hy'] },
  });
});
