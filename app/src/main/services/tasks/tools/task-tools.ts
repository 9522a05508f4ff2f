// Carries out one tool call on a turn's session. The agent gets a closed code, never a stack or a storage path.
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { codeOf } from '../../../../shared/errors.ts';
import { listOf, recordOf } from '../../../../shared/values.ts';
import type { FileActionResult } from '../../actions/controlled-file-actions.ts';
import { doorText } from '../../control/words/sentences.ts';
import { withLoopWord } from '../../evidence/steps/step-permission-need.ts';
import { commandRefusal } from '../../task-policy/command-walls.ts';
import { taskRefusal } from '../../task-policy/task-intent-facts.ts';
import { requirementRefusal } from '../../task-policy/task-requirement-policy.ts';
import { scopeRefusal } from '../../task-policy/task-scope-policy.ts';
import { copy, fail, record, type TaskError, taskCodeOf } from '../contract/task-contract.ts';
import type { TaskSession } from '../session/task-session.ts';
import { toldOnce } from './told-once.ts';
import { isActionTool, isSpecialistTool, isTaskTool, type TaskToolName } from './tool-catalog.ts';
import { INPUT_SCHEMAS } from './tool-schemas.ts';

export { allowsTaskTool, isTaskTool, specs } from './tool-catalog.ts';

export interface TaskToolResult {
  readonly ok: boolean;
  readonly value?: unknown;
  readonly code?: string | null;
  /** Only with a refusal: the sentence of the guard behind it, and the place and rule that were broken. */
  readonly word?: string;
  readonly fields?: unknown;
  /** What the agent is to do now. */
  readonly next?: 'CONTINUE_INDEPENDENT_WORK' | 'CONFIRMED_CONTINUE_NOW' | 'DECLINED_STOP' | 'PENDING';
}

export interface SpecialistLibrary {
  available(): boolean;
  map(specialist: unknown): unknown;
  read(specialist: unknown, skill: unknown, section: unknown, file: unknown): unknown;
}

type SessionTool = Exclude<TaskToolName, `varnolt_specialist_${string}`>;
type Run = (
  session: TaskSession,
  input: unknown,
  signal?: AbortSignal,
) => TaskToolResult | Promise<TaskToolResult>;

/** These check their members themselves: some are optional, or are judged after other refusals. */
const CHECKS_ITSELF = [
  'varnolt_task_question',
  'varnolt_task_accept',
  'varnolt_task_result',
  'varnolt_task_propose',
];
const NEXT_AFTER = {
  ACTIVE: 'CONFIRMED_CONTINUE_NOW',
  DECLINED: 'DECLINED_STOP',
  DRAFT: 'PENDING',
  PROPOSED: 'PENDING',
} as const;

const asking =
  (name: 'reviewTask' | 'acceptRequirement' | 'blockRequirement'): Run =>
  async (session, input, signal) => ({ ok: true, value: await session[name](input, signal) });

const acting =
  (
    name: 'verifyRequirement' | 'editFile' | 'createFile' | 'moveFile' | 'createDirectory' | 'recoverFile',
  ): Run =>
  async (session, input, signal) =>
    withGuardWord(session, await session[name](input, signal), input);

const RUNS: Record<SessionTool, Run> = {
  varnolt_task_read: (session) => ({ ok: true, value: session.read() }),
  varnolt_task_status: async (session) => ({ ok: true, value: await session.requirementStatus() }),
  varnolt_task_question: (session, input) => ({
    ok: true,
    value: session.askQuestion(input),
    next: 'CONTINUE_INDEPENDENT_WORK',
  }),
  async varnolt_task_result(session, input) {
    const value = await session.assessResult(input);
    if (value.supported) return { ok: true, code: null, value };
    const word = value.reasons.map((reason) => texts.unsupported[reason]).join(' ');
    return { ok: false, code: 'TASK_RESULT_NOT_SUPPORTED', value, word };
  },
  async varnolt_task_propose(session, input, signal) {
    const value = await session.propose(input, signal);
    return { ok: true, value, next: NEXT_AFTER[value.phase] };
  },
  varnolt_task_review: asking('reviewTask'),
  varnolt_task_accept: asking('acceptRequirement'),
  varnolt_task_block: asking('blockRequirement'),
  varnolt_task_verify: acting('verifyRequirement'),
  varnolt_file_edit: acting('editFile'),
  varnolt_file_create: acting('createFile'),
  varnolt_file_move: acting('moveFile'),
  varnolt_file_mkdir: acting('createDirectory'),
  varnolt_file_recover: acting('recoverFile'),
  varnolt_command: async (session, input, signal) =>
    withLoopWord(withGuardWord(session, await session.executeCommand(input, signal), input)),
};

/** Never rejects. The caller has asked `allowsTaskTool`. */
export async function executeTaskTool(
  session: TaskSession | null | undefined,
  name: string,
  args: unknown,
  signal?: AbortSignal,
  library?: SpecialistLibrary,
): Promise<TaskToolResult> {
  try {
    if (!isTaskTool(name)) fail('TASK_TOOL_UNKNOWN');
    if (isSpecialistTool(name)) return fromLibrary(library, name, args);
    if (!session) fail('TASK_SOURCE_UNAVAILABLE');
    const input = copy(args);
    const { properties, required } = INPUT_SCHEMAS[name];
    const isAsked = (key: string) => listOf(required).includes(key) || key in recordOf(input);
    if (!CHECKS_ITSELF.includes(name)) record(input, Object.keys(recordOf(properties)).filter(isAsked));
    const { ordered, ...action } = recordOf(input);
    if (typeof ordered === 'string') session.quoteOrder(ordered);
    const result = await RUNS[name as SessionTool](session, isActionTool(name) ? action : input, signal);
    return name.startsWith('varnolt_task_') ? { ...result, value: toldOnce(result.value) } : result;
  } catch (error) {
    return refusalOf(session, name, args, error);
  }
}

function fromLibrary(library: SpecialistLibrary | undefined, name: string, args: unknown): TaskToolResult {
  try {
    const { specialist, skill, section, file } = recordOf(copy(args));
    if (!library) fail('SPECIALIST_UNREADABLE');
    const isMap = name === 'varnolt_specialist_map';
    return {
      ok: true,
      value: isMap ? library.map(specialist) : library.read(specialist, skill, section, file),
    };
  } catch (error) {
    return {
      ok: false,
      code: /^SPECIALIST_[A-Z_]+$/.test(codeOf(error)) ? codeOf(error) : 'SPECIALIST_UNREADABLE',
    };
  }
}

/** The guard that stands behind a refusal, with its sentence for the agent. */
function guardOf(
  session: TaskSession | null | undefined,
  code: string,
  args: unknown,
  fields?: TaskError['fields'],
) {
  const { path } = recordOf(args);
  const ofIntent = taskRefusal(code, session?.intentState, typeof path === 'string' ? path : undefined);
  if (ofIntent) {
    // Where the message is the task there is no plan to widen: the path itself is at fault.
    const own = fields?.at === 'path' ? doorText('outsideProjects') : ofIntent.word;
    // A sub-agent has never seen the message, and others quote an earlier one.
    const word =
      code === 'TASK_MESSAGE_ONLY_ASKS'
        ? `${own} ${doorText('messageToQuote', { message: session?.messageText() })}`
        : own;
    return { ...ofIntent, word, guardId: 'G01_INTENT_TASK_STATE', isAboutPlan: false };
  }
  const ofPlan = requirementRefusal(code) ?? scopeRefusal(code, fields) ?? commandRefusal(code);
  return ofPlan && { ...ofPlan, isAboutPlan: true };
}

/** An action that its executor refused before the start. */
function withGuardWord<Result extends FileActionResult>(session: TaskSession, result: Result, args: unknown) {
  const { code } = result;
  if (result.started || !code || 'word' in result) return result;
  const guard = guardOf(session, code, args);
  if (!guard) return result;
  session.refused(code, { guardId: guard.guardId, checkReasonCodes: guard.checkReasonCodes });
  return { ...result, word: guard.word };
}

function refusalOf(
  session: TaskSession | null | undefined,
  name: string,
  args: unknown,
  error: unknown,
): TaskToolResult {
  const own = taskCodeOf(error);
  const code = own ?? 'TASK_OPERATION_UNAVAILABLE';
  const { fields, journaled } = own ? (error as TaskError) : ({} as Partial<TaskError>);
  const guard = guardOf(session, code, args, fields);
  if ((isActionTool(name) || guard?.isAboutPlan) && !journaled)
    session?.refused(code, guard && { guardId: guard.guardId, checkReasonCodes: guard.checkReasonCodes });
  return { ok: false, code, ...(fields && { fields }), ...(guard && { word: guard.word }) };
}
