// The files that lines of the turn were to change, which were refused or have failed. The agent then does the same in another
// language, in pieces or by a file tool. As with a refused edit, it has decided on the line once it has read of that and then
// changes what the line names.
import { basename, dirname, join, resolve } from 'node:path';
import { programCallsOf } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { isFolder, namesIn, stampOf } from '../../../core/look-up.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { AROUND, type Command, worksOf, writtenBy } from './command-works.ts';

interface WaitingFile {
  readonly path: string;
  readonly stamp: string;
  /** The line may only read it. */
  readonly mayStay: boolean;
}

interface WaitingLine {
  readonly toolId: string;
  readonly command: Command;
  files: readonly WaitingFile[];
  /** One of them has been changed since. */
  isBegun: boolean;
  /** The answer that it was sent with. */
  readonly answer: number;
}

const WORD = /(["'])(.*?)\1|[^\s"'`;&|<>()=]+/g;
const FILE = /[^\s/.]\.\w{1,5}$/;
/** What isn't there was to be made, if it has a file's name: `'lists/rooms.xlsx'`, but neither `0.00` nor `s/a.txt/b.txt`. */
const NEW_FILE = /^(?!s[/|#])[^<>|;]*\w\.(?=\w*[a-z])\w{2,5}$/i;
const QUOTED = /(?<=["'])[^"'*\n]+(?=["'])/g;
/** `letters/*.txt`, `letters/$name.txt` and `letters/{name}.txt` */
const ANY = /\*|\$\w+|\$?\{\w+\}/;
/** What a program leaves beside its work when it fails. */
const BESIDE = /\.(?:rej|orig|log|tmp|pyc)$/;
const FILES_MAX = 64;

/** These change the files that they name. Any other program, as in `python3 sum.py may.csv`, may only read what is there. */
const EDITORS = /^(?:sed|perl|ruby|g?awk|tee|truncate|touch|cp|mv|ln|mkdir|patch|git)$/;
/** `open('may.csv', encoding='utf-8')` and `Path('may.csv').read_text()`, but not `open('may.csv', 'w')` */
const READ_BY_CODE =
  /(?:(?:open|read\w*|load\w*)\(|Path\((?=[^)]*\)\.read))\s*["']([^"']+)["'](?!\s*,[^)]*["'][rbt]*[wax+][bt+]*["'])/gi;
/** `sqlite3 shop.db < prices.sql` */
const FED = /(?<!<)<\s*(?:(["'])(.*?)\1|([^\s"'`;&|<>()=]+))/g;

/** What the calls of a line name to change it, and what they may only read. */
function operandsOf(line: string) {
  const calls = (programCallsOf(line) ?? [])
    .filter(({ program }) => !AROUND.test(program))
    .map(({ program, rest }) => [program, ...rest]);
  const changing = calls.filter((words) => !subCommandReads(words));
  const edits = changing.filter(([program = '']) => EDITORS.test(program));
  const isCopy = ([program = '']: readonly string[]) => /^(?:cp|ln)$/.test(program);
  const copied = edits.filter(isCopy).flatMap((words) => words.slice(1, -1));
  const edited = edits.flatMap((words) => (isCopy(words) ? words.slice(-1) : words));
  const changed = [...edited, ...writtenBy(line)];
  const others = changing.filter((words) => !edits.includes(words)).flat();
  const rest = line.replace(READ_BY_CODE, '');
  const readByCode = [...line.matchAll(READ_BY_CODE)].map(([, name = '']) => name);
  const fed = [...line.matchAll(FED)].map(([, , quoted, bare = '']) => quoted ?? bare);
  const read = [...others, ...fed, ...readByCode.filter((name) => !rest.includes(name))];
  const isUnchanged = (name: string) => !changed.includes(name);
  return { changed, read: read.filter(isUnchanged), copied: copied.filter(isUnchanged) };
}

const wordsIn = (line: string): string[] =>
  [...line.matchAll(WORD)].map(([bare, , quoted]) => quoted ?? bare);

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
function filesNamed(command: Command): WaitingFile[] {
  const { folder } = command;
  // What is printed beside the answer is no work. `find . -exec sed …` does that of `find . | xargs sed …`.
  const line = command.line.replace(/\s2>>?\s*\S+/g, '').replace(/ -exec(?:dir)? /g, ' | xargs ');
  const works = worksOf(command);
  const places = [...new Set([folder, ...works.flatMap((work) => work.folder || [])])];
  const onTheWay = works.flatMap(({ takes }) => takes);
  const { changed, read, copied } = operandsOf(line);
  const names = wordsIn(line).filter((name) => !copied.includes(name));
  // `eval "sort a.txt > b.txt"`
  const inner = names.flatMap((name) => (name.includes(' ') ? name.split(/[\s"'`;&|<>()=]+/) : []));
  const made = [...changed, ...read, ...(line.match(QUOTED) ?? [])].filter((name) => NEW_FILE.test(name));
  const files = [...new Set([...names, ...inner])]
    .flatMap((name) => {
      // A patch names them so.
      const spelt = [...new Set([name, name.replace(/^[ab]\//, '')])];
      const paths = spelt.flatMap((each) => places.map((place) => resolve(place, each)));
      const there = read.includes(name) ? [] : paths.filter((path) => stampOfAll(path));
      const isNew = made.includes(name) && !paths.some((path) => stampOfAll(path));
      return (isNew ? paths.slice(0, 1) : there).map((path) => ({
        path,
        stamp: stampOfAll(path),
        mayStay: !(isNew || changed.includes(name)) || onTheWay.includes(path) || isFolder(path),
      }));
    })
    .filter(({ path }) => path !== folder && isWithin(path, folder) && (FILE.test(path) || isFolder(path)))
    .slice(0, FILES_MAX);
  // `grep -rl 2026 . | xargs sed …`, but no edit makes good for `tar czf /mnt/site.tgz .` or `cp -r /mnt/photos .`
  const isSearched = changed.length > 0 && !changed.includes('.') && names.includes('.');
  const all = isSearched ? places.slice(-1) : [];
  return [...files, ...all.map((path) => ({ path, stamp: stampOfAll(path), mayStay: true }))];
}

/** `sed -i … Ann.txt` meant `letters/Ann.txt`, but `cp fees.csv old/fees.csv` speaks of both. */
const isMeant = ({ command: { line, folder } }: WaitingLine, missing: string, other: string): boolean =>
  basename(other) === basename(missing) &&
  !wordsIn(line).some((word) => resolve(folder, word) === resolve(folder, other));

export type WaitingFiles = ReturnType<typeof createWaitingFiles>;

export function createWaitingFiles() {
  let lines: readonly WaitingLine[] = [];
  return {
    /**
     * `lost`: the files that it had changed in vain. If it ran to its end, these are all. Answers which files are missing as
     * long as the line is.
     */
    note(
      toolId: string,
      command: Command,
      answer: number,
      lost: readonly string[],
      hasRun: boolean,
    ): readonly string[] {
      if (!command.folder) return [];
      const held = lost
        .filter((path) => !BESIDE.test(path))
        .slice(0, FILES_MAX)
        .map((path) => ({ path, stamp: stampOfAll(path), mayStay: false }));
      const files =
        hasRun && held.length > 0
          ? held
          : [...held, ...filesNamed(command).filter(({ path }) => !lost.includes(path))];
      lines = [...lines, { toolId, command, files, isBegun: false, answer }];
      return files.flatMap(({ path, mayStay }) => (mayStay ? [] : path));
    },
    /** Another call has ended, and has changed these files. Names the lines that are decided on. */
    takeDecided(answer: number, changed: readonly string[]): string[] {
      for (const line of lines) {
        const isKnown = changed.length > 0 && line.answer !== answer;
        const isChanged = ({ path, stamp }: WaitingFile, other: string) =>
          stamp ? isFolder(path) && isWithin(other, path) : isMeant(line, path, other);
        const isDone = (file: WaitingFile) =>
          isKnown &&
          (stampOfAll(file.path) !== file.stamp || changed.some((other) => isChanged(file, other)));
        const left = line.files.filter((file) => !isDone(file));
        line.isBegun ||= left.length < line.files.length;
        // What somebody else has changed meanwhile says nothing of the line.
        line.files = left.map((file) => ({ ...file, stamp: stampOfAll(file.path) }));
      }
      const decided = lines.filter(({ isBegun, files }) => isBegun && files.every(({ mayStay }) => mayStay));
      lines = lines.filter((line) => !decided.includes(line));
      return decided.map(({ toolId }) => toolId);
    },
  };
}
