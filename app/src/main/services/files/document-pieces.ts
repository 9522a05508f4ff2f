// The words of a letter, a workbook or a deck in small pieces, to tell which of them stay. It takes some milliseconds, so it
// needs no process of its own, and sees no more than the text of a document.
import { withXmlSigns } from '../../../shared/xml-signs.ts';
import { orElse } from '../../core/attempt.ts';
import { disk } from '../../core/safe/index.ts';
import { isZip, type ZipEntry, zipEntries } from '../../core/zip-entries.ts';
import { looksOf } from './document-looks.ts';
import { elements, valueIn } from './office-xml.ts';

/** A document with more is compared as a whole. All else waits meanwhile. */
const FILE_MAX_BYTES = 16 * 1024 * 1024;
const TEXT_MAX_BYTES = 4 * 1024 * 1024;

const PARTS =
  /^(?:word\/(?:document|(?:head|foot)er|(?:foot|end)notes)|xl\/(?:sharedStrings|worksheets\/sheet)|ppt\/slides\/slide)\d*\.xml$/;
const COLOUR = '(Colour, ';
export const isColour = (piece: string): boolean => piece.startsWith(COLOUR);
const LINE_END = /<\/(?:\w+:)?(?:p|si|is)>/;
const WORDS = /<(?:\w+:)?t(?:\s[^<>]*)?>([^<]*)|<(?:\w+:)?(?:tab|br)\b/g;
/** What a formula has worked out, and the place of a shared text, is nobody's word. */
const NUMBER = /<(?:\w+:)?c(?:\s(?!t="[^n])[\w:]+="[^"<]*")*\s*>\s*<(?:\w+:)?v>([^<]*)/g;

/** Word fills in the number of a page where an agent has only asked for it. */
const withoutFields = (xml: string): string =>
  xml
    .split('fldCharType="end"')
    .map((part) => part.split('fldCharType="begin"', 1)[0])
    .join('');

/** A sentence, a cell or a number on each line: whoever adds to a paragraph leaves the rest of it. */
function piecesIn(xml: string): string[] {
  const texts = withoutFields(xml)
    .split(LINE_END)
    .map((line) => withXmlSigns(Array.from(line.matchAll(WORDS), ([, text]) => text ?? '\n').join('')));
  // Excel writes 421.4 as 421.39999999999998.
  const numbers = Array.from(xml.matchAll(NUMBER), ([, value]) => String(+Number(value).toPrecision(15)));
  return [...texts.flatMap((text) => text.split(/(?<=[.!?;:])\s+/)), ...numbers];
}

/** A signature is somebody's work like a sentence. Its size to the byte tells it from others; only what is shown counts. */
function picturesIn(entries: ReadonlyMap<string, ZipEntry>): string[] {
  const textOf = (name: string) => entries.get(name)?.read(TEXT_MAX_BYTES)?.toString() ?? '';
  return [...entries.keys()].flatMap((name) => {
    const [, folder = '', part = ''] = /^(.*\/)_rels\/(.+)\.rels$/.exec(name) ?? [];
    const pictures = part ? [...textOf(name).matchAll(/<[^>]*Target="[^"]*(media\/[^"]+)"[^>]*>/g)] : [];
    const text = pictures.length > 0 ? textOf(folder + part) : '';
    return pictures.flatMap(([relation, picture = '']) => {
      const [, id = ''] = /\sId="([^"]+)"/.exec(relation) ?? [];
      const { size } = entries.get(`${folder.split('/')[0]}/${picture}`) ?? {};
      return size && text.includes(`"${id}"`) ? `(Picture, ${(size / 1024).toFixed(3)} KB)` : [];
    });
  });
}

const HIGHLIGHT = /<w:highlight w:val="(?!none)(\w+)"/g;

/** Somebody who marks rows in a list of a program does so in a colour that this doesn't use. White and black are none. */
function coloursIn(styles: string, texts: readonly string[]): string[] {
  const [fills, formats] = ['fills', 'cellXfs'].map((name) => elements(styles, name)[0]?.inner ?? '');
  const colours = elements(fills ?? '', 'fill').map(({ inner }) => looksOf(inner)[0]?.replace('Colour:', ''));
  const inCells = elements(formats ?? '', 'xf').flatMap(({ attributes }, at) => {
    const colour = colours[Number(valueIn(attributes, 'fillId'))];
    return colour && texts.some((text) => text.includes(` s="${at}"`)) ? colour.toUpperCase() : [];
  });
  const inText = texts.flatMap((text) => Array.from(text.matchAll(HIGHLIGHT), ([, colour]) => colour));
  return [...new Set([...inCells, ...inText])].map((colour) => `${COLOUR}${colour})`);
}

/** Empty for what has no such text, as a PDF. */
export const documentPieces = (path: string): string =>
  orElse(() => {
    if ((disk().stat(path)?.size ?? 0) > FILE_MAX_BYTES) return '';
    const bytes = disk().bytes(path);
    const entries = new Map(
      isZip(bytes) ? Array.from(zipEntries(bytes), (entry) => [entry.name, entry]) : [],
    );
    const parts = [...entries.values()].filter(({ name }) => PARTS.test(name));
    if (parts.reduce((all, { size }) => all + size, 0) > TEXT_MAX_BYTES) return '';
    const texts = parts.map(({ read, size }) => read(size)?.toString() ?? '');
    const styles = entries.get('xl/styles.xml')?.read(TEXT_MAX_BYTES)?.toString() ?? '';
    return [...texts.flatMap(piecesIn), ...picturesIn(entries), ...coloursIn(styles, texts)].join('\n');
  }, '') ?? '';
