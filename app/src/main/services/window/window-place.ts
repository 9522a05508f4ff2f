import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseRecord } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import type { Rectangle, Window } from '../../core/shell-types.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';

const placeFile = () => join(userDataDir(), 'window.json');

/** Where the main window stood last; nothing when nobody knows. */
export function lastPlace(): Partial<Rectangle> {
  const { x, y, width, height } = parseRecord(orElse(() => readFileSync(placeFile(), 'utf8'), '')) ?? {};
  const place = { x, y, width, height };
  return Object.values(place).every(Number.isSafeInteger) ? (place as Rectangle) : {};
}

export async function savePlace(window: Window | undefined): Promise<void> {
  if (window && !window.isDestroyed())
    writeFileAtomic(placeFile(), JSON.stringify(await window.getNormalBounds()), { mode: 0o600 });
}
