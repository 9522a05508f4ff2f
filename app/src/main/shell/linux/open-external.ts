import { spawn } from 'node:child_process';
import { outsideAddress } from '../outside-address.ts';

/** Opens an address in the person's own browser or mail program, which outlives the workspace. */
export async function openExternal(address: string): Promise<void> {
  const child = spawn('xdg-open', [outsideAddress(address)], { stdio: 'ignore', detached: true });
  await new Promise((resolve, reject) => child.once('spawn', resolve).once('error', reject));
  child.unref();
}
