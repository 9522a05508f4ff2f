// Why the reader leaves an entry of a file out. The reader asks whether; the check tells an agent why.
import { isRecord, listOf, recordOf } from '../values.ts';
import { archIsItemCode } from './estimate/item-codes.ts';
import { ARCH_FURN, archKindOf } from './furniture.ts';
import { ARCH_MAX, ARCH_PRICE_MAX, archCoord, archId, archNum, archPt } from './model.ts';

/**
 * An entry as it was read, before any check, so its fields may be missing or of any type.
 */
export type Entry = Readonly<Record<string, unknown>>;
export type ListName = 'walls' | 'openings' | 'rooms' | 'stairs' | 'items';

const POINT = 'two numbers within ±1000000';
const placeFault = ({ x, y }: Entry) =>
  archCoord(x) && archCoord(y) ? undefined : '"x" and "y" must be numbers within ±1000000';

/**
 * Each check runs only after the ones that all lists share, so it can count on an object with a
 * valid id. Only openings look at the wall ids.
 */
const FAULTS: Record<ListName, (entry: Entry, wallIds: ReadonlySet<unknown>) => string | undefined> = {
  walls: ({ a, b }) => (archPt(a) && archPt(b) ? undefined : `"a" and "b" must each be ${POINT}`),
  openings({ wall, kind }, wallIds) {
    if (!wallIds.has(wall)) return 'its wall is not among the walls that the app keeps';
    return kind === 'door' || kind === 'window' ? undefined : '"kind" must be "door" or "window"';
  },
  rooms: ({ pts }) =>
    archNum(listOf(pts).length, 3, ARCH_MAX.pts) && listOf(pts).every(archPt)
      ? undefined
      : `"pts" must be 3 to ${ARCH_MAX.pts} points, each ${POINT}`,
  stairs: placeFault,
  items: (item) =>
    archKindOf(item.kind)
      ? placeFault(item)
      : `unknown "kind" ${JSON.stringify(item.kind)}, there is only ${Object.keys(ARCH_FURN).join(', ')}`,
};

/** For each entry of a level's list, the reason why it is dropped; nothing for one that is kept. */
export function archDropReasons(level: Entry, name: ListName): (string | undefined)[] {
  // An opening falls with its wall, so the walls are checked first. That inner call is for walls
  // and asks for no further list, so it ends there.
  const wallIds = new Set(name === 'openings' ? archKept(level, 'walls').map(({ id }) => id) : []);
  return listOf(level[name]).map((entry, index) => {
    // The limit goes by place in the list, so dropped entries before this one use it up, too.
    if (index >= ARCH_MAX[name]) return `a level holds at most ${ARCH_MAX[name]} ${name}`;
    if (!isRecord(entry)) return 'it is not an object';
    if (!archId(entry.id)) return '"id" must be a string of 1 to 24 Latin letters, digits, "_" or "-"';
    return FAULTS[name](entry, wallIds);
  });
}

/**
 * Both passes read the same list in the same order, so a reason's index is its entry's index.
 * Every reason is a text that isn't empty, so a missing one means kept.
 */
export function archKept(level: Entry, name: ListName): Entry[] {
  const reasons = archDropReasons(level, name);
  return listOf(level[name])
    .filter((_, index) => !reasons[index])
    .map(recordOf);
}

export function archPriceDropReason(code: string, entry: unknown, index: number): string | undefined {
  // The place is checked before the code, so a price beyond the limit gets this reason even if its
  // code is wrong as well.
  if (index >= ARCH_MAX.prices) return `only the first ${ARCH_MAX.prices} prices are read`;
  if (!archIsItemCode(code)) return 'it is no item code of the estimate';
  // Only the price decides. A note of a wrong type is no reason to drop the entry.
  const isPrice = archNum(recordOf(entry).price, 0, ARCH_PRICE_MAX);
  return isPrice ? undefined : `it must be {"price": a number from 0 to ${ARCH_PRICE_MAX}, "note": text}`;
}
