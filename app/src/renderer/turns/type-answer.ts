import { stripTrailingMemoryMarker } from '../../shared/memory-marker.ts';
import { growMd } from '../base/set-md.ts';
import type { LiveTurn } from './live-turn.ts';
import { pinToBottom } from './turn-place.ts';

const TYPE_TICK_MS = 40;
const TYPE_MIN_CHUNK = 6;
const TYPE_CATCHUP_DIV = 12;
/** A "word" longer than this is an address or a language without blanks. */
const LONGEST_WORD = 40;
/** A word that nothing has followed for so long is whole: the agent went on to a step, which may take minutes. */
const LAST_WORD_MS = 400;

/** Shows the answer's text word by word, faster the more is waiting. One chain of ticks for each turn. */
export function typeAnswer(turn: LiveTurn): void {
  turn.answerEl.classList.add('is-typing');
  window.clearTimeout(turn._lastWordTimer);
  turn._typeTimer ??= window.setTimeout(() => tick(turn), TYPE_TICK_MS);
}

export function stopTyping(turn: LiveTurn): void {
  window.clearTimeout(turn._typeTimer);
  window.clearTimeout(turn._lastWordTimer);
  turn._typeTimer = undefined;
  turn.answerEl.classList.remove('is-typing');
}

function tick(turn: LiveTurn, isWhole = !!turn._afterType): void {
  turn._typeTimer = undefined;
  const text = turn.liveRaw;
  const typed = Math.min(turn._typed ?? 0, text.length);
  const next = nextStop(text, typed, isWhole);
  if (next > typed) {
    turn._typed = next;
    pinToBottom(turn, () =>
      growMd(turn.answerEl, stripTrailingMemoryMarker(text.slice(0, next)), turn.sources),
    );
  }
  if (next < text.length) {
    // The next piece of the stream calls again.
    if (next > typed) typeAnswer(turn);
    else turn._lastWordTimer = window.setTimeout(() => tick(turn, true), LAST_WORD_MS);
  } else if (turn._afterType) {
    const finish = turn._afterType;
    turn._afterType = null;
    finish();
  }
}

/** Where the next tick stops: never inside a word, except in one that is endless. */
function nextStop(text: string, typed: number, complete: boolean): number {
  const waiting = text.length - typed;
  const step = Math.max(TYPE_MIN_CHUNK, Math.ceil(waiting / TYPE_CATCHUP_DIV));
  // Nobody watches a hidden page, and its timers hardly run.
  const least = document.hidden ? text.length : typed + step;
  if (least < text.length) {
    const blank = text.slice(least, least + LONGEST_WORD).search(/\s/);
    if (blank !== -1) return least + blank;
    if (least + LONGEST_WORD < text.length) return betweenSigns(text, least);
  }
  if (complete) return text.length;
  const word = /\S*$/.exec(text.slice(-LONGEST_WORD))?.[0].length ?? 0;
  return word < LONGEST_WORD ? Math.max(typed, text.length - word) : betweenSigns(text, text.length);
}

const betweenSigns = (text: string, at: number) => (/[\uD800-\uDBFF]/.test(text[at - 1] ?? '') ? at - 1 : at);
