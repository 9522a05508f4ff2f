import { expect, test } from 'vitest';
import { archElevFrame } from './drawings/elevation.ts';
import type { Figure } from './drawings/figure.ts';
import { through } from './drawings/figure.ts';
import { archElevSection } from './drawings/section.ts';
import { archArea, sum } from './geometry.ts';
import { archIndoors } from './indoors.ts';
import type { HouseModel } from './model.ts';
import { archRoofs } from './roofs.ts';
import { houseOf, uShaped, wallsAround } from './testing/houses.ts';

const around = (...metres: number[]) =>
  houseOf({ levels: [{ walls: wallsAround(through(...metres.map((each) => each * 1000))) }] });

const unfinished = around(0, 0, 12, 0, 12, 5, 5, 5, 5, 11, 0, 11);
unfinished.levels[0].walls.pop();

test.each([
  ['a plain house', around(0, 0, 10, 0, 10, 8, 0, 8), ['10×8']],
  ['a bay window', around(0, 0, 10, 0, 10, 8, 7, 8, 6, 9, 4, 9, 3, 8, 0, 8), ['10×9']],
  ['an L', around(0, 0, 12, 0, 12, 5, 5, 5, 5, 11, 0, 11), ['12×5', '5×11']],
  ['a T', around(0, 0, 14, 0, 14, 5, 10, 5, 10, 12, 4, 12, 4, 5, 0, 5), ['6×12', '14×5']],
  ['a U', uShaped(), ['12×4', '4×10', '4×10']],
  ['a house without its last wall', unfinished, ['12×11']],
])('%s has a roof over each of its wings', (_name, house, roofs) => {
  house.roof.overhang = 0;
  const sizes = archRoofs(house).map(({ box }) => `${(box.x1 - box.x0) / 1000}×${(box.y1 - box.y0) / 1000}`);
  expect(sizes).toEqual(roofs);
});

test('a yard that the house stands all around is no floor', () => {
  const ring = [0, 4000].flatMap((from) =>
    wallsAround(through(from, from, 12_000 - from, from, 12_000 - from, 12_000 - from, from, 12_000 - from)),
  );
  expect(sum(archIndoors(ring), archArea) / 1e6).toBe(128);
});

test('the section through a yard cuts two roofs and two floors, and none over the yard', () => {
  const house: HouseModel = uShaped();
  const frame = { ...archElevFrame(house), alongX: false };
  const { figures } = archElevSection(house, frame, { locale: 'en' });
  const looking = (look: string) => figures.filter(({ attrs }: Figure) => attrs.class === look);
  expect(looking('el-cut').filter(({ tag }) => tag === 'polygon')).toHaveLength(2);
  const floors = looking('el-cut is-concrete').filter(({ attrs }) => attrs.height === 200);
  expect(floors.map(({ attrs }) => [attrs.x, attrs.width])).toEqual([
    [0, 4000],
    [8000, 4000],
    [0, 4000],
    [8000, 4000],
  ]);
});
