// The files that a part of a shell line plainly writes or deletes: those whose paths are spelt out.
import { basename, extname, join, resolve } from 'node:path';
import { isFlag } from '../../../../control-core/commands/flags.ts';
import { scanLooseSegments } from '../../../../control-core/commands/line-scanner.ts';
import type { ProgramCall } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { isExistingFile, isFolder } from '../../../core/look-up.ts';
import { isThere } from '../../../core/safe/index.ts';
import type { Part } from './line-parts.ts';

export interface WrittenFiles {
  readonly written: readonly string[];
  readonly deleted: readonly string[];
  /** Those of them of which a text was to be replaced. */
  readonly edited: readonly string[];
  /** Of which a text was to be replaced, though they aren't there: the agent has mistaken the name. */
  readonly mistaken: readonly string[];
  /** Without these there is nothing to move or to copy. */
  readonly sources: readonly string[];
}

type Named = Partial<Pick<WrittenFiles, 'written' | 'deleted' | 'sources'>>;

const UNSPELT = /[*?[\]{}$`~<>|;]|^$|^&?\d?$|^\/dev\//;
const EDITS_IN_PLACE = /^-(?!-)\w*i|^--in-place/;
const SCRIPT_FLAG = /^-\w*[ef]$|^--(?:expression|file)$/;

/** `sed -i -E 's/a/b/' a.md` and `perl -pi -e 's/a/b/' a.md` change `a.md`, if it is there. */
function editedInPlace({ program, rest }: ProgramCall): string[] {
  if (!/^(?:sed|perl|ruby)$/.test(program) || !rest.some((word) => EDITS_IN_PLACE.test(word))) return [];
  const hasFlag = rest.some((word) => SCRIPT_FLAG.test(word));
  const names = rest.filter((word, at) => !isFlag(word) && !SCRIPT_FLAG.test(rest[at - 1] ?? ''));
  return hasFlag ? names : names.slice(1);
}

function namedBy({ program, rest }: ProgramCall, folder: string): Named {
  const names = rest.filter((word) => !isFlag(word));
  const isHere = (name: string) => isExistingFile(resolve(folder, name));
  const into = (sources: readonly string[], to = '') =>
    to.endsWith('/') || isFolder(resolve(folder, to))
      ? sources.map((name) => join(to, basename(name)))
      : [to];
  const [sources, to] = [names.slice(0, -1), names.at(-1)];
  if (program === 'git') {
    const [verb = '', ...files] = names;
    if (verb === 'mv' || verb === 'rm') return namedBy({ program: verb, rest: files, typed: verb }, folder);
    return /^(?:checkout|restore)$/.test(verb) ? { written: files.filter(isHere) } : {};
  }
  const out = rest[rest.findIndex((word) => /^(?:-o|--output)$/.test(word)) + 1] ?? '';
  if (rest.includes(out, 1) && extname(out) && !subCommandReads([program, ...rest]))
    return { written: [out] };
  if (program === 'rm') return { deleted: names };
  if (program === 'mv') return { written: into(sources, to), deleted: sources, sources };
  if (program === 'cp') return { written: into(sources, to), sources };
  return program === 'tee' ? { written: names } : {};
}

/** A path as code spells it, or the name of a variable that holds one. */
const PLACE = /(?:Path\()?(?:["'`]([^"'`\n]+)["'`]|([\p{L}_]\w*))\)?/u.source;
const HOLDS = new RegExp(`([\\p{L}_]\\w*) *= *${PLACE} *(?:;|$)`, 'gmu');
const LOOPS = /\bfor\b[ (]*(?:(?:const|let) )?([\p{L}_]\w*) (?:in|of) *[[(]([^\])]*)[\])]/gu;
const WRITES = [
  new RegExp(`\\bopen\\( *${PLACE} *, *(?:mode *= *)?["'][rbt]*[wax+]`, 'gu'),
  new RegExp(`${PLACE}\\.(?:write_text|write_bytes|open\\( *["'][wax])`, 'gu'),
  new RegExp(
    `\\b(?:(?:write|append)File(?:Sync)?|File\\.write|save|savefig|to_(?:csv|excel|json))\\( *${PLACE}(?= *[,)])`,
    'gu',
  ),
];

/** `p = 'a.md'` and below it `open(p, 'w')`, until `p` is another file. */
export function writtenByCode(code: string): string[] {
  const pathsIn = (list: string) => [...list.matchAll(/["'`]([^"'`\n]+)["'`]/g)].map(([, path = '']) => path);
  const held = [...code.matchAll(HOLDS), ...code.matchAll(LOOPS)].sort((a, b) => a.index - b.index);
  const pathsOf = (name: string, at: number) =>
    pathsIn(held.findLast((each) => each[1] === name && each.index < at)?.[0] ?? '');
  return WRITES.flatMap((writes) =>
    [...code.matchAll(writes)].flatMap(({ 1: path, 2: name = '', index }) => path ?? pathsOf(name, index)),
  );
}

const REPLACES = /\.replace|\bsub\(/;

/** What is printed beside the answer, as by `2> errors.txt`, is no work. */
const redirectedIn = (text: string): string[] =>
  (scanLooseSegments(text.replace(/\s2>>?\s*\S+/g, '')) ?? []).flatMap(({ redirects }) =>
    redirects.map(({ target }) => target),
  );

export function filesOf({ text, calls, folder, code }: Part): WrittenFiles {
  const named = calls.map((call) => namedBy(call, folder));
  const placed = (names: readonly string[]) =>
    names.filter((name) => !UNSPELT.test(name)).map((name) => resolve(folder, name));
  const byCode = placed(writtenByCode(code));
  const toEdit = placed(calls.flatMap(editedInPlace));
  const inPlace = toEdit.filter(isExistingFile);
  return {
    written: [
      ...placed([...redirectedIn(text), ...named.flatMap(({ written = [] }) => written)]),
      ...byCode,
      ...inPlace,
    ],
    deleted: placed(named.flatMap(({ deleted = [] }) => deleted)),
    sources: placed(named.flatMap(({ sources = [] }) => sources)),
    mistaken: toEdit.filter((path) => !isThere(path)),
    edited: [...inPlace, ...(REPLACES.test(code) ? byCode.filter(isExistingFile) : [])],
  };
}
