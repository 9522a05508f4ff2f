import { statSync } from 'node:fs';
import { join } from 'node:path';
import { readPlainFile } from '../../core/safe/index.ts';
import { recordFile } from '../files/index.ts';

const KEY_CHARS = 64;

interface ModelWindow {
  contextWindow: number;
  effectiveContextPercent: number;
}

type Windows = Readonly<Record<string, number>>;

/** The context windows that the engine reported in earlier turns, by model. */
export function load(home: string): Windows {
  const { byModel, window } = observedFile(home).read();
  // The oldest form holds one number for every model.
  const entries = Object.entries(byModel ?? { '': window }).filter(([, tokens]) => isWindow(tokens));
  return Object.fromEntries(entries.map(([key, tokens]) => [key.slice(0, KEY_CHARS), tokens as number]));
}

/** Without success the window still counts until the end of the process. */
export function save(home: string, key: string, tokens: unknown): void {
  if (!isWindow(tokens)) return;
  try {
    const byModel = { ...load(home), [key.slice(0, KEY_CHARS)]: tokens };
    observedFile(home).write({ byModel });
  } catch {
    // The next report of another value writes it.
  }
}

let parsed: { stamp: string; windows: ReadonlyMap<string, ModelWindow> } | undefined;

/** Codex's own catalogue, read again only after Codex rewrote it. */
export function modelWindows(home: string): ReadonlyMap<string, ModelWindow> {
  const file = join(home, 'models_cache.json');
  try {
    const { mtimeMs, size } = statSync(file);
    const stamp = `${file}:${mtimeMs}:${size}`;
    if (parsed?.stamp !== stamp) parsed = { stamp, windows: readCatalogue(file) };
    return parsed.windows;
  } catch {
    return new Map();
  }
}

export const isWindow = (tokens: unknown): tokens is number =>
  Number.isSafeInteger(tokens) && Number(tokens) > 0;

interface CatalogueRow {
  slug?: unknown;
  max_context_window?: unknown;
  context_window?: unknown;
  effective_context_window_percent?: unknown;
}

function readCatalogue(file: string): ReadonlyMap<string, ModelWindow> {
  const { models } = JSON.parse(readPlainFile(file).toString()) as { models: CatalogueRow[] };
  const windows = new Map<string, ModelWindow>();
  for (const row of models) {
    const contextWindow = row?.max_context_window || row?.context_window;
    const percent = row?.effective_context_window_percent;
    if (typeof row?.slug !== 'string' || !isWindow(contextWindow) || !isWindow(percent) || percent > 100)
      continue;
    windows.set(row.slug, { contextWindow, effectiveContextPercent: percent });
  }
  return windows;
}

const observedFile = (home: string) =>
  recordFile(() => join(home, 'observed-context-window.json'), { damaged: 'replace', mode: 0o600 });
