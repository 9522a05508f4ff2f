// The browser gives its windows a 16 px icon, and gives it again with every new title. This keeps the full one there.
import { windowsOfClass } from './raise.ts';
import { openX11, padded, words } from './x11.ts';

const [CHANGE_ATTRIBUTES, INTERN_ATOM, CHANGE_PROPERTY, GET_PROPERTY] = [2, 16, 18, 20];
const [EVENT_MASK, PROPERTY_CHANGES, PROPERTY_NOTIFY] = [0x800, 0x400000, 28];
const [ANY_TYPE, CARDINAL] = [0, 6];
const ICON = '_NET_WM_ICON';

/** Has a page draw its icon in the property's form: for each size its width, its height and its ARGB pixels. */
export const ICON_PIXELS = `(async () => {
  const file = await (await fetch('/favicon.ico')).blob();
  const all = [];
  for (const size of [128, 48, 32]) {
    const pen = new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true });
    pen.drawImage(await createImageBitmap(file, { resizeWidth: size, resizeHeight: size, resizeQuality: 'high' }), 0, 0);
    const { data } = pen.getImageData(0, 0, size, size);
    all.push(size, size);
    for (let at = 0; at < data.length; at += 4)
      all.push(((data[at + 3] << 24) | (data[at] << 16) | (data[at + 1] << 8) | data[at + 2]) >>> 0);
  }
  return all;
})()`;

/** Answers the function to call whenever a window has opened; nothing where there is no X screen. */
export async function keepWindowIcons(
  env: NodeJS.ProcessEnv,
  pixels: readonly number[],
): Promise<(() => Promise<void>) | undefined> {
  let atom: number | undefined;
  const x = openX11(env, (event) => {
    if (event[0] === PROPERTY_NOTIFY && event.readUInt32LE(8) === atom) void mend(event.readUInt32LE(4));
  });
  const named = await x?.ask(INTERN_ATOM, 0, words([ICON.length]), padded(Buffer.from(ICON)));
  atom = named?.readUInt32LE(8);
  const icon = words(pixels);

  /** Only a smaller icon gives way: two workspaces on one screen must not answer each other for ever. */
  async function mend(window: number): Promise<void> {
    if (!x || atom === undefined) return;
    const held = await x.ask(GET_PROPERTY, 0, words([window, atom, ANY_TYPE, 0, 0]));
    if (held && held.readUInt32LE(12) < icon.length)
      x.send(CHANGE_PROPERTY, 0, words([window, atom, CARDINAL, 32, pixels.length]), icon);
  }

  if (!x || atom === undefined) return undefined;
  return async () => {
    for (const window of await windowsOfClass('varnolt')) {
      x.send(CHANGE_ATTRIBUTES, 0, words([window, EVENT_MASK, PROPERTY_CHANGES]));
      await mend(window);
    }
  };
}
