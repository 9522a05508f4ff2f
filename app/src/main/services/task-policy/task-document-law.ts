// The plan's law of documents: where each kind lives, who owns it, the maps of folders and the archive.
import { dirname, extname, relative, resolve, sep } from 'node:path';
import { deepFreezeExactJson } from '../../../control-core/records/inert-record.ts';
import { namesTarget } from '../../core/document-links.ts';
import {
  described,
  exactCopy,
  hasRepeats,
  lazyValidator,
  listShape,
  recordShape,
  refusePart,
  SMALL_PART,
  schemaDocument,
  setShape,
  textShape,
  wordsShape,
} from './plan-part.ts';
import { isProfilePath } from './profile-paths.ts';

/**
 * Paths in the law are written relative to the project root with forward slashes; the functions
 * below resolve them against `root` when they compare. A law from `readDocumentLaw` has one home
 * per kind and at most one map per folder, which the lookups by first match rely on.
 */
export interface DocumentLaw {
  readonly version: 1;
  readonly homes: readonly {
    readonly kind: string;
    readonly folders: readonly string[];
    readonly owner: string;
  }[];
  readonly folderMaps?: readonly { readonly folder: string; readonly map: string }[];
  readonly archive?: { readonly folders: readonly string[]; readonly index: string };
}

/**
 * The folder is judged before the owner: a document in the wrong folder with the wrong owner is
 * OUTSIDE, not OWNER_MISMATCH.
 */
type HomeState = 'NO_LAW' | 'NOT_DECLARED' | 'WITHIN' | 'OUTSIDE' | 'OWNER_MISMATCH';
/**
 * A move is judged by place alone, so no state here speaks of an owner.
 */
export type PlaceState = 'NO_LAW' | 'ARCHIVE' | 'WITHIN' | 'OUTSIDE' | 'NOT_DECLARED';

export interface DocumentLawFacts {
  readonly homeState: HomeState;
  /**
   * NO_MAP means that the law gives the document's own folder no map, even if a folder above it
   * has one.
   */
  readonly mapState: 'NO_MAP' | 'LISTED' | 'NOT_LISTED';
  /** The folders of the home of the document's kind, as the law writes them. */
  readonly homes: readonly string[];
  /** The map of the document's own folder, as an absolute path. */
  readonly map: string | null;
  /** What the plan itself creates or changes: a link to one of these is not lost. */
  readonly planned: readonly string[];
}

type Law = DocumentLaw | null | undefined;

/**
 * These words only tell the writer of a plan the rule; `readDocumentLaw` enforces it through
 * `isProfilePath`.
 */
const RELATIVE = 'relative to the project root: no leading slash, no leading "./", no ".." segment';
const folder = described(textShape(4096), `Folder ${RELATIVE}; "." means the root itself.`);
const folders = (description: string) => described(setShape(folder, 1, 64), description);
const document = (description: string) =>
  described(textShape(4096), `${description} A document ${RELATIVE}.`);

/**
 * The pattern takes `.md` but neither `.MD` nor `.tar.gz`. Lowercase matters, because `homeOf`
 * lowercases the extension of the target and then compares exactly.
 */
const home = recordShape({
  kind: described(
    { type: 'string', pattern: '^\\.[a-z0-9]{1,16}$' },
    'The file extension with its dot, lowercase: ".md", ".txt".',
  ),
  folders: folders(
    'Folders (with their subfolders) where documents of this kind belong. A document proposed or moved anywhere else is a wrong home.',
  ),
  owner: described(
    wordsShape(256),
    'The one owner of this home. An impact entry for a document of this kind must name the same owner.',
  ),
});

const archive = recordShape({
  folders: folders('Folders (with their subfolders) where this project archives documents.'),
  index: document(
    'The one index document that records what was archived: a document or folder moved into an archive folder must be named in it before the move.',
  ),
});

/**
 * That a kind or a mapped folder may not repeat is checked in `readDocumentLaw`, so a value that
 * fits this schema can still be refused there.
 */
export const schema = schemaDocument(
  'VARNOLT:TASK_DOCUMENT_LAW:1',
  "Optional law of document homes for this project: where documents of each kind live, who owns them, the maps of folders and the archive with its index. Declare it whenever the plan creates, moves or archives documents: where the law names no home for a document's kind, the home of that document is undetermined and the guard holds the action until the user confirms a home on the card of the plan. When it is present, a document proposed or moved outside its declared home, or with another owner, is refused by the guard.",
  recordShape(
    {
      version: described({ type: 'integer', const: 1 }, 'Format version of this law. Always 1.'),
      homes: described(
        listShape(home, 1, 64),
        'One entry per document kind: the folders where documents of that kind belong in this project, and the one owner of that home. A kind may appear only once.',
      ),
    },
    {
      folderMaps: described(
        listShape(recordShape({ folder, map: document('The map document of this folder.') }), 1, 64),
        'Optional. The map document of a folder: a new document created directly in that folder must be named in its map (a link to it, or its file name) before it is created. Omit it when the project keeps no folder maps.',
      ),
      archive: described(
        archive,
        'Optional. Where this project archives documents and the index that records them. Omit it when the project keeps no archive.',
      ),
    },
  ),
);

const validator = lazyValidator<DocumentLaw>(schema);
/**
 * The root needs its own case, since `isProfilePath` refuses every `.` segment.
 */
const isLawFolder = (value: string) => value === '.' || isProfilePath(value);

/**
 * Shape comes first, because the later checks read fields that only a valid shape is sure to have.
 * They count on `refusePart` not returning: nothing else stops a bad law from reaching the last
 * line.
 */
export function readDocumentLaw(input: unknown): DocumentLaw {
  const law = exactCopy(input, SMALL_PART);
  if (!validator()(law)) return refusePart('TASK_DOCUMENT_LAW_SHAPE');
  const kinds = new Set<string>();
  for (const { kind, folders } of law.homes) {
    // `homeOf` takes the first match, so a second entry for `.md` would silently have no effect.
    if (kinds.has(kind)) refusePart('TASK_DOCUMENT_LAW_KIND');
    if (!folders.every(isLawFolder)) refusePart('TASK_DOCUMENT_LAW_FOLDER');
    kinds.add(kind);
  }
  const { folderMaps = [], archive } = law;
  // A map must be a document, so `.` is allowed for the folder but not for the map. Without
  // `folderMaps` the empty list passes both checks.
  if (
    !folderMaps.every(({ folder, map }) => isLawFolder(folder) && isProfilePath(map)) ||
    hasRepeats(folderMaps.map(({ folder }) => folder))
  )
    refusePart('TASK_DOCUMENT_LAW_MAP');
  if (archive && !(archive.folders.every(isLawFolder) && isProfilePath(archive.index)))
    refusePart('TASK_DOCUMENT_LAW_ARCHIVE');
  return deepFreezeExactJson(law, 'TASK_DOCUMENT_LAW_SHAPE');
}

/**
 * `notes.MD` finds the home of `.md`. `README` has no extension, and as no kind can be empty, it
 * finds none.
 */
const homeOf = (law: DocumentLaw, target: string) =>
  law.homes.find(({ kind }) => kind === extname(target).toLowerCase());

/**
 * `place` is a folder, not the document in it.
 */
function within(root: string, place: string, lawFolders: readonly string[]): boolean {
  // The closing slash makes whole names compare: with root `/p` and the law folder `docs`,
  // `/p/docs/api` becomes `docs/api/` and fits, while `/p/docs-old` becomes `docs-old/` and does
  // not. The root itself becomes `/`, which only `.` accepts, and its parent becomes `../`, which
  // is refused even for `.`.
  const path = `${relative(root, place).split(sep).join('/')}/`;
  return !path.startsWith('../') && lawFolders.some((name) => name === '.' || path.startsWith(`${name}/`));
}

/** Whether a new document lies in the home of its kind, and under that home's owner. */
export function documentHomeState(law: Law, root: unknown, target: unknown, impactOwner: unknown): HomeState {
  if (!law || typeof root !== 'string' || typeof target !== 'string') return 'NO_LAW';
  const home = homeOf(law, target);
  if (!home) return 'NOT_DECLARED';
  // `target` should be absolute: `resolve` would take a relative one from the working folder of
  // the process, not from `root`.
  if (!within(root, dirname(resolve(target)), home.folders)) return 'OUTSIDE';
  // Without an owner in the form of a string there is nothing to compare, and the place alone
  // decides.
  return typeof impactOwner === 'string' && impactOwner !== home.owner ? 'OWNER_MISMATCH' : 'WITHIN';
}

/** What the law says about one new document. A map covers its own folder, not the folders in it. */
export function documentLawFacts(
  law: Law,
  root: string,
  target: string,
  impactOwner: string | null,
  planned: readonly string[],
): DocumentLawFacts {
  const homeState = documentHomeState(law, root, target, impactOwner);
  // The homes are filled in even when the document lies outside them, so the caller can name the
  // right folders.
  const facts = { homeState, homes: homeFoldersOf(law, target, false), planned: [...planned] };
  // With a map for `docs`, `/p/docs/a.md` has an entry and `/p/docs/api/a.md` has none.
  // `dirname(target)` is compared as it stands, so `target` must already be absolute and
  // normalized.
  const entry = law?.folderMaps?.find(({ folder }) => resolve(root, folder) === dirname(target));
  if (!entry) return { ...facts, mapState: 'NO_MAP', map: null };
  const map = resolve(root, entry.map);
  // A map that is itself the new document counts as listed, and `namesTarget` is then not asked.
  return { ...facts, mapState: map === target || namesTarget(map, target) ? 'LISTED' : 'NOT_LISTED', map };
}

/** Where a moved document or folder lands. The archive decides before any home. */
export function movePlaceState(law: Law, root: unknown, target: unknown, isFolder: boolean): PlaceState {
  if (!law || typeof root !== 'string' || typeof target !== 'string') return 'NO_LAW';
  // A moved folder is its own place, so a folder that lands exactly on `docs` is within the home
  // `docs`; a document is judged by the folder around it.
  const place = isFolder ? resolve(target) : dirname(resolve(target));
  // An archive folder inside a home still gives ARCHIVE, and so does a document whose kind has no
  // home.
  if (law.archive && within(root, place, law.archive.folders)) return 'ARCHIVE';
  // A folder has no kind, so it skips this step and is measured against the homes of every kind.
  if (!isFolder && !homeOf(law, target)) return 'NOT_DECLARED';
  return within(root, place, homeFoldersOf(law, target, isFolder)) ? 'WITHIN' : 'OUTSIDE';
}

/** For the new name of a move: the archive is a home of every kind, and its index is its map. Null elsewhere. */
export function archivedLawFacts(
  law: Law,
  root: string,
  target: string,
): Pick<DocumentLawFacts, 'homeState' | 'mapState' | 'map'> | null {
  // Gives `false` for a place outside the archive, which the next line turns into null.
  const map = movePlaceState(law, root, target, false) === 'ARCHIVE' && archiveIndexOf(law, root);
  if (!map) return null;
  return { homeState: 'WITHIN', mapState: namesTarget(map, target) ? 'LISTED' : 'NOT_LISTED', map };
}

/** The homes of a document's kind, or for a folder those of every kind, as the law writes them. */
export function homeFoldersOf(law: Law, target: unknown, isFolder: boolean): string[] {
  if (!law || typeof target !== 'string') return [];
  // Both branches build a new array, so a caller may change it without touching the law. For a
  // folder the same name can appear twice when two kinds share it.
  return isFolder ? law.homes.flatMap((home) => home.folders) : [...(homeOf(law, target)?.folders ?? [])];
}

/**
 * The index comes back as an absolute path, or null when the law has no archive; whether the file
 * exists is not checked.
 */
export const archiveIndexOf = (law: Law, root: unknown): string | null =>
  law?.archive && typeof root === 'string' ? resolve(root, law.archive.index) : null;
