/*
 * Plays hundreds of random edits on one film and checks the same rules after each: one undo step
 * if the text of the cut changed and none if not, exact undo and redo, the same lanes after a
 * reload, and no id twice. The film carries over from round to round, so later edits meet whatever
 * earlier ones left behind. The random numbers depend on the seed alone, so a failing round can be
 * repeated.
 */
import { expect, test } from 'vitest';
import { cutAiApply } from './agent-ops.ts';
import { TIMELINE_OPS } from './agent-rules.ts';
import { cutTrimToHead, vtlApply, vtlGroupShift, vtlPlace, vtlPressed } from './drag.ts';
import { cutAddText, cutItemSplit, cutMarkToggle, cutSplit } from './edits.ts';
import { cutExtract, cutInsertClip, cutReplaceRange } from './extract.ts';
import { cutRedo, cutStep, cutText, cutUndo } from './history.ts';
import { cutFind, cutLanes } from './lanes.ts';
import { cutSpan, cutStart } from './layout.ts';
import { cutNormalize } from './normalize.ts';
import { cutPut } from './put.ts';
import { isClip } from './record.ts';
import { cutSelect, vtlEverySel } from './selection.ts';
import { cutDuplicate, cutGroupSel, cutLinkSel, cutOffSel, cutRemoveSel } from './selection-edits.ts';
import { filmOf, lane } from './testing/film.ts';

/**
 * The sound has to stay last, because `picture` takes the first three.
 */
const FILES = [
  { kind: 'video', name: 'ten.mp4' },
  { kind: 'video', name: 'unknown.mp4' },
  { kind: 'image', name: 'cat.png', image: true },
  { kind: 'audio', name: 'song.wav' },
];
/**
 * Values that trip careless conversions: turning `{ toString: 1 }` into text or a number throws,
 * and `JSON.parse` makes `__proto__` a real key, which an object literal would not.
 */
const JUNK = [
  null,
  -1,
  1e9,
  '3',
  '',
  true,
  [],
  { toString: 1 },
  JSON.parse('{"__proto__": {"a": 1}}'),
  2,
  0.3,
];

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'random edits are one step or none, and survive undo and a reload (%d)',
  (seed) => {
    // The state must not be 0, or it would stay 0. The products stay far below 2 ** 53 and so are
    // exact, and `random` stays above 0 and below 1, so `pick` cannot run past its list.
    let state = seed * 7919;
    const random = () => {
      state = (state * 48271) % 2147483647;
      return state / 2147483647;
    };
    const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
    const coin = () => random() < 0.5;
    const film = filmOf();
    const time = () => Math.round(random() * (cutSpan(film).layout.total + 3) * 20) / 20;
    const picture = () => pick(FILES.slice(0, 3));
    const drag = () => {
      const item = cutFind(film, film.sel);
      const dt = random() * 8 - 4;
      if (!item) return;
      const start = cutStart(film, item);
      const mode = pick(['left', 'right', 'move'] as const);
      if (isClip(item) && coin()) vtlPlace(film, item, start + dt, start, film.multi);
      else vtlApply(film, '', item, vtlPressed(film, item, coin(), coin()), mode, dt);
      if (!isClip(item)) vtlGroupShift(film, film.multi ?? [], dt);
    };
    const operation = () => {
      // One operation in twenty has `track` fields laid over it, which can lock a lane. Other
      // fields of the picked example remain beside them.
      const fields = Object.entries({
        ...pick(TIMELINE_OPS)[0],
        ...(random() < 0.05 && { op: 'track', add: 0, track: pick(cutLanes(film)), lock: coin() }),
      });
      return Object.fromEntries(
        fields.map(([key, value]) => {
          if (key !== 'op' && random() < 0.2) return [key, pick(JUNK)];
          return [key, value === 'clip-id' ? Math.ceil(3 * random()) : value];
        }),
      );
    };
    // An entry that is listed twice is drawn twice as often. `drag` changes the film directly and
    // therefore needs `cutStep` around it; the other edits are expected to record their own step.
    const edits = [
      () => cutPut(film, pick(FILES), pick(['v', 'v', 'auto', ...cutLanes(film)]), time(), coin()),
      () => cutAddText(film, 'words'),
      () => cutSplit(film, time()),
      () => film.sel && cutItemSplit(film, film.sel, time()),
      () => cutExtract(film, film.prog.T, film.prog.T + random() * 6),
      () => cutInsertClip(film, picture(), time()),
      () => cutReplaceRange(film, picture(), { a: film.prog.T, b: film.prog.T + 2 }),
      () => cutStep(film, drag),
      () => cutStep(film, drag),
      () => cutTrimToHead(film, pick(['l', 'r'] as const)),
      () => cutRemoveSel(film, coin()),
      () => cutDuplicate(film),
      () => pick([cutLinkSel, cutOffSel])(film),
      () => cutGroupSel(film, coin()),
      () => cutMarkToggle(film, time()),
      () =>
        cutAiApply(film, [
          operation(),
          operation(),
          { op: 'transition', clip: Math.ceil(random() * 9), type: 'fade', dur: 2 },
        ]),
    ];
    const places = (cut = film.cut) =>
      ['v', ...cutLanes({ cut })].map((key) => lane({ ...film, cut }, key)).join('\n');
    for (let round = 0; round < 400; round++) {
      const all = vtlEverySel(film);
      cutSelect(film, ...(all.length > 0 ? [pick(all), pick(all)].slice(coin() ? 1 : 0) : []));
      // With an empty history, the check below can expect exactly one entry, the text from before
      // the edit, or none.
      Object.assign(film, { hist: [], magnet: coin(), prog: { T: time() } });
      const before = cutText(film);
      const edit = pick(edits);
      edit();
      const after = cutText(film);
      const what = `round ${round}: ${edit}`;
      expect(film.hist, what).toEqual(after === before ? [] : [before]);
      // The list is evaluated from left to right: the text after undo, the redo, the text after
      // redo. The redo also brings the edit back for the checks below and the next round.
      if (cutUndo(film))
        expect([cutText(film), cutRedo(film), cutText(film)], what).toEqual([before, true, after]);
      expect(places(cutNormalize(JSON.parse(after))), what).toBe(places());
      const ids = vtlEverySel(film).map(({ id }) => id);
      expect(new Set(ids).size, what).toBe(ids.length);
    }
    // A run whose edits were mostly refused or had emptied the film would prove little.
    expect(film.cut.clips.length).toBeGreaterThan(5);
  },
);
