import { spawn } from 'node:child_process';
import { outsideAddress } from '../outside-address.ts';

/** Opens an address in the person's own browser or mail program. */
export async function openExternal(address: string): Promise<void> {
  await run('xdg-open', [outsideAddress(address)]);
}

/** Starts a program that may outlive the workspace; fails only when it can't be started. */
function run(program: string, args: readonly string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true });
    child.once('error', reject);
    child.once('spawn', () => {
      child.unref();
      resolve();
    });
  });
}
