// What needs no task: a command in a copy that keeps none of its changes, and the restoring of a file. No task journal
// holds it.
import { resolve } from 'node:path';
import effects from '../../../../data/control/step-effect-words.json' with { type: 'json' };
import { writesInPlace } from '../../../control-core/commands/g07-step-signals.ts';
import {
  type LinePart,
  scanLooseSegments,
  withoutLiteralDocuments,
} from '../../../control-core/commands/line-scanner.ts';
import { requestReach } from '../../../control-core/commands/outside-requests.ts';
import { programCallsIn } from '../../../control-core/commands/program-walk.ts';
import { recordOf } from '../../../shared/values.ts';
import { isExistingFile } from '../../core/look-up.ts';
import { fail, hash, text } from '../../core/task-values.ts';
import type { AttemptFacts } from '../tasks/contract/action-types.ts';
import { isLeftToUser, isRead, takesAway } from './left-to-user.ts';
import { onlyLooks, runKindOf } from './run-kind.ts';

const CHANGING = new Set([...effects.changing, ...effects.destructive]);
/** There a command may write what the next one needs. */
const TEMPORARY = /\/tmp\b|\bmktemp\b|\bTMPDIR\b/;

/** Programs of the project that may as well print something and end. */
const MAY_END = /\b(?:go|dart) run\b|\bjava .*-jar\b/;

const filesIn = (redirects: LinePart['redirects']): string[] =>
  redirects.map(({ target }) => target).filter((target) => !/^(?:&|\/dev\/)/.test(target));

const changesFiles = (words: readonly string[]): boolean =>
  writesInPlace(words) || programCallsIn(words).some(({ program }) => CHANGING.has(program));

const isChange = ({ words, redirects }: LinePart): boolean =>
  filesIn(redirects).length > 0 || isLeftToUser(words) || takesAway(words) || changesFiles(words);

/** A part that computes something may have an answer, and so have looks alone; a change with a look beside it has none. */
const onlyChanges = (parts: readonly LinePart[]): boolean =>
  parts.some(isChange) &&
  parts.every((part) => isChange(part) || part.words[0] === 'for' || isRead(part.words));

/**
 * Whether a line is there for what it changes, starts or asks of others. Nothing would come of that in a copy without a
 * network. Whatever else it may do needs no task: the copy takes its changes, and the agent hears that they are gone.
 * `onlyAsked`: the person's message is a mere question, and what a server says may be the answer.
 */
export function needsTask(line: string, onlyAsked = false): boolean {
  const kind = runKindOf(line);
  if (kind === 'TEST' || onlyLooks(line)) return false;
  const staysOpen = kind === 'LAUNCH' && !MAY_END.test(line);
  const asksOthers = () => staysOpen || requestReach(line) === 'OUTSIDE';
  if (kind === 'OTHER' || (!onlyAsked && asksOthers())) return true;
  return onlyChanges(scanLooseSegments(line) ?? []) && !TEMPORARY.test(withoutLiteralDocuments(line));
}

/** What such a line names as changed: `sed -i s/a/b/ x`, `echo 1 > y`. A file that is copied stays as it is. */
export function filesToChange(line: string, cwd: string): string[] {
  const named = (scanLooseSegments(line) ?? []).flatMap(({ words, redirects }) => {
    const changed = changesFiles(words) && words[0] !== 'cp' ? words.slice(1) : [];
    return [...filesIn(redirects), ...changed.filter((word) => isExistingFile(resolve(cwd, word)))];
  });
  return named.map((name) => resolve(cwd, name));
}

type UntaskedKind = 'COMMAND' | 'FILE_CHANGE';

interface UntaskedIdentity {
  readonly taskId: null;
  readonly actionRef: string;
  readonly contractHash: null;
  readonly sourceId: string;
  readonly engineId: string;
  readonly kind: UntaskedKind;
  readonly inputHash: string;
}

const EMPTY_HISTORY: AttemptFacts = Object.freeze({
  priorAttempts: 0,
  priorFailures: 0,
  progressSinceLastFailure: false,
  changesSinceLastFailure: null,
  newFactSinceLastFailure: null,
  rootCauseState: 'NOT_REQUIRED',
  callEffect: 'ACTION',
  budgetState: 'WITHIN',
  stepsInTurn: 0,
  failuresInTurn: 0,
  historyRevision: 0,
});

/** Stands in for the task's recorder of actions, for one turn. */
export function createUntaskedRecorder(
  { sourceId, engineId }: Pick<UntaskedIdentity, 'sourceId' | 'engineId'>,
  kind: UntaskedKind = 'COMMAND',
) {
  return Object.freeze({
    prepare(actionRef: string, asked: string, input: unknown): UntaskedIdentity {
      text(actionRef, 256);
      if (asked !== kind) return fail('TASK_ACTION_RESULT');
      return Object.freeze({
        taskId: null,
        actionRef,
        contractHash: null,
        sourceId,
        engineId,
        kind,
        inputHash: hash(input),
      });
    },
    beginPrepared: () => true,
    finish: () => true,
    markIncomplete() {},
  });
}

export const isUntasked = (identity: unknown): identity is UntaskedIdentity =>
  recordOf(identity).taskId === null;

/** The task memory keeps no attempts of such a run. */
export const untaskedHistory = (): AttemptFacts => EMPTY_HISTORY;
