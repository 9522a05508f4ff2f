// Where disks hang in the tree of folders, by the system's own list: no disk is asked.
import { readFileSync } from 'node:fs';
import { orElse } from './attempt.ts';

interface Mount {
  readonly place: string;
  readonly kind: string;
}

/** Another computer or another program answers for these, late or never. */
const FAR = /^(?:nfs|cifs|smb|fuse|9p|ceph|afs|gluster|davfs|lustre)/;

/** All disks, for whoever asks about many folders. */
export function mounts(): readonly Mount[] {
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

function holderOf(folder: string, disks: readonly Mount[]): Mount | undefined {
  const holders = disks.filter(({ place }) => place === folder || folder.startsWith(`${place}/`));
  // The last of two at one place lies on top.
  return holders.reduce<Mount | undefined>(
    (found, each) => (found && found.place.length > each.place.length ? found : each),
    undefined,
  );
}

/** The disks that may let everybody wait who works in a folder, named by its real path: its own, and those inside it. */
export function farDisksOf(folder: string, disks = mounts()): string[] {
  const inside = disks.filter(({ place }) => place.startsWith(`${folder}/`));
  return [holderOf(folder, disks), ...inside].flatMap((disk) =>
    disk && FAR.test(disk.kind) ? [disk.place] : [],
  );
}

export const isFar = (folder: string): boolean => farDisksOf(folder).length > 0;
