// Puts together the facts of one step for the seal of its report. A fact in a wrong shape is refused by name.
import { refuseAdmission } from '../records/control-core-error.ts';
import { isRecord } from '../records/inert-record.ts';
import { capped, isCount } from '../reports/counts.ts';
import { SENDER_STATES, type SenderState } from '../words/protection-words.ts';
import { NO_STEP_SIGNS, readG07StepSigns } from './g07-step-signals.ts';
import type { StepEffectFacts } from './step-effect-report.ts';
import { readStepEffectSignals, type StepEffectSignals } from './step-effect-signals.ts';
import { readStepVerbSignals, type StepVerbSignals } from './step-verb-signals.ts';

/** What the main process found out about a step, with the disk and the settings at hand. */
export interface StepProtection {
  readonly protectedTargets: number;
  readonly outsideTargets: number;
  readonly senderState: SenderState;
  readonly foreignInstalls: number;
  /** Existing files that a ">", a copy or a move would destroy. */
  readonly overwrittenTargets: number;
  readonly commissionedRun: boolean;
  /** False for a tool and its input, whose text is data. */
  readonly shellLine: boolean;
}

interface StepEvidenceRequest {
  readonly stepProtection?: unknown;
  /** The step is the road's own reading tool. */
  readonly readOnlyStep?: unknown;
  readonly stepPermission?: unknown;
}

const isMark = (value: unknown) => typeof value === 'boolean';
const PROTECTION_KEYS: Record<keyof StepProtection, (value: unknown) => boolean> = {
  protectedTargets: isCount,
  outsideTargets: isCount,
  senderState: (value) => SENDER_STATES.some((state) => state === value),
  foreignInstalls: isCount,
  overwrittenTargets: isCount,
  commissionedRun: isMark,
  shellLine: isMark,
};
const NO_WORDS = { writingWords: 0, outboundWords: 0, destructiveWords: 0 };

export function readStepActionSignals(text: string, shellLine: boolean): StepEffectSignals & StepVerbSignals {
  if (shellLine) return { ...readStepEffectSignals(text), ...readStepVerbSignals(text) };
  // The word "exec" inside a document is no hidden verb.
  return {
    ...NO_WORDS,
    effectState: 'UNKNOWN',
    commandByteLength: Buffer.byteLength(text),
    verbState: 'EXPLICIT',
    obfuscationSigns: 0,
    hiddenVerbSigns: 0,
    privilegeSigns: 0,
  };
}

export function stepProtectionOf({ stepProtection: facts }: StepEvidenceRequest): StepProtection {
  const whole =
    isRecord(facts) &&
    Object.entries(PROTECTION_KEYS).every(([key, holds]) => Object.hasOwn(facts, key) && holds(facts[key]));
  if (whole) return facts as unknown as StepProtection;
  return refuseAdmission(
    'GATE_STEP_PROTECTION_INVALID',
    'The protection facts of a step are four counts, the word about the sender and two marks.',
  );
}

const exactPermissionOf = ({
  stepPermission: word,
}: StepEvidenceRequest): 'NONE' | 'EXACT_ACTION' | 'REPLAYED' =>
  word === 'EXACT_ACTION' || word === 'REPLAYED' ? word : 'NONE';

export function stepEffectFactsOf(request: StepEvidenceRequest, text: string): StepEffectFacts {
  const protection = stepProtectionOf(request);
  const { protectedTargets, outsideTargets, senderState, foreignInstalls, shellLine } = protection;
  const reading = {
    ...readStepActionSignals(text, shellLine),
    protectedTargets,
    outsideTargets,
    senderState,
  };
  if (!isMark(request.readOnlyStep ?? false))
    refuseAdmission(
      'GATE_STEP_READ_ONLY_INVALID',
      'The read-only mark of a step must be a boolean when it is given.',
    );

  if (request.readOnlyStep) {
    return {
      ...reading,
      ...NO_WORDS,
      // Read by the effect reader, whose ceiling holds for a reading tool too.
      commandByteLength: readStepEffectSignals(text).commandByteLength,
      effectState: 'READ_ONLY',
      readersBehindSyntax: false,
      shellWriteSigns: 0,
      foreignInstalls: 0,
      commissionedRun: false,
      exactPermission: exactPermissionOf(request),
    };
  }

  const signs = shellLine ? readG07StepSigns(text) : NO_STEP_SIGNS;
  const destructiveWords = capped(
    reading.destructiveWords + signs.destroyingSubcommands + protection.overwrittenTargets,
  );
  const writingWords = Math.max(reading.writingWords, destructiveWords);
  const effectState =
    reading.effectState === 'READ_ONLY' && destructiveWords > 0 ? 'UNKNOWN' : reading.effectState;
  const quiet = writingWords + reading.outboundWords + reading.privilegeSigns + signs.shellWriteSigns === 0;
  // The two marks speak of the whole report, so they stand only where its counts agree.
  return {
    ...reading,
    destructiveWords,
    writingWords,
    effectState,
    readersBehindSyntax:
      signs.readersBehindSyntax && quiet && reading.verbState === 'UNREADABLE' && effectState === 'UNKNOWN',
    shellWriteSigns: capped(signs.shellWriteSigns),
    foreignInstalls,
    commissionedRun:
      protection.commissionedRun && destructiveWords + foreignInstalls === 0 && effectState !== 'READ_ONLY',
    exactPermission: request.stepPermission === 'CURRENT_TASK' ? 'CURRENT_TASK' : exactPermissionOf(request),
  };
}
