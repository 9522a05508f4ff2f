// What the impact analysis decided about one change. The one report that carries paths, relative to the project.
import { canonicalizeJson } from '../records/exact-json.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import {
  createFactsReader,
  type FactsOf,
  isDigest,
  isText,
  listOf,
  oneOf,
  orAbsent,
  orNull,
  recordWith,
  wholeNumber,
} from './facts.ts';

const KIND = 'IMPACT_REPORT';
/**
 * The byte limit bounds the whole input and the other limits bound its parts, so lists within
 * their own limits can still be too much together: 256 paths of 4096 characters come to 1_048_576
 * characters already.
 */
const COPY_LIMITS = { maxBytes: 1_048_576, maxDepth: 16 };
const PATHS_MAX = 256;
const REASONS_MAX = 4096;
const TEXT_MAX_CHARS = 4096;
const PREEXISTING_MAX = 262_144;

export type ImpactReason = { readonly code: string; readonly path?: string; readonly target?: string };

const isPath = (value: unknown): value is string =>
  isText(value) && value !== '' && value.length <= TEXT_MAX_CHARS;
/**
 * It bounds the list and tests each entry first, so isPathList builds its set only from a short
 * list of texts.
 */
const isPaths = listOf(isPath, PATHS_MAX);
/**
 * A repeated path makes the set smaller than the list: ['a', 'b', 'a'] leaves 2 of 3 and is
 * refused. The order of the paths is free.
 */
const isPathList = (value: unknown): value is readonly string[] =>
  isPaths(value) && new Set(value).size === value.length;

/**
 * A code has 1 to 128 characters: one capital letter, then up to 127 capitals, digits or
 * underscores.
 */
const REASON_RULES = {
  code: (value: unknown): value is string => isText(value) && /^[A-Z][A-Z0-9_]{0,127}$/.test(value),
  path: orAbsent(isPath),
  target: orAbsent(isPath),
};
const hasReasonFields = recordWith(REASON_RULES);
/**
 * recordWith tolerates additional members, so the names are checked here as well. A reason with a
 * `note` is refused, even if its code is valid.
 */
const isReason = (value: unknown): value is ImpactReason =>
  hasReasonFields(value) && Object.keys(value).every((name) => Object.hasOwn(REASON_RULES, name));

/**
 * The four hashes may be null so that MISSING fits the table. Whether null is acceptable depends
 * on the decision, which wordsAgree settles.
 */
const RULES = {
  profileHash: orNull(isDigest),
  snapshotHash: orNull(isDigest),
  inventoryHash: orNull(isDigest),
  resultHash: orNull(isDigest),
  decision: oneOf(['GREEN', 'YELLOW', 'RED']),
  reasons: listOf(isReason, REASONS_MAX),
  changedPaths: isPathList,
  affectedPaths: isPathList,
  integrityProofCount: wholeNumber(0, PATHS_MAX),
  decisionLimitCount: wholeNumber(0, PATHS_MAX),
  preexistingViolationCount: wholeNumber(0, PREEXISTING_MAX),
};
export type ImpactSignals = FactsOf<typeof RULES>;

/** Evidence that can't be given. It is no error: the guard reads it as yellow, which holds the change. */
export const MISSING: ImpactSignals = deepFreezeExactJson({
  profileHash: null,
  snapshotHash: null,
  inventoryHash: null,
  resultHash: null,
  decision: 'YELLOW',
  reasons: [{ code: 'IMPACT_EVIDENCE_MISSING' }],
  changedPaths: [],
  affectedPaths: [],
  integrityProofCount: 0,
  decisionLimitCount: 0,
  preexistingViolationCount: 0,
});

/**
 * GREEN needs all four hashes, at least one changed path and no reasons. YELLOW and RED need at
 * least one reason and may lack hashes. MISSING passes this way, with its single reason and 0
 * limits for 0 paths.
 */
function wordsAgree(facts: ImpactSignals): boolean {
  // This holds for every decision: 3 limits beside 2 changed paths are refused, even for RED.
  if (facts.decisionLimitCount > facts.changedPaths.length) return false;
  if (facts.decision !== 'GREEN') return facts.reasons.length > 0;
  const identities = [facts.profileHash, facts.snapshotHash, facts.inventoryHash, facts.resultHash];
  return facts.reasons.length === 0 && facts.changedPaths.length > 0 && !identities.includes(null);
}

/**
 * The record it returns is frozen only at the top; readImpactSignals freezes the lists inside.
 */
const readWords = createFactsReader({
  kind: KIND,
  rules: RULES,
  agree: wordsAgree,
  message: 'Impact evidence is incomplete or inconsistent.',
});

/** Judges a bounded copy, so that the lists of the caller are neither frozen nor able to change afterwards. */
export const readImpactSignals = (input: unknown): ImpactSignals =>
  deepFreezeExactJson(readWords(JSON.parse(canonicalizeJson(input, COPY_LIMITS))));

/**
 * The codec gets the copying reader, not readWords, so the bounds and the deep freeze apply to
 * what it reads as well.
 */
const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-IMPACT-',
  fields: Object.keys(RULES),
  readSignals: readImpactSignals,
});
export type ImpactReport = ReportOf<typeof codec>;
export const sealImpactReport = codec.seal;
export const verifyImpactReportIdentity = codec.verify;
