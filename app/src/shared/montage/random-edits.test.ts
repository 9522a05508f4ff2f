import { expect, test } from 'vitest';
import { cutAiApply } from './agent-ops.ts';
import { TIMELINE_OPS } from './agent-rules.ts';
import { cutTrimToHead, vtlApply, vtlGroupShift, vtlPlace, vtlPressed } from './drag.ts';
import { cutAddText, cutItemSplit, cutMarkToggle, cutSplit } from './edits.ts';
import { cutExtract, cutInsertClip, cutReplaceRange } from './extract.ts';
import { cutRedo, cutStep, cutText, cutUndo } from './history.ts';
import { cutFind, cutLanes } from './lanes.ts';
import { cutItemLen, cutSpan, cutStart } from './layout.ts';
import { cutNormalize } from './normalize.ts';
import { cutPut } from './put.ts';
import { isClip } from './record.ts';
import { cutSelect, vtlEverySel } from './selection.ts';
import { cutDuplicate, cutGroupSel, cutLinkSel, cutOffSel, cutRemoveSel } from './selection-edits.ts';
import { film, lane } from './testing/film.ts';

const FILES = [
  { kind: 'video', name: 'ten.mp4' },
  { kind: 'video', name: 'unknown.mp4' },
  { kind: 'image', name: 'cat.png', image: true },
  { kind: 'audio', name: 'song.wav' },
];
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
    let state = seed * 7919;
    const random = () => {
      state = (state * 48271) % 2147483647;
      return state / 2147483647;
    };
    const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
    const coin = () => random() < 0.5;
    const V = film();
    const time = () => Math.round(random() * (cutSpan(V).L.total + 3) * 20) / 20;
    const picture = () => pick(FILES.slice(0, 3));
    const drag = () => {
      const [item, dt] = [cutFind(V, V.sel), random() * 8 - 4];
      if (!item) return;
      const [start, mode] = [cutStart(V, item), pick(['left', 'right', 'move'] as const)];
      if (isClip(item) && coin()) vtlPlace(V, item, start + dt, start, cutItemLen(V, item), V.multi);
      else vtlApply(V, '', item, vtlPressed(V, item, coin(), coin()), mode, dt);
      if (!isClip(item)) vtlGroupShift(V, V.multi ?? [], dt);
    };
    const operation = () => {
      const fields = Object.entries({
        ...pick(TIMELINE_OPS)[0],
        ...(random() < 0.05 && { op: 'track', add: 0, track: pick(cutLanes(V)), lock: coin() }),
      });
      return Object.fromEntries(
        fields.map(([key, value]) => [key, key !== 'op' && random() < 0.2 ? pick(JUNK) : value]),
      );
    };
    const edits = [
      () => cutPut(V, pick(FILES), pick(['v', 'v', 'auto', ...cutLanes(V)]), time(), coin()),
      () => cutAddText(V, 'words'),
      () => cutSplit(V, time()),
      () => V.sel && cutItemSplit(V, V.sel, time()),
      () => cutExtract(V, V.prog.T, V.prog.T + random() * 6),
      () => cutInsertClip(V, picture(), time()),
      () => cutReplaceRange(V, picture(), { a: V.prog.T, b: V.prog.T + 2 }),
      () => cutStep(V, drag),
      () => cutStep(V, drag),
      () => cutTrimToHead(V, pick(['l', 'r'] as const)),
      () => cutRemoveSel(V, coin()),
      () => cutDuplicate(V),
      () => pick([cutLinkSel, cutOffSel])(V),
      () => cutGroupSel(V, coin()),
      () => cutMarkToggle(V, time()),
      () =>
        cutAiApply(V, [
          operation(),
          operation(),
          { op: 'transition', clip: Math.ceil(random() * 9), type: 'fade', dur: 2 },
        ]),
    ];
    const places = (cut = V.cut) =>
      ['v', ...cutLanes({ cut })].map((key) => lane({ ...V, cut }, key)).join('\n');
    for (let round = 0; round < 400; round++) {
      const all = vtlEverySel(V);
      cutSelect(V, ...(all.length > 0 ? [pick(all), pick(all)].slice(coin() ? 1 : 0) : []));
      Object.assign(V, { hist: [], magnet: coin(), prog: { T: time() } });
      const [before, edit] = [cutText(V), pick(edits)];
      edit();
      const after = cutText(V);
      const what = `round ${round}: ${edit}`;
      expect(V.hist, what).toEqual(after === before ? [] : [before]);
      if (cutUndo(V)) expect([cutText(V), cutRedo(V), cutText(V)], what).toEqual([before, true, after]);
      expect(places(cutNormalize(JSON.parse(after))), what).toBe(places());
      const ids = vtlEverySel(V).map(({ id }) => id);
      expect(new Set(ids).size, what).toBe(ids.length);
    }
    expect(V.cut.clips.length).toBeGreaterThan(5);
  },
);
