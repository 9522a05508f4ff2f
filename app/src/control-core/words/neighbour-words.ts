// What already stands beside a new target, and under its name elsewhere in the project.
// A look that was not handed in is a look that failed, never a clean one.
import { counted, countFoundAndRead, isCount, pairAgrees } from '../reports/counts.ts';
import {
  closedList,
  type FactsOf,
  isAbsent,
  isText,
  isTextList,
  oneOf,
  orNull,
  recordWith,
} from '../reports/facts.ts';
import { allNull, type ContextFacts, type OfProposal, readListOf, refuseContext } from './context-facts.ts';
import { foldName, isDocumentName, lookAlikesOf, nameKind } from './names.ts';
import { LOOK_STATES, SCAN_STATES, type ScanState } from './scan-states.ts';

/** `PARENT_PREPARED`: the folder is missing too, but the same set of changes creates it. */
export const LIVE_SCAN_STATES = closedList('SCANNED', 'PARENT_MISSING', 'PARENT_PREPARED', 'SCAN_FAILED');
export type LiveScanState = (typeof LIVE_SCAN_STATES)[number];

const SIBLING_RULES = {
  siblingScanState: oneOf([...LIVE_SCAN_STATES, 'NOT_APPLICABLE']),
  sameNameSiblings: orNull(isCount),
  similarNameSiblings: orNull(isCount),
  similarNameSiblingsRead: orNull(isCount),
  kindSiblings: orNull(isCount),
  kindSiblingsRead: orNull(isCount),
};
const NAMESAKE_RULES = {
  namesakeScanState: oneOf(SCAN_STATES),
  namesakeFiles: orNull(isCount),
  namesakeFilesRead: orNull(isCount),
};
export const NEIGHBOUR_RULES = { ...SIBLING_RULES, ...NAMESAKE_RULES };
type SiblingWords = FactsOf<typeof SIBLING_RULES>;
type NamesakeWords = FactsOf<typeof NAMESAKE_RULES>;

/**
 * Two steps of one check: the state is judged first, and the names are asked for only once the
 * state is SCANNED, so a failed look needs no list.
 */
const isFolderLook = recordWith({ state: oneOf(LIVE_SCAN_STATES) });
const hasNames = recordWith({ names: isTextList });
export const isNamesakeLook = recordWith({ state: oneOf(LOOK_STATES), paths: isTextList });

/**
 * The count tells two cases apart: 0 where the folder is known to hold nothing yet, null where the
 * question does not arise or the look failed.
 */
const noSiblings = (siblingScanState: SiblingWords['siblingScanState'], count: 0 | null): SiblingWords => ({
  siblingScanState,
  sameNameSiblings: count,
  similarNameSiblings: count,
  similarNameSiblingsRead: count,
  kindSiblings: count,
  kindSiblingsRead: count,
});

function countSiblings({ proposalKind, targetName, siblings, readSiblingNames }: ContextFacts): SiblingWords {
  const message = 'The sibling scan of a new file names the file and lists the names of its folder.';
  // The lines below use `targetName` and `siblings.names` as checked values, so they rely on
  // `refuseContext` not returning.
  if (!isText(targetName) || targetName.trim() === '' || !hasNames(siblings)) refuseContext(message);
  // Both sides are folded before they are compared, so `Plan.MD` that was read matches `plan.md`
  // in the folder.
  const read = new Set(readListOf(readSiblingNames, message).map(foldName));
  const wasRead = (name: string) => read.has(foldName(name));
  const folded = foldName(targetName);
  const kind = nameKind(targetName);
  // Names equal to the target after folding leave the list here and are counted by the difference
  // in length: 5 names of which 4 stay give one of the same name. They can't be counted again as
  // similar or as kin.
  const others = siblings.names.filter((name) => foldName(name) !== folded);
  // This list is cut to `MOST_NAMED`, and the read ones are picked from the cut list, so the read
  // count can't pass the found one. Similar names and kin may overlap: beside a new `plan.md`,
  // `plan copy.md` is in both.
  const similar = lookAlikesOf(targetName, others);
  // A folder whose name carries a dot is no document.
  const isDocument = proposalKind === 'CREATE' && isDocumentName(targetName);
  // Anything but a new document gets an empty list, which counts as 0 and not as unknown.
  // `siblingsAgree` demands that 0 for a new folder.
  const kin = isDocument ? others.filter((name) => nameKind(name) === kind) : [];
  return {
    siblingScanState: 'SCANNED',
    sameNameSiblings: counted({ length: siblings.names.length - others.length }),
    similarNameSiblings: counted(similar),
    similarNameSiblingsRead: counted(similar.filter(wasRead)),
    kindSiblings: counted(kin),
    kindSiblingsRead: counted(kin.filter(wasRead)),
  };
}

export function siblingWords(facts: ContextFacts): SiblingWords {
  if (facts.proposalKind === 'EDIT') return noSiblings('NOT_APPLICABLE', null);
  // An absent look becomes a failed one, so its counts end as null and can't be mistaken for an
  // empty folder.
  const look = facts.siblings ?? { state: 'SCAN_FAILED' };
  if (!isFolderLook(look))
    refuseContext('The sibling scan of a new file names how its folder was looked at.');
  if (look.state === 'SCANNED') return countSiblings(facts);
  // Here the folder is missing, or is prepared by the same changes, or its scan failed. The first
  // two give zeros, the last gives nulls.
  return noSiblings(look.state, look.state === 'SCAN_FAILED' ? null : 0);
}

export function namesakeWords({ proposalKind, namesakes, readNamesakePaths }: ContextFacts): NamesakeWords {
  const uncounted = (namesakeScanState: ScanState) => ({
    namesakeScanState,
    namesakeFiles: null,
    namesakeFilesRead: null,
  });
  // The kind of proposal is settled before the look is examined, so an edit or a new folder is not
  // refused over its `namesakes`.
  if (proposalKind !== 'CREATE') return uncounted('NOT_APPLICABLE');
  if (isAbsent(namesakes)) return uncounted('SCAN_FAILED');
  if (!isNamesakeLook(namesakes)) {
    refuseContext(
      'The namesake scan of a new file names how the project was walked and lists the paths found.',
    );
  }
  // A walk that did not end as SCANNED keeps its own state and gives no counts, even if it handed
  // in some paths.
  if (namesakes.state !== 'SCANNED') return uncounted(namesakes.state);
  const read = readListOf(readNamesakePaths, 'The namesakes read are a list of paths.');
  const [namesakeFiles, namesakeFilesRead] = countFoundAndRead(namesakes.paths, read);
  return { namesakeScanState: 'SCANNED', namesakeFiles, namesakeFilesRead };
}

function siblingsAgree(words: SiblingWords & OfProposal): boolean {
  const { siblingScanState: state, sameNameSiblings, similarNameSiblings, kindSiblings } = words;
  const found = [sameNameSiblings, similarNameSiblings, kindSiblings];
  // NOT_APPLICABLE belongs to edits and to nothing else; the comparison fails in both directions.
  if ((words.proposalKind === 'EDIT') !== (state === 'NOT_APPLICABLE')) return false;
  if (!pairAgrees(similarNameSiblings, words.similarNameSiblingsRead)) return false;
  if (!pairAgrees(kindSiblings, words.kindSiblingsRead)) return false;
  // The order matters: after the two states without counts come the two with zeros, and what is
  // left for the last line is SCANNED, where each count must be present.
  if (state === 'NOT_APPLICABLE' || state === 'SCAN_FAILED') return allNull(...found);
  if (state !== 'SCANNED') return found.every((count) => count === 0);
  return found.every(isCount) && (words.proposalKind === 'CREATE' || kindSiblings === 0);
}

/**
 * A namesake scan applies exactly to a new file, and its count is present exactly when the state
 * is SCANNED.
 */
export const neighbourWordsAreConsistent = (words: SiblingWords & NamesakeWords & OfProposal): boolean =>
  siblingsAgree(words) &&
  (words.proposalKind === 'CREATE') === (words.namesakeScanState !== 'NOT_APPLICABLE') &&
  (words.namesakeScanState === 'SCANNED') === (words.namesakeFiles !== null) &&
  pairAgrees(words.namesakeFiles, words.namesakeFilesRead);
