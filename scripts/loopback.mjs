// A command that reaches this machine only: agent programs and browsers call home at the first chance.
import { spawnSync } from 'node:child_process';

const UP = 'ip link set lo up && exec "$@"';
/** Only root may make a network: a plain user is root inside `-r` for that long, then the same user as before. */
const ways = () => [
  { network: ['unshare', '-n'], back: [] },
  {
    network: ['unshare', '-rn'],
    back: ['unshare', '-U', `--map-user=${process.getuid()}`, `--map-group=${process.getgid()}`],
  },
];

/** The command and its environment, in a network of loopback alone where the system allows that. */
export function onLoopback(command) {
  if (process.platform !== 'linux') return { command, env: process.env };
  const prefixes = ways().map(({ network, back }) => [...network, 'sh', '-c', UP, 'sh', ...back]);
  const prefix = prefixes.find(([program, ...args]) => {
    return spawnSync(program, [...args, 'true'], { stdio: 'ignore' }).status === 0;
  });
  if (!prefix) return { command, env: process.env };
  return { command: [...prefix, ...command], env: { ...process.env, VARNOLT_LOOPBACK_ONLY: '1' } };
}
