import { join } from 'node:path';
import type { Blank } from '../../engines/blank-secrets.ts';
import type { Collection } from '../../evidence/runs/native-run-check.ts';
import type { CommandPolicy, CommandRequest, ProjectView, Shown } from '../sandbox/job-types.ts';
import type { Addition } from './open-files.ts';

/** The private /tmp and HOME of a command. */
export interface Places {
  readonly tmp: string;
  readonly home: string;
  /** Where the command finds its home: the person's own path. */
  readonly homeAt: string;
  /** The `.cache` of that home. */
  readonly cache: string;
  /** What commands have compiled inside the project. None sees it here: its names say where it is put back. */
  readonly builds: string;
}

/** The private places, each with the path at which the command finds it. */
export const shownPlaces = ({ tmp, home, homeAt, cache }: Places): Shown[] => [
  { from: tmp, at: '/tmp' },
  { from: home, at: homeAt },
  { from: cache, at: join(homeAt, '.cache') },
];

export interface AskedProject {
  readonly root: string;
  readonly command: CommandRequest;
  /** Closed to the command, wherever they lie. */
  readonly denied: readonly string[];
  readonly alive: () => void;
  readonly places: Places;
  readonly named?: readonly string[] | undefined;
  /** Also what git ignores, but for libraries and caches. */
  readonly keepsIgnored?: boolean | undefined;
  /** Its files are by-products: without them the run still counts. */
  readonly isOnlyCheck?: boolean | undefined;
  /** The names of those that the agent has written in this answer. */
  readonly ownPrograms?: readonly string[] | undefined;
  readonly isOwnFile?: ((path: string, orBefore?: boolean) => boolean) | undefined;
  /** What the person sent along in the chat. */
  readonly attached?: readonly string[] | undefined;
  /** For a command that only looks around. */
  readonly blanks?: readonly Blank[] | undefined;
}

/** What one command has changed, and what it was allowed to see. */
export interface Layer {
  readonly view: ProjectView;
  /** A file that was made right before the command began. */
  readonly started: string;
  readonly hidden: ReadonlySet<string>;
  readonly named: readonly string[];
  readonly attached: readonly string[];
  readonly keepsIgnored?: boolean | undefined;
  readonly isOnlyCheck?: boolean | undefined;
  readonly ownPrograms?: readonly string[] | undefined;
  readonly isOwnFile?: ((path: string, orBefore?: boolean) => boolean) | undefined;
  /** As the agent has typed it. */
  readonly line: string;
}

export type Found = Collection & {
  /** Among what was dropped: links that no batch can write. */
  readonly links?: readonly string[];
  /** Beside the changes: lines for files into which another program writes. */
  readonly additions?: readonly Addition[];
  /** Those that the agent itself has made before, and that the command has touched. */
  readonly ownFiles?: readonly string[];
  /** Those that it has written with the very bytes that they had. */
  readonly unchanged?: readonly string[];
};

/** The project as one command sees it, by one of three roads. */
export interface OpenProject {
  readonly input: CommandRequest;
  /** Where the command really works, if not at the project's own path. */
  readonly movedTo?: string;
  /** All that the command may write: what it changed in the project first, then its temporary folder. */
  readonly places: readonly string[];
  readonly policy: Pick<CommandPolicy, 'view' | 'readRoots' | 'writeRoots' | 'scratchRoot' | 'denyPaths'>;
  readonly readOnly: readonly string[];
  /** Right before the start, since the card may have stayed open for long. */
  begin(): void;
  /** The names in the project that don't exist for the command. */
  hidden(): ReadonlySet<string>;
  collect(): Promise<Found>;
  /** Before what the command changed is kept for recovery: it would fill the disk. */
  removeOutput(dropped: readonly string[]): Promise<void>;
  dispose(): Promise<void>;
}
