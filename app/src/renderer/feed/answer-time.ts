// When an answer was finished. One of an earlier day names that day, too.
import type { ChatMessage } from '../../shared/chat-records.ts';
import { clockTime } from '../../shared/clock.ts';
import { formatTurnDuration } from '../../shared/strings-dict.ts';
import { dayAndTime, uiDate } from '../base/dates.ts';
import { el } from '../base/el.ts';
import { t, uiLang } from '../base/i18n.ts';
import { openPages } from '../base/styles.ts';

/** An older date names its year. */
const HALF_YEAR_MS = 183 * 86_400_000;

/** "14:32, за 2 мин 8 с", or "31 дек., 14:32, за 2 мин 8 с"; nothing for old messages. */
export function answerTime(msg: ChatMessage | null): HTMLElement | '' {
  if (!msg?.ts) return '';
  const shown = el('span', 'af-time');
  shown.dataset.ts = String(msg.ts);
  if (msg.dur) shown.dataset.dur = String(msg.dur);
  shown.title = uiDate(new Date(msg.ts), { day: 'numeric', month: 'long', year: 'numeric' });
  paint(shown);
  return shown;
}

function paint(shown: HTMLElement): void {
  const at = new Date(Number(shown.dataset.ts));
  const dur = Number(shown.dataset.dur ?? 0);
  const time = isToday(at) ? clockTime(at) : dayAndTime(at, Date.now() - at.getTime() > HALF_YEAR_MS);
  shown.textContent = dur
    ? t('answer.timeAndDuration', { time, dur: formatTurnDuration(dur, uiLang()) })
    : time;
}

const isToday = (at: Date) => at.toDateString() === new Date().toDateString();

/** At midnight the answers in sight become yesterday's. */
export function followDays(): void {
  let day = new Date();
  const look = () => {
    if (isToday(day)) return;
    day = new Date();
    for (const page of openPages()) page.querySelectorAll<HTMLElement>('.af-time').forEach(paint);
  };
  const awaitMidnight = () => {
    look();
    setTimeout(awaitMidnight, new Date().setHours(24, 0, 0, 0) - Date.now());
  };
  awaitMidnight();
  // The timer stands still while the computer sleeps.
  window.addEventListener('focus', look);
}
