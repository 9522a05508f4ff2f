import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { oldVersionsDir } from '../../files/index.ts';
import type { Schema } from '../../task-policy/plan-part.ts';
import { INPUT_SCHEMAS } from './tool-schemas.ts';

export type TaskToolName = keyof typeof INPUT_SCHEMAS;

interface TaskToolSpec {
  readonly name: TaskToolName;
  readonly description: string;
  readonly inputSchema: Schema;
}

/** What a turn may do. Its engine says so, never a tool's arguments. */
export interface ToolCapabilities {
  readonly fileEdit?: boolean;
  readonly fileRead?: boolean;
  readonly commandExecute?: boolean;
  /** The message is the task: no plan and no acceptance, only hands and the question. */
  readonly messageTask?: boolean;
  readonly specialists?: boolean;
}

export const TOOL_NAMES = Object.keys(INPUT_SCHEMAS) as readonly TaskToolName[];
/** Sentences that only a model reads. */
export const TOOL_WORDS = texts.words;

/** How files are changed: for a program that has edit tools of its own. */
export const FILES_RULE = texts.hands.files;

export function ownProgramRule(hasShell: boolean): string {
  const { files, shell, commands } = texts.hands;
  return [files, ...(hasShell ? [shell] : []), commands].join(' ');
}

/** For an engine's rules: the way from a request to a changed file, by the permission mode. */
export const taskRoadRule = (isMessageTask: boolean): string =>
  texts.roads[isMessageTask ? 'underMessage' : 'underPlan'];

export const isTaskTool = (name: unknown): name is TaskToolName => TOOL_NAMES.includes(name as TaskToolName);
export const isSpecialistTool = (name: string): boolean => name.startsWith('varnolt_specialist_');
/** Every refusal of these reaches the delivery journal. */
export const isActionTool = (name: string): boolean =>
  name.startsWith('varnolt_file_') || name === 'varnolt_command';

export function allowsTaskTool(name: unknown, can: ToolCapabilities): boolean {
  if (!isTaskTool(name)) return false;
  if (isSpecialistTool(name)) return can.specialists === true;
  if (can.messageTask === true && !isActionTool(name) && name !== 'varnolt_task_question') return false;
  // A turn that can never change a file has nothing to propose a plan for.
  if ((isActionTool(name) || name === 'varnolt_task_propose') && can.fileEdit !== true) return false;
  if (name === 'varnolt_task_verify' || name === 'varnolt_file_recover') return can.fileRead === true;
  return name !== 'varnolt_command' || can.commandExecute === true;
}

export const specs = (can: ToolCapabilities): readonly TaskToolSpec[] =>
  specsFor(can, can.messageTask !== true && can.fileEdit === true ? 'underPlan' : 'underMessage');

/**
 * For a program that keeps the tools of a chat's first turn: those of every mode to which the person may change. Each call
 * is judged by the mode of its own turn.
 */
export const lastingSpecs = (can: Pick<ToolCapabilities, 'specialists'>): readonly TaskToolSpec[] =>
  specsFor({ ...can, messageTask: false, fileEdit: true, fileRead: true, commandExecute: true }, 'either');

type Way = 'underPlan' | 'underMessage' | 'either';

const specsFor = (can: ToolCapabilities, way: Way): readonly TaskToolSpec[] =>
  TOOL_NAMES.filter((name) => allowsTaskTool(name, can)).map((name) => ({
    name,
    description: descriptionOf(name, way),
    inputSchema: INPUT_SCHEMAS[name],
  }));

function descriptionOf(name: TaskToolName, way: Way): string {
  const told: { text: string; underPlan?: string; underMessage?: string; example?: unknown } =
    texts.tools[name];
  const either = told.underPlan && `In a turn whose rules ask for a plan: ${told.underPlan}`;
  // Some agent programs strip a large schema, so the example stands in the description.
  const example = told.example && `Example: ${JSON.stringify(told.example)}`;
  const text = told.text.replace('{kept}', oldVersionsDir());
  return [text, way === 'either' ? either : told[way], example].filter(Boolean).join(' ');
}
