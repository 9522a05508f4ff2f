// How the words of a letter or a workbook look. People mark by colour who has paid, and miss that as they would a word.
import type { Looks } from './document-read.ts';
import { elements, textIn, valueIn } from './office-xml.ts';

const LOOK = /<(pStyle|highlight|shd|fgColor|color|b|i|u|strike)(\s[^>]*?)?\/?>/g;
/** Word's own pens. LibreOffice saves the same mark as the colour behind the words. */
const PENS: Readonly<Record<string, string>> = {
  ...{ yellow: 'FFFF00', green: '00FF00', cyan: '00FFFF', magenta: 'FF00FF', blue: '0000FF', red: 'FF0000' },
  ...{ darkYellow: '808000', darkGreen: '008000', darkCyan: '008080', darkMagenta: '800080' },
  ...{ darkBlue: '000080', darkRed: '800000', darkGray: '808080', lightGray: 'C0C0C0' },
};
const NAMES: Readonly<Record<string, string>> = { b: 'Bold', i: 'Italic', u: 'Underlined', strike: 'Struck' };
/** By these a line is a heading, or a point of a list. */
const STYLES = /^(?:Heading|Title|Subtitle|List|Quote)/i;
const OFF = /^(?:0|false|none)$/;
/** Black or white, or the number of one of the two. */
const NO_COLOUR = /^(?:|auto|none|[01]|6[45]|(?:..)?(?:0{6}|F{6}))$/i;

export const isColour = (colour: string): boolean => !NO_COLOUR.test(colour);
export const isHeading = (style: string): boolean => STYLES.test(style);

/** The looks that these properties of a piece of text, a cell or a font give it. */
export const looksOf = (properties: string): string[] =>
  [...properties.matchAll(LOOK)].flatMap(([, name = '', attributes = '']) => {
    const value = valueIn(attributes, '(?:w:)?val');
    if (name === 'pStyle') return isHeading(value) ? `Style:${value.toLowerCase()}` : [];
    if (NAMES[name]) return OFF.test(value) ? [] : NAMES[name];
    const named = valueIn(attributes, name === 'shd' ? 'w:fill' : '(?:w:val|rgb|theme|indexed)');
    const colour = PENS[named] ?? named;
    // A workbook names many colours as lighter ones of a few.
    return isColour(colour) ? `Colour:${colour.slice(-6)}${valueIn(attributes, 'tint')}` : [];
  });

export function addWords(found: Record<string, string>, looks: readonly string[], words: string): void {
  if (words.trim()) for (const look of new Set(looks)) found[look] = `${found[look] ?? ''}${words.trim()}\n`;
}

/** An office program that saves a table in a ready style writes that into each of its cells, too. */
const STYLED_TABLE =
  /<tbl>\s*<tblPr>\s*<tblStyle w:val="(?!(?:Table ?Grid|Table ?Normal|Normal Table)")[\s\S]*?<\/tbl>/gi;
const OF_STYLE = /<(?:b|i)(?:\s[^>]*)?\/>|<shd\s[^>]*themeFill[^>]*>/g;
const COLOURED = /<(?:color|shd)\s[^>]*>/g;
const coloursIn = (xml: string): string[] => xml.match(/\b[\dA-F]{6}\b/gi) ?? [];
/** What stands there is filled in, worked out or leads somewhere. */
const FIELD = /fldCharType="begin"[\s\S]*?fldCharType="end"/g;

/** A Russian Word calls the style "heading 1" `1` in its letters. Only in the list of styles it has one name everywhere. */
function withStyleNames(part: string, styles: string): string {
  const names = new Map(
    elements(styles, 'style').map(({ attributes, inner }) => [
      valueIn(attributes, 'w:styleId'),
      valueIn(elements(inner, 'name')[0]?.attributes ?? '', 'w:val'),
    ]),
  );
  return part.replace(/(<(?:pStyle|tblStyle) w:val=")([^"]*)/g, (_, tag, id) => tag + (names.get(id) || id));
}

function withoutStyle(table: string, styles: string): string {
  const name = valueIn(elements(table, 'tblStyle')[0]?.attributes ?? '', 'w:val');
  const style = elements(styles, 'style').find(({ inner }) => inner.includes(`<name w:val="${name}"`));
  const colours = new Set(coloursIn(style?.inner ?? ''));
  return table
    .replace(OF_STYLE, '')
    .replace(COLOURED, (tag) => (coloursIn(tag).some((colour) => colours.has(colour)) ? '' : tag));
}

/** Of these parts of a letter: its text, its heads and feet. */
export function letterLooks(parts: readonly string[], styles: string): Looks {
  const looks: Record<string, string> = {};
  const wordsIn = (xml: string) => textIn(xml.replace(/<(?:tab|br|cr)\b[^>]*>|<\/p>/g, '<t> </t>'));
  for (const part of parts) {
    const xml = withStyleNames(part, styles).replace(STYLED_TABLE, (table) => withoutStyle(table, styles));
    for (const name of ['r', 'p', 'tc'])
      for (const { inner } of elements(xml, name)) {
        const [properties] = elements(inner, `${name}Pr`);
        // A paragraph's own holds how its end looks, too.
        const own = properties?.inner.replace(name === 'r' ? '' : /<rPr>[\s\S]*?<\/rPr>/g, '') ?? '';
        addWords(looks, looksOf(own), wordsIn(inner));
      }
    const fields = [...elements(xml, 'sdt'), ...elements(xml, 'hyperlink')].map(({ inner }) => inner);
    for (const field of [...fields, ...(xml.match(FIELD) ?? [])]) addWords(looks, ['Field'], wordsIn(field));
  }
  return looks;
}
