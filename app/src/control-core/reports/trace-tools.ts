// The tools that a trace can name, and what each of them does to the person's files.

const EFFECT_KINDS = {
  'TOOL-READ-FILE': 'READ_ONLY',
  'TOOL-LIST-FILES': 'READ_ONLY',
  'TOOL-READ-TASK': 'READ_ONLY',
  'TOOL-READ-LIBRARY': 'READ_ONLY',
  'TOOL-ASK-PERSON': 'READ_ONLY',
  'TOOL-EDIT-FILE': 'CHANGES_FILES',
  'TOOL-CREATE-FILE': 'CHANGES_FILES',
  'TOOL-CREATE-DIRECTORY': 'CHANGES_FILES',
  'TOOL-MOVE-FILE': 'CHANGES_FILES',
  'TOOL-RECOVER-FILES': 'CHANGES_FILES',
  'TOOL-COMMAND': 'RUNS_COMMAND',
  'TOOL-PROPOSE-TASK': 'CHANGES_TASK',
  'TOOL-VERIFY-TASK': 'CHANGES_TASK',
  'TOOL-ACCEPT-TASK': 'CHANGES_TASK',
  'TOOL-REVIEW-TASK': 'CHANGES_TASK',
  'TOOL-BLOCK-TASK': 'CHANGES_TASK',
  'TOOL-ENGINE-READ': 'READ_ONLY',
  'TOOL-ENGINE-SEARCH': 'READ_ONLY',
  'TOOL-ENGINE-WRITE': 'CHANGES_FILES',
  'TOOL-ENGINE-EDIT': 'CHANGES_FILES',
  'TOOL-ENGINE-COMMAND': 'RUNS_COMMAND',
  'TOOL-ENGINE-WEB-SEARCH': 'REACHES_NETWORK',
  'TOOL-ENGINE-SUB-AGENT': 'UNKNOWN',
  'TOOL-ENGINE-OTHER': 'UNKNOWN',
} as const;

export type ToolRef = keyof typeof EFFECT_KINDS;
export type EffectKind = (typeof EFFECT_KINDS)[ToolRef];

/** Agents choose the names that are looked up, so a catalog inherits nothing: `constructor` is no tool. */
const catalog = <const Rows extends Record<string, ToolRef>>(
  rows: Rows,
): Readonly<Rows & Partial<Record<string, ToolRef>>> =>
  Object.freeze(Object.assign(Object.create(null), rows));

/** The workspace's own tools that touch no file. The agent programs call them, too. */
export const HARMLESS_TOOL_REFS = catalog({
  varnolt_task_read: 'TOOL-READ-TASK',
  varnolt_task_status: 'TOOL-READ-TASK',
  varnolt_task_result: 'TOOL-READ-TASK',
  varnolt_task_question: 'TOOL-ASK-PERSON',
  varnolt_task_propose: 'TOOL-PROPOSE-TASK',
  varnolt_task_verify: 'TOOL-VERIFY-TASK',
  varnolt_task_accept: 'TOOL-ACCEPT-TASK',
  varnolt_task_review: 'TOOL-REVIEW-TASK',
  varnolt_task_block: 'TOOL-BLOCK-TASK',
  varnolt_specialist_map: 'TOOL-READ-LIBRARY',
  varnolt_specialist_read: 'TOOL-READ-LIBRARY',
  varnolt_skill: 'TOOL-READ-LIBRARY',
});

/** The workspace's own tools, as the keyed providers call them. A name that is missing here records no step. */
export const TOOL_NAME_REFS = catalog({
  read_file: 'TOOL-READ-FILE',
  list_files: 'TOOL-LIST-FILES',
  edit_file: 'TOOL-EDIT-FILE',
  create_file: 'TOOL-CREATE-FILE',
  varnolt_file_edit: 'TOOL-EDIT-FILE',
  varnolt_file_create: 'TOOL-CREATE-FILE',
  varnolt_file_mkdir: 'TOOL-CREATE-DIRECTORY',
  varnolt_file_move: 'TOOL-MOVE-FILE',
  varnolt_file_recover: 'TOOL-RECOVER-FILES',
  varnolt_command: 'TOOL-COMMAND',
  ...HARMLESS_TOOL_REFS,
});

/** The tools of the two agent programs: Claude's by their own names, Codex's by the kind of their item. */
export const ENGINE_TOOL_REFS = catalog({
  Read: 'TOOL-ENGINE-READ',
  Glob: 'TOOL-ENGINE-SEARCH',
  Grep: 'TOOL-ENGINE-SEARCH',
  Write: 'TOOL-ENGINE-WRITE',
  Edit: 'TOOL-ENGINE-EDIT',
  MultiEdit: 'TOOL-ENGINE-EDIT',
  NotebookEdit: 'TOOL-ENGINE-EDIT',
  Bash: 'TOOL-ENGINE-COMMAND',
  WebSearch: 'TOOL-ENGINE-WEB-SEARCH',
  WebFetch: 'TOOL-ENGINE-WEB-SEARCH',
  Agent: 'TOOL-ENGINE-SUB-AGENT',
  Task: 'TOOL-ENGINE-SUB-AGENT',
  command: 'TOOL-ENGINE-COMMAND',
  webSearch: 'TOOL-ENGINE-WEB-SEARCH',
  'fileChange:add': 'TOOL-ENGINE-WRITE',
  'fileChange:update': 'TOOL-ENGINE-EDIT',
  'fileChange:other': 'TOOL-ENGINE-EDIT',
});

/** An observed step is never dropped because its tool is unknown. */
export const ENGINE_TOOL_FALLBACK_REF = 'TOOL-ENGINE-OTHER';

export const COMMAND_TOOL_REFS: readonly ToolRef[] = Object.freeze(['TOOL-COMMAND', 'TOOL-ENGINE-COMMAND']);

export const isToolRef = (value: unknown): value is ToolRef =>
  typeof value === 'string' && Object.hasOwn(EFFECT_KINDS, value);

export const effectKindForTool = (toolRef: unknown): EffectKind | null =>
  isToolRef(toolRef) ? EFFECT_KINDS[toolRef] : null;

/** The runner executes the workspace's tools and sees each outcome itself; the observer reads an engine's stream. */
export const TRACE_RECORDERS = Object.freeze({
  TOOL_RUNNER: Object.freeze({
    recorderRef: 'RECORDER-MAIN-PROCESS-TOOL-RUNNER',
    toolAuthority: 'EXECUTED_BY_APPLICATION',
    toolRefs: Object.freeze(Object.values(TOOL_NAME_REFS)),
  }),
  STREAM_OBSERVER: Object.freeze({
    recorderRef: 'RECORDER-MAIN-PROCESS-STREAM-OBSERVER',
    toolAuthority: 'OBSERVED_IN_ENGINE_STREAM',
    toolRefs: Object.freeze([
      ...Object.values(ENGINE_TOOL_REFS),
      ...Object.values(HARMLESS_TOOL_REFS),
      ENGINE_TOOL_FALLBACK_REF,
    ]),
  }),
});
export type RecorderKind = keyof typeof TRACE_RECORDERS;
