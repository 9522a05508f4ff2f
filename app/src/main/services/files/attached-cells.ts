// What lies on the cells of a sheet and not in them: where a link leads, a photo, joined cells. A program that moves the rows may
// leave all this where it was, beside another name.
import { posix } from 'node:path';
import type JSZip from 'jszip';
import { placeOf } from './cell-names.ts';
import { elements, partOf, partsUnder, pictureLine, valueIn } from './office-xml.ts';

type Attached = readonly [row: number, column: number, what: string];

async function linksOn(zip: JSZip, path: string, sheet: string): Promise<Attached[]> {
  const { dir, base } = posix.parse(path);
  const targets = new Map(
    elements(await partOf(zip, `${dir}/_rels/${base}.rels`), 'Relationship').map(({ attributes }) => [
      valueIn(attributes, 'Id'),
      valueIn(attributes, 'Target'),
    ]),
  );
  return elements(sheet, 'hyperlink').map(({ attributes }) => [
    ...placeOf(valueIn(attributes, 'ref')),
    targets.get(valueIn(attributes, '\\w+:id')) ?? valueIn(attributes, 'location'),
  ]);
}

async function picturesOn(zip: JSZip, path: string): Promise<Attached[]> {
  const drawings = (await partsUnder(zip, path)).filter(({ kind }) => kind === 'drawing');
  const found = drawings.map(async (drawing) => {
    const images = new Map((await partsUnder(zip, drawing.path)).map((part) => [part.id, part.path]));
    const anchors = elements(await partOf(zip, drawing.path), '(?:twoCell|oneCell)Anchor');
    return anchors.map(async ({ inner }): Promise<Attached[]> => {
      const [blip] = elements(inner, 'blip');
      const image = images.get(valueIn(blip?.attributes ?? '', '\\w+:embed'));
      const [row, column] = ['row', 'col'].map((name) => Number(elements(inner, name)[0]?.inner));
      return image ? [[(row ?? 0) + 1, column ?? 0, await pictureLine(zip, image)]] : [];
    });
  });
  return (await Promise.all((await Promise.all(found)).flat())).flat();
}

const joinedOn = (sheet: string): Attached[] =>
  elements(sheet, 'mergeCell').map(({ attributes }) => {
    const [first = '', last = first] = valueIn(attributes, 'ref').split(':');
    const [[top, left], [bottom, right]] = [placeOf(first), placeOf(last)];
    return [top, left, `${right - left + 1} × ${bottom - top + 1} cells`];
  });

/** Puts it behind the words of each cell: "uitkyk mail [mailto:uitkyk@post.example]". */
export async function attach(zip: JSZip, path: string, sheet: string, cells: string[][]): Promise<void> {
  const found = [...(await linksOn(zip, path, sheet)), ...(await picturesOn(zip, path)), ...joinedOn(sheet)];
  for (const [row, column, what] of found) {
    const words = cells[row]?.[column] ?? '';
    // A formula is compared as it stands.
    if (words.startsWith('=')) continue;
    cells[row] ??= [];
    cells[row][column] = `${words} [${what}]`.trim();
  }
}
