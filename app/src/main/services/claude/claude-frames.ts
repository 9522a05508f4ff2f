import { SAFE_ARG } from '../../core/safe/index.ts';
import { answerToolQuestion } from './claude-permission.ts';
import { endOfAnswer } from './claude-run-end.ts';
import type { ClaudeRun } from './claude-run-state.ts';
import { beginText, beginThinking, feedText, flushStream, send } from './claude-run-text.ts';
import { claudeToolOutcome } from './claude-task-actions.ts';
import { subAgentMessages, toolStepMsg } from './claude-tool-labels.ts';
import type { Frame } from './claude-types.ts';

const isFrame = (value: unknown): value is Frame =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const record = (value: unknown): Frame => (isFrame(value) ? value : {});
const blocksOf = (frame: Frame): readonly Frame[] => {
  const { content } = record(frame.message);
  return Array.isArray(content) ? content.filter(isFrame) : [];
};

export function handleFrame(run: ClaudeRun, frame: Frame): void {
  noteSession(run, frame);
  // An echo of a frame that we wrote is no message.
  if (frame.isReplay) return;
  if (frame.type === 'control_request' && record(frame.request).subtype === 'can_use_tool') {
    answerToolQuestion(run, frame);
    return;
  }
  if (frame.parent_tool_use_id) {
    for (const message of subAgentMessages(frame)) {
      if (message.type === 'tool') run.hadTool = true;
      send(run, message);
    }
    return;
  }
  HANDLERS[String(frame.type)]?.(run, frame);
}

const HANDLERS: Readonly<Record<string, (run: ClaudeRun, frame: Frame) => void>> = {
  stream_event: handlePartial,
  assistant: handleAssistant,
  user: handleToolResults,
  rate_limit_event: (run, frame) => send(run, { type: 'ratelimit', info: frame.rate_limit_info }),
  result: endOfAnswer,
};

/** The first session id is the program's proof that the turn started; an error result proves nothing. */
function noteSession(run: ClaudeRun, frame: Frame): void {
  const sessionId = String(frame.session_id ?? '');
  if (run.sessionId || !SAFE_ARG.test(sessionId) || (frame.type === 'result' && frame.is_error)) return;
  run.sessionId = sessionId;
  run.core.ports.outbox.turnConfirmed('claude', run.id, { claudeSessionId: sessionId });
}

function handlePartial(run: ClaudeRun, frame: Frame): void {
  const event = record(frame.event);
  const begun = event.type === 'content_block_start' ? record(event.content_block).type : undefined;
  const delta = record(event.delta);
  if (begun === 'thinking') beginThinking(run);
  else if (begun === 'text') beginText(run);
  else if (delta.type === 'text_delta' && typeof delta.text === 'string') feedText(run, delta.text);
  else if (event.type === 'message_stop') flushStream(run);
}

function handleAssistant(run: ClaudeRun, frame: Frame): void {
  const { model, usage } = record(frame.message);
  if (typeof model === 'string') run.lastModel = model;
  if (isFrame(usage)) run.lastUsage = usage;
  for (const block of blocksOf(frame)) {
    if (block.type !== 'tool_use') continue;
    // The last word is still held back: it belongs before the step.
    flushStream(run);
    run.openToolIds.add(String(block.id));
    run.hadTool = true;
    send(run, toolStepMsg(block));
  }
}

function handleToolResults(run: ClaudeRun, frame: Frame): void {
  for (const block of blocksOf(frame)) {
    if (block.type !== 'tool_result') continue;
    const toolId = String(block.tool_use_id);
    const outcome = claudeToolOutcome(block);
    run.openToolIds.delete(toolId);
    send(run, { type: 'tool_done', toolId, outcome, ok: outcome === 'SUCCEEDED' });
  }
}
