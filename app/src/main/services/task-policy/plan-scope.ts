// The one rule for whether a path lies inside a confirmed plan. Paths are compared as real paths.
import { isAbsolute, sep } from 'node:path';
import { recordOf } from '../../../shared/values.ts';
import { disk, isThere, pathResolved } from '../../core/safe/index.ts';
import { realPlanPath } from './file-register.ts';

export type ScopeState =
  'NO_SCOPE' | 'NO_TARGET' | 'EXCLUDED' | 'OUT_OF_SCOPE' | 'EXCLUSION_UNREADABLE' | 'IN_SCOPE';

const PATTERN = /[*?[\]{}]/;
// Web frameworks name real files `[id]` and `{$id}`, so brackets alone are read as written where one file is meant.
const MANY_FILES = /[*?]|\{[^{}]*,/;

const isNameList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((name) => typeof name === 'string' && name !== '');

/** The path itself, or one beneath it. */
export const liesAt = (path: string, base: string): boolean =>
  path === base || path.startsWith(base === sep ? sep : base + sep);

/** The real path of a plan's target; null for what can't be placed. A pattern is never taken for a file. */
export function targetKey(root: unknown, target: unknown): string | null {
  if (typeof root !== 'string' || !isAbsolute(root) || !pathResolved(target) || MANY_FILES.test(target))
    return null;
  return realPlanPath(root, target);
}

/** `scope` has the project's `root`, `targets` and `exclusions`; `target` is a real path. */
export const scopeStateOf = (scope: unknown, target: unknown): ScopeState => scopeReader(scope)(target);

/** The same for many paths: the plan's names are placed once. */
export function scopeReader(scope: unknown): (target: unknown) => ScopeState {
  const { root, targets, exclusions } = recordOf(scope);
  if (typeof root !== 'string' || !isNameList(targets) || !isNameList(exclusions)) return () => 'NO_SCOPE';
  if (!isAbsolute(root) && ![...targets, ...exclusions].every(isAbsolute)) return () => 'NO_SCOPE';
  const allowed = targets.map((name) => realPlanPath(root, name));
  const excluded = exclusions.map((name) => placeOfExclusion(root, name));
  return (target) => {
    if (!pathResolved(target) || !isAbsolute(target)) return 'NO_TARGET';
    if (excluded.some((place) => place !== null && liesAt(target, place))) return 'EXCLUDED';
    if (!allowed.some((place) => place !== null && covers(place, target))) return 'OUT_OF_SCOPE';
    // Nobody can tell what an exclusion that can't be placed was meant to close.
    return excluded.includes(null) ? 'EXCLUSION_UNREADABLE' : 'IN_SCOPE';
  };
}

/** Null for one that can't be placed. What has no file of exactly that name may be meant as a pattern. */
function placeOfExclusion(root: string, name: string): string | null {
  const place = realPlanPath(root, name);
  const isPattern = MANY_FILES.test(name) || (PATTERN.test(name) && !(place && isThere(place)));
  return isPattern ? null : place;
}

/** A file covers itself; a folder, or a name that is not on disk yet, also what lies beneath. */
function covers(place: string, target: string): boolean {
  if (place === target) return true;
  try {
    return liesAt(target, place) && disk().stat(place)?.isDirectory() !== false;
  } catch {
    return false;
  }
}
