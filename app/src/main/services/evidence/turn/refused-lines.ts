// The lines of a turn that were refused before they ran. The agent then does the same in another language, in pieces or by a file
// tool. As with a refused edit, it has decided on the line once it has read of that and then changes what the line names.
import { basename, dirname, join, resolve } from 'node:path';
import { programCallsOf } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { isFolder, namesIn, stampOf } from '../../../core/look-up.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { type Command, worksOf, writtenBy } from './command-works.ts';

interface NamedFile {
  readonly path: string;
  /** As it was when the agent had read of the refusal. Many a word only looks like a file. */
  readonly stamp: string;
  /** The line may only read it, or means some of many. */
  readonly mayStay: boolean;
  /** The line was to write it, and not only on the way to another one. */
  readonly isResult: boolean;
}

interface RefusedLine {
  readonly toolId: string;
  files: readonly NamedFile[];
  /** The answer that it was sent with. */
  readonly answer: number;
  /** What the calls that have worked since were given. */
  used: string;
}

const WORD = /(["'])(.*?)\1|[^\s"'`;&|<>()=]+/g;
const FILE = /[^\s/.]\.\w{1,5}$/;
/** `letters/*.txt` and `letters/$name.txt` */
const ANY = /\*|\$\w+|\$\{\w+\}/;
const FILES_MAX = 64;

/** `cat sign.txt >> letter.txt`: its agent may have read that long before. */
function onlyRead(line: string): string[] {
  const calls = (programCallsOf(line) ?? []).map(({ program, rest }) => [program, ...rest]);
  const changed = calls
    .filter((words) => !subCommandReads(words))
    .flatMap((words) => (words[0] === 'cp' ? words.slice(-1) : words));
  return calls.flat().filter((word) => !changed.includes(word));
}

/** Of a folder, and of a name that means several files, it is that of all these. */
function stampOfAll(path: string): string {
  const isAll = isFolder(path);
  const [folder, name] = isAll ? [path, '*'] : [dirname(path), basename(path)];
  if (!ANY.test(name)) return stampOf(path);
  const [start = '', ...rest] = name.split(ANY);
  const isMeant = (each: string) => each.startsWith(start) && each.endsWith(rest.at(-1) ?? '');
  const files = namesIn(folder).filter(isMeant).slice(0, FILES_MAX);
  return files.map((each) => stampOf(join(folder, each))).join();
}

/** `page="site/My page.html"`, also behind a `cd`, and all letters of `grep -rl 2026 letters | xargs …`. */
function filesNamed(command: Command): NamedFile[] {
  const { line, folder } = command;
  const works = worksOf(command);
  const places = new Set([folder, ...works.flatMap((work) => work.folder || [])]);
  const taken = works.flatMap(({ takes }) => takes);
  const written = writtenBy(line);
  const names = [...line.matchAll(WORD)].map(([bare, , quoted]) => quoted ?? bare);
  // `eval "sort a.txt > b.txt"`
  const inner = names.flatMap((name) => (name.includes(' ') ? name.split(/[\s"'`;&|<>()=]+/) : []));
  const read = [...onlyRead(line), ...inner];
  return [...new Set([...names, ...inner])]
    .flatMap((name) => [...places].map((place) => ({ name, path: resolve(place, name) })))
    .filter(({ path }) => path !== folder && isWithin(path, folder) && (FILE.test(path) || isFolder(path)))
    .slice(0, FILES_MAX)
    .map(({ name, path }) => ({
      path,
      stamp: stampOfAll(path),
      mayStay: ANY.test(name) || read.includes(name) || isFolder(path),
      isResult: written.includes(name) && !taken.includes(path),
    }));
}

const isChanged = ({ path, stamp }: NamedFile) => stampOfAll(path) !== stamp;

function isDecided({ files, used }: RefusedLine): boolean {
  const isDone = (file: NamedFile) =>
    isChanged(file) ||
    used.includes(basename(file.path)) ||
    (!file.isResult && (file.mayStay || !file.stamp));
  return files.some(isChanged) && files.every(isDone);
}

export type RefusedLines = ReturnType<typeof createRefusedLines>;

export function createRefusedLines() {
  let lines: readonly RefusedLine[] = [];
  return {
    note(toolId: string, command: Command, answer: number): void {
      if (command.folder) lines = [...lines, { toolId, files: filesNamed(command), answer, used: '' }];
    },
    /** Another call has ended. `used`: what it was given, if it worked and did more than look. Names the lines that are decided on. */
    takeDecided(answer: number, used: string): string[] {
      for (const line of lines) {
        if (line.answer === answer)
          line.files = line.files.map((file) => ({ ...file, stamp: stampOfAll(file.path) }));
        else line.used += used;
      }
      const decided = lines.filter((line) => line.answer !== answer && isDecided(line));
      lines = lines.filter((line) => !decided.includes(line));
      return decided.map(({ toolId }) => toolId);
    },
  };
}
