// The colour with which a window begins, until its page has painted: the page's own, in the person's theme.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from './attempt.ts';
import { userDataDir } from './user-data.ts';

const GROUNDS = { dark: '#0e0f11', light: '#eceef1' } as const;
type Theme = keyof typeof GROUNDS;

const themeFile = (dataFolder: string) => join(dataFolder, 'theme');

export const lastTheme = (dataFolder = userDataDir()): Theme =>
  orElse(() => readFileSync(themeFile(dataFolder), 'utf8'), '') === 'light' ? 'light' : 'dark';

export const windowGround = (theme = lastTheme()): string => GROUNDS[theme];

/** The page keeps the theme in its own storage, which nobody can read before it runs. */
export function keepTheme(theme: unknown): void {
  const shown = theme === 'light' ? 'light' : 'dark';
  if (shown !== lastTheme()) writeFileSync(themeFile(userDataDir()), shown);
}
