// The pipes outdoors: from the well and the septic tank, or from the street, to the building that uses water.
import { archBuildings, type Building } from './buildings.ts';
import { isGate } from './furniture.ts';
import {
  archAlong,
  archBand,
  archBox,
  archCentroid,
  archLen,
  archNearWall,
  boxAround,
  distance,
  overlaps,
} from './geometry.ts';
import { archIndoors, archIsIn } from './indoors.ts';
import { archFirstLevel } from './layouts.ts';
import type { Box, HouseModel, Pt, Wall } from './model.ts';
import { archPlot, archUtilAt } from './site.ts';
import { archIsBathroom, archUsesWater } from './water.ts';

const EDGES = ['y1', 'y0', 'x0', 'x1'] as const;
type Edge = (typeof EDGES)[number];

/** The edge of the plot along which the street runs: the lower one, unless the gates are elsewhere. */
export function archStreetEdge(house: HouseModel): Edge {
  const plot = archPlot(house);
  const gates = archFirstLevel(house).items.filter(isGate);
  const edges = gates.flatMap(({ x, y }) => {
    const away = EDGES.map((edge) => Math.abs((edge.startsWith('x') ? x : y) - plot[edge]));
    return EDGES[away.indexOf(Math.min(...away))] ?? [];
  });
  return EDGES.find((edge) => edges.includes(edge)) ?? 'y1';
}

/** At which share of the building's width a pipe leads to the street. */
const STREET_PIPES = { water: 0.25, sewer: 0.75 };

const isWithin = ([x, y]: Pt, { x0, y0, x1, y1 }: Box) => x > x0 && x < x1 && y > y0 && y < y1;

/** The place on each wall that is nearest to `p`, the nearest of all first; indoors that is `p` itself. */
function nearest(walls: readonly Wall[], p: Pt, lengthOf: (from: Pt, to: Pt) => number): [Pt, ...Pt[]] {
  const frame = boxAround(walls.flatMap(({ a, b }) => [a, b]));
  // Indoors takes long to find in a house of many walls, and most wells and tanks stand off its frame.
  if (isWithin(p, frame) && archIsIn(archIndoors(walls.filter(({ ext }) => ext)), p)) return [p];
  const [near = p, ...others] = walls
    .map((wall) => archAlong(wall, archNearWall(wall, p).s))
    .sort((one, other) => lengthOf(p, one) - lengthOf(p, other));
  return [near, ...others];
}

/** From the well or the tank to the nearest building. */
export const archUtilGap = (house: HouseModel, p: Pt): number =>
  distance(p, nearest(archFirstLevel(house).walls, p, distance)[0]);

/** A pipe has one right angle. */
const pipeLength = (from: Pt, to: Pt) => Math.abs(from[0] - to[0]) + Math.abs(from[1] - to[1]);

/** The largest one with a bathroom, a kitchen or a tap on any floor. Until the plan has these, it is the house itself. */
function buildingWithWater(house: HouseModel): Building | undefined {
  const places = house.levels.flatMap((level) => [
    ...level.items.filter(archUsesWater).map(({ x, y }): Pt => [x, y]),
    ...level.rooms.filter((room) => archIsBathroom(room, level)).map(({ pts }) => archCentroid(pts)),
  ]);
  const buildings = archBuildings(archFirstLevel(house).walls);
  return buildings.find(({ box }) => places.some((p) => isWithin(p, box))) ?? buildings[0];
}

/** From where the building ends towards the street, at a `place` along that, to the edge of the plot. */
function wayToStreet({ walls, box }: Building, edge: Edge, place: number, edgeAt: number): Pt[] {
  const [along, across] = edge.startsWith('x') ? ([1, 0] as const) : ([0, 1] as const);
  const farthest = edge.endsWith('1') ? Math.max : Math.min;
  const crossed = walls
    .filter(({ a, b }) => a[along] > place !== b[along] > place)
    .map(({ a, b }) => a[across] + ((b[across] - a[across]) * (place - a[along])) / (b[along] - a[along]));
  const front = crossed.length > 0 ? farthest(...crossed) : box[edge];
  return [front, farthest(front, edgeAt)].map((at): Pt => (along === 0 ? [place, at] : [at, place]));
}

/** The boxes around what leads up to a pipe's corner, and on from there. */
export const archPipeLegs = (pipe: readonly Pt[]): Box[] => [pipe.slice(0, 2), pipe.slice(1)].map(boxAround);

/**
 * By the shortest way from the well or the tank that keeps off a garage that stands apart, and straight from the street;
 * none where no house stands.
 */
export function archPipe(house: HouseModel, kind: 'water' | 'sewer'): Pt[] {
  const frame = archBox(archFirstLevel(house));
  const building = buildingWithWater(house);
  if (!frame || !building) return [];
  const source = house.build.util[kind];
  if (source === 'well' || source === 'septic') {
    const p = archUtilAt(house, source, frame);
    const ways = nearest(building.walls, p, pipeLength).flatMap((near): Pt[][] => [
      [p, [p[0], near[1]], near],
      [p, [near[0], p[1]], near],
    ]);
    const others = archFirstLevel(house).walls.filter((wall) => !building.walls.includes(wall));
    const garages = others.map((wall) => boxAround(archBand(wall, 0, archLen(wall), wall.t)));
    const own = building.walls.map(({ a, b }) => boxAround([a, b]));
    const isClearOf = (boxes: readonly Box[]) => (way: Pt[]) =>
      archPipeLegs(way).every((leg) => !boxes.some((box) => overlaps(box, leg)));
    // Only the way to the nearest wall never leads through the house.
    const way = ways.slice(0, 2).find(isClearOf(garages)) ?? ways.find(isClearOf([...garages, ...own]));
    return way ?? ways[0] ?? [];
  }
  const edge = archStreetEdge(house);
  const { x0, x1, y0, y1 } = building.box;
  const [from, to] = edge.startsWith('x') ? [y0, y1] : [x0, x1];
  return wayToStreet(building, edge, from + STREET_PIPES[kind] * (to - from), archPlot(house)[edge]);
}
