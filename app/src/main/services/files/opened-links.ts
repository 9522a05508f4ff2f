// What Word, Excel and LibreOffice load or start as soon as somebody opens a document: a template or an object from the internet,
// which may bring macros, and another program (DDE). LibreOffice also runs Word's and Excel's macros in files of the usual names.
import { basename } from 'node:path';
import { withXmlSigns } from '../../../shared/xml-signs.ts';
import { orElse } from '../../core/attempt.ts';
import { isZip, type ZipEntry, zipEntries } from '../../core/zip-entries.ts';
import { MADE_MAX_BYTES } from './made-file.ts';

/** LibreOffice also opens parts in rare encodings, in which a call has other bytes. No program writes them so. */
const IN_UTF8 = /^\ufeff?\s*<(?:\?xml(?![^>]*encoding\s*=\s*["'](?!utf-8|(?:us-)?ascii))|\?mso-|[!\w])/i;

/** Nothing for a part in which a call would stand in other signs. */
export const plainXml = (part = ''): string | undefined =>
  IN_UTF8.test(part) ? withXmlSigns(part) : undefined;

const LINK = /<(?:\w+:)?Relationship\s[^<]*/g;
/** Many a firm has its templates on a server of its own, whose name has no dot. */
const ON_INTERNET = /^\s*(?:(?!file:)[a-z][\w+.-]+:|(?:file:)?[\\/]{2,}[^\\/]*[.@][^\\/]*[\\/])/i;
const DDE_LINK = /<(?:\w+:)?(?:ddeLink|dde-source|dde-connection-decl)\b[^<]*/g;
/** Word saves a field in several pieces. */
const FIELD_START = /fldCharType\s*=\s*["']begin|<(?:\w+:)?fldSimple\b/;
const FIELD_PIECE = /<(?:\w+:)?instrText\b[^>]*>([^<]*)|\binstr\s*=\s*["']([^"']*)/g;

const targetOf = (link: string) => /\sTarget\s*=\s*(?:"([^"]*)|'([^']*))/.exec(link)?.slice(1).join('') ?? '';

function ddeIn(xml: string): string[] {
  const fields = xml
    .split(FIELD_START)
    .map((field) =>
      withXmlSigns([...field.matchAll(FIELD_PIECE)].map((found) => found.slice(1).join('')).join('')),
    );
  return [...(xml.match(DDE_LINK) ?? []), ...fields.filter((field) => /^\s*DDE(?:AUTO)?\s/i.test(field))];
}

/** Nothing for what is no such document. */
export function openedLinks(document: Buffer): readonly string[] {
  if (!isZip(document)) return [];
  const hidden: string[] = [];
  const textOf = ({ name, read }: ZipEntry) => {
    const xml = read(MADE_MAX_BYTES)?.toString() ?? '';
    if (xml && plainXml(xml.slice(0, 999)) === undefined) hidden.push(name);
    return xml;
  };
  return orElse(() => {
    const entries = [...zipEntries(document)];
    const links = entries
      .filter(({ name }) => /\.rels$/i.test(name))
      .flatMap((entry) => textOf(entry).match(LINK) ?? [])
      .map(withXmlSigns);
    const targets = (type: RegExp) => links.filter((link) => type.test(link)).map(targetOf);
    const linked = new Set(targets(/\/externalLink["']/).map((target) => basename(target)));
    // The sheets of a workbook are long, and hold no such link. Other programs keep what they like in `customXml`.
    const mayStart = ({ name }: ZipEntry) =>
      linked.has(basename(name)) || (/\.xml$/i.test(name) && !/^(?:xl|customXml)\//.test(name));
    const found = [
      ...targets(/\/(?:attachedTemplate|oleObject|frame|subDocument)["']/).filter((target) =>
        ON_INTERNET.test(target),
      ),
      ...targets(/\/vbaProject["']/).map(() => 'macros'),
      ...entries.filter(mayStart).flatMap((entry) => ddeIn(textOf(entry))),
    ];
    return [...found, ...hidden];
  }, []);
}
