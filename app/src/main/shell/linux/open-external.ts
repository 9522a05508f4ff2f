import { execFile, spawn } from 'node:child_process';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { outsideAddress } from '../outside-address.ts';

/** What is opened outlives the workspace. */
async function open(target: string): Promise<void> {
  const child = spawn('xdg-open', [target], { stdio: 'ignore', detached: true });
  await new Promise((resolve, reject) => child.once('spawn', resolve).once('error', reject));
  child.unref();
}

/** Opens an address in the person's own browser or mail program. */
export const openExternal = async (address: string): Promise<void> => open(outsideAddress(address));

/** Opens a file or folder with the program that the desktop has for it. */
export const openPath = (path: string): Promise<void> => open(resolve(path));

const FILE_MANAGER = 'org.freedesktop.FileManager1';

/** Shows the file selected in the file manager; where none answers, opens its folder. */
export async function showItemInFolder(path: string): Promise<void> {
  const call = ['call', '--session', '--timeout=5', `--dest=${FILE_MANAGER}`];
  const method = ['--object-path=/org/freedesktop/FileManager1', `--method=${FILE_MANAGER}.ShowItems`];
  const items = JSON.stringify([pathToFileURL(path).href]);
  await promisify(execFile)('gdbus', [...call, ...method, items, '""']).catch(() => openPath(dirname(path)));
}
