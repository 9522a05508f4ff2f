/*
 * Lays out one ground floor in millimetres and hands it to archHouseOf, which makes the house
 * model of it. Walls are given by their axes and rooms by the faces of those walls, and openings
 * refer to walls by id. These numbers depend on each other: a wall that is moved or gets another
 * thickness needs new room corners, too.
 */
import type { Params } from '../strings/entry.ts';
import { archHouseOf } from './file.ts';
import { cornersOf } from './geometry.ts';
import type { HouseModel, Level } from './model.ts';

/** A house of 10 by 8 m on the default plot. Its names are written in the language of `t`, once. */
export function archStarter(name: string, t: (key: string, params?: Params) => string): HouseModel {
  // The corners lie on the wall faces: w1 has its axis at y 6000 and is 400 thick, so the rooms
  // behind it begin at 6200.
  const room = (id: string, key: string, x0: number, y0: number, x1: number, y1: number) => ({
    id,
    name: t(key),
    pts: cornersOf({ x0, y0, x1, y1 }),
  });
  // An opening's `at` runs from its wall's end `a` to the opening's middle. As w3 is drawn from x
  // 15,000 to 5000, its door at 7000 stands at x 8000.
  const level: Level = {
    id: 'l1',
    name: t('arch.levelN', { n: 1 }),
    height: 3000,
    walls: [
      { id: 'w1', a: [5000, 6000], b: [15_000, 6000], t: 400, ext: true },
      { id: 'w2', a: [15_000, 6000], b: [15_000, 14_000], t: 400, ext: true },
      { id: 'w3', a: [15_000, 14_000], b: [5000, 14_000], t: 400, ext: true },
      { id: 'w4', a: [5000, 14_000], b: [5000, 6000], t: 400, ext: true },
      { id: 'w5', a: [11_000, 6000], b: [11_000, 14_000], t: 200, ext: false },
      { id: 'w6', a: [11_000, 10_000], b: [15_000, 10_000], t: 120, ext: false },
    ],
    openings: [
      { id: 'o1', wall: 'w3', kind: 'door', at: 7000, w: 1000, h: 2100, sill: 0 },
      { id: 'o2', wall: 'w1', kind: 'window', at: 3000, w: 1800, h: 1500, sill: 800 },
      { id: 'o3', wall: 'w1', kind: 'window', at: 8000, w: 1200, h: 1400, sill: 900 },
      { id: 'o4', wall: 'w2', kind: 'window', at: 6000, w: 1200, h: 1400, sill: 900 },
      { id: 'o5', wall: 'w4', kind: 'window', at: 4000, w: 1500, h: 1400, sill: 900 },
      { id: 'o6', wall: 'w5', kind: 'door', at: 2000, w: 800, h: 2100, sill: 0 },
      { id: 'o7', wall: 'w5', kind: 'door', at: 6000, w: 800, h: 2100, sill: 0 },
    ],
    rooms: [
      room('r1', 'arch.room.living', 5200, 6200, 10_900, 13_800),
      room('r2', 'arch.room.bed', 11_100, 6200, 14_800, 9940),
      room('r3', 'arch.room.bath', 11_100, 10_060, 14_800, 13_800),
    ],
    stairs: [],
    items: [],
  };
  return archHouseOf({ name }, [level]);
}
