/*
 * Turns raw tool blocks into the messages that the feed shows. A call becomes a step with a masked
 * label, a result becomes its end, and a sub-agent's frame is split into both, with its text as
 * notes. The functions keep no state; the caller supplies the outcome of a result.
 */
import type { ClaudeStreamData, StepOutcome } from '../../../../shared/turn-events.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import {
  COMPUTER_SERVER,
  toolActKind,
  toolActName,
  toolFiles,
  toolLabel,
  toolRuns,
} from '../../engines/tool-labels.ts';
import { blocksOf } from '../claude-types.ts';

/**
 * Picks one message of the union by its type and leaves out the id, which isn't set here.
 */
type Event<Type> = Omit<Extract<ClaudeStreamData, { readonly type: Type }>, 'id'>;
type ToolEvent = Event<'tool'>;
type SubAgentEvent = ToolEvent | Event<'note'> | Event<'tool_done'>;

/**
 * Null and undefined become an empty text instead of the words "null" or "undefined".
 */
const plain = (value: unknown) => String(value ?? '');

export function toolStepMsg(block: Readonly<Record<string, unknown>>): ToolEvent {
  const name = plain(block.name);
  // A call without input gets an empty record, so the label functions can read fields from it. The
  // cast checks nothing.
  const input = (block.input ?? {}) as Record<string, unknown>;
  return {
    type: 'tool',
    toolId: plain(block.id),
    label: redactSecrets(toolLabel(name, input)),
    actKind: toolActKind(name, input),
    actName: toolActName(name, input),
    ...toolFiles(name, input),
    ...toolRuns(name, input),
    ...(name.startsWith(`mcp__${COMPUTER_SERVER}__`) && { screen: true }),
  };
}

export function toolDoneMsg(
  block: Readonly<Record<string, unknown>>,
  outcome: StepOutcome,
): Event<'tool_done'> {
  // UNKNOWN gives ok: false just as FAILED does; only `outcome` tells them apart.
  return { type: 'tool_done', toolId: plain(block.tool_use_id), outcome, ok: outcome === 'SUCCEEDED' };
}

/** A sub-agent's steps and words for the feed; its text is a work note, never part of the answer. */
export function subAgentMessages(
  frame: Readonly<Record<string, unknown>>,
  outcomeOf: (block: Readonly<Record<string, unknown>>) => StepOutcome,
): SubAgentEvent[] {
  return blocksOf(frame).flatMap((block): SubAgentEvent[] => {
    if (frame.type === 'assistant' && block.type === 'tool_use') return [toolStepMsg(block)];
    if (frame.type === 'assistant' && block.type === 'text' && plain(block.text).trim() !== '')
      return [{ type: 'note', text: redactSecrets(plain(block.text)) }];
    // Other blocks in a user frame, such as plain text, are dropped.
    return frame.type === 'user' && block.type === 'tool_result'
      ? [toolDoneMsg(block, outcomeOf(block))]
      : [];
  });
}
