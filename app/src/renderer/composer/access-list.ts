import type { AccessLevel } from '../../shared/channels/access.ts';
import { t } from '../base/i18n.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';

type Levels = readonly AccessLevel[];

/** What a window holds until the list has arrived. */
export const ACCESS_PREBOOT_DEFAULT = 'folder';

let cache: Levels | null = null;
let asked: Promise<Levels | null> | undefined;

export const knownLevels = (): Levels | null => cache;

/** The levels, asked for once in the life of the page; null when they could not be had. */
export function accessLevelsList(): Promise<Levels | null> {
  asked ??= ask();
  return asked;
}

async function ask(): Promise<Levels | null> {
  try {
    const answer = await sundrel().accessLevels();
    if (answer.ok && answer.levels.length > 0) {
      cache = answer.levels;
      migrateStoredLevels(cache);
    }
  } catch {}
  return cache;
}

export const safestLevel = (levels = cache): string =>
  (levels?.find(({ isSafest }) => isSafest) ?? levels?.[0])?.id ?? 'plan';

export const defaultLevel = (levels = cache): string =>
  (levels?.find(({ isDefault }) => isDefault) ?? levels?.[0])?.id ?? ACCESS_PREBOOT_DEFAULT;

/** Any stored or remembered word as a level. One that nobody knows narrows access. */
export function levelFromSaved(saved: unknown, levels = cache): string {
  const word = saved ? String(saved) : '';
  if (!levels?.length) return word || ACCESS_PREBOOT_DEFAULT;
  if (!word) return defaultLevel(levels);
  return levels.find(({ id, legacy }) => id === word || legacy.includes(word))?.id ?? safestLevel(levels);
}

export function accessLevelName(id: string): string {
  const level = cache?.find((row) => row.id === id);
  return level ? t(level.nameKey) : '';
}

/** Rewrites what older pages stored. A second pass changes nothing. */
function migrateStoredLevels(levels: Levels): void {
  const renew = (key: string, saved: string | null) => {
    const level = levelFromSaved(saved, levels);
    if (level !== saved) writeStored(key, level);
  };
  renew('claude:mode', readStored('claude:mode'));
  try {
    const cfg = JSON.parse(readStored('codex:cfg') ?? 'null');
    const sandbox = levelFromSaved(cfg?.sandbox, levels);
    if (cfg && sandbox !== cfg.sandbox) writeStored('codex:cfg', JSON.stringify({ ...cfg, sandbox }));
    for (const key of Object.keys(localStorage)) if (key.endsWith(':level')) renew(key, readStored(key));
  } catch {}
}
