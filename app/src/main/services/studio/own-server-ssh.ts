// This computer's key, and file commands over SFTP. No password is ever asked for, and nothing runs on the server.
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { OwnAnswer, OwnServerConfig, OwnServerReason } from '../../../shared/channels/own-server.ts';
import { isNoSpace } from '../../../shared/errors.ts';
import { orElse } from '../../core/attempt.ts';
import { buildEnv } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';

export const SFTP_TIMEOUT_MS = 20_000;
const OUTPUT_MAX_BYTES = 2 ** 20;
const KEY = 'id_ed25519';
const OPTIONS = [
  'IdentitiesOnly=yes',
  'BatchMode=yes',
  'PasswordAuthentication=no',
  'KbdInteractiveAuthentication=no',
  'StrictHostKeyChecking=accept-new',
  'UserKnownHostsFile=known_hosts',
  'ConnectTimeout=12',
  // A line that has gone dead is told after 45 seconds.
  'ServerAliveInterval=15',
  'ServerAliveCountMax=3',
];
/** The first that fits decides. A refused login lists the ways that remain in brackets; a refused folder doesn't. */
const REASONS: readonly (readonly [OwnServerReason, RegExp])[] = [
  ['key', /Permission denied \(/i],
  ['hostkey', /Host key verification failed|IDENTIFICATION HAS CHANGED/i],
  ['host', /Could not resolve|nodename nor servname|Name or service not known/i],
  [
    'reach',
    /refused|timed out|No route|unreachable|Connection closed|reset by peer|Broken pipe|not responding/i,
  ],
  // SFTP has no word of its own for a full disk. Before that, a folder may have been refused that is there already.
  ['full', /^(?:dest open|(?:write|close) remote) .*: Failure/m],
  ['dir', /No such file|not found|Couldn't canonicali[sz]e|Permission denied|not a directory|rename/i],
];

const keyFolder = () => join(userDataDir(), 'own-server');

/** The empty text while there is none. */
export const publicKey = (): string =>
  orElse(() => readFileSync(join(keyFolder(), `${KEY}.pub`), 'utf8').trim(), '');

/** With the key pair go the host keys that were learned. */
export const removeKeys = (): void => rmSync(keyFolder(), { recursive: true, force: true });

export function createSsh() {
  const life = new AbortController();
  let making: Promise<string> | undefined;

  /** In the key folder, whose files then need no path: ssh splits one at a blank, and expands a percent sign. */
  const run = (program: string, args: readonly string[], timeout: number, input = '') =>
    new Promise<{ output: string; error?: string }>((resolve) => {
      const options = {
        cwd: keyFolder(),
        env: buildEnv(),
        timeout,
        maxBuffer: OUTPUT_MAX_BYTES,
        signal: life.signal,
      };
      const child = execFile(program, args, options, (failure, output, said) => {
        if (!failure) return resolve({ output });
        // When ssh has lost the line, sftp may end before either has said a word.
        const isCut = failure.signal === 'SIGPIPE';
        const why = failure.killed ? ' timed out' : isCut ? ' Broken pipe' : '';
        resolve({ output, error: said + why || failure.message });
      });
      child.stdin?.on('error', () => undefined).end(input);
    });

  async function makeKey(): Promise<string> {
    mkdirSync(keyFolder(), { recursive: true, mode: 0o700 });
    const keygen = (...args: string[]) => run('/usr/bin/ssh-keygen', [...args, '-f', KEY], SFTP_TIMEOUT_MS);
    if (existsSync(join(keyFolder(), KEY))) {
      // Only the public half is lost, and the server may know this key already.
      const { output, error } = await keygen('-y');
      if (error === undefined) writeFileAtomic(join(keyFolder(), `${KEY}.pub`), output);
      return publicKey();
    }
    const comment = `varnolt@${hostname().split('.')[0]}`;
    const { error = '' } = await keygen('-q', '-t', 'ed25519', '-N', '', '-C', comment);
    if (error.includes('No space left')) throw Object.assign(new Error(error), { code: 'ENOSPC' });
    return publicKey();
  }

  /** The public key; the empty text when no pair could be made. Only a full disk throws. */
  async function ensureKey(): Promise<string> {
    const why = (error: unknown) => {
      if (isNoSpace(error)) throw error;
      return '';
    };
    making ??= Promise.resolve(publicKey() || makeKey().catch(why)).finally(() => {
      making = undefined;
    });
    return making;
  }

  /** A line that begins with "-" may fail; any other ends the run. */
  async function sftp(cfg: OwnServerConfig, lines: readonly string[], timeout: number): Promise<OwnAnswer> {
    const options = OPTIONS.flatMap((option) => ['-o', option]);
    const args = [
      '-b',
      '-',
      '-F',
      '/dev/null',
      '-i',
      KEY,
      '-P',
      String(cfg.port),
      ...options,
      `${cfg.user}@${cfg.host}`,
    ];
    const { error } = await run('/usr/bin/sftp', args, timeout, `${lines.join('\n')}\n`);
    if (error === undefined) return { ok: true };
    // The names of files say nothing about what went wrong.
    const words = error.replace(/"[^"\n]*"|^realpath .*:/gm, '');
    return { ok: false, error: REASONS.find(([, pattern]) => pattern.test(words))?.[0] ?? 'other' };
  }

  return { ensureKey, sftp, stop: () => life.abort() };
}
