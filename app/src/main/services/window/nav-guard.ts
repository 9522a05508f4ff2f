import { posix, win32 } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Opens a link to the web in the person's browser; any other address leads nowhere. */
export const webOpener =
  (openExternal: (address: string) => Promise<unknown>) =>
  (address: string): void => {
    if (/^https?:/i.test(address)) openExternal(address).catch(() => undefined);
  };

/** True only when the address names exactly the file `indexPath`: a navigation anywhere else is foreign. */
export function isSameFileNav(u: string, indexPath: string, platform: string = process.platform): boolean {
  const windows = platform === 'win32';
  const { isAbsolute, resolve } = windows ? win32 : posix;
  // Only on Windows are two letter cases one file.
  const name = (path: string) => (windows ? resolve(path).toLowerCase() : resolve(path));
  try {
    const address = new URL(u);
    if (address.protocol !== 'file:' || address.host !== '') return false;
    const path = fileURLToPath(address, { windows });
    return isAbsolute(path) && name(path) === name(indexPath);
  } catch {
    return false;
  }
}
