// What the guard of truthfulness needs to know of a step: was it a test or a build, did it read an official source,
// did it try what only the person can do.
import sources from '../../../../../data/control/official-sources.json' with { type: 'json' };
import { operandsOf } from '../../../../control-core/commands/command-operands.ts';
import { leftDeedsOf } from '../../../../control-core/commands/left-deeds.ts';
import { requestReach } from '../../../../control-core/commands/outside-requests.ts';
import { runNamesOf } from '../../../../control-core/commands/run-names.ts';
import { runsNoTest } from '../../../../control-core/commands/testless-runs.ts';
import {
  readArgvRunSignals,
  readStepRunSignals,
} from '../../../../control-core/commands/verification-run-signals.ts';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import {
  COMMAND_TOOL_REFS,
  ENGINE_TOOL_REFS,
  HARMLESS_TOOL_REFS,
  MAX_TARGET_REFS,
  type RecordedStep,
  type ToolRef,
} from '../../../../control-core/reports/execution-trace.ts';
import { listOf, parseRecord, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { targetFingerprints } from './call-fingerprint.ts';
import { lineOfCall } from './look-answer.ts';

type StepMarks = Pick<
  RecordedStep,
  | 'runClass'
  | 'alsoRuns'
  | 'sourceWord'
  | 'leftDeeds'
  | 'operandRefs'
  | 'runRefs'
  | 'runsNoTest'
  | 'isConfined'
>;
type Arguments = Readonly<Record<string, unknown>>;

const TASK_SERVER_PREFIX = /^mcp__varnolt_task_[0-9a-f]{16}__/;
const WORKSPACE_TOOL_REFS = new Map<string, ToolRef>([
  ['varnolt_task_question', ENGINE_TOOL_REFS.Read],
  ['varnolt_file_create', ENGINE_TOOL_REFS.Write],
  ['varnolt_file_mkdir', ENGINE_TOOL_REFS.Write],
  ['varnolt_file_edit', ENGINE_TOOL_REFS.Edit],
  ['varnolt_file_move', ENGINE_TOOL_REFS.Edit],
  ['varnolt_file_recover', ENGINE_TOOL_REFS.Edit],
  ['varnolt_command', ENGINE_TOOL_REFS.command],
]);

/** A patch of Codex that does nothing else, and the move, after which the old name is gone. */
const DELETING_TOOLS = ['fileChange:other', 'varnolt_file_move'];

/** An agent program calls the workspace's tools through the turn's task server, or by their bare names. */
export const bareToolName = (name: string): string => name.replace(TASK_SERVER_PREFIX, '');

export function engineToolRefOf(name: string, fallbackRef: ToolRef): ToolRef {
  const tool = bareToolName(name);
  return WORKSPACE_TOOL_REFS.get(tool) ?? HARMLESS_TOOL_REFS[tool] ?? fallbackRef;
}

function isOfficialAddress(address: unknown): boolean {
  const text = textOf(address);
  const full = /^https?:\/\//i.test(text) ? text : `https://${text}`;
  if (!URL.canParse(full)) return false;
  const { hostname, pathname } = new URL(full);
  return sources.addresses.some((entry) => {
    const host = entry.split('/', 1)[0] ?? '';
    const path = entry.slice(host.length);
    return `.${hostname}`.endsWith(`.${host.toLowerCase()}`) && `${pathname}/`.startsWith(`${path}/`);
  });
}

function readsOfficialSource(name: string, args: Arguments): boolean {
  if (textOf(args.url)) return isOfficialAddress(args.url);
  // Codex searches on its own server: the workspace sees nothing but the query.
  if (name === 'webSearch') return true;
  const domains = listOf(args.allowed_domains);
  return name === 'WebSearch' && domains.length > 0 && domains.every(isOfficialAddress);
}

/** The words of a command without a shell, else its line. */
function commandIn(argsJson: string): string | string[] {
  const { executable, argv, command }: Arguments = parseRecord(argsJson) ?? {};
  if (typeof executable === 'string' && Array.isArray(argv)) return [executable, ...argv];
  return typeof command === 'string' ? command : argsJson;
}

const signalsOf = (command: string | string[]) =>
  typeof command === 'string' ? readStepRunSignals(command) : readArgvRunSignals(command);

/** What goes on running by design. */
export const startsApp = (argsJson: unknown): boolean =>
  orElse(() => signalsOf(commandIn(textOf(argsJson))).runClass === 'APP_LAUNCH', false);

export const runsTests = (argsJson: unknown): boolean =>
  orElse(() => signalsOf(commandIn(textOf(argsJson))).runsTests, false);

function runMarks(argsJson: string): StepMarks {
  try {
    const command = commandIn(argsJson);
    const { builds, runsTests } = signalsOf(command);
    const leftDeeds = leftDeedsOf(command);
    const operandRefs = targetFingerprints(operandsOf(command));
    const runRefs = runNamesOf(command)?.map((names) => names.map(sha256Hex));
    return {
      ...((builds || runsTests) && { runClass: builds ? ('BUILD' as const) : ('TEST' as const) }),
      ...(builds && runsTests && { alsoRuns: 'TEST' as const }),
      ...(leftDeeds.length > 0 && { leftDeeds }),
      ...(operandRefs?.length && { operandRefs }),
      ...(runRefs && runRefs.length <= MAX_TARGET_REFS && { runRefs }),
      ...(runsNoTest(command) && { runsNoTest: true }),
    };
  } catch {
    return {};
  }
}

/** The workspace's own command works in a copy, and has the network only for what a line itself asks. */
const isConfined = (name: string, argsJson: string): boolean =>
  bareToolName(name) === 'varnolt_command' &&
  orElse(() => requestReach(lineOfCall(parseRecord(argsJson))) === 'NONE', false);

export function stepMarksOf(name: string, toolRef: ToolRef, argsJson: unknown): StepMarks {
  if (typeof argsJson !== 'string') return {};
  if (COMMAND_TOOL_REFS.includes(toolRef))
    return { ...runMarks(argsJson), ...(isConfined(name, argsJson) && { isConfined: true }) };
  if (DELETING_TOOLS.includes(bareToolName(name))) return { leftDeeds: ['DELETE'] };
  const isOfficial =
    toolRef === ENGINE_TOOL_REFS.WebSearch && readsOfficialSource(name, parseRecord(argsJson) ?? {});
  return isOfficial ? { sourceWord: 'OFFICIAL' } : {};
}
