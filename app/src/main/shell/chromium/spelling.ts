import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { attempt } from '../../core/attempt.ts';

interface Preferences {
  spellcheck?: { dictionaries?: unknown };
}

/** The browser reads its spelling languages when it starts: a choice holds from the next start on. */
export function createSpelling(profile: string) {
  const chosen = join(profile, 'spelling.json');
  return {
    choose(languages: readonly string[]): void {
      mkdirSync(profile, { recursive: true });
      writeFileSync(chosen, JSON.stringify(languages));
    },
    /** Called while the browser isn't running. */
    apply(): void {
      const dictionaries = read<string[]>(chosen);
      if (!dictionaries) return;
      const file = join(profile, 'Default', 'Preferences');
      const preferences = read<Preferences>(file) ?? {};
      if (isDeepStrictEqual(preferences.spellcheck?.dictionaries, dictionaries)) return;
      const spellcheck = { ...preferences.spellcheck, dictionaries };
      // A full disk must neither keep the window shut nor empty what the browser has stored.
      attempt('[spelling]', () => {
        mkdirSync(dirname(file), { recursive: true });
        writeFileSync(`${file}.new`, JSON.stringify({ ...preferences, spellcheck }));
        renameSync(`${file}.new`, file);
      });
    },
  };
}

function read<T>(file: string): T | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as T;
  } catch {
    return undefined;
  }
}
