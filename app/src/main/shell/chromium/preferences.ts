import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { attempt } from '../../core/attempt.ts';

interface Preferences {
  spellcheck?: object;
  net?: object;
  extensions?: object;
}

/** Else the browser connects to a link's host at a press on it, also in a frame that may load nothing. */
const NO_PREDICTION = { network_prediction_options: 2 };

/** The colours of its frame come from GTK, whose theme `gtk-ground.ts` makes. */
const GTK_COLOURS = { theme: { system_theme: 1 } };

/** The browser reads its preferences when it starts: a choice of spelling languages holds from the next start on. */
export function createPreferences(profile: string) {
  const chosen = join(profile, 'spelling.json');
  return {
    chooseSpelling(languages: readonly string[]): void {
      mkdirSync(profile, { recursive: true, mode: 0o700 });
      writeFileSync(chosen, JSON.stringify(languages));
    },
    /** Called while the browser isn't running. */
    apply(): void {
      const dictionaries = read<string[]>(chosen);
      const file = join(profile, 'Default', 'Preferences');
      const preferences = read<Preferences>(file) ?? {};
      const wanted = {
        ...preferences,
        ...(dictionaries && { spellcheck: { ...preferences.spellcheck, dictionaries } }),
        net: { ...preferences.net, ...NO_PREDICTION },
        extensions: { ...preferences.extensions, ...GTK_COLOURS },
      };
      if (isDeepStrictEqual(preferences, wanted)) return;
      // A full disk must neither keep the window shut nor empty what the browser has stored.
      attempt('[preferences]', () => {
        mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
        writeFileSync(`${file}.new`, JSON.stringify(wanted));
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
