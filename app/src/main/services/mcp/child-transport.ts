// A tool server as a child process, spoken to in lines of JSON. A package runner starts the real server as its own
// child, so the server gets a process group, and the whole group is ended.
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { once } from 'node:events';
import { homedir } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';
import { parseRecord } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { lineReader } from '../../core/line-reader.ts';
import { buildEnv } from '../../core/safe/index.ts';
import { tieGroup } from '../../core/tied-to-parent.ts';
import { type CommandServer, signsInByBrowser } from './mcp-servers.ts';

const END_GRACE_MS = 1_000;
const LINE_MAX_CHARS = 32 * 1024 * 1024;
/** Far more than is logged, so that a key in the logged part is still whole when it is masked. */
const STDERR_KEPT_CHARS = 8_192;
/** Without these no browser opens on a Linux desktop. */
const DESKTOP_ENV = /^(?:DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|BROWSER|DBUS_SESSION_BUS_ADDRESS|XDG_\w+)$/;

function envOf(server: CommandServer): NodeJS.ProcessEnv {
  const desktop = Object.entries(process.env).filter(([name]) => DESKTOP_ENV.test(name));
  return { ...buildEnv(), ...(signsInByBrowser(server) && Object.fromEntries(desktop)), ...server.env };
}

export function childTransport(server: CommandServer) {
  let child: ChildProcessWithoutNullStreams | undefined;
  let ended: Promise<unknown> = Promise.resolve();
  let isClosed = false;
  let stderr = '';

  const signalGroup = (signal: NodeJS.Signals) =>
    orElse(() => child?.pid !== undefined && process.kill(-child.pid, signal), false);

  function hear(line: string): void {
    // Many servers print a greeting among their messages.
    const message = parseRecord(line);
    if (message?.jsonrpc) transport.onmessage?.(message as JSONRPCMessage);
  }

  const transport: Transport & { stderrTail(): string } = {
    async start() {
      if (isClosed) throw new Error('closed before its start');
      const started = spawn(server.command, server.args, {
        env: envOf(server),
        cwd: homedir(),
        detached: true,
      });
      child = started;
      tieGroup(started);
      started.stdin.on('error', () => undefined);
      started.stdout.on('data', lineReader(hear, LINE_MAX_CHARS));
      started.stderr.setEncoding('utf8').on('data', (text: string) => {
        stderr = (stderr + text).slice(-STDERR_KEPT_CHARS);
      });
      started.once('exit', () => signalGroup('SIGKILL'));
      ended = new Promise((resolve) => started.once('close', resolve)).then(() => {
        child = undefined;
        transport.onclose?.();
      });
      await once(started, 'spawn');
    },

    async send(message) {
      if (!child?.stdin.writable) throw new Error('The server has ended');
      child.stdin.write(`${JSON.stringify(message)}\n`);
    },

    async close() {
      isClosed = true;
      child?.stdin.end();
      signalGroup('SIGTERM');
      await Promise.race([ended, wait(END_GRACE_MS, undefined, { ref: false })]);
      signalGroup('SIGKILL');
    },

    stderrTail: () => stderr,
  };
  return transport;
}
