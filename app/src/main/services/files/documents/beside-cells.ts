// What lies on the cells of a sheet or beside them: comments, links, photos, text boxes, joined cells. A program that moves the rows
// may leave all this where it was, beside another name.
import { withXmlSigns } from '../../../../shared/xml-signs.ts';
import { placeOf } from './cell-names.ts';
import { commentLine, onOneLine } from './document-read.ts';
import {
  elements,
  type OfficeFile,
  partsUnder,
  pictureLine,
  pictureLines,
  textIn,
  valueIn,
} from './office-xml.ts';

/** There an `&` leads a font, a size, a colour, a page number, or an `&` of the text. */
const MARGIN_CODE = /&(?:"[^"]*"|K[\dA-F]{6}|\d+|.)/g;

/** What stands above and below the cells on each printed page. */
const marginLines = (sheet: string): string[] =>
  elements(elements(sheet, 'headerFooter')[0]?.inner ?? '', '(?:odd|even|first)(?:Header|Footer)')
    .map(({ inner }) =>
      onOneLine(withXmlSigns(inner).replace(MARGIN_CODE, (code) => (code === '&&' ? '&' : ' '))),
    )
    .flatMap((text) => (text ? `(On each page:) ${text}` : []));

/** The lines that stand below the rows of this sheet. */
export function besideCells(file: OfficeFile, path: string): string[] {
  const found: { kind: string; path: string }[] = [];
  // A sheet has a drawing, that one has charts, and they may have text boxes of their own.
  const holders = new Set([path]);
  for (const holder of holders)
    for (const under of partsUnder(file, holder)) {
      found.push(under);
      if (/^(?:drawing|chart|chartUserShapes|diagramDrawing)$/.test(under.kind)) holders.add(under.path);
    }
  const listed = (kind: string, name: string) =>
    found.filter((part) => part.kind === kind).flatMap((part) => elements(file.part(part.path), name));
  const people = new Map(
    elements(file.part('xl/persons/person.xml'), 'person').map(({ attributes }) => [
      valueIn(attributes, 'id'),
      valueIn(attributes, 'displayName'),
    ]),
  );
  const threads = listed('threadedComment', 'threadedComment').map(({ attributes, inner }) => ({
    cell: valueIn(attributes, 'ref'),
    text: withXmlSigns(elements(inner, 'text')[0]?.inner ?? ''),
    author: people.get(valueIn(attributes, 'personId')),
  }));
  const threaded = new Set(threads.map(({ cell }) => cell));
  const authors = listed('comments', 'author').map(({ inner }) => withXmlSigns(inner));
  const notes = listed('comments', 'comment')
    .map(({ attributes, inner }) => ({
      cell: valueIn(attributes, 'ref'),
      text: textIn(inner),
      author: authors[+valueIn(attributes, 'authorId')],
    }))
    // For older programs a note repeats the whole thread.
    .filter(({ cell }) => !threaded.has(cell));
  const boxes = [...holders]
    .slice(1)
    .map((holder) => file.part(holder))
    .flatMap((xml) => [...elements(xml, 'txBody'), ...elements(xml, 'rich')])
    .map(({ inner }) =>
      onOneLine(
        elements(inner, 'p')
          .map((line) => textIn(line.inner))
          .join(' '),
      ),
    );
  const sheet = file.part(path);
  return [
    ...[...notes, ...threads].map(({ cell, text, author }) => commentLine(cell, text, author)),
    ...boxes.filter(Boolean).map((text) => `(Text box:) ${text}`),
    ...pictureLines(file, [...holders]),
    // Small ones may stand in the cells themselves.
    ...elements(sheet, 'sparklineGroup').map(() => '(Chart)'),
    ...marginLines(sheet),
  ];
}

type Attached = readonly [row: number, column: number, what: string];

function linksOn(file: OfficeFile, path: string): Attached[] {
  const targets = new Map(partsUnder(file, path).map(({ id, target }) => [id, target]));
  return elements(file.part(path), 'hyperlink').map(({ attributes }) => [
    ...placeOf(valueIn(attributes, 'ref')),
    targets.get(valueIn(attributes, '\\w+:id')) ?? valueIn(attributes, 'location'),
  ]);
}

const picturesOn = (file: OfficeFile, path: string): Attached[] =>
  partsUnder(file, path)
    .filter(({ kind }) => kind === 'drawing')
    .flatMap((drawing) => {
      const images = new Map(partsUnder(file, drawing.path).map((part) => [part.id, part.path]));
      return elements(file.part(drawing.path), '(?:twoCell|oneCell)Anchor').flatMap(
        ({ inner }): Attached[] => {
          const [blip] = elements(inner, 'blip');
          const image = images.get(valueIn(blip?.attributes ?? '', '\\w+:embed'));
          const [row = 0, column = 0] = ['row', 'col'].map((name) => Number(elements(inner, name)[0]?.inner));
          return image ? [[row + 1, column, pictureLine(file, image)]] : [];
        },
      );
    });

const joinedOn = (sheet: string): Attached[] =>
  elements(sheet, 'mergeCell').map(({ attributes }) => {
    const [first = '', last = first] = valueIn(attributes, 'ref').split(':');
    const [[top, left], [bottom, right]] = [placeOf(first), placeOf(last)];
    return [top, left, `${right - left + 1} × ${bottom - top + 1} cells`];
  });

/** Puts behind the words of each cell what lies on it: "uitkyk mail [mailto:uitkyk@post.example]". */
export function attach(file: OfficeFile, path: string, cells: string[][]): void {
  for (const [row, column, what] of [
    ...linksOn(file, path),
    ...picturesOn(file, path),
    ...joinedOn(file.part(path)),
  ]) {
    const words = cells[row]?.[column] ?? '';
    // A formula is compared as it stands.
    if (words.startsWith('=')) continue;
    cells[row] ??= [];
    cells[row][column] = `${words} [${what}]`.trim();
  }
}
