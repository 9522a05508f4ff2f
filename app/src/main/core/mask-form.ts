import { orElse } from './attempt.ts';

/** For the names that a shell puts in the place of one part of a pattern: `[a-z]*.r?`. What it can't read means any name. */
export function formOf(pattern: string): RegExp {
  const form = pattern
    .replace(/[.+^${}()|\\]/g, '\\$&')
    .replace(/\*+/g, '.*')
    .replaceAll('?', '.')
    .replaceAll('[!', '[^');
  return orElse(() => new RegExp(`^${form}$`, 's'), /^/);
}
