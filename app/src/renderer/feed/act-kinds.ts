/** What an agent does: the main process names the kind from the tool and its input. */
export type ActKind =
  'read' | 'image' | 'search' | 'edit' | 'write' | 'folder' | 'cmd' | 'web' | 'todo' | 'subagent' | 'other';

export const ACT_IC: Readonly<Record<ActKind, string>> = {
  read: 'doc',
  image: 'image',
  search: 'search',
  edit: 'pencil',
  write: 'pencil',
  folder: 'folder',
  cmd: 'command',
  web: 'web',
  todo: 'improve',
  subagent: 'team',
  other: 'wrench',
};

/** Over at once: never what is going on now. */
export const ACT_INSTANT: ReadonlySet<ActKind> = new Set(['todo']);

export const actKindOf = (kind: unknown): ActKind =>
  typeof kind === 'string' && Object.hasOwn(ACT_IC, kind) ? (kind as ActKind) : 'other';

const LOOKING: ReadonlySet<ActKind> = new Set(['read', 'image', 'search', 'web']);

/** Looking around gathers in one fold, changing things in another. */
export const foldKeyOf = (kind: ActKind): string => (LOOKING.has(kind) ? 'look' : 'do');
