// Shows a command the whole project at its own path, and takes every change into a private folder.
import type { ProjectView } from '../sandbox/job-types.ts';

const UNSHARE = '/usr/bin/unshare';
/** `mount` reads these in a path as its own. */
const MISREAD_BY_MOUNT = /[,:\\"]/;

// An older bubblewrap can't mount an overlay, so it starts behind one.
const OVERLAY_FIRST = 'mount -t overlay overlay -o "$2" "$1" && shift 2 && exec "$@"';

export const fitsOlderOverlay = ({ project, masks }: ProjectView): boolean =>
  !MISREAD_BY_MOUNT.test(project + masks);

/** `asLeft`: as the command left the project, and read-only. */
export function projectMounts(view: ProjectView, asLeft = false): string[][] {
  const { project, masks, changes, work, folders, readOnly } = view;
  const layers = [project, masks, ...(asLeft ? [changes] : [])].flatMap((layer) => ['--overlay-src', layer]);
  const whole = {
    OVERLAY: [...layers, ...(asLeft ? ['--ro-overlay'] : ['--overlay', changes, work]), project],
    OLDER_OVERLAY: ['--bind', project, project],
    COPY: ['--bind', changes, project],
  };
  return [
    whole[view.road],
    ...folders.map(({ from, at }) => ['--bind', from, at]),
    ...readOnly.map(({ from, at }) => ['--ro-bind', from, at]),
  ];
}

/** The program that starts the cage. */
export function cageLaunch(view: ProjectView | null, cage: string, args: readonly string[], asLeft = false) {
  if (view?.road !== 'OLDER_OVERLAY') return { program: cage, args: [...args] };
  const { project, masks, changes, work } = view;
  const layers = asLeft
    ? `lowerdir=${changes}:${masks}:${project}`
    : `lowerdir=${masks}:${project},upperdir=${changes},workdir=${work}`;
  const person = ['--unshare-user', '--uid', `${process.getuid?.()}`, '--gid', `${process.getgid?.()}`];
  return {
    program: UNSHARE,
    args: [
      ...['-Urm', '--propagation', 'private', '/bin/sh', '-c', OVERLAY_FIRST, 'sh'],
      ...[project, `${layers},userxattr`, cage, ...person, ...args],
    ],
  };
}
