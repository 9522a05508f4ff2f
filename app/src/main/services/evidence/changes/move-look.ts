// Where moved documents would land by the confirmed law of homes, and which links would be left hanging.
import { join, relative, sep } from 'node:path';
import { capped, MAX_STEPS } from '../../../../control-core/reports/counts.ts';
import type { DocumentMoveSignals } from '../../../../control-core/reports/document-move-report.ts';
import { LOOK_STATES } from '../../../../control-core/words/scan-states.ts';
import { namesTarget } from '../../../core/document-links.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import {
  archiveIndexOf,
  type DocumentLaw,
  homeFoldersOf,
  movePlaceState,
  type PlaceState,
} from '../../task-policy/task-document-law.ts';
import { contentStateOf, recordFor, relOfPath } from '../project/project-snapshot.ts';
import { statOf } from '../reads/disk-snapshots.ts';
import { isDocumentName, linkWord } from './document-home-facts.ts';
import type { Move } from './step-moves.ts';

/**
 * What the door judges by, and what it says. The counts in `words` go to the verdict, the paths in
 * `params` only fill in its text. `moved` is required because the request's own text is built from
 * it.
 */
export interface MoveFacts {
  readonly words: DocumentMoveSignals;
  /** Names for the door's word. */
  readonly params: Readonly<Record<string, readonly string[]>> & { readonly moved: readonly string[] };
}

interface LawIntent {
  /**
   * A law counts only once this is true; the root of `scope` is used either way.
   */
  readonly ready?: boolean;
  readonly documentLaw?: DocumentLaw | null;
  readonly scope?: { readonly root: string } | null;
}

/**
 * Both readers may be missing: without the first there is no law, without the second `readsInTurn`
 * is 0.
 */
export interface MoveContext {
  readonly readTaskIntent?: (() => LawIntent | null | undefined) | null | undefined;
  readonly readMap?: { readStateOf(target: string): { readsInTurn: number } } | null | undefined;
}

/**
 * The higher rank decides for a folder with mixed contents: one document outside its home
 * outweighs any number that land well.
 */
const PLACE_RANK: Record<PlaceState, number> = {
  OUTSIDE: 2,
  NOT_DECLARED: 1,
  NO_LAW: 1,
  WITHIN: 0,
  ARCHIVE: 0,
};

/** A look that failed: the links can't be known, which the guard holds red. */
const UNREAD: MoveFacts = {
  words: {
    moves: 1,
    deletions: 0,
    archiveMoves: 0,
    unindexedArchives: 0,
    misplacedMoves: 0,
    unplacedMoves: 0,
    linkScanState: 'SCAN_FAILED',
    danglingLinks: 0,
    readsInTurn: 0,
  },
  params: { moved: [] },
};

/**
 * True for the place itself and for what lies under it. The next character must be a separator or
 * the end, so `docs` covers `docs/a.md` but not `docs-old/a.md`.
 */
const liesAt = (path: string, place: string) => path.startsWith(place) && (path[place.length] ?? sep) === sep;

/** Null when the source is no document, holds none, and no live document links to it. */
function lookUnder(move: Move) {
  // `gone` marks a file that a run has already deleted. The disk can't tell what it was, so it is
  // not asked, and the path is treated as a single file.
  const { from, gone } = move;
  const stat = gone ? null : statOf(from);
  const isFolder = stat?.isDirectory() === true;
  // A source that is neither file nor folder on disk ends the look here, unless it is known to be
  // gone.
  const record = (gone || isFolder || stat?.isFile()) && recordFor(from);
  if (!record) return null;
  const documents: string[] = [];
  const linkers: string[] = [];
  for (const { real, live, facts } of record.files.values()) {
    if (isFolder && liesAt(real, from) && isDocumentName(real)) documents.push(real);
    // A link to anything inside a moved folder counts, not just a link to the folder.
    if (live && facts?.links.some((target) => liesAt(target, from))) linkers.push(real);
  }
  const isHomed = isFolder ? documents.length > 0 : isDocumentName(from);
  if (!isHomed && linkers.length === 0) return null;
  return {
    ...move,
    isFolder,
    isHomed,
    linkers,
    documents: documents.slice(0, MAX_STEPS),
    state: contentStateOf(record),
  };
}
type Look = NonNullable<ReturnType<typeof lookUnder>>;

/**
 * The law and the root are read apart: an intent that isn't ready gives no law but may still give
 * a root.
 */
function lawOf({ readTaskIntent }: MoveContext) {
  try {
    const intent = readTaskIntent?.();
    return {
      law: (intent?.ready && intent.documentLaw) || null,
      root: intent?.scope ? resolveSafe(intent.scope.root) : null,
    };
  } catch {
    // A failed intent costs only the law. Were it to reach `readMoves`, the link facts would be
    // lost too and the look would count as failed.
    return { law: null, root: null };
  }
}

/** A folder is placed as the farthest of itself and the documents that it carries; code has no home. */
function placeOf({ from, to, isFolder, isHomed, documents }: Look, { law, root }: ReturnType<typeof lawOf>) {
  // A deletion lands nowhere, and code is looked at for its links alone.
  if (to === null || !isHomed) return [];
  const placed = (path: string, asFolder: boolean) => ({
    path,
    asFolder,
    word: movePlaceState(law, root, path, asFolder),
  });
  const own = placed(to, isFolder);
  // Once the folder itself lands in the archive, or there is no law, its documents can't change
  // the answer and are not judged.
  const carried = own.word === 'ARCHIVE' || own.word === 'NO_LAW' ? [] : documents;
  // Carried documents keep their place within the folder: with `notes` moving to `docs/notes`,
  // `notes/n.txt` is judged as `docs/notes/n.txt`. The folder itself is always an item, so the
  // maximum has something to work on.
  const items = [own, ...carried.map((path) => placed(join(to, relative(from, path)), false))];
  const rank = Math.max(...items.map(({ word }) => PLACE_RANK[word]));
  const deciding = items.filter(({ word }) => PLACE_RANK[word] === rank);
  return [{ to, word: deciding[0]?.word, deciding }];
}

function moveFacts(moves: readonly Move[], context: MoveContext): MoveFacts | null {
  const looks: Look[] = [];
  for (const move of moves) {
    // Past the limit further moves are not looked at. Moves that yield no look don't use it up.
    const look = looks.length < MAX_STEPS && lookUnder(move);
    if (look) looks.push(look);
  }
  if (!looks[0]) return null;
  // Read only now, so that the intent is not asked for when no move matters.
  const { law, root } = lawOf(context);
  const index = archiveIndexOf(law, root);
  const places = looks.flatMap((look) => placeOf(look, { law, root }));
  // Counts moves, where `deciding` lists paths: a folder with three misplaced documents is one
  // misplaced move with three names.
  const landing = (word: PlaceState) => places.filter((place) => place.word === word);
  const deciding = (word: PlaceState) => landing(word).flatMap((place) => place.deciding);
  // Without an index every archived move counts as unindexed.
  const unindexed = landing('ARCHIVE').filter(({ to }) => !index || !namesTarget(index, to));
  // A linker that moves or goes in the same action is not left hanging.
  const dangling = looks.flatMap(({ from, linkers }) =>
    linkers
      .filter((linker) => !looks.some((other) => liesAt(linker, other.from)))
      .map((linker) => ({ linker, from })),
  );
  // The turn's reads are asked for the first relevant source only, even when several move.
  const turn = context.readMap?.readStateOf(looks[0].from);
  // `danglingLinks` counts linking documents, not links: a README that links to two moved files
  // counts once, though `links` names both. For several looks the scan state is whichever of
  // theirs stands last in `LOOK_STATES`.
  return {
    words: {
      moves: looks.length,
      deletions: looks.filter(({ to }) => to === null).length,
      archiveMoves: landing('ARCHIVE').length,
      unindexedArchives: unindexed.length,
      misplacedMoves: landing('OUTSIDE').length,
      unplacedMoves: landing('NOT_DECLARED').length,
      linkScanState:
        LOOK_STATES.findLast((word) => looks.some(({ state }) => state === word)) ?? 'SCAN_FAILED',
      danglingLinks: capped(new Set(dangling.map(({ linker }) => linker)).size),
      readsInTurn: capped(turn?.readsInTurn ?? 0),
    },
    params: {
      misplaced: deciding('OUTSIDE').map(({ path }) => relOfPath(path)),
      home: [
        ...new Set(deciding('OUTSIDE').flatMap(({ path, asFolder }) => homeFoldersOf(law, path, asFolder))),
      ],
      unplaced: deciding('NOT_DECLARED').map(({ path }) => relOfPath(path)),
      archived: unindexed.map(({ to }) => relOfPath(to)),
      index: index ? [relOfPath(index)] : [],
      links: dangling.map(({ linker, from }) => linkWord(linker, from)),
      moved: looks.map(({ from }) => relOfPath(from)),
    },
  };
}

/** Null when nothing that moves is this guard's question. Never raises. */
export function readMoves(moves: readonly Move[], context: MoveContext): MoveFacts | null {
  try {
    return moveFacts(moves, context);
  } catch {
    // Returning null here would read as nothing to judge, so a failed look must come back as facts
    // of its own.
    return UNREAD;
  }
}
