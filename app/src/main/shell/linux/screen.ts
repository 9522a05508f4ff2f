import { connect, type NetConnectOpts } from 'node:net';
import { join } from 'node:path';
import { awakeLimit } from '../../core/awake-limit.ts';

const WAIT_MS = 1000;
/** The first screen of a machine listens here, the next one port higher. */
const X11_PORT = 6000;

/** Whether a screen answers where this environment says that there is one. */
export async function hasScreen(env: NodeJS.ProcessEnv): Promise<boolean> {
  const { DISPLAY = '', WAYLAND_DISPLAY, XDG_RUNTIME_DIR = '/' } = env;
  if (WAYLAND_DISPLAY && (await answers({ path: join(XDG_RUNTIME_DIR, WAYLAND_DISPLAY) }))) return true;
  const [, host, number] = /^(?:unix)?([^:]*):(\d+)/.exec(DISPLAY) ?? [];
  if (number === undefined) return false;
  return answers(host ? { host, port: X11_PORT + Number(number) } : { path: `/tmp/.X11-unix/X${number}` });
}

function answers(address: NetConnectOpts): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => end(true));
    const end = (isThere: boolean) => {
      clearTimeout(limit);
      socket.destroy();
      resolve(isThere);
    };
    const limit = awakeLimit(() => end(false), WAIT_MS);
    socket.on('error', () => end(false));
  });
}
