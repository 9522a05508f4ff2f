// An Excel workbook as text: each sheet under its name, a row on each line, its cells parted by tabs.
// Below its rows stands what people have put on and beside the cells: comments, text boxes, pictures.
import JSZip from 'jszip';
import { withXmlSigns } from '../../../shared/xml-signs.ts';
import { attach } from './attached-cells.ts';
import { columnOf, nameOf } from './cell-names.ts';
import { DOC_TEXT_MAX_CHARS } from './doc-limits.ts';
import { addWords, type DocumentRead, looksOf } from './document-looks.ts';
import { eachElement, elements, partOf, partsUnder, pictureLines, textIn, valueIn } from './office-xml.ts';
import { layoutReader } from './sheet-layout.ts';

const DAY_MS = 86_400_000;
/** Days from the first day that Excel counts to 1970. */
const DAYS_TO_1970 = 25_569;
const DAYS_TO_1904 = 1462;
const EMPTY_ROWS = 50;
const COLUMNS_MAX = 100;
/** The end of the year 9999. */
const LAST_DAY = 2_958_466;
/** Quoted letters, colours, escaped signs and gaps as wide as a letter say nothing of what the number is. */
const NO_FORM = /"[^"]*"|\[[^\]]*\]|[\\_*]./g;

export const onOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Excel begins a note with its author's name. */
export function commentLine(place: string, text: string, author = ''): string {
  const by = author.trim() && !text.startsWith(author) ? ` by ${author}` : '';
  return `(Comment on ${place}${by}:) ${onOneLine(text)}`;
}

/** For each style of a cell whether its number is a day or a time. */
function datesByStyle(styles: string): boolean[] {
  const own = new Map(
    elements(styles, 'numFmt').map(({ attributes }) => [
      valueIn(attributes, 'numFmtId'),
      /[dmyhs]/i.test(valueIn(attributes, 'formatCode').replace(NO_FORM, '')),
    ]),
  );
  return elements(elements(styles, 'cellXfs')[0]?.inner ?? '', 'xf').map(({ attributes }) => {
    const id = valueIn(attributes, 'numFmtId');
    return own.get(id) ?? ((+id >= 14 && +id <= 22) || (+id >= 45 && +id <= 47));
  });
}

/** For each style of a cell how it looks. */
function looksByStyle(styles: string): string[][] {
  const listed = (name: string) =>
    elements(elements(styles, `${name}s`)[0]?.inner ?? '', name).map(({ inner }) => looksOf(inner));
  const [fonts, fills] = [listed('font'), listed('fill')];
  return elements(elements(styles, 'cellXfs')[0]?.inner ?? '', 'xf').map(({ attributes }) =>
    [fonts[+valueIn(attributes, 'fontId')], fills[+valueIn(attributes, 'fillId')]].flatMap(
      (looks = []) => looks,
    ),
  );
}

/** Of the words in a cell those that look otherwise than the others there. */
function markedWords(cell = ''): (readonly [looks: string[], words: string])[] {
  if (!cell.includes('<rPr')) return [];
  const pieces = elements(cell, 'r').map(
    ({ inner }) => [looksOf(elements(inner, 'rPr')[0]?.inner ?? ''), textIn(inner)] as const,
  );
  const isOfAll = (look: string) => pieces.every(([looks]) => looks.includes(look));
  return pieces.map(([looks, words]) => [looks.filter((look) => !isOfAll(look)), words]);
}

/** Excel writes 421.4 as 421.39999999999998, and shows no more than fifteen digits. */
function numberText(value: string): string {
  const shown = Number(Number(value).toPrecision(15));
  return /[.e]/i.test(value) && !Number.isNaN(shown) ? String(shown) : value;
}

function dateText(days: number): string {
  const [day = '', time = ''] = new Date(Math.round((days - DAYS_TO_1970) * DAY_MS)).toISOString().split('T');
  const clock = time.slice(0, 5);
  return days < 1 ? clock : clock === '00:00' ? day : `${day} ${clock}`;
}

/** Stands for a sheet whose rows are the names of the workbook, each with its cells. No real one is called so. */
export const NAMES = '';

const CELL = /(\$?)\b([A-Z]{1,3})(\$?)(\d+)\b(?!\()/g;

/** The cells that a formula names, by how far away they are. */
export const byDistance = (formula: string, column: number, row: number): string =>
  formula.replace(CELL, (_, holdsColumn, letters, holdsRow, number) => {
    const at = columnOf(letters);
    return `[${holdsColumn ? `$${at}` : at - column},${holdsRow ? `$${number}` : number - row}]`;
  });

/** A formula is the same in each row down which it is filled, and some programs write it only in the first. */
function formulaReader() {
  const shared = new Map<string, string>();
  return ({ attributes, inner }: { attributes: string; inner: string }, column: number, row: number) => {
    const group = valueIn(attributes, 'si');
    if (!inner && group) return shared.get(group) ?? '';
    const formula = byDistance(`=${withXmlSigns(inner)}`, column, row);
    if (group) shared.set(group, formula);
    return formula;
  };
}

/** There an `&` leads a font, a size, a colour, a page number, or an `&` of the text. */
const MARGIN_CODE = /&(?:"[^"]*"|K[\dA-F]{6}|\d+|.)/g;

/** What stands above and below the cells on each printed page. */
const marginLines = (sheet: string): string[] =>
  elements(elements(sheet, 'headerFooter')[0]?.inner ?? '', '(?:odd|even|first)(?:Header|Footer)')
    .map(({ inner }) =>
      onOneLine(withXmlSigns(inner).replace(MARGIN_CODE, (code) => (code === '&&' ? '&' : ' '))),
    )
    .flatMap((text) => (text ? `(On each page:) ${text}` : []));

async function besideCells(zip: JSZip, sheet: string): Promise<string[]> {
  const found: { kind: string; path: string }[] = [];
  // A sheet has a drawing, that one has charts, and they may have text boxes of their own.
  const holders = new Set([sheet]);
  for (const holder of holders)
    for (const under of await partsUnder(zip, holder)) {
      found.push(under);
      if (/^(?:drawing|chart|chartUserShapes|diagramDrawing)$/.test(under.kind)) holders.add(under.path);
    }
  const textsOf = async (kind: string, name: string) => {
    const parts = found.filter((one) => one.kind === kind).map(({ path }) => partOf(zip, path));
    return (await Promise.all(parts)).flatMap((xml) => elements(xml, name));
  };
  const people = new Map(
    elements(await partOf(zip, 'xl/persons/person.xml'), 'person').map(({ attributes }) => [
      valueIn(attributes, 'id'),
      valueIn(attributes, 'displayName'),
    ]),
  );
  const threads = (await textsOf('threadedComment', 'threadedComment')).map(({ attributes, inner }) => ({
    cell: valueIn(attributes, 'ref'),
    text: withXmlSigns(elements(inner, 'text')[0]?.inner ?? ''),
    author: people.get(valueIn(attributes, 'personId')),
  }));
  const threaded = new Set(threads.map(({ cell }) => cell));
  const authors = (await textsOf('comments', 'author')).map(({ inner }) => withXmlSigns(inner));
  const notes = (await textsOf('comments', 'comment'))
    .map(({ attributes, inner }) => ({
      cell: valueIn(attributes, 'ref'),
      text: textIn(inner),
      author: authors[+valueIn(attributes, 'authorId')],
    }))
    // For older programs a note repeats the whole thread.
    .filter(({ cell }) => !threaded.has(cell));
  const drawn = await Promise.all([...holders].slice(1).map((path) => partOf(zip, path)));
  const boxes = drawn
    .flatMap((xml) => [...elements(xml, 'txBody'), ...elements(xml, 'rich')])
    .map(({ inner }) =>
      onOneLine(
        elements(inner, 'p')
          .map((line) => textIn(line.inner))
          .join(' '),
      ),
    );
  return [
    ...[...notes, ...threads].map(({ cell, text, author }) => commentLine(cell, text, author)),
    ...boxes.filter(Boolean).map((text) => `(Text box:) ${text}`),
    ...(await pictureLines(zip, [...holders])),
  ];
}

/** What a formula works out is nobody's work, and each row that comes above moves the cells that it names. */
const withoutCells = (formula: string): string => formula.replace(/\[[^\]]*\]/g, '…');

/** They hold for the cells that they name, and for no new row below these. */
const RULES = { 'A rule for colours': 'conditionalFormatting', 'A drop-down list': 'dataValidation' };

/** What formulas call by a name, ranges that people have named and whole tables, and what the charts show. */
async function namedCells(zip: JSZip, workbook: string, sheets: ReadonlyMap<string, string>) {
  const found = elements(workbook, 'definedName').map(({ attributes, inner }) => ({
    name: valueIn(attributes, 'name').replace('_xlnm.Print_Area', 'What is printed'),
    inner,
  }));
  for (const { attributes } of elements(workbook, 'sheet')) {
    const sheet = valueIn(attributes, 'name').replaceAll("'", "''");
    const place = sheets.get(valueIn(attributes, '\\w+:id')) ?? '';
    const rules = await partOf(zip, place);
    for (const [name, element] of Object.entries(RULES))
      for (const rule of elements(rules, element))
        for (const range of valueIn(rule.attributes, 'sqref').split(' '))
          found.push({ name, inner: `'${sheet}'!${range}` });
    for (const { kind, path } of await partsUnder(zip, place)) {
      if (kind === 'drawing')
        for (const under of await partsUnder(zip, path))
          for (const { inner } of under.kind === 'chart' ? elements(await partOf(zip, under.path), 'f') : [])
            found.push({ name: `A chart in ${sheet}`, inner });
      if (kind === 'table')
        for (const table of elements(await partOf(zip, path), 'table'))
          found.push({
            name: valueIn(table.attributes, 'name'),
            inner: `'${sheet}'!${valueIn(table.attributes, 'ref')}`,
          });
    }
  }
  for (const { kind, path } of await partsUnder(zip, 'xl/workbook.xml'))
    if (kind === 'pivotCacheDefinition')
      for (const { attributes } of elements(await partOf(zip, path), 'worksheetSource'))
        if (valueIn(attributes, 'ref'))
          found.push({
            name: 'A pivot table',
            inner: `'${valueIn(attributes, 'sheet').replaceAll("'", "''")}'!${valueIn(attributes, 'ref')}`,
          });
  return (
    found
      // Excel keeps its own there, too.
      .filter(({ name }) => !name.startsWith('_xlnm.'))
      .map(({ name, inner }, at) => [name, byDistance(`=${withXmlSigns(inner)}`, 1, at)])
  );
}

/** "300 000,50", "R 99" or "05.04.2027", which no formula counts. Whoever wants such a text types `'99`. */
const TEXT_NUMBER = /^\D{0,4}\d[\d\s.,:'’/-]*\D{0,5}$/;

function hiddenIn(sheet: string): Set<number> {
  const columns = elements(sheet, 'col').filter(({ attributes }) =>
    /^(?:1|true)$/.test(valueIn(attributes, 'hidden')),
  );
  return new Set(
    columns.flatMap(({ attributes }) => {
      const [first, last] = [+valueIn(attributes, 'min') - 1, +valueIn(attributes, 'max')];
      return Array.from({ length: Math.min(last, COLUMNS_MAX) - first }, (_, at) => first + at);
    }),
  );
}

export interface Reading {
  /** A state of it with which it is compared. */
  readonly earlier?: DocumentRead | undefined;
  /** Only what people do in it counts. */
  readonly isForHands?: boolean;
}

export async function extractXlsx(
  bytes: Buffer,
  { earlier, isForHands = false }: Reading = {},
): Promise<DocumentRead> {
  const zip = await JSZip.loadAsync(bytes);
  const part = (path: string) => partOf(zip, path);
  const workbook = await part('xl/workbook.xml');
  if (!workbook) throw new Error('no workbook');
  const strings = elements(await part('xl/sharedStrings.xml'), 'si').map(({ inner }) => inner);
  const shared = strings.map(textIn);
  const styles = await part('xl/styles.xml');
  const [isDate, looksOfStyle] = [datesByStyle(styles), looksByStyle(styles)];
  const looks: Record<string, string> = {};
  const places: Record<string, string> = {};
  const ofSheets: Record<string, string> = {};
  const widths: Record<string, number> = {};
  const layoutOf = isForHands ? layoutReader(styles) : undefined;
  const rows = new Map<string, string>();
  const cellsOfSheets = new Map<string, string[][]>();
  const startsIn1904 = /<workbookPr\b[^>]*date1904="(?:1|true)"/.test(workbook);
  const sheets = new Map((await partsUnder(zip, 'xl/workbook.xml')).map(({ id, path }) => [id, path]));

  function cellText(attributes: string, inner: string, formula = ''): string {
    const kind = valueIn(attributes, 't');
    if (kind === 'inlineStr') return textIn(inner);
    const value = withXmlSigns(elements(inner, 'v')[0]?.inner ?? '');
    // A script has written it, and no office program has worked it out yet.
    if (!value) return formula ? `=${withXmlSigns(formula)}` : '';
    if (kind === 's') return shared[+value] ?? '';
    if (kind === 'b') return value === '1' ? 'TRUE' : 'FALSE';
    if (kind && kind !== 'n') return value;
    const days = +value + (startsIn1904 ? DAYS_TO_1904 : 0);
    const isDay = isDate[+valueIn(attributes, 's')] && days >= 0 && days < LAST_DAY;
    return isDay ? dateText(days) : numberText(value);
  }

  const texts: string[] = [];
  let length = 0;
  for (const { attributes } of elements(workbook, 'sheet')) {
    const place = sheets.get(valueIn(attributes, '\\w+:id')) ?? '';
    const sheet = await part(place);
    const beside = await besideCells(zip, place);
    const commented = new Set(beside.map((line) => /^\(Comment on (\w+)/.exec(line)?.[1]));
    const formulaOf = formulaReader();
    const typedRows: string[][] = [];
    const hiddenColumns = hiddenIn(sheet);
    let last = 0;
    const lines: string[] = [];
    for (const { attributes: row, inner } of eachElement(sheet, 'row')) {
      // Whoever counts the lines finds the row that the person means.
      const number = +valueIn(row, 'r') || last + 1;
      const cells: string[] = [];
      const typed: string[] = [];
      const marks: [at: number, looks: string[]][] = [];
      const isHidden = /^(?:1|true)$/.test(valueIn(row, 'hidden'));
      for (const cell of elements(inner, 'c')) {
        const ref = valueIn(cell.attributes, 'r');
        const column = columnOf(ref);
        const at = column < 0 ? cells.length : column;
        const [formula] = cell.inner.includes('<f') ? elements(cell.inner, 'f') : [];
        cells[at] = cellText(cell.attributes, cell.inner, formula?.inner).replace(/\s+/g, ' ');
        const kind = valueIn(cell.attributes, 't');
        const isText = /^(?:s|str|inlineStr)$/.test(kind);
        const written = kind === 's' ? strings[+(elements(cell.inner, 'v')[0]?.inner ?? -1)] : cell.inner;
        if (isText) for (const [own, words] of markedWords(written)) addWords(looks, own, words);
        const asTyped = isText && TEXT_NUMBER.test(cells[at]) ? `'${cells[at]}` : cells[at];
        typed[at] = formula ? formulaOf(formula, at, number) : asTyped;
        if (isForHands && formula) {
          cells[at] = withoutCells(typed[at]);
          continue;
        }
        const own = [
          ...(formula ? ['Formula'] : []),
          ...(commented.has(ref) ? ['Comment'] : []),
          // The first cells tell whose row it is, and the head whose column.
          ...((isHidden && marks.length < 2) || (cells[at] && hiddenColumns.delete(at)) ? ['Hidden'] : []),
        ];
        marks.push([at, [...(looksOfStyle[+valueIn(cell.attributes, 's')] ?? []), ...own]]);
      }
      // One program writes empty cells at a row's end, and the next one leaves them out.
      const read = Array.from(cells, (cell = '') => cell)
        .join('\t')
        .trimEnd();
      if (!read) continue;
      typedRows[number] = typed;
      const key = typed.join('\t');
      // A script saves its formulas without the figures that they give, and an office program adds these.
      const known = earlier?.rows?.get(key) ?? read;
      const line = /(?:^|\t)=/.test(`${known}\t${read}`) ? known : read;
      if (key !== cells.join('\t')) rows.set(key, line);
      const words = line.split('\t');
      for (const [at, all] of marks) {
        addWords(looks, all, words[at] ?? '');
        if (words[at]) addWords(places, all, `${texts.length}:${number}:${at}`);
      }
      const empty = Math.max(number - last - 1, 0);
      last = number;
      if (empty > EMPTY_ROWS) lines.push(`(Row ${number}:)`, line);
      else lines.push(...Array<string>(empty).fill(''), line);
      length += line.length;
      // It will be refused, and the rest would take long.
      if (length > DOC_TEXT_MAX_CHARS) break;
    }
    const name = valueIn(attributes, 'name');
    if (!isForHands) await attach(zip, place, sheet, typedRows);
    cellsOfSheets.set(name, typedRows);
    // Cells may take their colour by a rule, or their words from a list.
    if (/<cfRule\b/.test(sheet)) addWords(ofSheets, ['Colour'], name);
    if (/<dataValidation\b/.test(sheet)) addWords(ofSheets, ['Field'], name);
    for (const { attributes: column } of elements(sheet, 'col'))
      if (!/^(?:|0|false)$/.test(valueIn(column, 'customWidth')))
        for (let at = +valueIn(column, 'min'); at <= Math.min(+valueIn(column, 'max'), COLUMNS_MAX); at += 1)
          widths[`Layout:${name}, ${nameOf(at)}`] = +valueIn(column, 'width');
    const names = elements(workbook, 'definedName').map((each) => each.attributes);
    const own = names.filter((each) => valueIn(each, 'localSheetId') === String(texts.length));
    Object.assign(
      widths,
      layoutOf?.(
        name,
        sheet,
        own.map((each) => valueIn(each, 'name')),
      ),
    );
    const isLaidOut = isForHands ? /<mergeCell\b/ : /<(?:col|pane|autoFilter|mergeCell)\b/;
    if (isLaidOut.test(sheet)) addWords(ofSheets, ['Layout'], name);
    // Small ones may stand in the cells themselves.
    const charts = elements(sheet, 'sparklineGroup').map(() => '(Chart)');
    texts.push([`# ${name}`, ...lines, ...beside, ...charts, ...marginLines(sheet)].join('\n'));
  }
  cellsOfSheets.set(NAMES, await namedCells(zip, workbook, sheets));
  return { text: texts.join('\n\n'), looks, places, rows, ofSheets, widths, cells: cellsOfSheets };
}
