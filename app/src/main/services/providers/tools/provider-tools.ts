// Runs the calls of one turn and keeps its three accounts: how many calls were made, how many characters the model
// got, and the trace that the answer door judges by. It writes nothing: changes exist only as task tools.
import { capped } from '../../../../control-core/reports/counts.ts';
import { MAX_CALLS_MADE, type RecordedTurn } from '../../../../control-core/reports/execution-trace.ts';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';
import type { ReadMap } from '../../evidence/reads/agent-read-map.ts';
import { callCeiling } from '../../evidence/steps/step-permission-need.ts';
import { reachOf, stepKeys } from '../../evidence/turn/attempt-targets.ts';
import { createTraceRecorder, type PathTest } from '../../evidence/turn/trace-recorder.ts';
import { createReadTools, WRAPPER_CHARS } from './read-tools.ts';
import { createToolBudget } from './tool-budget.ts';
import type { ToolInput, ToolResult } from './tool-types.ts';

export const TOOL_CALLS_PER_TURN = 100;
const OUTSIDE_RESULT_MAX_CHARS = 60_000;
const CUT_MARK = '\n[The rest of this result was cut: it does not fit.]';
const NO_JSON =
  'The arguments are not one valid JSON object. Nothing was run: repeat the call with valid JSON.';

interface RunnerIo {
  readonly readMap: ReadMap;
  /** Where the turn is at home. */
  readonly isAllowedPath: PathTest;
  readonly readAnywhere?: PathTest | undefined;
  readonly taskTools: {
    handles(name: string): boolean;
    run(name: string, input: ToolInput, maxChars: number): Promise<ToolResult>;
  };
}

/** Does one call; `room` is the number of characters that its answer may have. */
type Work = (input: ToolInput, room: number) => ToolResult | Promise<ToolResult>;

/** Never half a character. */
const cutTo = (text: string, limit: number): string =>
  limit < 2 ? '' : sliceUnicodeChunk(text, 0, limit).content;

export function createToolRunner(
  io: RunnerIo,
  options: { readonly contextWindow: number; readonly ceiling?: number },
) {
  const { readMap, isAllowedPath, readAnywhere, taskTools } = io;
  const budget = createToolBudget(options.contextWindow, options.ceiling);
  const recorder = createTraceRecorder(isAllowedPath, { readAnywhere });
  const reading = createReadTools(readMap, (path) => isAllowedPath(path) || readAnywhere?.(path) === true);
  const ceiling = callCeiling(TOOL_CALLS_PER_TURN);
  let calls = 0;
  let callsOfNoTool = 0;

  async function account(name: string, argsJson: string, work: Work, toolId?: string): Promise<ToolResult> {
    const input = parseRecord(argsJson);
    const room = budget.remaining();
    const refusal =
      ceiling.refusal(name, ++calls) ?? (room <= WRAPPER_CHARS ? budget.spentWord() : !input && NO_JSON);
    // A refusal always reaches the model in its own words, whatever the budget.
    let result: ToolResult = { ok: false, text: refusal || '' };
    if (input && !refusal) {
      const done = await work(input, room);
      result = { ...done, text: cutTo(done.text, room) };
      budget.spend(result.text.length);
    }
    recorder.begin(name, argsJson, toolId);
    // A relative path is a malformed call, not a step outside the folders.
    recorder.target(
      [input?.path, input?.dir].map((path) => textOf(path).trim()).find((path) => path.startsWith('/')),
    );
    recorder.keys(stepKeys(name, input));
    recorder.record(result);
    return result;
  }

  function workOf(name: string): Work {
    if (name === 'read_file') return reading.readFile;
    if (name === 'list_files') return reading.listFiles;
    if (taskTools.handles(name)) return (input, room) => taskTools.run(name, input, room);
    return () => {
      callsOfNoTool++;
      return { ok: false, text: `There is no tool "${name}". Use only the tools in your tool list.` };
    };
  }

  return {
    readMap,
    setContextUsage: budget.setContextUsage,
    noteText: recorder.noteText,
    noteFact: recorder.fact,
    notePublished: (paths: unknown): void => recorder.published(reachOf(paths)),
    noteMadeGood: recorder.noteMadeGood,
    /** `toolId`: the call's step in the feed. */
    run: (name: string, argsJson: string, toolId?: string) => account(name, argsJson, workOf(name), toolId),

    /** What an outside tool answers is anybody's text, of any length. */
    runOutside: (name: string, argsJson: string, run: (input: ToolInput) => ReturnType<Work>) =>
      account(name, argsJson, async (input, room) => {
        const result = await run(input);
        const text = redactSecrets(result.text) || '[The tool answered without any text]';
        const limit = Math.min(room, OUTSIDE_RESULT_MAX_CHARS);
        return {
          ...result,
          text: text.length > limit ? cutTo(text, limit - CUT_MARK.length) + CUT_MARK : text,
        };
      }),

    /**
     * `partialReadDisclosed`: the turn has put its note on partly read files under the answer. A call that is counted
     * and is no step may have changed anything; one of a tool that isn't there has changed nothing.
     */
    executionTrace: (partialReadDisclosed: boolean, finalText: string): RecordedTurn => ({
      ...recorder.snapshot(finalText),
      ...(partialReadDisclosed && { partialReadDisclosed }),
      partialReadCount: capped(readMap.partialReadCount()),
      attemptBudget: {
        callLimit: TOOL_CALLS_PER_TURN,
        callsMade: Math.min(calls - callsOfNoTool, MAX_CALLS_MADE),
      },
    }),
  };
}
