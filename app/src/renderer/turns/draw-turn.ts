import type { TurnEvent, TurnEvents } from '../../shared/turn-events.ts';
import { t } from '../base/i18n.ts';
import { forgetMdImages } from '../base/md-images.ts';
import { growMd } from '../base/set-md.ts';
import { liveRingTick } from '../composer/ring/feed-ring.ts';
import { appendAside } from '../feed/answer-aside.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { appendFeedStep, closeFeedStep } from '../feed/fold.ts';
import { idleLiveAction, setReadProgress, writingLiveAction } from '../feed/live-phase.ts';
import { buildMediaBlock, buildTtsAudioBlock } from '../feed/media-block.ts';
import type { StepRow } from '../feed/step-row.ts';
import { calls } from '../state/calls/index.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { showScreenBanner } from '../windows/screen-banner.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { closeAnswerSegment } from './segments.ts';
import { helperLabel } from './sub-agents.ts';
import { pinToBottom } from './turn-place.ts';
import { typeAnswer } from './type-answer.ts';
import { appendLiftedNote, appendOwnWords, appendWorkNote } from './work-notes.ts';

// What every engine's events do to the bubble of their turn.

/** A turn that never began has no bubble: why it didn't stands in its window as a note. */
export function noteRefusedTurn(data: TurnEvent): void {
  if (data.type !== 'error' || !data.instanceId) return;
  const feed = feedOf(colOfInstance(data.instanceId));
  if (feed) addSysNote(feed, data.text);
}

/** A new piece of the answer: it belongs to what was written since the last action. */
export function addAnswerText(turn: FeedTurn, text: string): void {
  turn.raw = (turn.raw ?? '') + text;
  if (turn.hadTool) turn.finalRaw += text;
  else turn.preRaw += text;
  turn.liveRaw = turn.hadTool ? turn.finalRaw : turn.preRaw;
  turn.gotAnswer = true;
  writingLiveAction(turn);
  typeAnswer(turn);
  liveRingTick(turn);
}

/** The end of the answer is written anew; what stands above a step or a message stays in sight, outside the text. */
export function dropAnswerEnd(turn: FeedTurn, length: number): void {
  const gone = Math.min(length, turn.liveRaw.length);
  const cut = (text: string) => text.slice(0, text.length - gone);
  const { raw = '' } = turn;
  turn.raw = raw.slice(0, Math.max(0, raw.length - length));
  if (turn.hadTool) turn.finalRaw = cut(turn.finalRaw);
  else turn.preRaw = cut(turn.preRaw);
  turn.liveRaw = cut(turn.liveRaw);
  turn._typed = Math.min(turn._typed ?? 0, turn.liveRaw.length);
  pinToBottom(turn, () => growMd(turn.answerEl, turn.liveRaw.slice(0, turn._typed), turn.sources));
}

export function openStep(turn: FeedTurn, data: TurnEvents['tool']): void {
  closeAnswerSegment(turn);
  turn.steps.set(data.toolId, appendFeedStep(turn, data));
  turn.live.openTools += 1;
  if (data.screen) showScreenBanner(turn);
}

export function endStep(turn: FeedTurn, data: TurnEvents['tool_done']): void {
  forgetMdImages();
  if (closeFeedStep(turn, data) && turn.live.openTools === 0) idleLiveAction(turn);
  const row: StepRow | undefined = turn.steps.get(data.toolId);
  setReadProgress(turn, data.read, row);
  if (row?.parentElement && (row._changedFiles?.length || row._changed))
    calls.studioTakesMade(row.parentElement);
}

export function showPlan(turn: FeedTurn, { id, items }: TurnEvents['todo']): void {
  pinToBottom(turn, () => calls.renderPlan(turn, id, items));
}

export function showNote(turn: FeedTurn, data: TurnEvents['note']): void {
  const { text, agentId, aside, toPerson, own, answer } = data;
  if (own) turn.said = [...(turn.said ?? []), text];
  pinToBottom(turn, () => {
    if (aside) appendAside(turn, text);
    else if (answer === 'words') appendOwnWords(turn, text);
    else if (toPerson) {
      closeAnswerSegment(turn);
      appendLiftedNote(turn, text);
    } else {
      // A helper's report is no word of the agent to the person.
      const words = agentId ? `**${helperLabel(turn.chat, agentId)}:**\n\n${text}` : text;
      const note = appendWorkNote(turn, words, { modelProse: true });
      if (own) turn.lastNote = note;
    }
  });
}

export function showSound(turn: FeedTurn, data: TurnEvents['audio']): void {
  turn.audioMarker = t('media.audioMarker');
  pinToBottom(turn, () => turn.answerEl.before(buildTtsAudioBlock(data)));
}

/** A screen shot is kept with the answer by its id; a generated picture only by a word. */
export function showPicture(turn: FeedTurn, data: TurnEvents['media']): void {
  if (data.shotId) turn.shotIds = [...(turn.shotIds ?? []), data.shotId];
  else turn.audioMarker = t('media.imageMarker');
  const picture = data.shotId ? { ...data, caption: data.caption || t('media.screenShot') } : data;
  pinToBottom(turn, () => turn.answerEl.before(buildMediaBlock(picture)));
}
