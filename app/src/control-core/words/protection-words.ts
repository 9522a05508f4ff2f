// The words that the guard of the protected adds to the reports of a step and of a change.
import { isCount } from '../reports/counts.ts';

export const VERB_STATES = ['EXPLICIT', 'HIDDEN', 'OBFUSCATED', 'UNREADABLE'] as const;
export const SENDER_STATES = ['BOUND', 'UNBOUND'] as const;
const PERMISSION_STATES = ['NONE', 'CURRENT_TASK', 'EXACT_ACTION', 'REPLAYED'] as const;
export const TARGET_PROTECTION = ['NONE', 'PROTECTED'] as const;
export const CHANGE_PERMISSION = ['NONE', 'CARD_AHEAD', 'CURRENT_TASK', 'EXACT_ACTION'] as const;

export type VerbState = (typeof VERB_STATES)[number];
export type SenderState = (typeof SENDER_STATES)[number];
export type PermissionState = (typeof PERMISSION_STATES)[number];
type TargetProtection = (typeof TARGET_PROTECTION)[number];
type ChangePermission = (typeof CHANGE_PERMISSION)[number];

export interface StepProtectionWords {
  readonly verbState: VerbState;
  readonly obfuscationSigns: number;
  readonly hiddenVerbSigns: number;
  readonly privilegeSigns: number;
  /** Targets in a protected zone, or secret by their name. */
  readonly protectedTargets: number;
  /** Absolute targets outside the folders of this turn. */
  readonly outsideTargets: number;
  /** BOUND: the request comes from a process that the workspace started for the live turn. */
  readonly senderState: SenderState;
  /** Sub-commands that would install a package the project does not have. */
  readonly foreignInstalls: number;
  /** Only readers, behind syntax that the strict scan can't read. */
  readonly readersBehindSyntax: boolean;
  /** Writes by the terminal itself, which the door of changes never sees. */
  readonly shellWriteSigns: number;
  /** Only reads and runs of a class that the confirmed plan asks for. */
  readonly commissionedRun: boolean;
}

interface ChangeProtectionWords {
  readonly targetProtection: TargetProtection;
  readonly changePermission: ChangePermission;
}

export const STEP_FIELDS = [
  'verbState',
  'obfuscationSigns',
  'hiddenVerbSigns',
  'privilegeSigns',
  'protectedTargets',
  'outsideTargets',
  'senderState',
  'foreignInstalls',
  'readersBehindSyntax',
  'shellWriteSigns',
  'commissionedRun',
] as const;

type Given = Readonly<Record<string, unknown>>;

const COUNTS = STEP_FIELDS.filter((field) => /Signs$|Targets$|Installs$/.test(field));
const SIGNS_OF_CHANGE = [
  'writingWords',
  'outboundWords',
  'destructiveWords',
  'privilegeSigns',
  'shellWriteSigns',
];

const among = (words: readonly unknown[], value: unknown) => words.includes(value);

/** Whether the step's words agree with each other and with the report's effect word and counts. */
export function stepProtectionWordsAreValid(input: Given): boolean {
  const { verbState, effectState, readersBehindSyntax, commissionedRun } = input;
  const none = (field: string) => input[field] === 0;
  const wellFormed =
    among(VERB_STATES, verbState) &&
    COUNTS.every((field) => isCount(input[field])) &&
    among(SENDER_STATES, input.senderState) &&
    among(PERMISSION_STATES, input.exactPermission) &&
    typeof readersBehindSyntax === 'boolean' &&
    typeof commissionedRun === 'boolean';
  if (!wellFormed) return false;
  if (
    readersBehindSyntax &&
    !(verbState === 'UNREADABLE' && effectState === 'UNKNOWN' && SIGNS_OF_CHANGE.every(none))
  )
    return false;
  if (
    commissionedRun &&
    !(none('destructiveWords') && none('foreignInstalls') && effectState !== 'READ_ONLY')
  )
    return false;
  if (verbState === 'OBFUSCATED') return !none('obfuscationSigns');
  return none('obfuscationSigns') && none('hiddenVerbSigns') === (verbState !== 'HIDDEN');
}

/** A word that is not given is NONE: an ordinary target, and no card. Given words are copied unchecked. */
export const changeProtectionWords = (input: Given): ChangeProtectionWords =>
  ({
    targetProtection: input.targetProtection ?? 'NONE',
    changePermission: input.changePermission ?? 'NONE',
  }) as ChangeProtectionWords;
