import { mkdirSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';

let rootsOf: () => readonly string[] = () => [];
/** The real paths of all the person's projects, also of those that are switched off. */
let projects: readonly string[] = [];

/** Tells where the list of the folders stands that the person has switched on. */
export function configurePlaces(deps: { getEnabledRoots: () => readonly string[] }): void {
  rootsOf = deps.getEnabledRoots;
}

export function enabledRoots(): readonly string[] {
  return rootsOf();
}

/** Every folder of the person's list. They open nothing. */
export function rememberProjects(paths: readonly string[]): void {
  projects = paths.map(resolveSafe);
}

/** The folders inside the open projects that the person has switched off. What lies in them belongs to them alone. */
export function closedFolders(): string[] {
  const open = enabledRoots().map(resolveSafe);
  const isClosed = (folder: string) => !open.includes(folder) && open.some((root) => isWithin(folder, root));
  return [...new Set(projects.filter(isClosed))];
}

/** Holds the copies of attached files; both engines may read exactly this folder. */
export function ensureUploadsDir(): string {
  const folder = uploadsDir();
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

export function isInUploads(path: string): boolean {
  return liesIn(path, uploadsDir);
}

/** The person's own design systems, which lie outside the projects. */
export function isDesignStore(path: string): boolean {
  return liesIn(path, designDir);
}

export function designDir(): string {
  return join(userDataDir(), 'design');
}

/** Whether this is an attachment file of a chat; with an agent, only of that chat. Journals and indexes never are. */
export function isChatAttachment(path: string, agent?: string, chatId?: string): boolean {
  try {
    const chats = resolveSafe(join(userDataDir(), 'chats'));
    const real = resolveSafe(path);
    if (!isWithin(real, chats)) return false;
    const [pathAgent, folder, pathChat, file, ...more] = relative(chats, real).split(sep);
    if (folder !== 'att' || !file || more.length > 0) return false;
    return agent === undefined || (Boolean(chatId) && pathAgent === agent && pathChat === chatId);
  } catch {
    return false;
  }
}

export function uploadsDir(): string {
  return join(userDataDir(), 'uploads');
}

function liesIn(path: string, folder: () => string): boolean {
  try {
    return isWithin(resolveSafe(path), resolveSafe(folder()));
  } catch {
    return false;
  }
}
