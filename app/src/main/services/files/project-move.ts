// The person has found a project's folder in another place. What is kept outside it names its files by their paths.
import { join, sep } from 'node:path';
import { attempt } from '../../core/attempt.ts';
import { enabledRoots, projectRoots } from './places.ts';

type Follow = (from: string, to: string) => void;

const followers = new Set<Follow>();

export const onProjectMove = (follow: Follow): unknown => followers.add(follow);

export function tellProjectMove(from: string, to: string): void {
  for (const follow of followers) attempt('[project] its old place is still noted', () => follow(from, to));
}

const beginning = (folder: string) => JSON.stringify(join(folder, sep)).slice(0, -1);

/** The same record with the paths of the new place, in its values and its keys. Another project inside the old one stays. */
export function inNewPlace<Stored extends object>(record: Stored, from: string, to: string): Stored {
  const old = beginning(from);
  const inner = [...enabledRoots(), ...projectRoots()]
    .map(beginning)
    .filter((other) => other !== old && other.startsWith(old));
  const follow = (_old: string, at: number, text: string) =>
    inner.some((other) => text.startsWith(other, at)) ? old : beginning(to);
  return JSON.parse(JSON.stringify(record).replaceAll(old, follow));
}
