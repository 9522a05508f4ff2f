import type { World } from './world.ts';

/** One piece of work, which is cut short somewhere. Its mark is in all that it says and writes. */
export interface Job {
  /** Brings the window to where the work begins. */
  prepare(): Promise<void>;
  /** Ends when the work is done; fails when the workspace dies under it. */
  work(): Promise<void>;
  /** The work has come to the step at which the kill may come. Without it the whole work is measured first. */
  readonly reached?: Promise<void>;
  /** How far the work had come, by what the doubles and the disk show. */
  phase(): string;
  /** On a full disk: by what the window says, the person knows what has become of the work. */
  isTold?(window: string): boolean;
  /** Each file of the project that the work may change, and whether a text of it is a whole one. */
  readonly files: ReadonlyMap<string, (text: string | undefined) => boolean>;
  /** How many times the whole work writes a file of the project, at least. */
  readonly writes: number;
  /** After the next start: takes the work up again, and names what was lost or doubled. */
  goOn(): Promise<string[]>;
}

export interface Round {
  readonly world: World;
  readonly mark: string;
  /** Chance for the job's own choices, from 0 to 1. */
  readonly pick: number;
  /** A command of the job never ends: only the workspace's death can end it. */
  readonly hangs: boolean;
}
