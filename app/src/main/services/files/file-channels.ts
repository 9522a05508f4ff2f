/*
 * Connects the window's file requests to the modules that do the work: picking, attaching,
 * listing, searching, reading and writing files, and choosing project folders. `register` first
 * hands its dependencies to the modules behind it and then gives `serve` one handler for each
 * request. Paths that the window sends pass through `pathOf` or `pathsOf`, which turn what can't
 * be a path into an empty string or drop it. The ways to attach end in `attach`, and the ways to
 * take on a project folder end in `approve`. Handlers wrapped in `settled` wait for
 * `settleProjects` before they touch a project.
 */
import { writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { type AttachmentRecord, filesBridge } from '../../../shared/channels/files.ts';
import { ATTS_MAX } from '../../../shared/channels/outbox.ts';
import { ATTACH_TEXT_EXT, IMG_MIME } from '../../../shared/file-types.ts';
import { nameAmong } from '../../../shared/telling-name.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { t } from '../../core/i18n.ts';
import { isExistingFile, isFolder } from '../../core/look-up.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { ownTemp, removeFolder } from '../../core/own-temp.ts';
import { isSilent, PATH_MAX_LEN } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { MessageBoxOptions, OpenDialogOptions, WindowHandle } from '../../core/shell-types.ts';
import type { Workers } from '../../core/workers.ts';
import type { FitPicture } from './attached-picture.ts';
import { attachmentsFromPaths } from './attachments.ts';
import { search } from './doc-search.ts';
import { init as initWatch } from './fs-watch.ts';
import { listDir } from './list-dir.ts';
import { hasSkippedSegment, isAllowedPath, isSkippedName } from './path-belt.ts';
import { configurePlaces, isOldVersion, type Places, settleProjects } from './places.ts';
import { createProjectFolder } from './project-folders.ts';
import { isOpenableCandidate, resolveProjectFile } from './resolve-file.ts';
import * as storagePlace from './storage-place.ts';
import { type KeepOld, saveFile, viewFile } from './viewer.ts';

/** The most attachments of one pick or one drop. */
export const ATTACH_MAX_FILES = 20;

/**
 * `Window` is a type parameter so that what `getMainWindow` returns is exactly what `dialog`
 * accepts as its parent. The object is also passed whole to `configurePlaces`, hence the extension
 * of `Places`.
 */
export interface FilesDeps<Window extends WindowHandle> extends Places {
  readonly getMainWindow: () => Window | null | undefined;
  readonly dialog: {
    showOpenDialog(window: Window, options: OpenDialogOptions): Promise<{ filePaths: string[] }>;
    showOpenDialog(options: OpenDialogOptions): Promise<{ filePaths: string[] }>;
    showMessageBox(window: Window, options: MessageBoxOptions): Promise<unknown>;
  };
  /** Where documents are read. */
  readonly workers: Workers;
  readonly fitPicture: FitPicture;
  /** The agents' working folder. */
  readonly getProjectDir: () => string | undefined;
  readonly getDocumentsDir: () => string;
  /** The registry of folders that the person has chosen; without it no folder is approved. */
  readonly approveRoot: (path: string) => void;
  /**
   * Gets the path as the window gave it and the real one that `lookAtFolder` found for it.
   */
  readonly isApprovedRoot: (path: string, real: string) => boolean;
  /**
   * Asked before `isApprovedRoot`: a yes makes `pathExists` answer that the folder is gone, with
   * `elsewhere` set.
   */
  readonly leadsElsewhere: (path: string, real: string) => boolean;
  /** The files of the same name in its own project and in that of the chat. */
  readonly namedAlike?: (path: string, home: string) => readonly string[];
  /**
   * Reaches `saveFile` only when the window asks for it with exactly `true`.
   */
  readonly keepOld: KeepOld;
  /** Admits the owner's own feedback file to the viewer. */
  readonly ownerReadablePath?: (path: string) => boolean;
}

export function register<Event, Window extends WindowHandle>(
  registry: Registry<Event>,
  deps: FilesDeps<Window>,
): void {
  const { getMainWindow, dialog } = deps;
  // These three calls come before `serve`, so that no handler can run while the modules it relies
  // on still lack their folders or their window.
  configurePlaces(deps);
  storagePlace.configureStoragePlace({ documentsDir: deps.getDocumentsDir });
  initWatch({ getMainWindow, isSkipped: hasSkippedSegment });

  // A dialog that is cancelled gives an empty list, which callers handle as "nothing chosen" and
  // not as a failure.
  async function pick(options: OpenDialogOptions): Promise<string[]> {
    const window = getMainWindow();
    // The options are spread last, so a caller's `defaultPath` wins over the project folder. A key
    // that is present but undefined would win, too, and so `chooseProject` passes no options at
    // all when it has no start.
    const full = { defaultPath: deps.getProjectDir() || homedir(), ...options };
    const { filePaths } = await (window ? dialog.showOpenDialog(window, full) : dialog.showOpenDialog(full));
    return filePaths;
  }

  // Takes the first path of the dialog; a cancelled one has none and becomes null.
  async function pickFolder(options?: OpenDialogOptions): Promise<string | null> {
    const [folder] = await pick({ properties: ['openDirectory', 'createDirectory'], ...options });
    return folder ?? null;
  }

  // Hands the folder back only once `approveRoot` has accepted it. Null stands both for "nothing
  // chosen" and for "could not be added"; in the second case the person has been told why, if
  // there is a window.
  function approve(folder: string | null): string | null {
    if (!folder) return null;
    try {
      deps.approveRoot(folder);
      return folder;
    } catch (error) {
      const window = getMainWindow();
      const message = t('main.files.notAdded');
      const box = { title: message, message, detail: whyNotSaved(error), buttons: [t('main.files.gotIt')] };
      // Not awaited: the window gets its null at once and not only when the person has closed the
      // box.
      if (window) void dialog.showMessageBox(window, { type: 'info', ...box });
      return null;
    }
  }

  // Takes the first `ATTACH_MAX_FILES` paths and answers for the others with an error record each,
  // so none vanishes silently. Of 23 paths, 20 are read and 3 come back as `doc-error`, with 20
  // and 3 filled into the message.
  async function attach(paths: readonly string[], extractDocs: unknown): Promise<AttachmentRecord[]> {
    const taken = paths.slice(0, ATTACH_MAX_FILES);
    // Gets the refused paths together and shows them in one box, a line for each. Without a window
    // there is nobody to tell, and the attaching goes on.
    const tellRefused = async (refused: readonly string[]) => {
      const window = getMainWindow();
      if (!window) return;
      await dialog.showMessageBox(window, {
        type: 'info',
        title: t('main.files.secretsBlockedTitle'),
        message: t('main.files.secretsBlockedMsg'),
        detail: refused.join('\n'),
        buttons: [t('main.files.gotIt')],
      });
    };
    // Only a literal `true` asks for extraction; a missing option or another value counts as
    // opening files.
    const opensFiles = extractDocs !== true;
    const records = await attachmentsFromPaths(taken, deps.workers, opensFiles, deps.fitPicture, tellRefused);
    const left = paths.slice(ATTACH_MAX_FILES);
    // Records with an error don't count towards `ATTS_MAX`. Once the others reach it, the message
    // for the paths left over names that limit, as a second pick of the same files would not help.
    const isFull = opensFiles && records.filter(({ kind }) => kind !== 'doc-error').length >= ATTS_MAX;
    const error = isFull
      ? t('attach.tooMany', { n: ATTS_MAX })
      : t('main.doc.atOnce', { n: ATTACH_MAX_FILES, rest: left.length });
    return [...records, ...left.map((path) => ({ name: basename(path), kind: 'doc-error', error }) as const)];
  }

  serve(registry, filesBridge, {
    pickFolder: () => pickFolder(),

    attachFile: async (_event, kind, options) => {
      // The dialog wants extensions without their dot: ".png" becomes "png".
      const images = Object.keys(IMG_MIME).map((extension) => extension.slice(1));
      const filters = [
        { name: t('main.files.imgFilter'), extensions: images },
        { name: t('main.files.allFilter'), extensions: ['*'] },
      ];
      const picked = await pick({
        properties: ['openFile', 'multiSelections'],
        ...(kind === 'image' && { filters }),
      });
      return attach(picked, options?.extractDocs);
    },
    // These paths are named by the window and not picked in a dialog, so each must be an existing
    // file and also be allowed or an old version. What fails this is dropped without a record.
    attachPaths: (_event, paths, options) =>
      attach(
        pathsOf(paths).filter((path) => isExistingFile(path) && (isAllowedPath(path) || isOldVersion(path))),
        options?.extractDocs,
      ),
    // Dropped from outside by the person: their choice, like the file dialog.
    attachDropped: (_event, paths, options) => attach(pathsOf(paths), options?.extractDocs),
    attachPasted: (_event, picture, options) =>
      asFile(picture, 'clipboard.png', (path) => attach([path], options?.extractDocs)),

    chooseProject: async (_event, lost) => {
      const start = await nearestAbove(pathOf(lost));
      return approve(await pickFolder(start ? { defaultPath: start } : undefined));
    },
    createProjectFolder: (_event, name) => approve(createProjectFolder(storagePlace.base(), name)),
    projectFromDrop: async (_event, path) => {
      // Wrapping the single value in a list reuses the checks of `pathsOf`: an empty or overlong
      // path leaves `folder` undefined.
      const [folder] = pathsOf([path]);
      return folder && (await lookAtFolder(folder)) ? approve(folder) : null;
    },
    pathExists: async (_event, path) => {
      const [folder] = pathsOf([path]);
      const real = folder && (await lookAtFolder(folder));
      if (!real) return { ok: true, exists: false };
      if (deps.leadsElsewhere(folder, real)) return { ok: true, exists: false, elsewhere: true };
      // The window may not find out which other folders exist.
      return { ok: true, exists: deps.isApprovedRoot(folder, real) };
    },

    listDir: settled((dir) => listDir(dir ? pathOf(dir) : deps.getProjectDir() || '')),
    searchDocs: (_event, query, isPatient) =>
      search(
        query,
        { isSkippedName, isOpenable: isOpenableCandidate, textExt: ATTACH_TEXT_EXT },
        isPatient === true,
      ),
    resolveFile: settled((name, home) => resolveProjectFile(pathOf(name), home && pathOf(home))),
    // Answers with pairs of path and telling name, and only for paths whose name several files
    // share; the window can keep the others as they are. Without `namedAlike` the answer is empty.
    namesApart: (_event, paths, home) =>
      pathsOf(paths).flatMap((path) => {
        const own = resolve(pathOf(home) || '/', path);
        const everywhere = deps.namedAlike?.(own, '/') ?? [];
        // Who works in several projects names a file with its project's folder before it.
        const isNamed = (each: string) => each.endsWith(`/${path}`);
        // With the home `/work/one`, the path `two/a.md` first becomes `/work/one/two/a.md`. If
        // that isn't among the files found, the first that ends with `/two/a.md`, such as
        // `/work/two/a.md`, is taken. If none does, the first reading stands.
        const place = everywhere.includes(own) ? own : (everywhere.find(isNamed) ?? own);
        const alike = deps.namedAlike?.(place, pathOf(home)) ?? [];
        return alike.length > 1 ? [[path, nameAmong(alike, place)] as const] : [];
      }),
    readFile: settled((path) => viewFile(pathOf(path), deps.ownerReadablePath ?? (() => false))),
    writeFile: settled((path, content, expectedMtimeMs, keepsOld) =>
      saveFile(pathOf(path), content, expectedMtimeMs, keepsOld === true ? deps.keepOld : undefined),
    ),

    storageGet: () => storagePlace.state(),
    storageSet: (_event, kind, id) => {
      // macOS shows its mounted disks under `/Volumes`, so the choice of a place starts there;
      // elsewhere it starts in the home folder.
      const start = process.platform === 'darwin' && isFolder('/Volumes') ? '/Volumes' : homedir();
      return storagePlace.choose(String(kind ?? ''), String(id ?? ''), () =>
        pickFolder({ defaultPath: start }),
      );
    },
  });
}

/** Lets `use` take bytes for a file, which is gone after it. */
async function asFile(
  bytes: Uint8Array,
  name: string,
  use: (path: string) => Promise<AttachmentRecord[]>,
): Promise<AttachmentRecord[]> {
  // Declared outside the `try` so that `finally` knows whether there is a folder to remove; it
  // stays empty when `ownTemp` itself fails.
  let folder = '';
  try {
    folder = ownTemp('pasted');
    writeFileSync(join(folder, name), bytes);
    // The `await` matters: without it `finally` would remove the folder while `use` is still
    // reading from it, and a rejection would slip past the `catch`.
    return await use(join(folder, name));
  } catch (error) {
    return [{ name, kind: 'doc-error', error: whyNotSaved(error) }];
  } finally {
    if (folder) await removeFolder(folder);
  }
}

/** For what looks into the projects: it never waits for a disk that has ceased to answer. */
const settled =
  <Args extends unknown[], Answer>(work: (...args: Args) => Answer | Promise<Answer>) =>
  async (_event: unknown, ...args: Args): Promise<Answer> => {
    // Awaited before `work` starts; if it fails, the work isn't begun and the request fails with
    // it.
    await settleProjects();
    return work(...args);
  };

/** What is left of the way to a lost folder; nothing when its disk doesn't answer. */
async function nearestAbove(lost: string): Promise<string | undefined> {
  if (!isAbsolute(lost)) return undefined;
  // This awaited look comes before the synchronous walk below, so that a disk which doesn't answer
  // ends the function at the next line and can't block the process in `isFolder`.
  await lookAtFolder(lost);
  if (isSilent(lost)) return undefined;
  let folder = dirname(lost);
  // If `/a/b/c` is lost and `/a/b` is gone, too, the walk goes on to `/a`.
  while (!isFolder(folder)) folder = dirname(folder);
  return folder;
}

/**
 * Anything but an array counts as an empty list, and entries that `pathOf` has emptied are left
 * out, so the result can be shorter than what was given.
 */
function pathsOf(given: unknown): string[] {
  return Array.isArray(given) ? given.map(pathOf).filter(Boolean) : [];
}

/** A longer path can't exist: it is dropped before the disk is asked. */
function pathOf(given: unknown): string {
  // Null and undefined become an empty string, not the words "null" or "undefined". A path of
  // exactly `PATH_MAX_LEN` characters is still kept.
  const path = String(given ?? '');
  return path.length <= PATH_MAX_LEN ? path : '';
}
