// The system's real sshd on a loopback port, with a home folder and keys of its own.
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import { isThere } from '../needed-program.ts';
import { tempFolder } from '../temp-folder.ts';

const SSHD = '/usr/sbin/sshd';

export const sshdMayRun = (): boolean => isThere('sshd', existsSync(SSHD));

export async function startSshServer() {
  const folder = tempFolder();
  const home = tempFolder();
  const [hostKey, authorized] = [join(folder, 'host'), join(folder, 'authorized')];
  let flags = '';
  // Started by root, it wants this empty folder, which its service makes at boot.
  if (process.platform === 'linux' && process.getuid?.() === 0) mkdirSync('/run/sshd', { recursive: true });

  function changeHostKey(): void {
    rmSync(hostKey, { force: true });
    execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', hostKey]);
  }

  const children: ChildProcess[] = [];
  let lineBytes = Number.POSITIVE_INFINITY;
  const server = createServer((socket) => {
    const settings = [
      `AuthorizedKeysFile ${authorized}`,
      'StrictModes no',
      `Subsystem sftp internal-sftp -d ${home} ${flags}`.trim(),
    ];
    const args = ['-i', '-f', '/dev/null', '-h', hostKey, ...settings.flatMap((line) => ['-o', line])];
    const sshd = spawn(SSHD, args, { stdio: ['pipe', 'pipe', 'ignore'] });
    children.push(sshd);
    pipeline(socket, sshd.stdin, () => undefined);
    pipeline(sshd.stdout, socket, () => undefined);
    socket.on('data', () => void (socket.bytesRead > lineBytes && socket.destroy()));
  });
  changeHostKey();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    home,
    /** As the person types them into the dialog. */
    fields: {
      host: '127.0.0.1',
      user: userInfo().username,
      port: String((server.address() as AddressInfo).port),
      dir: '~/site',
      url: '',
    },
    authorize: (publicKey: string): void => writeFileSync(authorized, `${publicKey}\n`),
    changeHostKey,
    /** From now on it refuses every write, as for a folder without rights. */
    turnReadOnly(): void {
      flags = '-R';
    },
    /** From now on it refuses this one request. Without "posix-rename" no file takes a name that another one has. */
    refuse(request: 'mkdir' | 'posix-rename'): void {
      flags = `-P ${request}`;
    },
    /** From now on a line is cut once it has brought so much. */
    cutAfter(bytes: number): void {
      lineBytes = bytes;
    },
    close(): void {
      server.close();
      for (const child of children) child.kill();
    },
  };
}
