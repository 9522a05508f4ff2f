// The main process's word on protection about one step, before it happens. No path and no command leaves in it.
import { isAbsolute, resolve } from 'node:path';
import {
  type G07StepSigns,
  NO_STEP_SIGNS,
  readG07StepSigns,
} from '../../../../control-core/commands/g07-step-signals.ts';
import type { StepEffectSignals } from '../../../../control-core/commands/step-effect-report.ts';
import {
  readStepActionSignals,
  type StepProtection,
} from '../../../../control-core/commands/step-evidence.ts';
import {
  isProtectedZonePath,
  readStepVerbSignals,
} from '../../../../control-core/commands/step-verb-signals.ts';
import { capped, counted } from '../../../../control-core/reports/counts.ts';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { isSystemReadPath } from '../../access/access-levels.ts';
import { commandTargetTaken } from '../../access/bulk-safe.ts';
import { secretTestAt } from '../../access/secret-patterns.ts';
import { readDisabledGuardIds } from '../../control/control-guards.ts';
import { isAllowedPath, isInUploads } from '../../files/index.ts';
import { isProtectedTarget } from '../../task-policy/protected-target.ts';
import { isShellStep } from '../../task-policy/task-intent.ts';
import { currentToolPermission, type StepFields } from '../../task-policy/task-intent-facts.ts';
import { lineOnlyRuns, stepVerificationFacts } from '../../task-policy/task-verification-facts.ts';
import { foreignInstalls } from './foreign-installs.ts';

export {
  changeProtectionFacts,
  isProtectedTarget,
  protectedTargetOf,
} from '../../task-policy/protected-target.ts';

/** An unreadable line is unknown, and never quiet. */
const UNREAD = {
  verbState: 'UNREADABLE',
  effectState: 'UNKNOWN',
  writingWords: 1,
  outboundWords: 0,
  destructiveWords: 0,
} as const;

export interface ProtectionFields extends StepFields {
  readonly executionContext?: { readonly cwd?: unknown } | null | undefined;
  /** Given only under full access in the autonomous mode: a place opened for reading outside the folders. */
  readonly readAnywhere?: ((path: string) => boolean) | null | undefined;
  readonly senderState?: string | undefined;
  /** The person's message of this turn. */
  readonly userText?: string | null | undefined;
}

export interface StepGuardFacts {
  readonly effect: StepEffectSignals['effectState'];
  readonly readOnly: boolean;
  /** The guard answers by its own word, before and instead of a card. */
  readonly holdsItself: boolean;
  /** The line doesn't show what it runs: no card opens it, and our own command takes it no more than the agent's shell. */
  readonly isHidden: boolean;
  /** Counts as reading for the holds before the card: it needs no confirmed task. */
  readonly readingForHolds: boolean;
  /** The person decides on a card in every mode. */
  readonly needsCard: boolean;
  readonly foreignInstalls: number;
  readonly taskPermission: 'CURRENT_TASK' | null;
  readonly protection: StepProtection;
}

export function stepGuardFacts(fields: ProtectionFields): StepGuardFacts {
  const isReadingTool = fields.readOnlyTool === true;
  // The text of any other step is a tool's input: data, in which no sign is read.
  const shellLine = isShellStep(fields);
  const text = fields.effectCommand ?? textOf(fields.command);
  const cwd = isAbsolute(textOf(fields.executionContext?.cwd))
    ? textOf(fields.executionContext?.cwd)
    : undefined;
  const words = orElse<ReturnType<typeof readStepActionSignals> | typeof UNREAD>(
    () => readStepActionSignals(text, shellLine),
    UNREAD,
  );
  const effect = words.effectState;
  const privileges = shellLine ? orElse(() => readStepVerbSignals(fields.command).privilegeSigns, 0) : 0;
  const signs = shellLine ? readG07StepSigns(text) : NO_STEP_SIGNS;
  const installs = foreignInstalls(signs.installRequests ?? [], textOf(fields.userText), cwd);
  const overwrittenTargets = shellLine ? overwritten(text, signs, cwd) : 0;

  const readOnly = effect === 'READ_ONLY';
  const destruction = words.destructiveWords + signs.destroyingSubcommands + overwrittenTargets;
  const harmless =
    words.writingWords + words.outboundWords + destruction + privileges + signs.shellWriteSigns === 0;
  const guardIsOn = !readDisabledGuardIds().includes('G07_SECURITY_PROTECTED');
  const readersBehindSyntax = guardIsOn && effect === 'UNKNOWN' && signs.readersBehindSyntax && harmless;

  const isHidden = guardIsOn && ['HIDDEN', 'OBFUSCATED'].includes(words.verbState);

  const targets = (fields.stepTargets ?? []).map(textOf).filter(Boolean);
  // A quiet look at whether some program is installed raises no question.
  const isExcused = (path: string) =>
    harmless &&
    installs === 0 &&
    (isSystemReadPath(path) ||
      ((isReadingTool || readOnly) && orElse(() => fields.readAnywhere?.(path) === true, false)));
  const outsideTargets = counted(targets.filter((path) => isOutside(path, fields) && !isExcused(path)));
  const protectedTargets = capped(
    targets.filter(isProtectedTarget).length + protectedWords(textOf(fields.command), targets, cwd),
  );
  const commissionedRun =
    shellLine &&
    words !== UNREAD &&
    installs + destruction === 0 &&
    stepVerificationFacts(fields)?.runAdmission === 'ADMITTED' &&
    lineOnlyRuns(text);

  return Object.freeze({
    effect,
    readOnly,
    isHidden,
    holdsItself: readersBehindSyntax || isHidden || (guardIsOn && !readOnly && signs.shellWriteSigns > 0),
    readingForHolds: readOnly || readersBehindSyntax,
    // An unknown effect alone (a build, a test) raises none: the cage holds its writes.
    needsCard:
      outsideTargets + privileges + destruction + installs > 0 ||
      (protectedTargets > 0 && !readOnly) ||
      effect === 'REACHES_OUTSIDE',
    foreignInstalls: installs,
    taskPermission: currentToolPermission(fields),
    protection: Object.freeze({
      protectedTargets,
      outsideTargets,
      senderState: fields.senderState === 'UNBOUND' ? 'UNBOUND' : 'BOUND',
      foreignInstalls: installs,
      overwrittenTargets,
      commissionedRun,
      shellLine,
    }),
  });
}

/** A relative path never is: the working folder after a `cd` isn't known. */
function isOutside(path: string, { inBoundary }: ProtectionFields): boolean {
  return isAbsolute(path) && !orElse(() => (inBoundary ?? isAllowedPath)(path) === true, false);
}

/** Whether the step is about files that the person attached in other chats: no card opens them to this one. */
export const reachesOtherChats = (fields: ProtectionFields): boolean =>
  (fields.stepTargets ?? []).some((path) => isInUploads(textOf(path)) && isOutside(textOf(path), fields));

/** "cat < ~/.ssh/id_rsa" has no target, and still names a key. */
function protectedWords(command: string, targets: readonly string[], cwd: string | undefined): number {
  const known = new Set(targets);
  const isSecret = secretTestAt(cwd);
  const words = command.split(/[\s;&|<>()'"`]+/).filter((word) => /^[.~]|\//.test(word) && !known.has(word));
  return words.filter((word) => isSecret(word) || isProtectedZonePath(word)).length;
}

/** Existing files that a ">", a copy or a move would destroy. A guessed folder is no proof. */
function overwritten(text: string, { truncatedTargets }: G07StepSigns, cwd: string | undefined): number {
  const truncated = truncatedTargets.filter(
    (word) => (isAbsolute(word) || (cwd && !/^~|\$/.test(word))) && isExistingFile(resolve(cwd ?? '/', word)),
  );
  return capped(truncated.length + Number(commandTargetTaken(text, cwd ? { cwd } : {})));
}
