import { chmodSync, readFileSync } from 'node:fs';
import { writeFileAtomic } from '../../files/index.ts';

/** Writes one of the engine's own files only when its bytes differ; the mode is set every time. */
export function keepOwnFile(file: string, text: string, mode: number): void {
  if (textOf(file) !== text) writeFileAtomic(file, text, { mode });
  chmodSync(file, mode);
}

function textOf(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}
