// What the readers of Word and Excel files have in common: their parts, which are XML, and the pictures that these show.
import { posix } from 'node:path';
import type JSZip from 'jszip';
import { withXmlSigns } from '../../../shared/xml-signs.ts';

/** A list may have a million cells, and each is asked for the same few names. */
const forms = new Map<string, RegExp>();

export function valueIn(attributes: string, name: string): string {
  const form = forms.get(name) ?? new RegExp(`(?:^|\\s)${name}="([^"]*)"`);
  forms.set(name, form);
  return withXmlSigns(form.exec(attributes)?.[1] ?? '');
}

/** The elements of that name, none of which holds another of them, as they are asked for. */
export function* eachElement(xml: string, name: string) {
  const form = new RegExp(`<${name}(\\s[^>]*?)?(?:/>|>([\\s\\S]*?)</${name}>)`, 'g');
  for (const [, attributes = '', inner = ''] of xml.matchAll(form)) yield { attributes, inner };
}

export const elements = (xml: string, name: string) => [...eachElement(xml, name)];

/** All pieces of a text, but not how Japanese signs are read aloud. */
export const textIn = (xml: string): string =>
  elements(xml.replace(/<rPh\b[\s\S]*?<\/rPh>/g, ''), 't')
    .map(({ inner }) => withXmlSigns(inner))
    .join('');

/** The XML of one part of the file. Some programs put a prefix before each name. */
export const partOf = async (zip: JSZip, path: string): Promise<string> =>
  ((await zip.file(path)?.async('string')) ?? '').replace(/<(\/?)\w+:(?=\w)/g, '<$1');

/** The parts that belong to this one. */
export async function partsUnder(zip: JSZip, path: string) {
  const { dir, base } = posix.parse(path);
  return elements(await partOf(zip, `${dir}/_rels/${base}.rels`), 'Relationship').map(({ attributes }) => ({
    id: valueIn(attributes, 'Id'),
    kind: posix.basename(valueIn(attributes, 'Type')),
    path: posix.resolve('/', dir, valueIn(attributes, 'Target')).slice(1),
  }));
}

/** By these a part names what it shows in its place. */
const SHOWS = /\s\w+:(?:embed|id|link)="([^"]*)"/g;

/** Circles, arrows and lines with which people mark something. What is written in one is told by itself. */
const shapeLines = (xml: string): string[] =>
  ['sp', 'cxnSp', 'wsp']
    .flatMap((kind) => elements(xml, kind))
    .filter(({ inner }) => !textIn(inner).trim())
    .map(({ inner }) => {
      const [, name = ''] = /<cNvPr\s[^>]*?name="([^"()]+)"/.exec(inner) ?? [];
      return name ? `(Shape, ${withXmlSigns(name)})` : '(Shape)';
    });

export async function pictureLine(zip: JSZip, path: string): Promise<string> {
  const { length = 0 } = (await zip.file(path)?.async('uint8array')) ?? {};
  return `(Picture, ${(length / 1024).toFixed(1)} KB)`;
}

/**
 * A line for each picture, so that the lines of two states tell that one went or took another's place, though nobody reads
 * what it shows. A chart's figures stand in its cells. Only what these parts still show counts: a program that takes a
 * picture out of a letter may leave its file there.
 */
export async function pictureLines(zip: JSZip, holders: readonly string[]): Promise<string[]> {
  const lines = holders.map(async (holder) => {
    const under = new Map((await partsUnder(zip, holder)).map((part) => [part.id, part]));
    // Word writes some pictures twice, the second time for old programs.
    const xml = (await partOf(zip, holder)).replace(/<Fallback>[\s\S]*?<\/Fallback>/g, '');
    const shown = [...xml.matchAll(SHOWS)].map(async ([, id = '']) => {
      const { kind = '', path = '' } = under.get(id) ?? {};
      if (/^chart(?:Ex)?$/.test(kind)) return '(Chart)';
      return kind === 'image' ? pictureLine(zip, path) : [];
    });
    return [...(await Promise.all(shown)).flat(), ...shapeLines(xml)];
  });
  return (await Promise.all(lines)).flat();
}
