// The places that a line reaches without spelling them from the root: `cd .. && grep -r x home`, `nl ../a`, a link that
// leads out of the project, or a name that only the run itself will tell.
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import {
  ASSIGNMENT,
  programName,
  scanSubCommands,
  withoutLiteralDocuments,
} from '../../../control-core/commands/line-scanner.ts';
import { withoutQuoted } from '../../../control-core/commands/shell-quoting.ts';
import { expandForLoops } from '../../../control-core/commands/step-effect-loops.ts';
import { isPrinted, withPrintedWords } from '../../../control-core/commands/substitutions.ts';
import { isFolder } from '../../core/look-up.ts';
import { isThere, resolveSafe, toAbsolute } from '../../core/safe/index.ts';
import { type Names, namesAfter } from './printed-names.ts';
import { ANYWHERE, linksBelow, wordPlaces } from './word-places.ts';

const OPERATOR = /&&|\|\|?|[;\n]|(?<![<>])&(?!>)/g;
const STEP = /[|;&\n]|\$\(/g;
/** What may stand in front of a program, as in `while IFS=, read -r name`. */
const IN_FRONT = /^(?:if|then|elif|else|while|until|do|!|IFS=.*)$/s;
const TAKES_NAMES = ['xargs', 'read'];
/** They open no file: their words are text, which another command may take for names. */
const SAYS = ['echo', 'printf'];
const COMPARES = ['tr', 'expr', 'test', '[', '[['];
const FOLLOWS_LINKS =
  /^(?:[ef]?grep .*-\w*R|grep .*--der|(?:rg|fd|find) .*-(?:\w*L|-?follow)|find .*-exec|diff .*-\w*r)/;
const MAX_NESTED = 4;
/** A longer line, or one that may stand in more folders, is not followed any further. */
const MAX_PARTS = 400;
const MAX_FOLDERS = 16;

interface Part {
  readonly words: readonly string[];
  readonly before: string;
  readonly after: string;
}

function partsOf(text: string): Part[] {
  const operators = [...withoutQuoted(text).matchAll(OPERATOR)];
  const ends = [...operators.map(({ index }) => index), text.length];
  return ends.map((end, at) => {
    const last = operators[at - 1];
    const piece = text.slice(last ? last.index + last[0].length : 0, end);
    // What the strict reader refuses is cut at every sign, so that no word of it is missed.
    const words = scanSubCommands(piece)?.[0] ?? piece.split(/[\s"'`(){}]+/).filter(Boolean);
    const start = words.findIndex((word) => !IN_FRONT.test(word));
    return { words: words.slice(start), before: last?.[0] ?? '', after: operators[at]?.[0] ?? '' };
  });
}

/** The line with its two everyday questions for a folder answered. */
export function withFolders(line: string, cwd: string): string {
  if (!line.includes('$(')) return line;
  let top = cwd;
  while (!isThere(join(top, '.git')) && top !== dirname(top)) top = dirname(top);
  return line
    .replace(/\$\( *pwd *\)/g, () => cwd)
    .replace(/\$\( *git rev-parse --show-toplevel *\)/g, () => top);
}

/** Absolute paths, also of places inside the project: only the asker knows what is inside. */
export function linePlaces(given: string, cwd: string, depth = 0): string[] {
  const line = withoutLiteralDocuments(given);
  if (depth > MAX_NESTED || (line.match(STEP)?.length ?? 0) > MAX_PARTS) return [ANYWHERE];
  const places: string[] = [];
  let areNames = true;
  const printed = withPrintedWords(line, (inner) => {
    let names: Names;
    for (const { words, before } of partsOf(inner)) {
      names = namesAfter(words, before === '|', names);
      areNames &&= names !== undefined;
    }
    places.push(...linePlaces(inner, cwd, depth + 1));
    return true;
  });
  const texts = expandForLoops(printed) ?? [printed];
  const followed = new Set<string>();
  for (const text of texts)
    places.push(...placesOfText(text, cwd, { isHandedOn: depth > 0, areNames, followed }));
  return [...new Set([...places, ...[...followed].flatMap(linksBelow)])];
}

/** Whether what the command says is taken for names further down its pipe. */
function namesFollow(parts: readonly Part[], at: number): boolean {
  const next = parts[at]?.after === '|' ? parts[at + 1] : undefined;
  return (
    next !== undefined &&
    (TAKES_NAMES.includes(programName(next.words[0] ?? '')) || namesFollow(parts, at + 1))
  );
}

/** The words of a command that may name files; what others only say or compare is left out, but for their input. */
function openedWords({ words }: Part, isHandedOn: boolean): readonly string[] {
  const program = programName(words[0] ?? '');
  const opens = !COMPARES.includes(program) && (!SAYS.includes(program) || isHandedOn);
  const inputAt = words.findIndex((word) => word.includes('<'));
  return opens ? words : words.filter((_, at) => at === 0 || (inputAt >= 0 && at >= inputAt));
}

/**
 * `isHandedOn`: what it says becomes words of an outer line. `areNames`: what was put into it names files. `followed`
 * takes the folders in which it follows links.
 */
function placesOfText(
  text: string,
  cwd: string,
  { isHandedOn, areNames, followed }: { isHandedOn: boolean; areNames: boolean; followed: Set<string> },
): string[] {
  const places: string[] = [];
  let folders = [cwd];
  /** Where the line stands if an earlier step of its "&&" chain fails. */
  let otherwise: string[] = [];
  let names: Names;
  const parts = partsOf(text);
  for (const [at, part] of parts.entries()) {
    const { before, after } = part;
    const isPassedOn = isHandedOn || namesFollow(parts, at);
    const words = openedWords(part, isPassedOn);
    const program = programName(words[0] ?? '');
    const takesNames = TAKES_NAMES.includes(program);
    const isTold = words.some(isPrinted) && !words.every((word) => ASSIGNMENT.test(word));
    if ((takesNames && !(before === '|' && names)) || (isTold && !areNames)) places.push(ANYWHERE);
    names = namesAfter(part.words, before === '|', names);
    if (program === 'cd') {
      const moved = folders.flatMap((folder) => foldersAfter(words, folder));
      places.push(...moved);
      if (before === '&&' || before === '||' || !moved.every(isFolder)) otherwise.push(...folders);
      // In a pipe it moves only itself.
      folders = [...moved, ...([before, after].includes('|') ? folders : [])];
    } else {
      places.push(...folders.flatMap((folder) => wordPlaces(words, folder, isPassedOn)));
      if (takesNames || isTold || FOLLOWS_LINKS.test(words.join(' ')))
        for (const folder of folders) followed.add(folder);
    }
    if (after === '&&') continue;
    folders = [...new Set([...folders, ...otherwise])];
    otherwise = [];
    if (folders.length > MAX_FOLDERS) return [ANYWHERE];
  }
  return places;
}

/** A shell steps back by the name it came by, a program by where it really stands: both may be meant. */
function foldersAfter(words: readonly string[], folder: string): string[] {
  const target = words.slice(1).find((word) => word === '-' || !word.startsWith('-')) ?? homedir();
  if (target === '-') return [ANYWHERE];
  const real = resolveSafe(toAbsolute(target, folder));
  return [...new Set([real, resolveSafe(target.startsWith('/') ? target : join(folder, target))])];
}
