// A workbook or letter with macros comes back from a command only with the very macros that it had: whoever opens it may run
// them, and the agent has written none.
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { orElse } from '../../core/attempt.ts';
import { zipEntries } from '../../core/zip-entries.ts';
import { isMadeFile, MADE_MAX_BYTES, mayRunMacro, plainXml } from './made-file.ts';
import { openedLinks } from './opened-links.ts';

const MACRO_KIND = /\.(?:xls|doc|ppt)m$/i;
const MACRO_PART = /(?:^|\/)(?:Basic|Scripts|macrosheets)\/|vba\w*\.(?:bin|xml)/i;
/** Whatever else may run lies in parts of its own, too. */
const RUNNING_PART = /(?:^|\/)(?:dialogsheets|activeX|customUI|userCustomization|embeddings)\//i;
/** Office finds its parts by what others say of them, so that macros may lie under any name. */
const isPackage = (bytes: Buffer) => /^(?:d0cf11e0|504b0304)/.test(bytes.toString('hex', 0, 4));
/** A button, a cell or an event calls a macro by its name. One that has waited for a press may not run by itself now. */
const CALLS =
  /vnd\.sun\.star\.script:[^"'<]*|\bmacro(?:-name)?\s*[=:]\s*["']?[^"'<>]+|\bevent-name\s*=\s*["'][^"']*|<(?:\w+:)?(?:FmlaMacro>[^<]*|(?:macrosheet|dialogsheet|customUI|ocx)\b)|_xlnm\.Auto_\w+/gi;

/** The macros, and all else that runs or calls them. */
function codeIn(document: Buffer) {
  const [macros, others] = [new Set<string>(), new Set<string>()];
  for (const { name, read } of zipEntries(document)) {
    if (name.endsWith('/')) continue;
    const bytes = read(MADE_MAX_BYTES);
    const isText = /\.(?:xml|vml|rels|rdf)$/i.test(name);
    const text = isText && bytes?.length ? plainXml(bytes.toString()) : '';
    if (!bytes || text === undefined) throw new RangeError('A part that nobody can read');
    const part = `${name} ${sha256Hex(bytes)}`;
    if (MACRO_PART.test(name)) macros.add(part);
    else if (RUNNING_PART.test(name) || isPackage(bytes)) others.add(part);
    else for (const [call] of text.matchAll(CALLS)) others.add(call);
  }
  for (const link of openedLinks(document)) others.add(link);
  return { macros, others };
}

/** Why the new state can't come: empty where nothing in it runs that didn't before. Undefined for a file without any. */
export function macroFault(path: string, old: Buffer, now: Buffer): string | undefined {
  if (!MACRO_KIND.test(path) && !mayRunMacro(path, old)) {
    const links = openedLinks(old);
    const isAsBefore = links.length > 0 && openedLinks(now).every((link) => links.includes(link));
    return isAsBefore && !mayRunMacro(path, now) && isMadeFile(path, now) ? '' : undefined;
  }
  const [before, after] = [old, now].map((document) => orElse(() => codeIn(document), undefined));
  if (!before || !after) return 'damaged: does the script close it?';
  const isNew =
    [...after.macros].some((part) => !before.macros.has(part)) ||
    [...after.others].some((part) => !before.others.has(part));
  if (isNew) return 'has other macros, or links that open by themselves, than before';
  return after.macros.size < before.macros.size
    ? 'has lost macros, which openpyxl keeps with load_workbook(…, keep_vba=True)'
    : '';
}
