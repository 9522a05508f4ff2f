/*
 * Takes each frame of a Claude run, keeps the run's state up to date and sends the window what it
 * should show. A frame first gets its session id noted, then passes a chain of early returns for
 * echoes, permission questions, task notices and sub-agent frames; the rest reach a handler picked
 * by frame type. The handlers work together through the run: the positions in the shown text and
 * the tool ids stored when a block or call begins are what later frames look up. So the order of
 * the checks, and of the steps within a handler, matters.
 */
import { listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { SAFE_ARG } from '../../../core/safe/index.ts';
import { missingNotes } from '../../engines/tool-labels.ts';
import { allTextOf, soleTextOf } from '../../evidence/reads/claude-blocks.ts';
import { madeGoodBy } from '../../evidence/turn/made-good.ts';
import { commandEnd } from '../../evidence/turn/workspace-answer.ts';
import { SHOT_TOOL, shotEvent } from '../../mcp/computer/saved-shots.ts';
import { blocksOf, type Frame, writerOf } from '../claude-types.ts';
import { keepEarlyAnswer } from '../run/claude-answer-door.ts';
import { answerToolQuestion, withdrawQuestion } from '../run/claude-permission.ts';
import { settleRelay } from '../run/claude-relay.ts';
import { tellQueue } from '../run/claude-report.ts';
import { endOfAnswer, goOn } from '../run/claude-run-end.ts';
import { send } from '../run/claude-run-io.ts';
import { type ClaudeRun, isOver } from '../run/claude-run-state.ts';
import { beginText, beginThinking, dropAbandoned, feedText, flushStream } from '../run/claude-run-text.ts';
import { noteReportTaken, noteSubLife } from '../run/claude-sub-wait.ts';
import { observeTask } from '../run/claude-tasks.ts';
import { noteCompaction } from './claude-compaction.ts';
import { noteEvidence, shownOutcome, wasStopped } from './claude-evidence.ts';
import { notePlanCall, notePlanResult } from './claude-plan.ts';
import { noteTask, showSubAgentFrame } from './claude-sub-agents.ts';
import { toolDoneMsg, toolStepMsg } from './claude-tool-labels.ts';

export function handleFrame(run: ClaudeRun, frame: Frame): void {
  noteSession(run, frame);
  // The session id is already noted by now, so an echo can still confirm the turn. Returning here
  // keeps an echoed user frame from being handled as fresh tool results.
  if (frame.isReplay) {
    noteEcho(run, frame);
    return;
  }
  if (frame.type === 'control_request' && recordOf(frame.request).subtype === 'can_use_tool') {
    answerToolQuestion(run, frame);
    return;
  }
  // There is no return here, unlike for the question above: the frame runs on and ends at the
  // table, which has no entry for its type.
  if (frame.type === 'control_cancel_request') withdrawQuestion(run, String(frame.request_id));
  // This stands before the check for a finished run, so notices about background tasks are still
  // taken after the end. A frame without a subtype becomes the text "undefined" and doesn't match.
  if (frame.type === 'system' && String(frame.subtype).startsWith('task_')) {
    noteTask(run, frame);
    noteSubLife(run);
    return;
  }
  // After the terminal only the life of background agents is of interest: the process stays for them.
  if (isOver(run) && !frame.parent_tool_use_id) return;
  // A sub-agent's frame gets past the return above even when the run is over, so the state has to
  // be asked again here and below.
  if (!isOver(run)) noteEvidence(run, frame);
  observeTask(run, frame);
  if (frame.parent_tool_use_id) {
    if (!isOver(run)) showSubAgentFrame(run, frame);
    // After the steps: an open command sets how long a silence may last.
    noteSubLife(run);
    return;
  }
  // Speech after a result means that the agent took up work again. The run is told before the
  // handler adds the new text or step.
  if (run.result && isSpeech(frame)) goOn(run);
  HANDLERS[String(frame.type)]?.(run, frame);
}

const isSpeech = ({ type, subtype }: Frame) =>
  type === 'assistant' || type === 'stream_event' || (type === 'system' && subtype === 'init');

const HANDLERS: Readonly<Record<string, (run: ClaudeRun, frame: Frame) => void>> = {
  stream_event: handlePartial,
  assistant: handleAssistant,
  user: handleToolResults,
  system: handleSystem,
  rate_limit_event: (run, frame) => send(run, { type: 'ratelimit', info: frame.rate_limit_info }),
  result: endOfAnswer,
};

function handleSystem(run: ClaudeRun, frame: Frame): void {
  // It goes on trying for minutes.
  if (frame.subtype === 'api_retry') send(run, { type: 'phase', phase: 'reconnecting' });
  else if (frame.subtype === 'init') noteConnections(run, frame);
  else noteCompaction(run, frame);
}

/** The program names its servers anew with every message that joins the turn. */
const noted = new WeakSet<ClaudeRun>();

function noteConnections(run: ClaudeRun, { mcp_servers }: Frame): void {
  // Only the first init of a run reports failed connections; later ones would repeat the same
  // notes. The set is weak, so an entry doesn't keep a finished run in memory.
  if (noted.has(run)) return;
  noted.add(run);
  const failed = listOf(mcp_servers)
    .map(recordOf)
    // It begins without those that are still on their way after half a minute.
    .filter(({ status }) => status === 'failed' || status === 'pending')
    .map(({ name }) => textOf(name));
  run.ownServers?.failed(failed);
  for (const note of missingNotes([...failed, ...(run.ownServers?.leftOut ?? [])])) send(run, note);
}

/** The first session id is the program's proof that the turn started; an error result proves nothing. */
function noteSession(run: ClaudeRun, frame: Frame): void {
  const sessionId = String(frame.session_id ?? '');
  // The first id that fits SAFE_ARG stays for the whole run, so the turn is confirmed once. An
  // error result is passed over without storing its id, which leaves a later frame free to
  // confirm.
  if (run.sessionId || !SAFE_ARG.test(sessionId) || (frame.type === 'result' && frame.is_error)) return;
  run.sessionId = sessionId;
  const native = { claudeSessionId: sessionId };
  tellQueue(() => run.core.ports.outbox.turnConfirmed('claude', run.id, native));
}

/** An echo is no message: it proves that the agent has one of ours, or has heard of background work. */
function noteEcho(run: ClaudeRun, frame: Frame): void {
  noteReportTaken(run, frame);
  settleRelay(run, String(frame.uuid));
}

function handlePartial(run: ClaudeRun, frame: Frame): void {
  const event = recordOf(frame.event);
  const begun = event.type === 'content_block_start' ? recordOf(event.content_block).type : undefined;
  const delta = recordOf(event.delta);
  if (event.type === 'message_start') {
    dropAbandoned(run);
    run.streamedId = recordOf(event.message).id;
    // Block indexes count from zero again in each message, so starts left from the last message
    // would point to the wrong text.
    run.blockStarts = [];
  }
  if (begun) {
    // Text still held back belongs to the block before. It must be out before the length is read,
    // or this block's start would lie too early and a later drop would cut into its neighbour.
    flushStream(run);
    run.blockStarts[Number(event.index)] = run.shown.length;
  }
  if (begun === 'thinking') beginThinking(run);
  else if (begun === 'text') beginText(run);
  else if (delta.type === 'text_delta' && typeof delta.text === 'string') feedText(run, delta.text);
  else if (event.type === 'message_stop') {
    flushStream(run);
    // Nothing is cut yet: this only marks where the abandoned part begins, and dropAbandoned acts
    // when another message starts or comes whole. With blocks 0 and 1 begun at shown lengths 0 and
    // 120, a from_block_index of 1 gives 120. Without that index the lookup finds nothing and the
    // mark is cleared.
    run.abandonedFrom = run.blockStarts[Number(recordOf(frame.abandoned_blocks).from_block_index)];
  }
}

function handleAssistant(run: ClaudeRun, frame: Frame): void {
  const { id, usage } = recordOf(frame.message);
  const model = writerOf(frame);
  // A frame without a model as its writer must not replace the last model or its usage, and its
  // text is not shown as an answer.
  const isModels = model !== undefined;
  if (isModels) run.lastModel = model;
  if (isModels && usage) run.lastUsage = recordOf(usage);
  // After lost connections the program asks without streaming: that answer comes in one piece.
  const isWhole = isModels && id !== run.streamedId && !frame.aborted;
  for (const block of blocksOf(frame)) {
    // Text of a message that was streamed is skipped here, since handlePartial has fed it already
    // and it would show twice.
    if (block.type === 'text' && isWhole && typeof block.text === 'string') {
      dropAbandoned(run);
      beginText(run);
      feedText(run, block.text);
      flushStream(run);
    }
    if (block.type !== 'tool_use') continue;
    // The last word is still held back: it belongs before the step.
    flushStream(run);
    const step = toolStepMsg(block);
    run.openToolIds.add(step.toolId);
    if (block.name === SHOT_TOOL) run.shotToolIds.add(step.toolId);
    run.hadTool = true;
    keepEarlyAnswer(run, run.steps.callById(step.toolId)?.callArgs);
    // Read after the flush, so the step's place lies behind the last word that came before it.
    run.stepsAt.push(run.shown.length);
    send(run, step);
    notePlanCall(run, block);
  }
}

function handleToolResults(run: ClaudeRun, frame: Frame): void {
  for (const block of blocksOf(frame)) {
    if (block.type !== 'tool_result') continue;
    const id = textOf(block.tool_use_id);
    // The result's text is read only for calls in appToolIds. Another tool that happens to print
    // the same code can't mark a command as going on or set how it ended.
    const isOwn = run.appToolIds.has(id);
    const call = run.steps.callById(id);
    const answer = isOwn ? (soleTextOf(block) ?? '') : '';
    if (parseRecord(answer)?.code === 'TASK_COMMAND_GOES_ON') run.goingOn = call?.callArgs;
    const end = isOwn ? commandEnd(answer, parseRecord(call?.callArgs ?? '')) : {};
    // Later spreads win: the end of a command overrides the plain outcome, and what madeGoodBy
    // returns overrides both.
    const done = {
      ...toolDoneMsg(block, shownOutcome(run, block)),
      ...end,
      ...madeGoodBy(run.steps, id, run.steps.endedCall(id), allTextOf(block)),
    };
    // The call is closed even if its end is not sent below; otherwise a stopped step would count
    // as open for good.
    run.openToolIds.delete(done.toolId);
    if (!wasStopped(run, done)) send(run, done);
    // The delete answers true only for an id that handleAssistant stored for SHOT_TOOL, and only
    // once, so a repeated result sends no second picture.
    const shot = run.shotToolIds.delete(done.toolId) && shotEvent(block.content);
    if (shot) send(run, { ...shot });
    notePlanResult(run, block, frame.tool_use_result);
  }
}
