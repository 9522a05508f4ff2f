// A command that reaches this machine only: agent programs and browsers call home at the first chance.
import { spawnSync } from 'node:child_process';

const UP = 'ip link set lo up && exec "$@"';
const WAYS = [
  ['unshare', '-n'],
  ['unshare', '-rn'],
];

/** The command and its environment, in a network of loopback alone where the system allows that. */
export function onLoopback(command) {
  const way = WAYS.find(([program, ...args]) => {
    const { status } = spawnSync(program, [...args, 'sh', '-c', UP, 'sh', 'true'], { stdio: 'ignore' });
    return status === 0;
  });
  if (!way) return { command, env: process.env };
  return {
    command: [...way, 'sh', '-c', UP, 'sh', ...command],
    env: { ...process.env, VARNOLT_LOOPBACK_ONLY: '1' },
  };
}
