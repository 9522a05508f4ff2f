// The person has found a project's folder in another place. What is kept outside it names its files by their paths.
import { join, sep } from 'node:path';
import { attempt } from '../../core/attempt.ts';

type Follow = (from: string, to: string) => void;

const followers = new Set<Follow>();

export const onProjectMove = (follow: Follow): unknown => followers.add(follow);

export function tellProjectMove(from: string, to: string): void {
  for (const follow of followers) attempt('[project] its old place is still noted', () => follow(from, to));
}

const beginning = (folder: string) => JSON.stringify(join(folder, sep)).slice(0, -1);

/** The same record with the paths of the new place, in its values and its keys. */
export const inNewPlace = <Stored extends object>(record: Stored, from: string, to: string): Stored =>
  JSON.parse(JSON.stringify(record).replaceAll(beginning(from), () => beginning(to)));
