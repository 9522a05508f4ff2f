/*
 * Keeps the main window's bounds in a JSON file of the user's data folder, written by savePlace
 * and read by lastPlace.
 */
import { join } from 'node:path';
import type { Rectangle, Window } from '../../core/shell-types.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile } from '../files/index.ts';

const file = recordFile(() => join(userDataDir(), 'window.json'), { damaged: 'replace', mode: 0o600 });

/** Where the main window stood last; nothing when nobody knows. */
export function lastPlace(): Partial<Rectangle> {
  const { x, y, width, height } = file.read();
  // One missing or fractional number voids all four: without a height, x, y and width aren't used
  // either.
  const place = { x, y, width, height };
  return Object.values(place).every(Number.isSafeInteger) ? (place as Rectangle) : {};
}

export async function savePlace(window: Window | undefined): Promise<void> {
  if (window && !window.isDestroyed()) file.write(await window.getNormalBounds());
}
