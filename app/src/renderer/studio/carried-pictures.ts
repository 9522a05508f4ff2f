// A text that is saved for others takes its pictures along. They stand at its end, where they leave it readable.
import type { StudioDoc } from '../../shared/channels/studio.ts';
import { splitAtCode } from '../../shared/code-blocks.ts';
import { replaceLinks } from '../../shared/md-marks.ts';
import { filesShownBy } from '../../shared/page-files.ts';
import { t } from '../base/i18n.ts';
import { findMdImage } from '../base/md-images.ts';
import { plainMd } from '../base/set-md.ts';
import { sundrel } from '../base/sundrel.ts';
import { waitingTexts } from './waiting-texts.ts';

const DRAWING_PX = 2000;
/** A drawing in the text itself, or an address that other programs open as well. */
const NEEDS_NO_FILE = /^(?:```|~~~)|^[a-z][a-z+.-]+:|^\/\//i;

/** Other programs show no drawing that is written as svg. */
async function asPng(drawing: string): Promise<string> {
  const image = Object.assign(new Image(), { src: drawing });
  await image.decode();
  const scale = DRAWING_PX / Math.max(image.naturalWidth, image.naturalHeight);
  const canvas = document.createElement('canvas');
  canvas.width = image.naturalWidth * scale;
  canvas.height = image.naturalHeight * scale;
  const context = canvas.getContext('2d');
  if (context) {
    // Drawings are made for paper: on a dark page their black words would be gone.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
  }
  return canvas.toDataURL('image/png');
}

/** What is saved of a document, and the files that it shows and that don't go along. */
interface Carried {
  readonly text: string;
  readonly missing: readonly string[];
}

export const carriedText = async (kind: StudioDoc['kind'], text: string, folder: string): Promise<Carried> =>
  kind === 'doc' ? withPictures(text, folder) : { text, missing: kind === 'page' ? filesShownBy(text) : [] };

/** A picture that can't be had stays as it is written. `folder`: where the text lies. */
async function withPictures(text: string, folder: string): Promise<Carried> {
  const found = new Map<string, Promise<string | undefined>>();
  const pieces = splitAtCode(text);
  for (const [at, piece] of pieces.entries()) {
    if (at % 2 === 1) {
      const drawing = plainMd(piece).querySelector<HTMLImageElement>('.md-svg img')?.src;
      if (drawing) found.set(piece, Promise.resolve(drawing));
    } else
      replaceLinks(piece, ({ image, address }) => {
        if (image) found.set(address, findMdImage(address, folder));
        return '';
      });
  }

  const names = new Map<string, string>();
  const missing: string[] = [];
  const ends: string[] = [];
  for (const [written, finding] of found) {
    const address = await finding;
    const picture = address?.startsWith('data:image/svg')
      ? await asPng(address).catch(() => undefined)
      : address;
    if (!picture) {
      if (!NEEDS_NO_FILE.test(written)) missing.push(written.replaceAll('%20', ' '));
      continue;
    }
    let number = names.size + 1;
    while (text.includes(`[picture-${number}]`)) number += found.size;
    names.set(written, `[picture-${number}]`);
    ends.push(`[picture-${number}]: ${picture}\n`);
  }
  if (ends.length === 0) return { text, missing };

  const shown = pieces.map((piece, at) => {
    const drawing = at % 2 === 1 && names.get(piece);
    if (drawing) return `![${t('md.viz.done')}]${drawing}`;
    if (at % 2 === 1) return piece;
    return replaceLinks(piece, ({ source, image, text: caption, address }) => {
      const name = image && names.get(address);
      return name ? `![${caption}]${name}` : source;
    });
  });
  return { text: `${shown.join('').trimEnd()}\n\n${ends.join('')}`, missing };
}

/** Those of a studio's texts that show pictures or wait to be saved, by their names, as its window shows them. */
export async function textsAsShown(
  docs: readonly StudioDoc[],
  folder: string,
): Promise<{ texts: Record<string, string>; missing: string[] }> {
  const texts: Record<string, string> = {};
  const missing: string[] = [];
  for (const { kind, name, path } of docs) {
    const file = await sundrel().readFile(path);
    if (!file.ok || file.kind !== 'text' || file.truncated) continue;
    const waiting = waitingTexts().get(path);
    const text = waiting?.mtimeMs === file.mtimeMs ? waiting.text : file.content;
    const carried = await carriedText(kind, text, folder);
    if (carried.text !== file.content) texts[name] = carried.text;
    missing.push(...carried.missing.filter((shown) => !docs.some((doc) => doc.name === shown)));
  }
  return { texts, missing };
}
