// How the words of LibreOffice's own letters, lists and slides look. Each look has a style there, which every program names anew.

import { pageText } from '../typed-text.ts';
import { addWords, isColour, isHeading } from './document-looks.ts';
import type { Looks } from './document-read.ts';
import { elements, valueIn } from './office-xml.ts';

const LOOKS: readonly (readonly [look: string, property: RegExp])[] = [
  ['Bold', /\sfo:font-weight="(?:bold|[6-9]00)"/],
  ['Italic', /\sfo:font-style="(?:italic|oblique)"/],
  ['Underlined', /\sstyle:text-underline-style="(?!none)/],
  ['Struck', /\sstyle:text-line-through-(?:style|type)="(?!none)/],
];
const COLOUR = /\sfo:(?:background-)?color="#(\w{6})"/g;

/** A style has a parent, whose name tells whether the line is a heading. */
function looksOfStyle(names: readonly string[], properties = ''): string[] {
  const heading = names.map((name) => name.replaceAll('_20_', ' ')).find(isHeading);
  const colours = [...properties.matchAll(COLOUR)].map(([, colour = '']) => colour.toUpperCase());
  return [
    ...LOOKS.flatMap(([look, property]) => (property.test(properties) ? look : [])),
    ...colours.filter(isColour).map((colour) => `Colour:${colour}`),
    ...(heading ? [`Style:${heading.toLowerCase()}`] : []),
  ];
}

export function odfLooks(xml: string): Looks {
  const found: Record<string, string> = {};
  const styles = new Map(
    elements(xml, 'style').map(({ attributes, inner }) => {
      const names = ['style:name', 'style:parent-style-name'].map((name) => valueIn(attributes, name));
      return [names[0], looksOfStyle(names, inner)];
    }),
  );
  for (const name of ['span', 'p', 'h', 'table-cell'])
    for (const { attributes, inner } of elements(xml, name)) {
      const style = valueIn(attributes, '(?:text|table):style-name');
      // LibreOffice gives each heading its style, and many scripts leave that out.
      const heading = name === 'h' ? [`Style:heading ${valueIn(attributes, 'text:outline-level') || 1}`] : [];
      const looks = [...(styles.get(style) ?? looksOfStyle([style])), ...heading];
      if (looks.length > 0) addWords(found, looks, pageText(inner).replace(/\s+/g, ' '));
    }
  return found;
}
