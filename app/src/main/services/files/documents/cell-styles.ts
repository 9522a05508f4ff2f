// What the styles of a workbook make of its cells: whether a number is a day, and how it all looks.
import { looksOf } from './document-looks.ts';
import { elements, textIn, valueIn } from './office-xml.ts';

/** Quoted letters, colours, escaped signs and gaps as wide as a letter say nothing of what the number is. */
const NO_FORM = /"[^"]*"|\[[^\]]*\]|[\\_*]./g;

const listed = (styles: string, group: string, name: string) =>
  elements(elements(styles, group)[0]?.inner ?? '', name);

/** For each style of a cell. */
export function cellStyles(styles: string) {
  const forms = new Map(
    listed(styles, 'numFmts', 'numFmt').map(({ attributes }) => [
      valueIn(attributes, 'numFmtId'),
      valueIn(attributes, 'formatCode').replace(NO_FORM, ''),
    ]),
  );
  const looksIn = (name: string) => listed(styles, `${name}s`, name).map(({ inner }) => looksOf(inner));
  const [fonts, fills] = [looksIn('font'), looksIn('fill')];
  const sizes = listed(styles, 'fonts', 'font').map(({ inner }) =>
    valueIn(elements(inner, 'sz')[0]?.attributes ?? '', 'val'),
  );
  const borders = listed(styles, 'borders', 'border').map(({ inner }) => /\sstyle="(?!none")/.test(inner));
  return listed(styles, 'cellXfs', 'xf').map(({ attributes }) => {
    const [id, font, fill] = ['numFmtId', 'fontId', 'fillId'].map((name) => valueIn(attributes, name)) as [
      string,
      string,
      string,
    ];
    const form = forms.get(id);
    return {
      isDate:
        form === undefined ? (+id >= 14 && +id <= 22) || (+id >= 45 && +id <= 47) : /[dmyhs]/i.test(form),
      /** A number is filled up to so many with zeros. */
      digits: /^0+$/.test(form ?? '') ? (form ?? '').length : 0,
      looks: [...(fonts[+font] ?? []), ...(fills[+fill] ?? [])],
      /** Of its font, where that isn't the workbook's own. Scripts leave out its name, and each office program writes another. */
      size: sizes[+font] === sizes[0] ? '' : (sizes[+font] ?? ''),
      hasBorder: borders[+valueIn(attributes, 'borderId')] === true,
    };
  });
}

type Marked = readonly (readonly [looks: string[], words: string])[];
const PLAIN: Marked = [];

/** Of the words in a cell those that look otherwise than the others there. */
export function markedWords(cell: string): Marked {
  if (!cell.includes('<rPr')) return PLAIN;
  const pieces = elements(cell, 'r').map(
    ({ inner }) => [looksOf(elements(inner, 'rPr')[0]?.inner ?? ''), textIn(inner)] as const,
  );
  const isOfAll = (look: string) => pieces.every(([looks]) => looks.includes(look));
  return pieces.map(([looks, words]) => [looks.filter((look) => !isOfAll(look)), words]);
}
