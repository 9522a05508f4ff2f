import { mkdirSync } from 'node:fs';
import { basename, isAbsolute, join, relative, sep } from 'node:path';
import { isExistingFile } from '../../core/look-up.ts';
import { isThere, isWithin, isWithinAny, resolveSafe } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';

export interface Places {
  getEnabledRoots(): readonly string[];
  /** Where such a folder lay when it was opened. */
  realRootOf?(root: string): string;
  /** Those that the person has switched on and whose disk doesn't answer. */
  getSilentRoots?(): readonly string[];
  /** Those whose folder is not there, as on a stick that was pulled out. */
  getAwayRoots?(): readonly string[];
  /** Closed to all agents, such as ~/.ssh: the real paths. */
  readonly closedPlaces?: readonly string[];
  /** Looks anew which of the open projects answer. */
  settleProjects?(): Promise<void>;
}

let places: Places = { getEnabledRoots: () => [] };
/** The real paths of all the person's projects, also of those that are switched off. */
let projects: readonly string[] = [];

/** Tells where the list of the folders stands that the person has switched on. */
export function configurePlaces(given: Places): void {
  places = given;
}

export const enabledRoots = (): readonly string[] => places.getEnabledRoots();
export const silentRoots = (): readonly string[] => places.getSilentRoots?.() ?? [];
export const awayRoots = (): readonly string[] => places.getAwayRoots?.() ?? [];

/** The project to which the path belongs, if its folder was moved or its disk pulled out: nobody has switched it off. */
export function missingProject(path: string): string | undefined {
  const away = awayRoots().find((root) => isWithin(path, root));
  // A disk that is plugged in again tells nobody. If it's back, the window hears of it and shows what is there.
  if (away) void settleProjects();
  return away ?? enabledRoots().find((root) => isWithin(path, root) && !isThere(root));
}

/** No disk is asked: one of them may have ceased to answer a moment ago. */
export const realRoots = (): string[] => enabledRoots().map(realRootOf);
export const realRootOf = (root: string): string => (places.realRootOf ?? resolveSafe)(root);

/**
 * The path as the window knows it. An agent's program tells it where a project that was chosen through a link really lies,
 * so it names the files there.
 */
export function asListed(path: string): string {
  const roots = enabledRoots();
  if (!isAbsolute(path) || isWithinAny(path, roots)) return path;
  const root = roots.find((each) => isWithin(path, realRootOf(each)));
  return root ? join(root, relative(realRootOf(root), path)) : path;
}

/** Before work that looks into the projects: from here on a dead disk is out of its way. */
export const settleProjects = async (): Promise<void> => places.settleProjects?.();

/** Every folder of the person's list. They open nothing. */
export function rememberProjects(paths: readonly string[], realOf = resolveSafe): void {
  projects = paths.map(realOf);
}

/** The real paths of all projects, open or not. */
export const projectRoots = (): string[] => [...realRoots(), ...projects];

/** The folders inside the open projects that the person has switched off. What lies in them belongs to them alone. */
export function closedFolders(): string[] {
  const open = realRoots();
  const isClosed = (folder: string) => !open.includes(folder) && isWithinAny(folder, open);
  return [...new Set(projects.filter(isClosed))];
}

/** What is closed to all agents in an open project, as in the whole home folder. Who opens such a place itself means it. */
export function closedInProjects(): string[] {
  const open = realRoots();
  const holders = open.map((root) => join(root, sep));
  const { closedPlaces = [] } = places;
  return closedPlaces.filter(
    (place) => !open.includes(place) && holders.some((root) => place.startsWith(root)),
  );
}

/** Holds the copies of attached files. */
export function ensureUploadsDir(): string {
  const folder = uploadsDir();
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

export function isInUploads(path: string): boolean {
  return liesIn(path, uploadsDir);
}

/** A copy of an attached file, and nothing that waits to be sent. */
export const isUploadedFile = (path: string): boolean =>
  isInUploads(path) && !liesIn(path, spoolDir) && isExistingFile(path);

/** Where the text of an attached document lies. */
export const textPlace = (path: string): string => `${path}.txt`;

/** The text of an attached document, if one could be read from it. */
export const textOfUpload = (path: string): string | undefined =>
  isUploadedFile(textPlace(path)) ? textPlace(path) : undefined;

/** Where the person's own file lies beside a picture that was made smaller for the models. */
export const wholePlace = (path: string, ext: string): string => `${path}.whole${ext}`;

export const wholeOfUpload = (path: string): string | undefined =>
  ['.jpg', '.png', '.webp'].map((ext) => wholePlace(path, ext)).find(isUploadedFile);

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

/** The pictures of messages that wait to be sent, in the folder of attached files. No agent sees them. */
export const spoolDir = (uploads = uploadsDir()): string => join(uploads, 'outbox-spool');

export const backupsDir = (): string => join(userDataDir(), 'edit-backups');
export const oldVersionsDir = (): string => join(backupsDir(), 'replaced');

/** Where an old version lies that is kept for the person: its name alone tells it from all others. */
export function oldVersionAt(path: string): string | undefined {
  const place = join(oldVersionsDir(), basename(path));
  return /^\d{13}_\d+_/.test(basename(path)) && isExistingFile(place) ? place : undefined;
}
export const isOldVersion = (path: string): boolean => oldVersionAt(path) === path;

function liesIn(path: string, folder: () => string): boolean {
  try {
    return isWithin(resolveSafe(path), resolveSafe(folder()));
  } catch {
    return false;
  }
}
