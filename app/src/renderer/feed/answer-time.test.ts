// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setUiLang } from '../base/i18n.ts';
import { answerTime, followDays } from './answer-time.ts';

/**
 * Months count from 0, so this is December 31, twelve minutes before a new day and a new year.
 */
const EVENING = new Date(2026, 11, 31, 23, 48);

beforeEach(() => {
  vi.useFakeTimers({ now: EVENING });
  setUiLang('en');
  document.body.replaceChildren();
});
afterEach(() => void vi.useRealTimers());

const drawn = (at: Date, dur?: number) => {
  document.body.replaceChildren(answerTime({ role: 'bot', ts: at.getTime(), ...(dur && { dur }) }));
  return shown();
};
/**
 * Locale formats may hold no-break spaces; as plain ones they match the strings typed here.
 */
const shown = () => document.body.textContent?.replaceAll(/\s/g, ' ');

test.each([
  ['en', '11:48 PM', 'Dec 31, 11:48 PM', 'Dec 31, 2026, 11:48 PM', 'December 31, 2026'],
  ['ru', '23:48', '31 дек., 23:48', '31 дек. 2026 г., 23:48', '31 декабря 2026 г.'],
  ['hy', '23:48', '31.12, 23:48', '31.12.2026, 23:48', '31.12.2026'],
] as const)('in %s an answer names its day once that is over, and later its year', (lang, ...expected) => {
  setUiLang(lang);
  // The same day, the next day, and eleven months on: just the last is past the 183 days after
  // which the year is named, though January 1 is already another year.
  const texts = [EVENING, new Date(2027, 0, 1), new Date(2027, 11, 1)].map((now) => {
    vi.setSystemTime(now);
    return drawn(EVENING);
  });
  const tip = document.querySelector<HTMLElement>('.af-time')?.title.replaceAll(/\s/g, ' ');
  expect([...texts, tip]).toEqual(expected);
});

test('an answer in sight names its day from midnight on, also where the computer slept through it', () => {
  followDays();
  expect(drawn(EVENING, 26)).toBe('11:48 PM, in 26s');
  // Lands exactly on midnight, when the timer of followDays repaints.
  vi.advanceTimersByTime(12 * 60_000);
  expect(shown()).toBe('Dec 31, 11:48 PM, in 26s');
  expect(drawn(new Date())).toBe('12:00 AM');
  // This moves the clock without firing timers, as sleep does, so the repaint has to come from the
  // focus event.
  vi.setSystemTime(new Date(2027, 0, 2, 8));
  window.dispatchEvent(new Event('focus'));
  expect(shown()).toBe('Jan 1, 12:00 AM');
});
