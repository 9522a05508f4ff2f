// The lines of a turn that were refused before they ran. The agent then does the same in another language, in pieces or by a file
// tool. As with a refused edit, it has decided on the line once it has read of that and then changes what the line names.
import { basename, resolve } from 'node:path';
import { stampOf } from '../../../core/look-up.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { type Command, worksOf } from './command-works.ts';

interface RefusedLine {
  readonly toolId: string;
  /** The files that it names, as they were when the agent had read of it. Many a word only looks like one. */
  stamps: ReadonlyMap<string, string>;
  /** The answer that it was sent with. */
  readonly answer: number;
  /** What the calls that have worked since were given. */
  used: string;
}

const WORD = /(["'])(.*?)\1|[^\s"'`;&|<>()=]+/g;
const FILE = /[^\s/.]\.\w{1,5}$/;
const FILES_MAX = 64;

/** `page="site/My page.html"`, also behind a `cd`. */
function filesNamed(command: Command): string[] {
  const { line, folder } = command;
  const places = [folder, ...worksOf(command).flatMap((work) => work.folder || [])];
  const names = [...line.matchAll(WORD)].map(([bare, , quoted]) => quoted ?? bare);
  const paths = names
    .filter((name) => FILE.test(name))
    .flatMap((name) => places.map((place) => resolve(place, name)));
  return [...new Set(paths)].filter((path) => isWithin(path, folder)).slice(0, FILES_MAX);
}

const stampsOf = (paths: Iterable<string>) => new Map([...paths].map((path) => [path, stampOf(path)]));

function isDecided({ stamps, used }: RefusedLine): boolean {
  const isChanged = ([path, stamp]: readonly [string, string]) => stampOf(path) !== stamp;
  const files = [...stamps];
  // Some it was only to read.
  const isDone = (file: readonly [string, string]) =>
    !file[1] || isChanged(file) || used.includes(basename(file[0]));
  return files.some(isChanged) && files.every(isDone);
}

export type RefusedLines = ReturnType<typeof createRefusedLines>;

export function createRefusedLines() {
  let lines: readonly RefusedLine[] = [];
  return {
    note(toolId: string, command: Command, answer: number): void {
      if (command.folder)
        lines = [...lines, { toolId, stamps: stampsOf(filesNamed(command)), answer, used: '' }];
    },
    /** Another call has ended. `used`: what it was given, if it worked and did more than look. Names the lines that are decided on. */
    takeDecided(answer: number, used: string): string[] {
      for (const line of lines) {
        if (line.answer === answer) line.stamps = stampsOf(line.stamps.keys());
        else line.used += used;
      }
      const decided = lines.filter((line) => line.answer !== answer && isDecided(line));
      lines = lines.filter((line) => !decided.includes(line));
      return decided.map(({ toolId }) => toolId);
    },
  };
}
