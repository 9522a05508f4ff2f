// The words of LibreOffice's own letters, lists and slides.

import { pageText } from '../typed-text.ts';
import { withoutCells } from './cell-names.ts';
import type { DocumentRead, Reading } from './document-read.ts';
import { odfLooks } from './odf-looks.ts';
import { odsRows } from './ods-cells.ts';
import { elements, type OfficeFile, officeFile, pictureLine, valueIn } from './office-xml.ts';
import { sheetLines } from './sheet-lines.ts';

/**
 * Element names have lost their prefix in OfficeFile.part, so office:annotation is plain
 * annotation here.
 */
const COMMENT = /<annotation(?:\s[^>]*)?>([\s\S]*?)<\/annotation>/g;
function commentIn(_: string, inner: string): string {
  const [by, words] = ['creator', 'p'].map((name) => elements(inner, name).map((each) => each.inner));
  return ` (Comment${by?.[0] ? ` by ${by[0]}` : ''}: ${words?.join(' ')}) `;
}

/**
 * Attributes keep their prefix, hence xlink:href. The blank behind Object matters: "./Object 1"
 * gives "Object 1", while a path that begins with ObjectReplacements is passed over.
 */
const SHOWN = /<(?:image|object)\s[^>]*xlink:href="(?:\.\/)?((?:Pictures\/|Object )[^"]*)"/g;
const shownIn = (file: OfficeFile, xml: string): string[] =>
  [...xml.matchAll(SHOWN)].flatMap(([, path = '']) => {
    if (path.startsWith('Pictures/')) return pictureLine(file, path);
    // An embedded object is a folder with its own content.xml, and only a chart in there gets a
    // line.
    return file.part(`${path}/content.xml`).includes('<chart') ? '(Chart)' : [];
  });

/** `header` or `footer`. Left pages and the first one may have their own. */
function aroundPages(file: OfficeFile, name: string): string {
  // The name goes into a pattern within elements, so this one call also finds header-left and
  // header-first.
  const found = elements(file.part('styles.xml'), `${name}(?:-left|-first)?`);
  return [...new Set(found.map(({ inner }) => inner))].join('');
}

/** Each cell in its column, and no empty lines at the end. */
const tidied = (text: string): string =>
  text
    .split('\n')
    .map((line) =>
      line
        .split('\t')
        .map((cell) => cell.trim())
        .join('\t')
        .trimEnd(),
    )
    .join('\n')
    .replace(/\n{3,}/g, '\n\n');

function bookRead(xml: string, isForHands: boolean) {
  const cells = new Map<string, string[][]>();
  const texts = elements(xml, 'table').map(({ attributes, inner }) => {
    const name = valueIn(attributes, 'table:name');
    const typed: string[][] = [];
    cells.set(name, typed);
    const rows = Array.from(odsRows(inner), (row) => {
      // Stored by row number, counted from 1, so rows that odsRows passes over stay as holes and
      // later ones keep their place.
      typed[row.number] = row.cells.map((cell) => cell.typed);
      // What a formula works out is nobody's work.
      const textOf = (cell: (typeof row.cells)[number]) =>
        isForHands && cell.typed.startsWith('=') ? withoutCells(cell.typed) : cell.shown;
      // The number goes along so that sheetLines can leave empty lines for the rows in between.
      return [row.number, row.cells.map(textOf).join('\t').trimEnd()] as const;
    });
    return [`# ${name}`, ...sheetLines(rows)].join('\n');
  });
  return { text: texts.join('\n\n'), cells };
}

/** LibreOffice parts words by them that it has never changed. */
const SPAN = /<\/?span\b[^>]*>/g;
/**
 * Each tag becomes one space, whatever count it carries, and line ends within the XML go too.
 */
const SPACE = /\s+|<(?:s|tab|line-break)\b[^>]*>/g;

export function extractOdf(bytes: Buffer, { isForHands = false }: Reading): DocumentRead {
  const file = officeFile(bytes);
  // Comments become plain words at their place first, so both branches below carry them in their
  // text.
  const xml = file.part('content.xml').replace(COMMENT, commentIn);
  const body = xml.slice(xml.indexOf('<body'));
  // Takes the whole XML, since the styles stand before the body, and with its spans, which carry
  // the looks. They are removed only for the text.
  const looks = odfLooks(xml);
  if (body.includes('<spreadsheet')) {
    // A list returns from here with its typed cells and without headers or footers.
    const { text, cells } = bookRead(body.replace(SPAN, ''), isForHands);
    return { text: [text, ...shownIn(file, xml)].join('\n'), looks, cells };
  }
  const [head = '', foot = ''] = ['header', 'footer'].map((name) => aroundPages(file, name));
  const text = pageText([head, body, foot].join('').replace(SPAN, '').replace(SPACE, ' '));
  return { text: [tidied(text), ...shownIn(file, [head, xml, foot].join(''))].join('\n'), looks };
}
