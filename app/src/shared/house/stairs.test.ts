/*
 * Pins down the size of stairs and how their length answers to a change of kind, width or storey
 * height. The stairs are made for the starter house's first level, so the expected lengths depend
 * on its height, except where a test sets its own.
 */
import { expect, test } from 'vitest';
import { sizeOf } from './geometry.ts';
import type { Pt } from './model.ts';
import {
  archChangeStair,
  archHoldTreads,
  archNewStair,
  archStairArrow,
  archStairParts,
  archStairSteps,
} from './stairs.ts';
import { starter } from './testing/houses.ts';

test('stairs suit the storey', () => {
  const [level] = starter().levels;
  const shape = (kind: 'straight' | 'l' | 'u' | 'spiral', rot: 0 | 90 = 0) => {
    const stair = { ...archNewStair('s1', kind, level, [0, 0], 100), rot };
    const { steps, box } = archStairParts(stair, archStairSteps(level));
    // The box must start at the stair's own x and y when it is turned, too, so turning swaps the
    // sides without shifting the corner.
    expect([steps.length, box.x0, box.y0]).toEqual([17, stair.x, stair.y]);
    return { size: sizeOf(box).map(Math.round), arrow: archStairArrow(stair, steps) };
  };
  // The straight stair's 4760 over 17 steps makes 280 for each.
  expect([shape('straight'), shape('straight', 90), shape('l'), shape('u')].map(({ size }) => size)).toEqual([
    [4760, 1000],
    [1000, 4760],
    [3520, 3520],
    [3520, 2100],
  ]);
  expect(shape('spiral').size[0]).toBeGreaterThan(1780);
  const [tip, barb] = shape('u').arrow.slice(-2) as [Pt, Pt];
  expect(barb[0] - tip[0]).toBe(150);
});

test('a stair that becomes one of another kind gets the length that this one needs', () => {
  const [level] = starter().levels;
  const stair = archNewStair('s1', 'u', level, [0, 0], 100);
  const lengths = (['straight', 'l', 'u'] as const).map((kind) => archChangeStair(stair, kind, level).l);
  expect(lengths).toEqual([4760, 3520, 3520]);
});

test.each([
  ['keeps its treads', 3520, 3820, 4100],
  ['keeps a length that was typed', 4000, 4000, 4000],
])('a stair that gets wider and then higher %s', (_, l, wider, higher) => {
  const level = { ...starter().levels[0], height: 3000 };
  const stair = { ...archNewStair('s1', 'u', level, [0, 0], 100), l };
  const change = (edit: () => void) => {
    // The hold is taken before the edit and applied after it, as it has to know the stair as it
    // was.
    const hold = archHoldTreads(stair, level);
    edit();
    hold();
    return stair.l;
  };
  // The order matters, as the second change starts from the first one's result: 300 more width
  // adds 300 to 3520, then the higher storey adds 280, one more tread.
  const lengths = [
    change(() => {
      stair.w = 1300;
    }),
    change(() => {
      level.height = 3400;
    }),
  ];
  expect(lengths).toEqual([wider, higher]);
});
