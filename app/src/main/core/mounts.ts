// Where disks hang in the tree of folders, by the system's own list: no disk is asked.
import { readFileSync } from 'node:fs';
import { orElse } from './attempt.ts';

interface Mount {
  readonly place: string;
  readonly kind: string;
}

/** Another computer or another program answers for these, late or never. */
const FAR = /^(?:nfs|cifs|smb|fuse|9p|ceph|afs|gluster|davfs|lustre)/;

function mounts(): Mount[] {
  const lines = orElse(() => readFileSync('/proc/self/mountinfo', 'utf8'), '').split('\n');
  return lines.map((line) => {
    const [about = '', disk = ''] = line.split(' - ');
    const place = about.split(' ')[4] ?? '';
    const plain = place.replace(/\\(\d{3})/g, (_, code) => String.fromCharCode(Number.parseInt(code, 8)));
    return { place: plain, kind: disk.split(' ')[0] ?? '' };
  });
}

/** The disks that hang inside a folder. */
export const disksIn = (folder: string): string[] =>
  mounts().flatMap(({ place }) => (place.startsWith(`${folder}/`) ? [place] : []));

function holderOf(folder: string): Mount | undefined {
  const holders = mounts().filter(({ place }) => place === folder || folder.startsWith(`${place}/`));
  // The last of two at one place lies on top.
  return holders.reduce<Mount | undefined>(
    (found, each) => (found && found.place.length > each.place.length ? found : each),
    undefined,
  );
}

/** Where the disk hangs that holds a folder, named by its real path. */
export const diskOf = (folder: string): string | undefined => holderOf(folder)?.place;

/** Whether a folder, named by its real path, lies on a disk that may let everybody wait. */
export const isFar = (folder: string): boolean => FAR.test(holderOf(folder)?.kind ?? '');
