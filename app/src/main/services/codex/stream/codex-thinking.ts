/*
 * Turns reasoning events into `think` events for the window. Deltas grow the pieces kept per item
 * in `turn.thinkParts`, a whole item overwrites them, and both paths send the heading only when it
 * isn't empty and differs from `turn.thinkTitle`.
 */
import { textOf } from '../../../../shared/values.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import type { Frame } from '../server/codex-frames.ts';
import { type CodexTurn, send } from '../turn/codex-turn.ts';
import { codexThinkHeading, codexThinkSummaryText, THINK_PARTS_CAP } from './codex-think-text.ts';

/** Of all its thinking, only the heading of the latest thought is shown. */
function sendThinkTitle(turn: CodexTurn, pieces: readonly unknown[]): void {
  const heading = redactSecrets(codexThinkHeading(codexThinkSummaryText(pieces)));
  if (!heading || heading === turn.thinkTitle) return;
  turn.thinkTitle = heading;
  send(turn, { type: 'think', text: heading });
}

export function applyReasoningSummaryDelta(turn: CodexTurn, params: Frame): void {
  const { itemId, summaryIndex, delta } = params;
  if (!textOf(itemId) || !textOf(delta)) return;
  // A missing, fractional or negative index counts as 0; the cap below bounds the padding loop.
  const index = Number.isSafeInteger(summaryIndex) ? Math.max(0, summaryIndex as number) : 0;
  if (index >= THINK_PARTS_CAP) return;
  const pieces = turn.thinkParts.get(textOf(itemId)) ?? [];
  turn.thinkParts.set(textOf(itemId), pieces);
  // If piece 2 comes first, the list is `['', '', delta]`, and no heading is sent until piece 0
  // has text.
  while (pieces.length <= index) pieces.push('');
  pieces[index] += textOf(delta);
  sendThinkTitle(turn, pieces);
}

/** The whole item replaces what its pieces built. */
export function applyReasoningItem(turn: CodexTurn, item: Frame): void {
  const { id, summary } = item;
  if (Array.isArray(summary)) turn.thinkParts.set(textOf(id), summary.map(String).slice(0, THINK_PARTS_CAP));
  sendThinkTitle(turn, turn.thinkParts.get(textOf(id)) ?? []);
}
