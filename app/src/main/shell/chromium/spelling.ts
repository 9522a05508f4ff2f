import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

interface Preferences {
  spellcheck?: object;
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
      mkdirSync(dirname(file), { recursive: true });
      const spellcheck = { ...preferences.spellcheck, dictionaries };
      writeFileSync(file, JSON.stringify({ ...preferences, spellcheck }));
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
