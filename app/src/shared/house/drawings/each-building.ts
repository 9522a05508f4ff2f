// Facades show each building by itself: a studio in the garden would hide the kitchen's window, and its own door.
import { archBuildingsOn, archNearestBuilding } from '../buildings.ts';
import type { HouseModel, Pt } from '../model.ts';
import { archGround } from '../site.ts';

/** The house alone, and each building that stands apart, on the ground as it lies under them together. */
export function archEachBuilding(house: HouseModel): HouseModel[] {
  const buildings = archBuildingsOn(house.levels);
  if (buildings.length < 2) return [house];
  return buildings.map((building) => {
    const isOwn = (...corners: Pt[]) => archNearestBuilding(buildings, ...corners) === building;
    const storeys = house.levels.map((level) => ({
      ...level,
      walls: level.walls.filter(({ a, b }) => isOwn(a, b)),
    }));
    const levels = storeys.slice(0, storeys.findLastIndex(({ walls }) => walls.length > 0) + 1);
    // Beside a higher house its roof is flat, as in 3D.
    const roof = levels.length < house.levels.length ? { ...house.roof, type: 'flat' } : house.roof;
    const alone = { ...house, levels, roof };
    const [own, all] = [alone, house].map((each) => archGround(each).z([0, 0])) as Pt;
    return { ...alone, site: { ...house.site, plinth: house.site.plinth + own - all } };
  });
}
