// The one recipe for a document's links, for its length in words, and for whether it names a file.
import { basename, dirname, resolve } from 'node:path';
import { replaceCode } from '../../shared/code-blocks.ts';
import { disk } from './safe/disk.ts';

const NAMED_MAX_BYTES = 1024 * 1024;
// No path is longer than the bound, and with it a text of open brackets costs no more than its length.
const LINK =
  /\]\([ \t]*<?((?:(?!\]\()(?:[^()\s>]|\([^()\s]{0,1024}\))){1,4096})>?(?:\s+"[^"\n]{0,1024}")?[ \t]*\)/g;
const OTHER_SITE = /^(?:[a-z][a-z0-9+.-]*:|\/\/)/i;
const FENCE = /^\s*(?:```|~~~)/;
const CODE_SPAN = /`[^`\n]*`/g;
const TABLE_ROW = /^\s*\|/;
const WORD = /[\p{L}\p{N}]+(?:[-'’][\p{L}\p{N}]+)*/gu;
const NAME_BEFORE = /[\p{L}\p{N}_.-]/u;
const NAME_AFTER = /^(?:[\p{L}\p{N}_-]|\.[\p{L}\p{N}_])/u;

/** The paths in a document's links, as they are written. */
export function linkPaths(text: unknown): string[] {
  if (typeof text !== 'string') return [];
  return [...text.matchAll(LINK)].flatMap(([, target = '']) => {
    const [path] = target.split(/[#?]/, 1);
    return path && !OTHER_SITE.test(target) ? decoded(path) : [];
  });
}

/** The absolute paths that the links of the document at `real` lead to, each once. */
export const linkTargets = (real: string, text: unknown): string[] => [
  ...new Set(linkPaths(text).map((path) => resolve(dirname(real), path))),
];

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

/** The length is a rough measure: any fence opens or closes a block here. */
function linesOutsideFences(text: string): string[] {
  let fenced = false;
  return text.split('\n').filter((line) => {
    const isFence = FENCE.test(line);
    fenced = fenced !== isFence;
    return !isFence && !fenced;
  });
}

/** A sample such as `handlers[name](event)` reads like a link. */
export const withoutCode = (text: string): string => replaceCode(text, () => ' ').replace(CODE_SPAN, ' ');

/** Code, tables and the targets of links are no prose. */
export function proseWords(text: unknown): number | null {
  if (typeof text !== 'string') return null;
  let words = 0;
  for (const line of linesOutsideFences(text)) {
    if (TABLE_ROW.test(line)) continue;
    const prose = line
      .replace(CODE_SPAN, ' ')
      .replace(/\]\([^)]*\)?/g, (target) => (target.endsWith(')') ? ']' : target));
    words += prose.match(WORD)?.length ?? 0;
  }
  return words;
}

/** Whether the text carries the target's file name as a whole name. */
export function namesFile(text: unknown, target: string): boolean {
  const name = basename(target);
  if (typeof text !== 'string' || !name) return false;
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) {
    const end = at + name.length;
    if (!NAME_BEFORE.test(text.charAt(at - 1)) && !NAME_AFTER.test(text.slice(end, end + 2))) return true;
  }
  return false;
}

/** Whether the map or index at `named` names the target. One that can't be read names nothing. */
export function namesTarget(named: string, target: string): boolean {
  try {
    const stats = disk().stat(named);
    if (!stats?.isFile() || stats.size > NAMED_MAX_BYTES) return false;
    const text = disk().bytes(named).toString();
    return namesFile(text, target) || linkTargets(named, text).includes(target);
  } catch {
    return false;
  }
}
