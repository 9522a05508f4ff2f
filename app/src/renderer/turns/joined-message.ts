import { begunSentence } from '../../shared/begun-sentence.ts';
import { drawQuestion } from '../chats/draw-message.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { closeFeedFold } from '../feed/fold.ts';
import { keepPlaceFor, rowWith } from '../send/queue-row.ts';
import { addAnswerText, dropAnswerEnd } from './draw-turn.ts';
import { closeAnswerSegment } from './segments.ts';
import { pinToBottom } from './turn-place.ts';

/** Makes place in the answer for a message of the person, above the last `late` signs: it tears no sentence in two. */
export function openAnswer(turn: FeedTurn, late = begunSentence(turn.liveRaw)): void {
  for (const asked of turn.questions ?? []) if (asked.state === 'open') asked.state = 'followed';
  const below = turn.liveRaw.slice(Math.max(0, turn.liveRaw.length - late));
  dropAnswerEnd(turn, below.length);
  pinToBottom(turn, () => {
    closeFeedFold(turn);
    closeAnswerSegment(turn, true);
  });
  if (below) addAnswerText(turn, below);
}

/** A message of the person joins the turn: a window that sent it shows it there, one that was reloaded doesn't yet. */
export function placeJoined(agent: string, turn: FeedTurn, qid: string, late: number): void {
  if (rowWith(turn.bubble, 'qid', qid)) return;
  openAnswer(turn, late);
  pinToBottom(turn, () => {
    const shown = rowWith(turn.history, 'qid', qid);
    if (shown) turn.timelineEl.append(shown);
    else {
      const { chat } = turn;
      const saved = chat?.messages.find(({ cid }) => cid === qid);
      if (chat && saved) drawQuestion(turn.timelineEl, agent, chat, saved);
      // The queue still has to tell what it says.
      else turn.timelineEl.append(keepPlaceFor(qid));
    }
  });
}
