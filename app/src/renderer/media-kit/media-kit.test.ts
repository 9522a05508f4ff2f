// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { MediaJobCard } from '../../shared/media/runs.ts';
import { setCurrentLang } from '../../shared/ui-lang.ts';
import { el } from '../base/el.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { mediaAiCard, mediaStopBtn } from './cards.ts';
import { mediaModelIcon, mediaModelIconKey } from './model-marks.ts';
import { mediaMoney, mediaNoteSpend, mediaPriceText } from './money.ts';
import { followRun, mediaListenProgress, type RunRecord } from './progress.ts';
import { lengthTime, soundTime, soundWav } from './sound-wav.ts';

const quoteOf = (total: number) => ({ each: total, total, count: 1 });

// The texts compared below are English, so the language is set before each test.
beforeEach(() => {
  localStorage.setItem('ui:lang', 'en');
  setCurrentLang('en');
});

test('prices are in credits for whoever pays by account, the purchases always in dollars', () => {
  // The choice of credits is kept by the module and not passed with each price, so it must be
  // noted before the prices are read.
  mediaNoteSpend({ owner: false, credits: true });
  // A dollar is 100 credits here: 0.045 gives 4.5. The third call asks for a purchase, which
  // overrides the credits.
  expect([mediaMoney(0.045), mediaMoney(0.01), mediaMoney(0.045, true)]).toEqual([
    '4.5 credits',
    '1 credit',
    '$0.045',
  ]);
  mediaNoteSpend({ owner: false, credits: false });
  expect(mediaPriceText({ each: 0.1, total: 0.3, count: 3 })).toBe('≈ $0.30 for 3');
});

test('a run tells how far it is in every window that shows it', () => {
  // Stands in until the subscription below hands over the real listener.
  let tell = (_event: { id: string; type: string; pct: number }) => {};
  const run: RunRecord = { stage: 'montage', sec: 0 };
  // Both places must be in the document: an event drops a place that is not connected instead of
  // writing to it.
  const places = ['first', 'second'].map((window) =>
    document.body.appendChild(followRun(run, el('i', window))),
  );
  const subscribe = (listener: typeof tell) => {
    tell = listener;
    return () => {};
  };
  const running = new Map([['film', run]]);
  // The id is looked up twice, here for the studio and then in `running` for the run. The studio
  // can be empty, as the function that gives its state ignores it.
  const studios = new Map([['film', {} as StudioState]]);
  mediaListenProgress(
    subscribe,
    studios,
    () => ({ running }),
    ({ pct }) => `${pct}`,
  );
  tell({ id: 'film', type: 'pct', pct: 0.5 });
  expect(places.map(({ textContent }) => textContent)).toEqual(['0.5', '0.5']);
});

test('an alternative changes what Do pays for, and can be taken back', () => {
  // The card gets a copy of this, because a swap writes the former choice into the alternative
  // itself.
  const alt = {
    tag: 'cheaper',
    job: 'small',
    quote: quoteOf(0.1),
    cost: quoteOf(0.1),
    label: 'Small',
    auto: true,
  } as const;
  const first = { job: 'big', quote: quoteOf(1), label: 'Big', why: 'Sharp', permit: 'p1' };
  const entry: MediaJobCard<string> = {
    ...first,
    path: '',
    name: '',
    error: '',
    retry: false,
    alts: [{ ...alt }],
  };
  const onDo = vi.fn();
  // Builds the card anew from `entry` at each call. That is how a swap shows here, where the
  // repaint does nothing.
  const draw = () => mediaAiCard('Job', entry, 'A vase', vi.fn(), onDo, () => {});
  const pressAlt = () => draw().querySelector<HTMLElement>('.job-alts button')?.click();
  pressAlt();
  // The alternative brought no permit and no reason, so both become empty. The former choice keeps
  // its permit p1 and is now tagged as the better one.
  expect(entry).toMatchObject({ job: 'small', permit: '', why: '', alts: [{ tag: 'better', permit: 'p1' }] });
  pressAlt();
  // The second swap also brings back 'Sharp', which was stored for the alternative while the first
  // choice stood there.
  expect(entry).toMatchObject(first);
  // The second click of a double press may meet another card.
  for (const detail of [1, 2])
    draw().querySelector('.primary')?.dispatchEvent(new MouseEvent('click', { detail }));
  // Each of the two clicks met a new card with its buttons enabled, so only the click count of 2
  // held the second one back.
  expect(onDo).toHaveBeenCalledOnce();
  // With an error the card offers no alternatives, even though the entry has one, and Do is
  // disabled.
  const broken = mediaAiCard('Job', { ...entry, error: 'No source' }, '', vi.fn(), onDo, () => {});
  expect([
    broken.querySelector('.job-alts'),
    broken.querySelector('.primary')?.hasAttribute('disabled'),
  ]).toEqual([null, true]);
});

test('paid work stops only at a second press within four seconds, which is no double click', () => {
  vi.useFakeTimers();
  // Registered at once, so that the real timers return even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  const stop = vi.fn();
  // Nothing is paid or waiting, so there is no question and the first press stops. This is the one
  // call counted below.
  mediaStopBtn(() => [{ stage: '', sec: 0 }], stop).click();
  const paid = mediaStopBtn(() => [{ stage: '', sec: 0, paid: true }], stop);
  paid.click();
  // The full four seconds bring the button back to rest, so the next press asks again and does not
  // stop.
  vi.advanceTimersByTime(4000);
  paid.click();
  // The rest of the double click that began the work.
  paid.dispatchEvent(new MouseEvent('click', { detail: 2 }));
  expect(stop).toHaveBeenCalledTimes(1);
  // The question from the press before still stands, so this one stops the work.
  paid.click();
  expect(stop).toHaveBeenCalledTimes(2);
});

test("a model's family wins over its vendor, and an unknown one shows its first letter", () => {
  // Both have the same vendor, but only 'minimax-h3' begins with a family's 'minimax-h'; the other
  // falls through to the vendor.
  expect(
    ['minimax-h3', 'minimax-02'].map((id) => mediaModelIconKey({ id, label: '', vendor: 'minimax' })),
  ).toEqual(['hailuo', 'minimax']);
  expect(['Zeta', ''].map((label) => mediaModelIcon({ id: 'x', label, vendor: '' }).textContent)).toEqual([
    'Z',
    '?',
  ]);
});

test('a WAV holds its channels interleaved and clipped, behind the usual header', () => {
  // Two channels of two samples each. The 2 lies outside the range from -1 to 1 and has to be
  // clipped.
  const wav = soundWav([Float32Array.of(0, 2), Float32Array.of(-1, 0.5)], 8000);
  // Two hex digits for each byte, padded, so that a small value doesn't shift the rest of the
  // text.
  const header = [...wav.subarray(0, 44)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  expect(header).toBe(
    '524946462c00000057415645666d74201000000001000200401f0000007d0000040010006461746108000000',
  );
  // The order is first sample left, first right, second left, second right. -1 and the clipped 2
  // reach the two ends of the 16-bit range, and 0.5 becomes 16,384.
  expect([...new Int16Array(wav.buffer, 44)]).toEqual([0, -32_768, 32_767, 16_384]);
  // A negative time counts as zero, and 59.6 rounds up into the next minute instead of showing 60
  // seconds.
  expect([-3, 59.6, 605].map(soundTime)).toEqual(['0:00', '1:00', '10:05']);
  // Short sounds are told in tenths, with 0.01 raised to 0.1 so that it doesn't look empty; 0.97
  // rounds to a whole second and changes form.
  expect([0, 0.01, 0.4, 0.97].map(lengthTime)).toEqual(['0:00', '0.1 s', '0.4 s', '0:01']);
});
