// The words of LibreOffice's own letters, lists and slides.
import type { DocumentRead } from './document-looks.ts';
import { odfLooks } from './odf-looks.ts';
import { odsCells } from './ods-cells.ts';
import { elements, type OfficeFile, officeFile, pictureLine } from './office-xml.ts';
import type { Reading } from './read-xlsx.ts';
import { pageText } from './typed-text.ts';

/** Where only people's work counts a formula stands as such: what it works out is nobody's. */
const FORMULA = /(<table-cell\s[^>]*formula="[^"=]*(=[^"]*)"[^>]*>)[\s\S]*?(?=<\/table-cell>)/g;
/** Of those behind the last column there are thousands. */
const EMPTY_CELLS = /<table-cell\b(?:[^>]*columns-repeated="(\d+)")?[^>]*\/>/g;
const EMPTY_MAX = 50;
const SHEET = /<table\b[^>]*\stable:name="([^"]*)"[^>]*>/g;

/** LibreOffice writes equal neighbours once. To the end of the sheet they are empty. */
const REPEATED = ['cell', 'row'].map(
  (name) =>
    new RegExp(`<table-${name}\\s[^>]*-repeated="(\\d{1,3})"[^>]*(?<!/)>[\\s\\S]*?</table-${name}>`, 'g'),
);
const withRepeated = (xml: string): string =>
  REPEATED.reduce((read, form) => read.replace(form, (all, count) => all.repeat(Number(count))), xml);

const COMMENT = /<annotation(?:\s[^>]*)?>([\s\S]*?)<\/annotation>/g;
function commentIn(_: string, inner: string): string {
  const [by, words] = ['creator', 'p'].map((name) => elements(inner, name).map((each) => each.inner));
  return ` (Comment${by?.[0] ? ` by ${by[0]}` : ''}: ${words?.join(' ')}) `;
}

const SHOWN = /<(?:image|object)\s[^>]*xlink:href="(?:\.\/)?((?:Pictures\/|Object )[^"]*)"/g;
const shownIn = (file: OfficeFile, xml: string): string[] =>
  [...xml.matchAll(SHOWN)].flatMap(([, path = '']) => {
    if (path.startsWith('Pictures/')) return pictureLine(file, path);
    return file.part(`${path}/content.xml`).includes('<chart') ? '(Chart)' : [];
  });

/** `header` or `footer`. Left pages and the first one may have their own. */
function aroundPages(file: OfficeFile, name: string): string {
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

export function extractOdf(bytes: Buffer, { isForHands = false }: Reading): DocumentRead {
  const file = officeFile(bytes);
  const xml = file.part('content.xml').replace(COMMENT, commentIn);
  const body = withRepeated(xml.slice(xml.indexOf('<body')));
  const isBook = body.includes('<spreadsheet');
  const cells = isForHands
    ? body.replace(FORMULA, (_, cell, formula) => cell + formula.replace(/\[[^\]]*\]/g, '…'))
    : body
        .replace(EMPTY_CELLS, (_, count = 1) =>
          '<table-cell></table-cell>'.repeat(Math.min(count, EMPTY_MAX)),
        )
        .replace(SHEET, (table, name) => (isBook ? `<p># ${name}</p>` : table));
  // Those of a sheet only name it, and number the pages.
  const [head, foot] = isBook ? [] : ['header', 'footer'].map((name) => aroundPages(file, name));
  const text = pageText([head, cells, foot].join('').replace(/\s+|<(?:s|tab|line-break)\b[^>]*>/g, ' '));
  return {
    text: [isForHands ? text : tidied(text), ...shownIn(file, [head, xml, foot].join(''))].join('\n'),
    looks: odfLooks(xml),
    ...(isBook && { cells: odsCells(xml) }),
  };
}
