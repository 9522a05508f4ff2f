// The person has found a project's folder in another place. What is kept outside it names its files by their paths.
import { join, sep } from 'node:path';
import { isRecord } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { enabledRoots, projectRoots } from './places.ts';

type Follow = (from: string, to: string) => void;

const followers = new Set<Follow>();

export const onProjectMove = (follow: Follow): unknown => followers.add(follow);

export function tellProjectMove(from: string, to: string): void {
  for (const follow of followers) attempt('[project] its old place is still noted', () => follow(from, to));
}

/** Tells where a path lies once the project's folder is `to`. What is in another project inside it stays with that one. */
export function placeAfterMove(from: string, to: string): (path: string) => string {
  const old = join(from, sep);
  const inner = [...enabledRoots(), ...projectRoots()]
    .map((root) => join(root, sep))
    .filter((root) => root !== old && root.startsWith(old));
  const isOwn = (path: string) =>
    path.startsWith(old) && !inner.some((root) => (path + sep).startsWith(root));
  return (path) => (isOwn(path) ? join(to, sep) + path.slice(old.length) : path);
}

/** The same record with the paths of the new place, in its values and its keys. */
export function inNewPlace<Stored extends object>(record: Stored, from: string, to: string): Stored {
  const placeOf = placeAfterMove(from, to);
  const follow = (_key: string, value: unknown) => {
    if (typeof value === 'string') return placeOf(value);
    return isRecord(value)
      ? Object.fromEntries(Object.entries(value).map(([key, of]) => [placeOf(key), of]))
      : value;
  };
  return JSON.parse(JSON.stringify(record), follow);
}
