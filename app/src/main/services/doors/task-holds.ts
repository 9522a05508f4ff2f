// What the doors hold by themselves, before any judgement: no card could put it right.
import { remember } from '../control/control-delivery-runtime.ts';
import { readDisabledGuardIds } from '../control/control-guards.ts';
import { heldPartWord } from '../task-policy/run-kind.ts';
import {
  APPROVAL_JUDGED_AT_DOOR,
  readIntent,
  unconfirmedTaskWord,
} from '../task-policy/task-intent-facts.ts';
import { needsTask } from '../task-policy/untasked-run.ts';
import type { DoorFields } from './proposal-types.ts';

const TASK_GUARD = 'G01_INTENT_TASK_STATE';
const UNTASKED_WORD =
  'Run this with varnolt_command instead (executable "/bin/bash", argv ["-c", this line]): there it needs no plan, and changes nothing in the project. Your own shell sees the project read-only, and runs only what is known to read.';
const STEERED_WORD =
  'Nothing ran: your own shell has the network, and what the project holds (a script, a program or a login in the settings of git, a file named like an option) could make more of this read.';
const RUN_THERE =
  'Run it with varnolt_command instead (executable "/bin/bash", argv ["-c", this line]): there it needs no plan.';
const READ_OTHERWISE = 'Read the files themselves, one by one and by their names.';

export const taskGuardIsOn = (): boolean => !readDisabledGuardIds().includes(TASK_GUARD);

function held(
  { providerId, requestId }: DoorFields,
  phase: string,
  refusalCode: string,
  word: string,
): string {
  remember({
    providerId,
    requestId,
    phase,
    refusalCode,
    guardId: TASK_GUARD,
    journalReason: 'HELD_DOOR_WORD',
    handoff: 'HANDED_TO_MODEL',
    doorWord: true,
  });
  return word;
}

/** A lapsed approval is left to the door when that will judge it. A turn without a task memory has no task. */
export function holdTaskIntent(
  fields: DoorFields,
  phase: string,
  doorJudges = false,
  line: string | null = null,
): string | null {
  const intent = readIntent(fields.readTaskIntent);
  if (intent?.ready === true || (doorJudges && APPROVAL_JUDGED_AT_DOOR.includes(intent?.approval)))
    return null;
  return held(fields, phase, 'TASK_CONFIRMATION_REQUIRED', unconfirmedTaskWord(intent, line));
}

/** What our own command runs without a task. `line` is null for a step that is no shell line. */
export function holdUntaskedRun(fields: DoorFields, line: string | null): string | null {
  const intent = line === null || needsTask(line) ? undefined : fields.readTaskIntent?.();
  if (!intent?.commandTool || intent.ready || intent.approval !== 'NONE') return null;
  return held(
    fields,
    'STEP_REQUEST',
    'TASK_COMMAND_ROUTE_REQUIRED',
    UNTASKED_WORD + heldPartWord(line ?? ''),
  );
}

/** A read that only our own command may run, which has no network. */
export function holdSteeredRead(
  fields: DoorFields,
  line: string,
  isSteered: (command: string) => boolean,
): string {
  const next = fields.readTaskIntent?.()?.commandTool ? RUN_THERE : READ_OTHERWISE;
  return held(
    fields,
    'STEP_REQUEST',
    'TASK_COMMAND_ROUTE_REQUIRED',
    `${STEERED_WORD} ${next}${heldPartWord(line, isSteered)}`,
  );
}
