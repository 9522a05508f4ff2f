import { spawn } from 'node:child_process';

/** Opens an address in the person's own browser. Only web and mail addresses: anything else could run a program. */
export async function openExternal(address: string): Promise<void> {
  if (!/^(https?|mailto):/i.test(address)) throw new Error('Only web and mail addresses are opened outside');
  await run('xdg-open', [new URL(address).href]);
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
