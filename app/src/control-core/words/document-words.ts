// A document that is created or edited: its home, its links and its length in words.
import { isRecord } from '../records/inert-record.ts';
import { capped, counted, isCount, pairAgrees } from '../reports/counts.ts';
import {
  closedList,
  type FactsOf,
  isAbsent,
  isTextList,
  oneOf,
  orNull,
  recordWith,
  wholeNumber,
} from '../reports/facts.ts';
import { allNull, type ContextFacts, type OfProposal, refuseContext } from './context-facts.ts';
import { DOCUMENT_MEASURE_WORDS } from './file-kinds.ts';
import { LOOK_STATES, SCAN_STATES } from './scan-states.ts';

/**
 * `NOT_APPLICABLE` is missing on purpose: `DOCUMENT_RULES` adds it for the report, while a law
 * that is handed in may not use it.
 */
const HOME_LAW_STATES = closedList('NO_LAW', 'NOT_DECLARED', 'WITHIN', 'OUTSIDE', 'OWNER_MISMATCH');
const FOLDER_MAP_STATES = closedList('NO_MAP', 'LISTED', 'NOT_LISTED');

const isWordCount = wholeNumber(0, 100_000_000);

export const DOCUMENT_RULES = {
  homeLawState: oneOf([...HOME_LAW_STATES, 'NOT_APPLICABLE']),
  folderMapState: oneOf([...FOLDER_MAP_STATES, 'NOT_APPLICABLE']),
  documentMapState: oneOf(SCAN_STATES),
  documentLinks: orNull(isCount),
  documentLinksBroken: orNull(isCount),
  documentWordsBefore: orNull(isWordCount),
  documentWordsAfter: orNull(isWordCount),
  documentWordMeasure: orNull(wholeNumber(1)),
};
type DocumentWords = FactsOf<typeof DOCUMENT_RULES>;

/**
 * Null means not measured or not asked, which differs from a count of zero.
 */
const NO_DOCUMENT_WORDS: DocumentWords = {
  homeLawState: 'NOT_APPLICABLE',
  folderMapState: 'NOT_APPLICABLE',
  documentMapState: 'NOT_APPLICABLE',
  documentLinks: null,
  documentLinksBroken: null,
  documentWordsBefore: null,
  documentWordsAfter: null,
  documentWordMeasure: null,
};

const isLaw = recordWith({
  homeState: oneOf(HOME_LAW_STATES),
  mapState: oneOf(FOLDER_MAP_STATES),
  planned: isTextList,
});
/**
 * Holds no state and no twins, since an edited document isn't looked up across the project as a
 * new one is.
 */
const isEditLook = recordWith({ links: isCount, brokenPaths: isTextList });
const isNewLook = recordWith({
  state: oneOf(LOOK_STATES),
  links: wholeNumber(0),
  brokenPaths: isTextList,
  twins: isTextList,
});

/** A link to a file that the confirmed plan itself creates is not lost. */
function linkWords(look: { links: number; brokenPaths: readonly string[] }, planned: readonly string[]) {
  // With broken paths `a.md` and `b.md` and a plan that creates `b.md`, only `a.md` is left to
  // count as broken.
  const coming = new Set(planned);
  return {
    documentLinks: capped(look.links),
    documentLinksBroken: counted(look.brokenPaths.filter((path) => !coming.has(path))),
  };
}

/**
 * An edit may come without link facts: the empty result leaves both counts null. Once `links` is
 * present the look must be complete, and it can't list more broken paths than links.
 */
function editLookWords(look: unknown, planned: readonly string[]): Partial<DocumentWords> {
  if (isAbsent(look) || (isRecord(look) && look.links === undefined)) return {};
  if (!isEditLook(look) || look.brokenPaths.length > look.links) {
    refuseContext('An edited document requires bounded link facts.');
  }
  return linkWords(look, planned);
}

/**
 * Unlike an edit, a new document without a look isn't passed over in silence: it is reported as a
 * failed scan, with its link counts null.
 */
function newLookWords(look: unknown, planned: readonly string[]): Partial<DocumentWords> {
  if (isAbsent(look)) return { documentMapState: 'SCAN_FAILED' };
  if (!isNewLook(look) || look.brokenPaths.length > look.links) {
    refuseContext(
      'The look at a new document names how the project was walked, counts its links, lists those pointing nowhere and its title twins.',
    );
  }
  return { documentMapState: look.state, ...linkWords(look, planned) };
}

export function documentWords(facts: ContextFacts, isDocument: boolean): DocumentWords {
  if (!isDocument || facts.proposalKind === 'CREATE_DIRECTORY') return { ...NO_DOCUMENT_WORDS };
  // No law is a valid case and reads as no home law, no folder map and no planned files. A law
  // that is present but malformed is refused.
  const law = facts.documentLaw ?? { homeState: 'NO_LAW', mapState: 'NO_MAP', planned: [] };
  if (!isLaw(law)) {
    refuseContext(
      'The law of homes speaks one of five words about a new document, one of three about the map of its folder, and lists the files the plan creates.',
    );
  }
  const look = isRecord(facts.document) ? facts.document : {};
  // A missing or unfit word count becomes null instead of a refusal, so a document that couldn't
  // be measured still gets its other words.
  const wordsOf = (value: unknown) => (isWordCount(value) ? value : null);
  const measured = {
    ...NO_DOCUMENT_WORDS,
    documentWordsAfter: wordsOf(look.wordsAfter),
    documentWordMeasure: DOCUMENT_MEASURE_WORDS,
  };
  // For an edit the law serves only through its planned files; home and map stay `NOT_APPLICABLE`.
  // Directories returned above, so the other branch is a creation. The look's words are spread
  // last to replace the nulls.
  return facts.proposalKind === 'EDIT'
    ? {
        ...measured,
        documentWordsBefore: wordsOf(look.wordsBefore),
        ...editLookWords(facts.document, law.planned),
      }
    : {
        ...measured,
        homeLawState: law.homeState,
        folderMapState: law.mapState,
        ...newLookWords(facts.document, law.planned),
      };
}

/**
 * Checks finished words against one another, without the facts they came from. The home state
 * tells a new document from an edited one, and the map states must agree with it.
 */
export function documentWordsAreConsistent(words: DocumentWords & OfProposal): boolean {
  const { documentMapState, documentLinks, documentWordsBefore, documentWordMeasure } = words;
  const isNewDocument = words.homeLawState !== 'NOT_APPLICABLE';
  const statesAndCountsAgree =
    isNewDocument === (words.folderMapState !== 'NOT_APPLICABLE') &&
    isNewDocument === (documentMapState !== 'NOT_APPLICABLE') &&
    pairAgrees(documentLinks, words.documentLinksBroken);
  if (!statesAndCountsAgree) return false;
  // Every document gets a measure, so null here means that the target isn't one, and then no count
  // may be set.
  if (documentWordMeasure === null) {
    return !isNewDocument && allNull(documentLinks, documentWordsBefore, words.documentWordsAfter);
  }
  if (!isNewDocument) return words.proposalKind === 'EDIT';
  // A new document has no length before. Its links may be null only where the scan failed, just as
  // `newLookWords` leaves them.
  return (
    words.proposalKind === 'CREATE' &&
    documentWordsBefore === null &&
    (documentLinks !== null || documentMapState === 'SCAN_FAILED')
  );
}
