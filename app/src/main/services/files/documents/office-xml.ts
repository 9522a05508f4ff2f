// What the readers of Word, Excel and LibreOffice files have in common: their parts, which are XML, and the pictures that these
// show.
import { posix } from 'node:path';
import { withXmlSigns } from '../../../../shared/xml-signs.ts';
import { zipEntries } from '../../../core/zip-entries.ts';

/** No text can be longer. Who reads so much is ended before. */
const PART_MAX_BYTES = 2 ** 29 - 24;

/** Throws for what is no such file. */
export function officeFile(bytes: Buffer) {
  const entries = new Map(Array.from(zipEntries(bytes), (entry) => [entry.name, entry]));
  const read = new Map<string, string>();
  /** One part as it stands there. Empty where there is none. */
  const written = (path: string): string => entries.get(path)?.read(PART_MAX_BYTES)?.toString() ?? '';
  return {
    written,
    /** The XML of one part. Some programs put a prefix before each name. */
    part(path: string): string {
      const xml = read.get(path) ?? written(path).replace(/<(\/?)\w+:(?=\w)/g, '<$1');
      read.set(path, xml);
      return xml;
    },
    named: (form: RegExp): string[] => [...entries.keys()].filter((name) => form.test(name)),
    sizeOf: (path: string): number => entries.get(path)?.size ?? 0,
    checksumOf: (path: string): number => entries.get(path)?.checksum ?? 0,
  };
}

export type OfficeFile = ReturnType<typeof officeFile>;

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

/** The parts that belong to this one. */
export function partsUnder(file: OfficeFile, path: string) {
  const { dir, base } = posix.parse(path);
  return elements(file.part(`${dir}/_rels/${base}.rels`), 'Relationship').map(({ attributes }) => {
    const target = valueIn(attributes, 'Target');
    return {
      id: valueIn(attributes, 'Id'),
      kind: posix.basename(valueIn(attributes, 'Type')),
      path: posix.resolve('/', dir, target).slice(1),
      /** As it is written there: a link leads elsewhere. */
      target,
    };
  });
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

export const pictureLine = (file: OfficeFile, path: string): string =>
  `(Picture, ${(file.sizeOf(path) / 1024).toFixed(1)} KB)`;

/** The pictures and charts that a part shows, each with its place in the XML. */
function shownBy(file: OfficeFile, holder: string) {
  const under = new Map(partsUnder(file, holder).map((part) => [part.id, part]));
  // Word writes some pictures twice, the second time for old programs.
  const xml = file.part(holder).replace(/<Fallback>[\s\S]*?<\/Fallback>/g, '');
  const shown = [...xml.matchAll(SHOWS)].flatMap(({ 1: id = '', index }) => {
    const part = under.get(id);
    return part && /^(?:image|chart(?:Ex)?)$/.test(part.kind) ? { ...part, index } : [];
  });
  return { xml, shown };
}

/**
 * A line for each picture, so that the lines of two states tell that one went or took another's place, though nobody reads
 * what it shows. A chart's figures stand in its cells. Only what these parts still show counts: a program that takes a
 * picture out of a letter may leave its file there.
 */
export const pictureLines = (file: OfficeFile, holders: readonly string[]): string[] =>
  holders.flatMap((holder) => {
    const { xml, shown } = shownBy(file, holder);
    const lines = shown.map(({ kind, path }) => (kind === 'image' ? pictureLine(file, path) : '(Chart)'));
    return [...lines, ...shapeLines(xml)];
  });

/** The same by their bytes, each behind the number of letters in front of it. */
export const picturesAmongWords = (file: OfficeFile, holders: readonly string[]): string[] =>
  holders.flatMap((holder) => {
    const { xml, shown } = shownBy(file, holder);
    let [from, letters] = [0, 0];
    return shown.map(({ path, index }) => {
      letters += textIn(xml.slice(from, index)).length;
      from = index;
      return `${letters} ${file.checksumOf(path)}`;
    });
  });
