import { expect, test } from 'vitest';
import { archAddRadiators } from './radiators.ts';
import { starter, uShaped } from './testing/houses.ts';

test('radiators stand indoors with their backs to the wall, once', () => {
  const [level] = starter().levels;
  expect([archAddRadiators(level), archAddRadiators(level)]).toEqual([4, 0]);
  expect(level.items).toMatchObject([
    { x: 8000, y: 6325, w: 1600, rot: 0 },
    {},
    { x: 14_675, w: 1200, rot: 90 },
    { rot: 270 },
  ]);
  const [yard] = uShaped().levels;
  archAddRadiators(yard);
  expect(yard.items).toMatchObject([{ x: 8325, y: 7000, rot: 270 }]);
  const [withTerrace] = starter().levels;
  Object.assign(withTerrace.openings[1] ?? {}, { sill: 0 });
  expect(archAddRadiators(withTerrace)).toBe(3);
});
