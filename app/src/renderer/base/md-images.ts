// The pictures that a text names. Only what the main process finds in the enabled folders is read.
import { messageOf } from '../../shared/errors.ts';
import { el } from './el.ts';
import { zoomable } from './image-lightbox.ts';
import { sundrel } from './sundrel.ts';

const CACHE_MAX = 64;
/** By the project and the path as written: a text that grows is drawn many times. */
const mdImageCache = new Map<string, Promise<string | undefined>>();

/** The project in which a text is written, and what it may mean by a path. Another one may have a picture of the same name. */
let homeOf: (text: Element) => string | undefined = () => undefined;
let placesMeant: (path: string, text: Element) => readonly string[] = (path) => [path];
export function tellHomes(find: typeof homeOf, meant: typeof placesMeant): void {
  homeOf = find;
  placesMeant = meant;
}

/** The places for pictures in open documents, each with its document's folder. */
const slots = new Map<HTMLElement, string>();

/** The places whose picture is still being looked for. */
const searches = new WeakMap<Element, Promise<void>>();

/** An agent's step may have drawn a picture anew. */
export const forgetMdImages = (): void => mdImageCache.clear();

/** An open document shows the picture that comes, or is drawn anew, while somebody looks at it. */
export function followMdImages(isChanged: (folder: string) => boolean): void {
  forgetMdImages();
  for (const [slot, folder] of slots) {
    if (!slot.isConnected) slots.delete(slot);
    else if (placesOf(slot.title, folder).some((path) => isChanged(folderOf(path))))
      void fillSlot(slot, folder);
  }
}

/** Without the steps up and down that a document takes to its picture. */
function folderOf(path: string): string {
  const names: string[] = [];
  for (const name of path.split(/[/\\]/).slice(0, -1)) {
    if (name === '..') names.pop();
    else if (name !== '.') names.push(name);
  }
  return names.join('/');
}

export function mdImageUrl(rawPath: string, home?: string): Promise<string | undefined> {
  const key = `${home}\n${rawPath}`;
  const known = mdImageCache.get(key);
  if (known) return known;
  const [oldest] = mdImageCache.keys();
  if (oldest !== undefined && mdImageCache.size >= CACHE_MAX) mdImageCache.delete(oldest);
  const reading = readImage(rawPath, home).catch((error) => {
    // biome-ignore lint/suspicious/noConsole: seen in the developer tools
    console.warn('[md-img] image not read:', messageOf(error));
    return undefined;
  });
  mdImageCache.set(key, reading);
  return reading;
}

async function readImage(rawPath: string, home?: string): Promise<string | undefined> {
  const found = await sundrel().resolveFile(rawPath, home);
  if (found.ok !== true || !found.path.trim()) return undefined;
  const file = await sundrel().readFile(found.path);
  return file.ok === true && file.kind === 'image' && file.dataUrl.startsWith('data:image/')
    ? file.dataUrl
    : undefined;
}

const CARRIED = /^\[([^\]\n]+)\]: (data:image\/\S+)\s*$/gm;

/** The pictures that a text carries at its end go to where it names them. */
export function picturesInPlace(text: string): string {
  if (!text.includes(']: data:image/')) return text;
  const carried = new Map<string, string>();
  const rest = text.replace(CARRIED, (_line, name: string, address: string) => {
    carried.set(name, address);
    return '';
  });
  return rest.replace(/(!\[[^\]\n]*\])\[([^\]\n]+)\]/g, (source, caption: string, name: string) => {
    const address = carried.get(name);
    return address ? `${caption}(${address})` : source;
  });
}

/** A slot whose picture can't be had keeps its caption. `folder`: where the text itself lies, if it is a file. */
export function hydrateMdImages(root: ParentNode, folder = ''): void {
  for (const element of root.querySelectorAll<HTMLElement>('.md-svg img, .md-img')) {
    if (element.dataset.ready) continue;
    element.dataset.ready = '1';
    if (element.matches('img')) zoomable(element as HTMLImageElement);
    else {
      if (folder) slots.set(element, folder);
      searches.set(
        element,
        fillSlot(element, folder).finally(() => searches.delete(element)),
      );
    }
  }
}

/** Settles once each picture of the text is there or can't be had; nothing when none is on its way. */
export function comingPictures(text: ParentNode): Promise<unknown> | undefined {
  const coming = [...text.querySelectorAll('.md-img')].flatMap((slot) => searches.get(slot) ?? []);
  if (coming.length === 0) return undefined;
  return Promise.all(coming).then(() =>
    Promise.allSettled([...text.querySelectorAll('img')].map((picture) => picture.decode())),
  );
}

/** Where a picture may lie: beside its text, then as an agent names it. An editor writes a blank as "%20". */
function placesOf(written: string, folder: string): string[] {
  const names = [written, written.replaceAll('%20', ' ')];
  const beside = folder && !/^~?[/\\]/.test(written) ? names.map((name) => `${folder}/${name}`) : [];
  return [...new Set([...beside, ...names])];
}

export async function findMdImage(
  written: string,
  folder: string,
  home?: string,
): Promise<string | undefined> {
  let src: string | undefined;
  for (const place of placesOf(written, folder)) src ||= await mdImageUrl(place, home);
  return src;
}

async function fillSlot(slot: HTMLElement, folder: string): Promise<void> {
  // The text stands in the page a moment later.
  await undefined;
  let src: string | undefined;
  for (const path of folder ? [slot.title] : placesMeant(slot.title, slot))
    src ||= await findMdImage(path, folder, homeOf(slot));
  const shown = slot.querySelector('img');
  if (!src || shown?.src === src) return;
  if (shown) return void Object.assign(shown, { src });
  slot.replaceChildren(zoomable(Object.assign(el('img', ''), { src, alt: slot.textContent ?? '' })));
  markShown(slot);
}

/** A picture ends its line by itself: the caption on the next one stands right below it. */
export function markShown(slot: HTMLElement): void {
  slot.classList.add('md-img-shown');
  const next = slot.nextSibling;
  if (next?.nodeName === 'BR') (next as HTMLElement).hidden = true;
}
