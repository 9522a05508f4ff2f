import { basename, dirname, isAbsolute, join } from 'node:path';
import type { ResolvedFile } from '../../../shared/channels/files.ts';
import { isExistingFile } from '../../core/look-up.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import { closedByName, isAllowedPath, isSkippedName } from './path-belt.ts';
import { asListed, designDir, enabledRoots, isDesignStore, isUploadedFile, oldVersionAt } from './places.ts';
import { walkProjects } from './walk-projects.ts';

const SCAN_MAX_ENTRIES = 20_000;
const CHIP_MAX_MATCHES = 5;
/** The built-in design system opens only from the owner's settings, by its full path. */
const BUILT_IN_DESIGN = 'varnolt.design.json';

/**
 * The file that an agent meant by a name, a relative path or a path that is out of date. Never its content. Of several
 * projects `home`, the chat's own, is meant first: each may have its README.
 */
export async function resolveProjectFile(raw: unknown, home?: string): Promise<ResolvedFile> {
  const asked = String(raw ?? '').trim();
  const roots = enabledRoots().toSorted((a, b) => Number(b === home) - Number(a === home));
  const design = designStoreFile(asked);
  const found = (path: string, moved = false): ResolvedFile => ({ ok: true, path, moved });

  if (design && isAbsolute(asked)) return found(design);
  // An agent puts a photo that it was sent into a text by the place where it lies.
  if (isAbsolute(asked) && isUploadedFile(asked)) return found(asked);
  const kept = oldVersionAt(asked);
  if (kept) return found(kept);
  if (roots.length === 0) return design ? found(design) : { ok: false, reason: 'noRoots' };
  if (asked === '') return { ok: false, reason: 'notFound' };
  // Who works in several projects names a file with its project's folder before it.
  const folders = [...roots, ...roots.map((root) => dirname(root))];
  const direct = isAbsolute(asked) ? [asked] : folders.map((folder) => join(folder, asked));
  const open = direct.find(isOpenableCandidate);
  if (open) return found(asListed(open));

  const matches = await findByBaseName(roots, basename(asked));
  const own = matches.filter((path) => home && path.startsWith(join(home, '/')));
  const [moved, ...others] = own.length === 1 ? own : matches;
  if (others.length > 0) return { ok: false, reason: 'many', candidates: matches };
  if (moved) return found(moved, true);
  return design ? found(design) : { ok: false, reason: 'notFound' };
}

/** Whether a path may be offered for opening. */
export function isOpenableCandidate(path: string): boolean {
  return isAllowedPath(path) && !closedByName(path) && isExistingFile(path);
}

/** Lets the process answer others between two folders. */
async function findByBaseName(roots: readonly string[], name: string): Promise<string[]> {
  const wanted = name.toLowerCase();
  /** By its real path: a link to a file is no second one. */
  const found = new Map<string, string>();
  for await (const { folder, files } of walkProjects(roots, isSkippedName, { entries: SCAN_MAX_ENTRIES })) {
    for (const path of files
      .filter((each) => each.toLowerCase() === wanted)
      .map((each) => join(folder, each))) {
      // Tested at once: five links that lead outside must not hide the real file.
      if (!isOpenableCandidate(path)) continue;
      const real = resolveSafe(path);
      if (!found.has(real)) found.set(real, path);
      if (found.size >= CHIP_MAX_MATCHES) return [...found.values()];
    }
  }
  return [...found.values()];
}

function designStoreFile(asked: string): string | undefined {
  const name = basename(asked).toLowerCase();
  if (!name.endsWith('.design.json') || name === BUILT_IN_DESIGN) return undefined;
  try {
    const path = isAbsolute(asked) ? asked : join(designDir(), basename(asked));
    return isDesignStore(path) && isExistingFile(path) ? path : undefined;
  } catch {
    return undefined;
  }
}
