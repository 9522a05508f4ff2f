import { isAbsolute, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** True only when the address names exactly the file `indexPath`: a navigation anywhere else is foreign. */
export function isSameFileNav(u: string, indexPath: string, platform: string = process.platform): boolean {
  try {
    const address = new URL(u);
    if (address.protocol !== 'file:' || address.host !== '') return false;
    const windows = platform === 'win32';
    const path = fileURLToPath(address, { windows });
    const [there, here] = [resolve(path), resolve(indexPath)];
    return isAbsolute(path) && (windows ? there.toLowerCase() === here.toLowerCase() : there === here);
  } catch {
    return false;
  }
}
