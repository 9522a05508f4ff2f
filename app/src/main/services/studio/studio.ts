// What is particular to studios. Their files are read and written through the ordinary file channels.
import { writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { type StudioAnswer, type StudioListing, studioBridge } from '../../../shared/channels/studio.ts';
import { messageOf } from '../../../shared/errors.ts';
import { STUDIO_DIR } from '../../../shared/file-types.ts';
import { textOf } from '../../../shared/values.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { isThere } from '../../core/safe/index.ts';
import { mkdirSync, rmdirSync } from '../../core/safe/patient-fs.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { isStudio, makeFolders, missingProject } from '../files/index.ts';
import type { Desk } from '../media/media-desk.ts';
import { docAt, folderName, freeTitle, keepUnformatted, listDocs } from './studio-folder.ts';
import { zipStored } from './zip-stored.ts';

/**
 * Handles the requests about a chat's studio folder: making, listing and removing it, opening a
 * page, zipping the documents and starting a design file. The handlers all run inside inFolder,
 * which tests the folder first and turns anything thrown into a refusal, so the functions below
 * may throw freely. They in turn test what inFolder has not seen, such as a second path or the
 * right to write. No state is held here between two calls.
 */
const ZIP_MAX_BYTES = 50 * 1024 * 1024;

export interface StudioDeps {
  isAllowedPath(path: string): boolean;
  hasSkippedSegment(path: string): boolean;
  writeDenyReason(path: string): string;
  readonly saveAs: Desk['saveAs'];
  openPath(path: string): Promise<void>;
}

export interface StarterDeps extends StudioDeps {
  validBrand(brand: unknown): boolean;
  buildStarter(name: string, brand: string, description: string): unknown;
  /** Leaves the whole text under a new name in a project, or nothing. */
  writeNew(path: string, text: string): void;
}

const refuse = (error: string) => ({ ok: false, error }) as const;
const notFound = (path: string) => ({ ...refuse('gone'), why: t('files.pathMissing', { path }) });

/**
 * The folder arrives from a caller as an unknown value, so both checks get its textOf form, and an
 * empty path is turned down before either is asked.
 */
export const okDir = (deps: Pick<StudioDeps, 'isAllowedPath' | 'hasSkippedSegment'>, dir: unknown): boolean =>
  textOf(dir) !== '' && deps.isAllowedPath(textOf(dir)) && !deps.hasSkippedSegment(textOf(dir));

/** A handler for a folder that may be worked in; what it throws becomes its refusal. */
const inFolder =
  <Args extends unknown[], Done>(
    deps: StudioDeps,
    work: (dir: string, ...args: Args) => StudioAnswer<Done> | Promise<StudioAnswer<Done>>,
  ) =>
  async (_event: unknown, dir: string, ...args: Args): Promise<StudioAnswer<Done>> => {
    try {
      // The await matters: without it a rejected promise would leave the try block, and the catch
      // below would never see it.
      if (okDir(deps, dir)) return await work(dir, ...args);
      // Two refusals are told apart here: a missing project is named by its path, and any other
      // folder that fails okDir counts as switched off.
      const away = missingProject(textOf(dir));
      return away ? notFound(away) : refuse('projectOff');
    } catch (error) {
      return { ...refuse(messageOf(error)), why: whyNotSaved(error) };
    }
  };

/** A folder that exists belongs to another chat. */
function create(
  deps: StudioDeps,
  project: string,
  chatName: string,
  instead?: string,
): StudioAnswer<{ dir: string }> {
  // Else a project that was moved away would come back as an empty folder.
  if (!isThere(project)) return notFound(project);
  const pathOf = (title: string) => join(project, STUDIO_DIR, title);
  // freeTitle gets the path builder and not a folder, so the same search serves folders here and
  // design files in designNew.
  const title = freeTitle(chatName, pathOf);
  if (!title) return refuse('busy');
  const dir = pathOf(title);
  // No x.md is written. The question is put for a file inside the folder, because files are what
  // the studio will hold.
  if (deps.writeDenyReason(join(dir, 'x.md'))) return refuse('projectOff');
  // inFolder has tested only the project, so this second path needs its own tests. Without them
  // rmdirSync could remove an empty folder that is no studio. Every refusal comes before the
  // removal, which leaves the old folder in place.
  if (instead && !(isStudio(instead) && okDir(deps, instead))) return refuse('busy');
  // Also that of a chat that was moved here from another project. Throws while there is anything in it.
  if (instead) rmdirSync(instead);
  // Recursive also makes the STUDIO_DIR level when it is missing. It would not complain about an
  // existing folder, so the title has to be found free beforehand.
  mkdirSync(dir, { recursive: true });
  return { ok: true, dir };
}

function makeAnew(deps: StudioDeps, dir: string): StudioAnswer<{ dir: string }> {
  // The folder keeps its path here, with no search for a free title, so it must already be a
  // studio's path.
  if (!isStudio(dir) || deps.writeDenyReason(join(dir, 'x.md'))) return refuse('projectOff');
  makeFolders(dir);
  return { ok: true, dir };
}

function drop(dir: string): StudioAnswer {
  // Keeps the removal away from other empty folders of the project, which okDir alone would let
  // through.
  if (!isStudio(dir)) return refuse('gone');
  // Throws while there is anything in it.
  rmdirSync(dir);
  return { ok: true };
}

function list(dir: string): StudioAnswer<StudioListing> {
  const docs = listDocs(dir);
  // Other folders that pass okDir can be listed too, but only a studio is handed to
  // keepUnformatted. An empty list is truthy, so an empty folder is not reported as gone.
  if (docs && isStudio(dir)) keepUnformatted(dir);
  if (docs) return { ok: true, docs };
  const away = missingProject(dir);
  // A folder that can't be listed is still an ok answer, marked gone; why is added only if the
  // project itself is missing.
  return { ok: true, gone: true, docs: [], ...(away && { why: notFound(away).why }) };
}

async function openPage(deps: StudioDeps, dir: string, path: string): Promise<StudioAnswer> {
  // The lookup uses only the file's name, so the full path is compared as well: a page of the same
  // name in another folder is refused, and so is a document that is not a page.
  if (!docAt(dir, basename(path)).some((doc) => doc.kind === 'page' && doc.path === path))
    return refuse('gone');
  await deps.openPath(path);
  return { ok: true };
}

async function zip(
  deps: StudioDeps,
  dir: string,
  texts: Readonly<Record<string, string>> = {},
): Promise<StudioAnswer<{ path: string }>> {
  // A folder that can't be listed counts as empty and ends in the refusal for no files.
  const docs = listDocs(dir) ?? [];
  // Added up from the listing before any file is read, since the archive is built in memory. Files
  // of 30 and 25 MiB make 55 and are refused; exactly 50 MiB passes.
  if (docs.reduce((sum, { size }) => sum + size, 0) > ZIP_MAX_BYTES)
    return { ...refuse('empty'), why: t('studio.zipBig') };
  const reader = diskReader(dir);
  const files = [];
  for (const { name, path } of docs) {
    // A file that is denied or can't be read is left out, and the others are still packed.
    const data = deps.writeDenyReason(path) ? undefined : await reader.bytes(path).catch(() => undefined);
    // A text from the caller replaces the content only of a file that could be read. Object.hasOwn
    // keeps a document named "constructor" from matching an inherited member.
    if (data)
      files.push({ name, data: Object.hasOwn(texts, name) ? Buffer.from(textOf(texts[name])) : data });
  }
  if (files.length === 0) return refuse('empty');
  const filters = [{ name: 'ZIP', extensions: ['zip'] }];
  const options = { defaultPath: `${basename(dir)}.zip`, filters };
  const archive = zipStored(files);
  const saved = await deps.saveAs(options, (place) => writeFile(place, archive));
  // The error text is repeated as why, the field in which the other refusals here carry their
  // explanation.
  return saved.ok || !saved.error ? saved : { ...saved, why: saved.error };
}

function designNew(
  deps: StarterDeps,
  dir: string,
  name: string,
  brand: string,
): StudioAnswer<{ path: string }> {
  if (!deps.validBrand(brand)) return refuse('color');
  const pathOf = (title: string) => join(dir, `${title}.design.json`);
  const title = freeTitle(name, pathOf);
  if (!title) return refuse('busy');
  const path = pathOf(title);
  if (deps.writeDenyReason(path)) return refuse('projectOff');
  // Only the file's name has to do without "&". Behind both may stand a number.
  const typed = textOf(name).replace(/\s+/g, ' ').trim();
  // Relies on the title beginning with folderName(name). If that gives "Salt Pepper" and the title
  // is "Salt Pepper 2", slice(11) leaves " 2", and "Salt & Pepper" is shown as "Salt & Pepper 2".
  const shown = typed ? typed + title.slice(folderName(name).length) : title;
  const system = deps.buildStarter(shown, brand, t('main.design.starterDescription'));
  deps.writeNew(path, `${JSON.stringify(system, null, 2)}\n`);
  return { ok: true, path };
}

/**
 * For studioCreate the folder that inFolder tests is the project; for the others it is the folder
 * they work in.
 */
export function register(registry: Registry, deps: StudioDeps): void {
  serve(registry, studioBridge, {
    studioCreate: inFolder(deps, (project, chatName: string, instead?: string) =>
      create(deps, project, chatName, instead),
    ),
    studioAnew: inFolder(deps, (dir) => makeAnew(deps, dir)),
    studioDrop: inFolder(deps, drop),
    studioList: inFolder(deps, list),
    studioOpenPage: inFolder(deps, (dir, path: string) => openPage(deps, dir, path)),
    studioZip: inFolder(deps, (dir, texts?: Readonly<Record<string, string>>) => zip(deps, dir, texts)),
  });
}

/**
 * Serves one more member of the same bridge, apart from register because it needs the wider
 * StarterDeps.
 */
export function registerStarter(registry: Registry, deps: StarterDeps): void {
  serve(registry, studioBridge, {
    studioDesignNew: inFolder(deps, (dir, name: string, brand: string) => designNew(deps, dir, name, brand)),
  });
}
