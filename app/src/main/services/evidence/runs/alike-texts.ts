// Whether a new text is an old one that has moved, and was changed on the way.
import { isCode } from '../project/project-snapshot-facts.ts';

/** As a package is renamed in one line: its files move, and their imports get the new name. Any code has empty lines and braces. */
export function isAlike(name: string, old: string, now: string, least = isCode(name) ? 0.5 : 0.7): boolean {
  const lines = old.split('\n').filter((line) => /[\p{L}\d]/u.test(line));
  const kept = new Set(now.split('\n'));
  const share = lines.filter((line) => kept.has(line)).length / lines.length;
  return share >= least;
}

/**
 * A program may also get a new name in its own folder, and say that name itself: then nearly all of it is the same. A longer
 * one that has the only line of a short one is another.
 */
export const isRenamed = (name: string, old: string, now: string): boolean =>
  isAlike(name, old, now, 0.9) && isAlike(name, now, old, 0.9);
