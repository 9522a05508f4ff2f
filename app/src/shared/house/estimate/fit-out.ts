// What makes the shell a home: the networks, the facade and the rooms' finishes.
import { archUnfoldOpenings } from '../drawings/unfold.ts';
import { archAreaAround, archFloorOpenings } from '../floor-openings.ts';
import { archLen, archSides, isGarageDoor, isOverRadiator, placedOpenings, sum } from '../geometry.ts';
import type { HouseModel, Level, Room } from '../model.ts';
import { archPipe } from '../pipes.ts';
import { archInsulation } from '../site.ts';
import { archBathrooms, archDrawnBathrooms, archHasWater, archIsBathroom, archWetRooms } from '../water.ts';
import { archLevelArea, archOpenAir, archWallsOf, type HouseMeasure, type Quantities } from './measure.ts';
import { ARCH_BATH_FLOOR, ARCH_BATH_WALL, NORM } from './norms.ts';

type Surface = 'floor' | 'ceiling';

/** Where stairs come up through a level's floor, or leave it through its ceiling. */
const openingsIn = ({ levels }: HouseModel, level: Level, surface: Surface) =>
  archFloorOpenings(levels, levels.indexOf(level) + Number(surface === 'ceiling'));

const areaIn = (house: HouseModel, level: Level, { pts }: Room, surface: Surface = 'floor') =>
  archAreaAround(pts, openingsIn(house, level, surface));

const areaIndoors = (house: HouseModel, { area }: HouseMeasure, surface: Surface) =>
  area -
  sum(house.levels, (level) => {
    const openings = openingsIn(house, level, surface);
    return openings.length > 0 ? archLevelArea(level) - archLevelArea(level, openings) : 0;
  });

/** Rooms that one drives into stay bare, but for what was chosen there, and have neither heating nor ventilation. */
function garagesOn(level: Level): Room[] {
  const doors = placedOpenings(level).filter(({ opening, wall }) => wall.ext && isGarageDoor(opening));
  if (doors.length === 0) return [];
  // The terrace before such a door.
  const openAir = archOpenAir(level);
  return level.rooms.filter(
    (room) =>
      !openAir.includes(room) &&
      archSides(room.pts).some(({ a, b }) => archUnfoldOpenings(level, a, b, doors).length > 0),
  );
}

const inGarages = (house: HouseModel, sizeOf: (room: Room, level: Level) => number): number =>
  sum(house.levels, (level) => sum(garagesOn(level), (room) => sizeOf(room, level)));

/** The fittings placed on the plan; a level that has none of this kind yet gets its usual number. */
const placed = (house: HouseModel, kind: string, usual: (level: Level) => number = () => 0) =>
  sum(house.levels, (level) => level.items.filter((item) => item.kind === kind).length || usual(level));

/**
 * The surface of the bathrooms by the norm, or as much as a small one has. One that has this setting of its own is counted by
 * its true size instead.
 */
function usualBaths(house: HouseModel, setting: 'floor' | 'walls' | 'warm'): number {
  const norm = setting === 'walls' ? ARCH_BATH_WALL : ARCH_BATH_FLOOR;
  const surfaceOf = (room: Room, level: Level) =>
    setting === 'walls' ? archWallsOf(room, level) : areaIn(house, level, room);
  const drawn = sum(house.levels, (level) =>
    sum(level.rooms, (room) =>
      archIsBathroom(room, level) && !room[setting] ? Math.min(norm, surfaceOf(room, level)) : 0,
    ),
  );
  return drawn + (archBathrooms(house) - archDrawnBathrooms(house)) * norm;
}

/** Metres of pipe outdoors, as the plan draws it. */
const outdoorRun = (house: HouseModel, kind: 'water' | 'sewer'): number =>
  sum(archSides(archPipe(house, kind)).slice(0, -1), archLen) / 1000;

function electricsOf(house: HouseModel, { area }: HouseMeasure): Quantities {
  const socket = placed(house, 'socket', (level) => Math.ceil(archLevelArea(level) / NORM.areaPerSocket));
  const light = placed(house, 'light', (level) =>
    Math.max(level.rooms.length, Math.ceil(archLevelArea(level) / NORM.areaPerLight)),
  );
  return {
    socket,
    light,
    cable: (socket + light) * NORM.cablePerPoint,
    panel: placed(house, 'panel') || 1,
    w_elec: area,
  };
}

function waterOf(house: HouseModel): Quantities {
  if (!archHasWater(house)) return {};
  const { water, sewer } = house.build.util;
  const wetRooms = archWetRooms(house);
  return {
    waterPipe: wetRooms * NORM.waterPerRoom + outdoorRun(house, 'water'),
    sewerPipe: wetRooms * NORM.wastePerRoom + outdoorRun(house, 'sewer'),
    plumbing: archBathrooms(house),
    [water === 'well' ? 'well' : 'waterTie']: 1,
    [sewer === 'septic' ? 'septic' : 'sewerTie']: 1,
    w_plumb: wetRooms,
  };
}

function heatingOf(house: HouseModel, size: HouseMeasure): Quantities {
  const { heat, floorHeat } = house.build.util;
  const isHeated = heat !== 'none';
  const isAllWarm = isHeated && floorHeat === 'all';
  const garages = inGarages(house, (room, level) => areaIn(house, level, room));
  const floors = areaIndoors(house, size, 'floor') - (isAllWarm ? garages : 0);
  const warmRooms = sum(house.levels, (level) =>
    sum(level.rooms, (room) => (room.warm ? areaIn(house, level, room) : 0)),
  );
  const warmBaths = isHeated && floorHeat === 'baths' ? usualBaths(house, 'warm') : 0;
  const warm = isAllWarm ? floors : Math.min(floors, warmRooms + warmBaths);
  const radiator = placed(house, 'radiator', ({ openings }) =>
    isHeated && !isAllWarm ? openings.filter(isOverRadiator).length : 0,
  );
  if (!isHeated) return { radiator, floorHeat: warm, w_heat: warm };
  return {
    [`boiler_${heat}`]: 1,
    gasTie: Number(heat === 'gas'),
    chimney: Number(heat !== 'electric'),
    radiator,
    heatPipe: radiator * NORM.pipePerRadiator,
    floorHeat: warm,
    w_heat: size.area - garages,
  };
}

export function utilitiesOf(house: HouseModel, size: HouseMeasure): Quantities {
  if (size.area === 0) return {};
  const aired = size.area - inGarages(house, (room, level) => areaIn(house, level, room));
  // Without a fan, each wet room has a duct of its own that ends 3 m above the eaves.
  const air =
    house.build.util.vent === 'recovery'
      ? { ventDuct: aired * NORM.ductPerArea, recuperator: 1 }
      : { ventDuct: archWetRooms(house) * (size.height + 3) };
  return {
    ...electricsOf(house, size),
    ...waterOf(house),
    ...heatingOf(house, size),
    ...air,
    w_vent: aired,
  };
}

export function facadeOf(house: HouseModel, size: HouseMeasure): Quantities {
  const { insul, finish } = house.build.facade;
  const area = size.extA - size.shared + size.roof.gables;
  const thickness = archInsulation(house);
  const byFinish: Record<string, Quantities> = {
    plaster: { facadePlaster: area * NORM.cutting },
    brick: { facingBrick: area * NORM.bricksInFace * NORM.cutting },
    siding: { siding: area * NORM.finishCutting },
  };
  return {
    ...(thickness > 0 && { [`facadeInsul_${insul}`]: ((area * thickness) / 1000) * NORM.cutting }),
    ...byFinish[finish],
    w_facade: thickness > 0 || finish !== 'none' ? area : 0,
  };
}

/** Rooms with a finish of their own take their part of a surface first, then the bathrooms' tiles; the rest is as in the house. */
function shares(house: HouseModel, surface: Surface | 'walls', total: number, tiled: number): Quantities {
  const parts: Quantities = {};
  let left = total;
  const take = (finish: string, area: number) => {
    parts[finish] = (parts[finish] ?? 0) + Math.min(area, left);
    left = Math.max(0, left - area);
  };
  for (const level of house.levels) {
    for (const room of level.rooms) {
      const own = room[surface];
      if (own)
        take(own, surface === 'walls' ? archWallsOf(room, level) : areaIn(house, level, room, surface));
    }
  }
  take('tile', tiled);
  take(house.build.interior[surface], left);
  return parts;
}

export function interiorOf(house: HouseModel, size: HouseMeasure): Quantities {
  const openAir = house.levels.flatMap((level) => archOpenAir(level).map((room) => ({ level, room })));
  /** A terrace has the floor that was chosen for it, and else none. */
  const areaOf = (surface: Surface) =>
    areaIndoors(house, size, surface) +
    sum(openAir, ({ level, room }) => (room[surface] ? areaIn(house, level, room, surface) : 0));
  const bareOf = (surface: Surface) =>
    inGarages(house, (room, level) => (room[surface] ? 0 : areaIn(house, level, room, surface)));
  const [floors, ceilings] = [areaOf('floor'), areaOf('ceiling') - bareOf('ceiling')];
  const { intSurf } = size;
  const { walls, floors: structure } = house.build;
  const bareWalls = inGarages(house, (room, level) => (room.walls ? 0 : archWallsOf(room, level)));
  const wall = shares(house, 'walls', intSurf - bareWalls, usualBaths(house, 'walls'));
  const floor = shares(house, 'floor', floors - bareOf('floor'), usualBaths(house, 'floor'));
  const ceiling = shares(house, 'ceiling', ceilings, 0);
  const cut = (part = 0) => part * NORM.finishCutting;
  const isWooden = walls.material === 'frame' || walls.material === 'timber';
  return {
    ...(isWooden ? { gkl: cut(intSurf) } : { plaster: intSurf }),
    wallPaint: wall.paint ?? 0,
    wallpaper: cut(wall.wallpaper),
    wallTile: cut(wall.tile),
    screed: structure.type === 'timber' ? 0 : floors,
    floor_laminate: cut(floor.laminate),
    floor_tile: cut(floor.tile),
    floor_parquet: cut(floor.parquet),
    ceil_stretch: ceiling.stretch ?? 0,
    ceil_paint: ceiling.paint ?? 0,
    ceil_gkl: cut(ceiling.gkl),
    w_intWalls: intSurf,
    w_intFloor: floors,
    w_intCeil: ceilings,
  };
}
