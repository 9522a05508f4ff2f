// All tools of one turn, for both roads that run in rounds: what is offered, each call as a step of the feed, and the
// final answer with the evidence of what was done.
import { randomUUID } from 'node:crypto';
import { messageOf } from '../../../../shared/errors.ts';
import { parseRecord } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { madeGoodBy, redRuns, testedProjects } from '../../evidence/turn/made-good.ts';
import { stepWordOf } from '../../evidence/turn/trace-recorder.ts';
import { commandEnd } from '../../evidence/turn/workspace-answer.ts';
import type { ReadImage } from '../chat-messages.ts';
import { type ProviderRecord, pictureKinds, takesPicture } from '../contract.ts';
import type { ToolCallSlot } from '../provider-net.ts';
import type { ProviderPorts } from '../provider-ports.ts';
import { offeredTools } from '../tools/offered-tools.ts';
import {
  finalTextWithReadProof,
  trackCommand,
  trackFailedRead,
  trackReadProgress,
  type UnreadMap,
} from '../tools/provider-read-proof.ts';
import { makeReadRunner } from '../tools/provider-turn-tools.ts';
import { READ_TOOL_SPECS } from '../tools/read-tools.ts';
import { toolStepOf } from '../tools/step-label.ts';
import type { FunctionTool, ToolResult, TurnHands } from '../tools/tool-types.ts';
import { deliverFinal } from './final-answer.ts';
import { masked, type ProviderTurn, TurnFailure } from './provider-turn.ts';

/** Above the ceiling of calls, so that a model which reaches that can still answer. */
const ROUNDS_MAX = 120;
/** A smaller window would be filled by the task tools' descriptions alone. */
const TASK_TOOLS_MIN_WINDOW = 32_000;

/** The chats that know whose tools their model doesn't get. */
const toldOfTools = new Set<string>();

function tellLeftOut({ chatId, cfg: { name }, send }: ProviderTurn, servers: readonly string[]): void {
  const list = servers.join(', ');
  const told = `${chatId} ${name} ${list}`;
  if (toldOfTools.has(told)) return;
  toldOfTools.add(told);
  send({ type: 'note', text: t('main.prov.toolsLeftOut', { name, servers: list }) });
}

const leftOutPicture = (cfg: ProviderRecord, mime: string) =>
  `[Its picture is ${mime} and was left out: you can see only ${pictureKinds(cfg)}.]`;

export type Hands = Awaited<ReturnType<typeof openHands>>;

/** `ceiling` is the share of the window above which a provider that compacts reads no more. */
export async function openHands(ports: ProviderPorts, turn: ProviderTurn, ceiling = 0) {
  const { send, signal, idle } = turn;
  const { runner, taskTools } = makeReadRunner(ports, turn, ceiling);
  const unread: UnreadMap = new Map();
  let running: Promise<unknown> = Promise.resolve();
  let rounds = 0;
  const outside = turn.mode === 'write' ? await outsideToolsOf(ports, turn, taskTools) : null;

  function execute(name: string, args: string, toolId: string): Promise<ToolResult> {
    if (!outside?.handles(name)) return runner.run(name, args, toolId);
    return runner.runOutside(name, args, (input) => outside.run(name, input));
  }

  async function runCall({ name, args }: ToolCallSlot): Promise<ToolResult> {
    signal.throwIfAborted();
    const toolId = randomUUID();
    const own = toolStepOf(name, args);
    const label = outside?.handles(name) ? outside.label(name, parseRecord(args) ?? {}) : own.label;
    send({ type: 'tool', toolId, ...own, label, ...(outside?.screen?.(name) && { screen: true }) });
    let ok = false;
    let progress: ToolResult['progress'];
    let end = {};
    idle.suspend();
    try {
      const call = execute(name, args, toolId).catch(
        (error): ToolResult => ({ ok: false, text: masked(messageOf(error), turn.key) }),
      );
      running = call;
      const result = await untilStopped(call, signal);
      ({ ok, progress } = result);
      const ended = {
        name,
        args,
        target: parseRecord(args)?.cwd ?? turn.project.folder,
        word: stepWordOf(result),
      };
      end = madeGoodBy(runner, toolId, ended, result.text);
      if (name === 'varnolt_command') end = { ...commandEnd(result.text, parseRecord(args)), ...end };
      // It never ran, by a guard's word or the person's.
      if (result.heldByDoor && !result.executionOutcome) end = { ...end, outcome: 'DECLINED' };
      if (ok) {
        trackReadProgress(unread, progress);
        trackCommand(unread, name, args);
      } else trackFailedRead(unread, name, args);
      return result;
    } finally {
      idle.resume();
      const { current = 0, total = 0, fullFile = false } = progress ?? {};
      // What a stop cut off has not failed: left open, the window marks it as stopped.
      if (ok || !signal.aborted)
        send({
          type: 'tool_done',
          toolId,
          ok,
          ...end,
          ...(ok && total > 0 && { read: { current, total, fullFile } }),
        });
    }
  }

  return {
    runner,
    specs(): FunctionTool[] {
      const { tools, leftOut } = offeredTools(turn.providerId, [
        ...READ_TOOL_SPECS,
        ...(turn.capabilities.contextWindow >= TASK_TOOLS_MIN_WINDOW ? taskTools.specs() : []),
        ...(outside?.specs ?? []),
      ]);
      if (leftOut.length > 0) tellLeftOut(turn, leftOut);
      return tools;
    },

    beginRound(): void {
      signal.throwIfAborted();
      if (++rounds > ROUNDS_MAX)
        throw new TurnFailure(t('main.prov.tooManyRounds', { name: turn.cfg.name, n: ROUNDS_MAX }));
    },

    /** Runs a round's calls in order; `prose` is what the model said before them. */
    async runCalls(prose: string, calls: readonly ToolCallSlot[]) {
      if (prose.trim()) {
        runner.noteText(prose);
        send({ type: 'note', text: prose.trim(), own: true });
      }
      const results: { readonly id: string; readonly text: string }[] = [];
      const images: ReadImage[] = [];
      for (const call of calls) {
        const { text, image } = await runCall(call);
        const isTaken = !image || takesPicture(turn.cfg, image.mime);
        results.push({
          id: call.id,
          text: isTaken ? text : `${text}\n${leftOutPicture(turn.cfg, image.mime)}`,
        });
        if (image && isTaken) images.push({ mime: image.mime, dataBase64: image.data });
      }
      return { results, images };
    },

    /** Answers what the person saw; nothing when the door's word went to `revise` instead. */
    deliver(
      phase: 'TOOL_FINAL' | 'AGENT_FINAL',
      text: string,
      revise: (word: string) => void,
    ): string | undefined {
      if (!text.trim()) throw new TurnFailure(t('main.prov.emptyAnswer'));
      const shown = deliverFinal(turn, finalTextWithReadProof(text, unread), {
        phase,
        executionTrace: runner.executionTrace(unread.size > 0, text),
        partialReads: () => runner.readMap.partialReads(),
        readTaskCompletion: taskTools.completionState,
        readTaskChanges: taskTools.taskChangeCount,
        readUndoneChanges: taskTools.undoneChanges,
        readTests: () => testedProjects(runner),
        readRedRuns: () => redRuns(runner),
        isChangeSettled: taskTools.isChangeSettled,
        reviseWithWord(word) {
          if (rounds < ROUNDS_MAX) revise(word);
          return rounds < ROUNDS_MAX;
        },
      });
      if (shown !== undefined) taskTools.reportStatus(turn.id, send, shown);
      return shown;
    },

    /** A call that a Stop has overtaken still reaches the task's journal first. */
    close(): void {
      taskTools.stop();
      void running.then(taskTools.close);
    },
  };
}

/** A turn goes on without outside tools that can't be had. */
async function outsideToolsOf(
  { outsideTools }: ProviderPorts,
  turn: ProviderTurn,
  taskTools: ReturnType<typeof makeReadRunner>['taskTools'],
): Promise<TurnHands | null | undefined> {
  const { providerId, instanceId, chatId, signal, send, readAnywhere, idle } = turn;
  const vision = turn.capabilities.vision === true;
  const context = {
    ...{ providerId, instanceId, chatId, signal, send, vision, wc: turn.page },
    io: { taskTools, readAnywhere },
    userText: turn.userSource?.text,
    suspendIdle: idle.suspend,
    resumeIdle: idle.resume,
  };
  try {
    return (
      outsideTools && (await untilStopped(outsideTools(context, { computer: vision, mcp: true }), signal))
    );
  } catch (error) {
    if (!signal.aborted) warn('[providers] no outside tools:', masked(messageOf(error), turn.key));
    return null;
  }
}

/** A Stop ends the turn at once, also when the work doesn't heed it. */
function untilStopped<Value>(work: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}
