// What a tool call is called in the feed. Every engine describes its calls under these tool names.
import { isAbsolute, relative } from 'node:path';
import { runNamesOf } from '../../../control-core/commands/run-names.ts';
import { runsNoTest } from '../../../control-core/commands/testless-runs.ts';
import { STRINGS } from '../../../shared/strings-dict.ts';
import { tellingName, withoutStamp } from '../../../shared/telling-name.ts';
import type { RunsNoTest } from '../../../shared/turn-events.ts';
import { textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { baseName, isWithin, redactSecrets } from '../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../core/text.ts';
import { asListed } from '../files/index.ts';

type Input = Readonly<Record<string, unknown>>;

const IMG_EXT_RE = /\.(?:png|jpe?g|gif|webp|bmp|svg|heic|heif|tiff?)$/i;
const COMMAND_LENGTH = 64;
const QUESTION_LENGTH = 80;
export const COMPUTER_SERVER = 'varnolt_computer';

/** Who else can name a tool; each answers nothing for a tool that isn't its own. */
interface LabelSources {
  computerLabel?(server: string, tool: string, input: Input): string | null | undefined;
  specialistLabel?(tool: string, input: Input): string | null | undefined;
  connectionLabel?(server: string, tool: string): string | null | undefined;
  connectionName?(server: string): string | undefined;
}

let sources: LabelSources = {};

/** Each area adds its own. */
export function configureToolLabels(labels: LabelSources): void {
  sources = { ...sources, ...labels };
}

/** A command on one line. Masked before it is cut: half a key is no longer known as one. */
function cmdLabel(raw: unknown): string {
  const line = redactSecrets(
    String(raw ?? '')
      .replace(/\s+/g, ' ')
      .trim(),
  );
  return line.length > COMMAND_LENGTH ? `${sliceUnicodeChunk(line, 0, COMMAND_LENGTH - 1).content}…` : line;
}

const plain = (value: unknown) => String(value ?? '');

/** What the settings call a ready skill. Claude knows all of them by the plug-in they are in. */
function skillName(value: unknown): string {
  const name = textOf(value).replace(/^my:/, '');
  const key = `sk.n.${name}`;
  return Object.hasOwn(STRINGS, key) ? t(key) : name;
}

type Row = readonly [label: string, kind: string, field?: string, show?: (value: unknown) => string];

// The sub-agent tool is "Agent" in the stream and "Task" in the tool lists; stopping a command has an old and a new name.
const TOOLS: Readonly<Record<string, Row>> = {
  Bash: ['cmd', 'cmd', 'command', cmdLabel],
  BashOutput: ['bashOutput', 'cmd'],
  KillShell: ['killShell', 'cmd'],
  TaskStop: ['killShell', 'cmd'],
  Read: ['read', 'read', 'file_path', tellingName],
  Write: ['write', 'write', 'file_path', tellingName],
  Edit: ['edit', 'edit', 'file_path', tellingName],
  NotebookEdit: ['notebook', 'edit', 'notebook_path', tellingName],
  Glob: ['glob', 'search', 'pattern', cmdLabel],
  Grep: ['grep', 'search', 'pattern', cmdLabel],
  WebSearch: ['websearch', 'web', 'query', cmdLabel],
  WebFetch: ['webfetch', 'web', 'url', plain],
  TodoWrite: ['todo', 'todo'],
  TaskCreate: ['todo', 'todo'],
  TaskUpdate: ['todo', 'todo'],
  TaskList: ['todo', 'todo'],
  TaskGet: ['todo', 'todo'],
  Agent: ['subagent', 'subagent'],
  Task: ['subagent', 'subagent'],
  Skill: ['skill', 'other', 'skill', skillName],
  SlashCommand: ['slash', 'other', 'command', cmdLabel],
};

const rowOf = (name: string): Row | undefined => (Object.hasOwn(TOOLS, name) ? TOOLS[name] : undefined);

/** What a tool call does, in the interface language. */
export function toolLabel(name: string, input: Input = {}): string {
  const [label, , field, show] = rowOf(name) ?? [];
  if (label) return t(`main.tool.${label}`) + (field && show ? show(input[field]) : '');
  // The key of a server with a namesake ends in an underscore.
  const [, server, tool] = /^mcp__(.+?)__(?!_)(.*)$/s.exec(name) ?? [];
  if (server === undefined || tool === undefined) return name;
  return (
    sources.computerLabel?.(server, tool, input) ||
    sources.specialistLabel?.(tool, input) ||
    (server.startsWith('varnolt_task_') && taskStepLabel(tool, input)) ||
    sources.connectionLabel?.(server, tool) ||
    name
  );
}

const TASK_STEPS = ['read', 'status', 'result', 'verify', 'review', 'accept', 'block', 'propose'].map(
  (step) => `varnolt_task_${step}`,
);

const SHELL = /^(?:\/(?:usr\/)?bin\/)?(?:ba|z)?sh$/;

/** What one would type. So a line that the agent's own shell may not run is known again when this tool runs it. */
export function commandLine({ executable, argv }: Input): string {
  const words = Array.isArray(argv) ? argv.filter((word) => typeof word === 'string') : [];
  const [flag = '', line] = words;
  const isLine = words.length === 2 && SHELL.test(plain(executable)) && /^-l?c$/.test(flag);
  return isLine ? plain(line) : [plain(executable), ...words].join(' ');
}

/** A program that lies below its command's folder, by the way from there: `./.venv/bin/python`. */
export const programFrom = (cwd: string, program: string): string =>
  isAbsolute(cwd) && isWithin(program, cwd) ? `./${relative(cwd, program)}` : program;

/** The label of one of the workspace's own task tools, the same for every engine. */
export function taskStepLabel(tool: string, input: Input = {}): string | null {
  const name = (field: string) => redactSecrets(tellingName(input[field]));
  const executable = programFrom(textOf(input.cwd), textOf(input.executable));
  switch (tool) {
    case 'varnolt_file_edit':
      return t('main.tool.edit') + name('path');
    case 'varnolt_file_create':
      return t('main.tool.write') + name('path');
    case 'varnolt_file_move':
      return `${t('main.tool.move')}${name('path')} → ${name('to')}`;
    case 'varnolt_file_mkdir':
      return t('main.tool.mkdir') + name('path');
    case 'varnolt_command':
      return t('main.tool.cmd') + (cmdLabel(commandLine({ ...input, executable })) || '…');
    case 'varnolt_task_question':
      return (
        t('main.tool.question') +
        sliceUnicodeChunk(redactSecrets(plain(input.question)), 0, QUESTION_LENGTH).content
      );
    case 'varnolt_file_recover':
      return t('main.tool.recover') + name('path');
    default:
      return TASK_STEPS.includes(tool) ? t(`main.tool.${tool.replace('varnolt_task_', 'task.')}`) : null;
  }
}

/** For an engine that calls the workspace's own tools by their bare names. */
export const ownToolLabel = (tool: string, input: Input = {}): string | null =>
  sources.specialistLabel?.(tool, input) || taskStepLabel(tool, input);

const TASK_STEP_KINDS = Object.freeze({
  varnolt_file_edit: 'edit',
  varnolt_file_create: 'write',
  varnolt_file_move: 'edit',
  varnolt_file_mkdir: 'folder',
  varnolt_command: 'cmd',
} as const);

type TaskStepKind = (typeof TASK_STEP_KINDS)[keyof typeof TASK_STEP_KINDS];

export const taskStepKind = (tool: string): TaskStepKind | null =>
  Object.hasOwn(TASK_STEP_KINDS, tool) ? TASK_STEP_KINDS[tool as keyof typeof TASK_STEP_KINDS] : null;

const taskToolIn = (name: string) => /^mcp__varnolt_task_[^_]+__(.+)$/.exec(name)?.[1] ?? '';

export function toolActKind(name: string, input: Input = {}): string {
  if (name === 'Read' && IMG_EXT_RE.test(plain(input.file_path))) return 'image';
  return rowOf(name)?.[1] ?? taskStepKind(taskToolIn(name)) ?? 'other';
}

function fileIn(name: string, input: Input): unknown {
  const [, , field, show] = rowOf(name) ?? [];
  if (field && show === tellingName) return input[field];
  return taskStepKind(taskToolIn(name)) ? input.path : undefined;
}

/** The file or folder a step is about; commands, plans and sub-agents have none. */
export function toolActName(name: string, input: Input = {}): string {
  // Without a path the search runs in the project's root.
  if (name === 'Glob' || name === 'Grep') return redactSecrets(withoutStamp(baseName(input.path))) || '.';
  return redactSecrets(tellingName(fileIn(name, input)));
}

export interface StepFiles {
  readonly files?: readonly string[];
  readonly movedFrom?: string;
}

export interface StepRuns {
  readonly runs?: RunsNoTest;
  /** Where a command runs: the same line may pass in one project and fail in another. */
  readonly folder?: string;
}

export const stepFolder = (cwd: unknown): Pick<StepRuns, 'folder'> =>
  isAbsolute(textOf(cwd)) ? { folder: asListed(textOf(cwd)) } : {};

/** Judged by the whole line: the label may show only its beginning, and a later "All tests pass" would rest on that. */
export function lineRuns(line: string): StepRuns {
  if (runNamesOf(line)?.length === 0) return { runs: 'NOTHING' };
  return runsNoTest(line) ? { runs: 'NO_TEST' } : {};
}

export function toolRuns(name: string, input: Input = {}): StepRuns {
  if (name === 'Bash') return lineRuns(plain(input.command));
  if (![name, taskToolIn(name)].includes('varnolt_command')) return {};
  return { ...lineRuns(commandLine(input)), ...stepFolder(input.cwd) };
}

/** A step's `files`, where it has any. */
export function stepFiles(...paths: readonly unknown[]): StepFiles {
  const files = paths.map(textOf).filter(Boolean).map(asListed).map(redactSecrets);
  return files.length > 0 ? { files } : {};
}

export function toolFiles(name: string, input: Input = {}): StepFiles {
  return taskToolIn(name) === 'varnolt_file_move' ? moveFiles(input) : stepFiles(fileIn(name, input));
}

export function moveFiles(input: Input): StepFiles {
  const [movedFrom] = stepFiles(input.path).files ?? [];
  return { ...stepFiles(input.to), ...(movedFrom && { movedFrom }) };
}

/** What stands under an answer that the agent gave without these servers, where they are the person's connections. */
export const missingNotes = (servers: readonly string[]) =>
  servers
    .flatMap((server) => sources.connectionName?.(server) ?? [])
    .map((name) => ({ type: 'note', text: t('main.mcp.missing', { name }), aside: true }) as const);
