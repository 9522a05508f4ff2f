// The sealed word on what a step would do. No command, path or name enters it, not even as a digest.
import { createActionReportCodec } from '../reports/action-report-codec.ts';
import { isCount } from '../reports/counts.ts';
import {
  type PermissionState,
  STEP_FIELDS,
  type StepProtectionWords,
  stepProtectionWordsAreValid,
} from '../words/protection-words.ts';
import { refuseStepInput } from './command-input.ts';
import { MAX_BYTES, type StepEffectSignals } from './step-effect-signals.ts';

export { programName, scanLooseSegments, scanSubCommands } from './line-scanner.ts';
export { subCommandReads } from './proven-readers.ts';
export * from './step-effect-signals.ts';

export interface StepEffectFacts extends StepEffectSignals, StepProtectionWords {
  /** The person's word on the card of this very step. */
  readonly exactPermission: PermissionState;
}

/**
 * Only the type of `codec` is used here, so this line may stand above the constant it names.
 */
export type StepEffectReport = ReturnType<typeof codec.seal>;

const codec = createActionReportCodec({
  kind: 'STEP_EFFECT_REPORT',
  prefix: 'REPORT-STEP-EFFECT-',
  origin: {
    readerRef: 'READER-CONTROL-CORE-STEP-EFFECT-SIGNALS',
    examinationPolicy: 'COMMAND_WORDS_MATCHED_AGAINST_CODE_OWNED_LISTS',
  },
  fields: [
    'effectState',
    'exactPermission',
    'writingWords',
    'outboundWords',
    'destructiveWords',
    'commandByteLength',
    ...STEP_FIELDS,
  ],
  readSignals: readFacts,
});

export const sealStepEffectReport = codec.seal;
export const verifyStepEffectReportIdentity = codec.verify;

/**
 * Whatever is to be sealed passes here first: a size out of range, an effect word its counts don't
 * bear out or invalid protection words end in a refusal.
 */
function readFacts(facts: Readonly<Record<string, unknown>>): StepEffectFacts {
  const size = facts.commandByteLength;
  // Zero and exactly 1048576 both hold; `Number.isInteger` turns away NaN, infinities and
  // fractions.
  const sizeHolds = typeof size === 'number' && Number.isInteger(size) && size >= 0 && size <= MAX_BYTES;
  if (!sizeHolds || !wordMatchesCounts(facts) || !stepProtectionWordsAreValid(facts))
    refuseStepInput('A report carries the words supported by their own counts and one size, nothing else.');
  return Object.freeze({ ...facts }) as unknown as StepEffectFacts;
}

function wordMatchesCounts(facts: Readonly<Record<string, unknown>>): boolean {
  const { effectState, writingWords, outboundWords, destructiveWords } = facts;
  if (!isCount(writingWords) || !isCount(outboundWords) || !isCount(destructiveWords)) return false;
  // The destructive list is part of the writing list, so `rm -rf build` counts 1 and 1; more
  // destructive than writing words can't come from one reading.
  if (destructiveWords > writingWords) return false;
  // Reaching outside outranks local changes: `curl x > f && rm f` has 2 writing words and 1
  // outbound, and no other state is accepted for it.
  if (outboundWords > 0) return effectState === 'REACHES_OUTSIDE';
  // UNKNOWN fits with or without writing words, but READ_ONLY needs zero of them and CHANGES_LOCAL
  // at least one.
  return effectState === 'UNKNOWN' || effectState === (writingWords > 0 ? 'CHANGES_LOCAL' : 'READ_ONLY');
}
