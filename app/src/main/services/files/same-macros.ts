// Whoever opens a workbook or a letter may run its macros. So a command may bring only those that lie in the project already: in
// the same file, or in another from which a new one is made, as letters are from a firm's own.
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { orElse } from '../../core/attempt.ts';
import { isZip, type ZipEntry, zipEntries } from '../../core/zip-entries.ts';
import { MADE_MAX_BYTES } from './made-file.ts';
import { openedLinks, plainXml } from './opened-links.ts';

/** Office opens them only with macros in them. */
export const isMacroKind = (path: string): boolean => /\.(?:xls|doc|ppt)m$/i.test(path);

const MACRO_PART = /(?:^|\/)(?:Basic|Scripts|macrosheets)\/|vba\w*\.(?:bin|xml)/i;
/** Whatever else may run lies in parts of its own, too. */
const RUNNING_PART = /(?:^|\/)(?:dialogsheets|activeX|customUI|userCustomization|embeddings)\//i;
/** Office finds its parts by what others say of them, so that macros may lie under any name. */
const isPackage = (bytes: Buffer) => /^(?:d0cf11e0|504b0304)/.test(bytes.toString('hex', 0, 4));
/** A button, a cell or an event calls a macro by its name. One that has waited for a press may not run by itself now. */
const CALLS =
  /vnd\.sun\.star\.script:[^"'<]*|\bmacro(?:-name)?\s*[=:]\s*["']?[^"'<>]+|\bevent-name\s*=\s*["'][^"']*|<(?:\w+:)?(?:FmlaMacro>[^<]*|(?:macrosheet|dialogsheet|customUI|ocx)\b)|_xlnm\.Auto_\w+/gi;

/** What in a LibreOffice file can call a macro that the program brings along. */
const CALLING_PART = /(?:^|\/)(?:content|styles)\.xml$/;
const MACRO_CALL = /vnd\.sun\.star\.script:|href\s*=\s*["']\s*macro:|macro-name\s*=/i;

/** What runs in a document, or is loaded, once somebody opens it or presses a button there. */
export interface Acting {
  readonly macros: ReadonlySet<string>;
  /** Whatever else runs, and what calls it. */
  readonly others: ReadonlySet<string>;
}

/** LibreOffice keeps macros in files of the usual names, and opens them under Word's, too. What can't be read may hold one. */
export function mayRunMacro(path: string, bytes: Buffer): boolean {
  if (!isZip(bytes)) return false;
  const calls = (part?: string) => {
    const text = plainXml(part);
    return text === undefined || MACRO_CALL.test(text);
  };
  const runs = ({ name, read }: ZipEntry) =>
    /^(?:Basic|Scripts)\//.test(name) || (CALLING_PART.test(name) && calls(read(MADE_MAX_BYTES)?.toString()));
  return orElse(() => {
    const entries = [...zipEntries(bytes)];
    const isOwn = /\.od[tsp]$/i.test(path) || entries.some(({ name }) => name === 'content.xml');
    return isOwn && entries.some(runs);
  }, true);
}

function codeIn(document: Buffer): Acting {
  const [macros, others] = [new Set<string>(), new Set<string>(openedLinks(document))];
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
  return { macros, others };
}

/** Undefined where a part can't be read. */
export function actingIn(path: string, document: Buffer): Acting | undefined {
  return isMacroKind(path) || mayRunMacro(path, document)
    ? orElse(() => codeIn(document), undefined)
    : { macros: new Set(), others: new Set(openedLinks(document)) };
}

/** Whether all that acts in the one does so in the other, too. */
export const actsLike = (one: Acting, other: Acting): boolean =>
  [...one.macros].every((part) => other.macros.has(part)) &&
  [...one.others].every((part) => other.others.has(part));
