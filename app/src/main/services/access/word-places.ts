import { homedir } from 'node:os';
import { join } from 'node:path';
import { ASSIGNMENT, programName } from '../../../control-core/commands/line-scanner.ts';
import { isPrinted } from '../../../control-core/commands/substitutions.ts';
import { orElse } from '../../core/attempt.ts';
import { formOf } from '../../core/mask-form.ts';
import { isThere, isWithin, pathResolved, resolveSafe, toAbsolute } from '../../core/safe/index.ts';
import { readdirSync } from '../../core/safe/patient-fs.ts';
import { isSkippedName } from '../files/index.ts';
import { searchPatterns } from './search-patterns.ts';

/** Stands for a place that the line doesn't tell. */
export const ANYWHERE = '/';

const CLIMBS = /(?:^|\/)\.\.(?:\/|$)/;
/** A part of a path that may turn out to be "..". */
const MAY_CLIMB = /(?:^|\/)(?=[^/]*[\uE000\uE001])[.\uE000\uE001]{2,}(?:\/|$)/;
const GLOB = /[*?[]/;
const MATCHES_MAX = 2000;
const FOLDERS_MAX = 20_000;
/** After these flags stands a separator or a form of names. */
const NO_PLACE_AFTER =
  /^(?:(?:cut|paste) -d|(?:sort|join) -t|awk -F|column -s|find -i?(?:name|path|wholename|regex)|rg -g)$/;
const FORM_OF_NAMES = /^--(?:include|exclude|i?glob|ignore)/;

/** These show names, and open no file. */
const LISTS = /^(?:ls|df|du|stat|tree|find(?!.* -exec)) /;

/** What the words of one command reach from a folder by "..", by a link or by a lone "/". */
export function wordPlaces(words: readonly string[], start: string, isHandedOn = false): string[] {
  const program = programName(words[0] ?? '');
  const patterns = searchPatterns(words);
  const placeAt = program === 'git' ? words.indexOf('-C') + 1 : 0;
  const folder = placeAt > 0 ? toAbsolute(words[placeAt], start) : start;
  const isOperand = (word: string) => {
    const at = patterns.indexOf(word);
    if (at >= 0) patterns.splice(at, 1);
    return at < 0;
  };
  return words.flatMap((word, at) => {
    if (
      (at === 0 && !ASSIGNMENT.test(word) && !word.startsWith('<')) ||
      !isOperand(word) ||
      FORM_OF_NAMES.test(word) ||
      NO_PLACE_AFTER.test(`${program} ${words[at - 1]}`)
    )
      return [];
    // `--file=../a`, `-f../a`, `<../a`
    const names = word.split(/[=<>\s]+/).map((name) => name.replace(/^-[A-Za-z]+(?=\.\.?\/)/, ''));
    return names.flatMap((name) => {
      if (/^\/+$/.test(name) || (program !== 'git' && climbsByPattern(name)))
        return LISTS.test(`${words.join(' ')} `) && !isHandedOn ? [] : [ANYWHERE];
      // `xargs -I% cat /%/a`
      if (program === 'xargs' && /^\/[^/]/.test(name) && !isThere(`/${name.split('/')[1]}`))
        return [ANYWHERE];
      return placesNamed(name, at === placeAt ? start : folder);
    });
  });
}

/** `.?/a`: an older shell finds ".." by it. */
const climbsByPattern = (name: string): boolean =>
  name.split('/').some((part) => /^\..*[*?[]/.test(part) && formOf(part).test('..'));

function placesNamed(name: string, folder: string): string[] {
  if (MAY_CLIMB.test(name) || (isPrinted(name) && (name.startsWith('/') || CLIMBS.test(name))))
    return [ANYWHERE];
  if (!name || /^[-/]/.test(name)) return [];
  const real = resolveSafe(folder);
  const parts = name.split('/');
  const globAt = parts.findIndex((part) => GLOB.test(part));
  const plain = globAt < 0 ? name : parts.slice(0, globAt).join('/') || '.';
  const place = resolveSafe(toAbsolute(plain, folder));
  const isElsewhere = CLIMBS.test(name) || (pathResolved(place) && place !== join(real, plain));
  return [...(isElsewhere ? [place] : []), ...(globAt < 0 ? [] : linksIn(place, parts.slice(globAt)))];
}

/** Where the links lead that a pattern meets on its way. */
function linksIn(folder: string, parts: readonly string[]): string[] {
  const places: string[] = [];
  let found = [folder];
  for (const part of parts) {
    found = found.flatMap((path) => (GLOB.test(part) ? branchesOf(path, part) : [join(path, part)]));
    if (found.length > MATCHES_MAX) break;
    places.push(...found.filter((path) => resolveSafe(path) !== path).map(resolveSafe));
  }
  return places;
}

/** Where the links below a folder lead. Those of packages lead to their neighbours, and are many. */
export function linksBelow(root: string): string[] {
  const places: string[] = [];
  // From there on everything is outside, which its own name tells.
  if (isWithin(resolveSafe(homedir()), resolveSafe(root))) return places;
  const folders = [root];
  for (const folder of folders) {
    for (const entry of orElse(() => readdirSync(folder, { withFileTypes: true }), [])) {
      const path = join(folder, entry.name);
      if (isSkippedName(entry.name)) continue;
      if (entry.isSymbolicLink()) places.push(resolveSafe(path));
      if (entry.isDirectory() && folders.length < FOLDERS_MAX) folders.push(path);
    }
  }
  return places;
}

function branchesOf(folder: string, pattern: string): string[] {
  const form = formOf(pattern);
  return orElse(() => readdirSync(folder, { withFileTypes: true }), [])
    .filter((entry) => (entry.isDirectory() || entry.isSymbolicLink()) && form.test(entry.name))
    .map(({ name }) => join(folder, name));
}

/** Whether the shell may turn an absolute path with "*" or "?" into one that lies in the folder. */
export function mayLieIn(path: string, folder: string): boolean {
  const parts = path.split('/');
  return folder.split('/').every((name, at) => parts[at] !== undefined && formOf(parts[at]).test(name));
}
