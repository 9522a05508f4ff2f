/*
 * Checks where archSnap puts the pointer, and how grid steps and ruler ticks change with zoom and
 * unit. The snap gets the corners to hold on to, the view with k millimetres to a screen point,
 * the pointer and, for a side under way, the point it comes from.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archDraftAngle, archGridSpec, archRulerSpec, archSnap, archSnapStep, archToGrid } from './grid.ts';
import type { Pt } from './model.ts';

// The third pointer is about 2000 mm from its start at some 40 degrees, and lands 2000 mm away at
// 45: 1414 each way.
test.each<[Pt, Pt | undefined, Pt]>([
  [[9060, 5060], undefined, [9000, 5000]],
  [[1234, 567], undefined, [1250, 550]],
  [
    [1532, 1286],
    [0, 0],
    [1414, 1414],
  ],
  [
    [8950, 30],
    [0, 0],
    [9000, 0],
  ],
  [
    [8950, 8950],
    [0, 0],
    [9000, 9000],
  ],
])('the pointer at %j, coming from %j, snaps to %j', (p, from, expected) => {
  expect(archSnap([[9000, 5000]], { k: 8, feet: false }, p, from).p).toEqual(expected);
});

// At 22 mm to a screen point both faces of a wall of 200 mm, or of 120 mm, lie within reach.
test.each<[Pt, Pt]>([
  [
    [9000, 9600],
    [9000, 9600],
  ],
  [
    [9010, 9420],
    [9000, 9400],
  ],
  [
    [10_540, 7000],
    [10_560, 7000],
  ],
])("a room that begins at %j, along a wall, keeps to that wall's nearer face", (p, expected) => {
  const corners = through(10_440, 9400, 10_560, 9400, 14_300, 9600, 3700, 9600);
  expect(archSnap(corners, { k: 22, feet: false }, p).p).toEqual(expected);
});

test('a side of a room that ends at a partition stays straight, whichever of its two faces the pointer is nearer to', () => {
  const corners = through(200, 4840, 200, 4960, 7800, 4840, 7800, 4960);
  // The pointer is 70 mm from one face and 50 mm from the other, yet the side keeps the height it
  // started at.
  for (const face of [4840, 4960])
    expect(archSnap(corners, { k: 45, feet: false }, [220, 4910], [7800, face]).p).toEqual([200, face]);
});

test('grid, snap and rulers follow the zoom and the unit', () => {
  const at = (k: number, feet = false) => [
    archGridSpec({ k, feet }),
    archSnapStep({ k, feet }),
    archRulerSpec({ k, feet }),
  ];
  expect(at(10)).toEqual([[50, 2, 10], 50, { tick: 100, every: 10, decimals: 0 }]);
  expect(at(2)).toEqual([[10, 5, 10], 10, { tick: 50, every: 5, decimals: 2 }]);
  // 152.4 mm is half a foot.
  expect(at(20, true)).toEqual([[152.4, 2, 10], 152.4, { tick: 152.4, every: 10, decimals: 0 }]);
  expect([archToGrid(-50, 100), archToGrid(50, 100)]).toEqual([0, 100]);
  // Straight on is 180 degrees, and doubling back is 0.
  expect(through(9, 0, 5, 5, 0, 0).map((to) => archDraftAngle(through(0, 0, 5, 0), to))).toEqual([
    180, 90, 0,
  ]);
});
