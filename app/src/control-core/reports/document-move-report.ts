// What one action does to documents and folders by moving, archiving or deleting them.
import { LOOK_STATES } from '../words/scan-states.ts';
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { isCount, MAX_STEPS } from './counts.ts';
import { createFactsReader, type FactsOf, oneOf, wholeNumber } from './facts.ts';

const KIND = 'DOCUMENT_MOVE_REPORT';

const RULES = {
  moves: wholeNumber(1, MAX_STEPS),
  deletions: isCount,
  archiveMoves: isCount,
  unindexedArchives: isCount,
  misplacedMoves: isCount,
  unplacedMoves: isCount,
  linkScanState: oneOf(LOOK_STATES),
  danglingLinks: isCount,
  readsInTurn: isCount,
};
export type DocumentMoveSignals = FactsOf<typeof RULES>;

export const readDocumentMoveSignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  // A move is a deletion, or it lands in exactly one kind of place.
  agree: (facts) =>
    facts.deletions + facts.archiveMoves + facts.misplacedMoves + facts.unplacedMoves <= facts.moves &&
    facts.unindexedArchives <= facts.archiveMoves,
  message: 'What a move does to documents is exactly nine agreeing words.',
});

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-DOCUMENT-MOVE-',
  fields: Object.keys(RULES),
  readSignals: readDocumentMoveSignals,
});
export type DocumentMoveReport = ReportOf<typeof codec>;
export const sealDocumentMoveReport = codec.seal;
export const verifyDocumentMoveReportIdentity = codec.verify;
