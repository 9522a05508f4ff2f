import type { FeedTurn } from '../feed/feed-turn.ts';
import { appendFeedStep, closeFeedStep, type ToolDoneEvent, type ToolEvent } from '../feed/fold.ts';
import { idleLiveAction, writingLiveAction } from '../feed/live-phase.ts';
import { showScreenBanner } from '../windows/screen-banner.ts';
import { closeAnswerSegment } from './segments.ts';
import { typeAnswer } from './type-answer.ts';

// What every engine's events do to the bubble of their turn.

/** A new piece of the answer: it belongs to what was written since the last action. */
export function addAnswerText(turn: FeedTurn, text: string): void {
  turn.raw = (turn.raw ?? '') + text;
  if (turn.hadTool) turn.finalRaw += text;
  else turn.preRaw += text;
  turn.liveRaw = turn.hadTool ? turn.finalRaw : turn.preRaw;
  turn.gotAnswer = true;
  writingLiveAction(turn);
  typeAnswer(turn);
}

export function openStep(
  turn: FeedTurn,
  data: ToolEvent & { readonly toolId: string; readonly screen?: true },
): void {
  closeAnswerSegment(turn);
  turn.steps.set(data.toolId, appendFeedStep(turn, data));
  turn.live.openTools += 1;
  if (data.screen) showScreenBanner(turn);
}

export function endStep(turn: FeedTurn, data: ToolDoneEvent): void {
  if (closeFeedStep(turn, data) && turn.live.openTools === 0) idleLiveAction(turn);
}
