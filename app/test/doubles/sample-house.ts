// A furnished house of two storeys on its plot, as an agent might write it. It passes the house check.
import { cornersOf } from '../../src/shared/house/geometry.ts';

/** Walls as "ax ay bx by t"; the first four are the outer ones. */
const walls = (...rows: string[]) =>
  [
    '4000 7000 16000 7000 400',
    '16000 7000 16000 16000 400',
    '16000 16000 4000 16000 400',
    '4000 16000 4000 7000 400',
    ...rows,
  ].map((row, index) => {
    // The first row becomes w1 from [4000, 7000] to [16000, 7000] with a thickness of 400. Ids
    // follow the order of the rows, so the walls that a caller adds start at w5 and are not `ext`.
    const [ax, ay, bx, by, t] = row.split(' ').map(Number);
    return { id: `w${index + 1}`, a: [ax, ay], b: [bx, by], t, ext: index < 4 };
  });

/** "wall kind at w" */
const openings = (...rows: string[]) =>
  rows.map((row, index) => {
    // 'w3 door 5000 1000' gives a door in w3 with `at` 5000, `w` 1000, height 2100 and sill 0. Any
    // kind other than 'door' gets the window's height and sill. Ids start again at o1 with each
    // call, so they are unique within one storey only.
    const [wall, kind, at, w] = row.split(' ');
    return {
      id: `o${index + 1}`,
      wall,
      kind,
      at: Number(at),
      w: Number(w),
      ...(kind === 'door' ? { h: 2100, sill: 0 } : { h: 1500, sill: 850 }),
    };
  });

/** "kind x y rot w d", from the rotation on by choice. */
const items = (list: string) =>
  list.split(/,\s*/).map((row, index) => {
    // Numbers left out at the end stay undefined: 'stove 4500 7500' has no `rot`, `w` or `d`. The
    // split also takes the line break after a comma, so a list may run over several lines.
    const [kind, ...numbers] = row.split(' ');
    const [x, y, rot, w, d] = numbers.map(Number);
    return { id: `f${index + 1}`, kind, x, y, rot, w, d };
  });

/**
 * The rectangle is given by the inner faces of the walls, not by their axes. The kitchen starts at
 * x 4200, the axis 4000 plus half of 400, and ends at 9475, the axis 9600 less half of 250. A
 * change of a wall's place or thickness therefore needs new numbers here.
 */
const room = (id: number, name: string, [x0 = 0, y0 = 0, x1 = 0, y1 = 0]: number[], finish = {}) => ({
  id: `r${id}`,
  name,
  pts: cornersOf({ x0, y0, x1, y1 }),
  ...finish,
});
const TILED = { floor: 'tile', walls: 'tile', warm: true };

/**
 * The rows given to `walls` become w5 to w8, and the openings name them by these ids. A row put in
 * between would move the doors of w5 and w6 to other walls.
 */
const ground = {
  id: 'l1',
  name: 'Ground floor',
  height: 3000,
  walls: walls(
    '9600 7000 9600 16000 250',
    '12400 7000 12400 16000 120',
    '12400 11400 16000 11400 120',
    '12400 13700 16000 13700 120',
  ),
  openings: openings(
    ...[
      'w3 door 5000 1000',
      'w3 window 9200 2600',
      'w3 window 1800 900',
      'w4 window 2400 1800',
      'w4 window 6200 1500',
    ],
    ...['w1 window 2800 1800', 'w1 window 7000 900', 'w1 window 10200 1500', 'w2 window 5550 700'],
    ...['w5 door 6400 1000', 'w6 door 3800 800', 'w6 door 5200 700', 'w6 door 7400 800'],
  ),
  rooms: [
    room(1, 'Kitchen and living room', [4200, 7200, 9475, 15_800]),
    room(2, 'Hall', [9725, 7200, 12_340, 15_800], { floor: 'tile' }),
    room(3, 'Study', [12_460, 7200, 15_800, 11_340], { walls: 'wallpaper' }),
    room(4, 'Shower', [12_460, 11_460, 15_800, 13_640], TILED),
    room(5, 'Boiler room', [12_460, 13_760, 15_800, 15_800]),
  ],
  stairs: [{ id: 's1', kind: 'u', x: 9950, y: 7200, w: 1000, l: 3200, rot: 270 }],
  items: items(`kitchen 6600 7500 0 3600 600, stove 4500 7500, fridge 8800 7525, table 6800 9800 0 1800 900,
    chair 6300 9100, chair 7300 9100, chair 6300 10500 180, chair 7300 10500 180, sofa 6600 12900 0 2400 950,
    table 6600 14300 0 1100 600, radiator 6800 15675 180 1600, desk 14200 7550 0 1500 650, chair 14200 8200 180,
    sofa 15350 9900 90, shower 15350 11910 90, toilet 14300 11810, sink 14600 13415 180, boiler 15600 14300 90,
    washer 15450 15450 90, wardrobe 10025 15000 270 1400 600, socket 15200 7350, switch 9350 14200 90,
    path 11000 21650 0 1200 6700, wicket 11250 25000 180 2400, gate 17500 25000 180 4900, parking 17500 21600,
    tree 2200 3000, tree 17500 2800 0 3600 3600, tree 3000 21500, bush 8900 17300, bush 13200 17300,
    flowerbed 6300 17300 0 3000 900, terrace 7000 5200 0 5000 3000, bench 7000 4200, gazebo 12500 2600`),
};

/**
 * Repeats the outer walls, w5 and w6 of the storey below, but w7 now divides the left side at y
 * 11800. With a thickness of 120 it ends the nursery at 11740 and starts the bedroom at 11860.
 */
const upper = {
  id: 'l2',
  name: 'Upper floor',
  height: 2800,
  walls: walls(
    '9600 7000 9600 16000 250',
    '12400 7000 12400 16000 120',
    '4000 11800 9600 11800 120',
    '12400 11400 16000 11400 120',
  ),
  openings: openings(
    ...[
      'w3 window 9200 2600',
      'w3 window 5000 1000',
      'w3 window 1800 900',
      'w4 window 2400 1800',
      'w4 window 6200 1500',
    ],
    ...['w1 window 2800 1800', 'w1 window 7000 900', 'w1 window 10200 1500', 'w2 window 6600 1500'],
    ...['w5 door 4100 800', 'w5 door 5600 800', 'w6 door 3850 700', 'w6 door 5200 800'],
  ),
  rooms: [
    room(1, 'Bedroom', [4200, 11_860, 9475, 15_800], { floor: 'parquet' }),
    room(2, 'Nursery', [4200, 7200, 9475, 11_740]),
    room(3, 'Landing', [9725, 7200, 12_340, 15_800]),
    room(4, 'Bathroom', [12_460, 7200, 15_800, 11_340], TILED),
    room(5, 'Guest room', [12_460, 11_460, 15_800, 15_800]),
  ],
  items:
    items(`bed 6200 12860 0 1800 2000, wardrobe 9175 14600 90 2000 600, bed 8950 8250 0 1000 2000, desk 6800 7500,
    chair 6800 8100 180, wardrobe 5600 11440 180 2000 600, bath 14900 7600, toilet 15450 9000 90, sink 15575 10200 90,
    bed 13500 14750 270 1400 2000`),
};

/**
 * The outer wall axes span 12000 by 9000 within the plot of 20000 by 25000. The wicket and the
 * gate stand at y 25000, which is `site.h`, so they have to move along when the depth of the plot
 * changes.
 */
export const SAMPLE_HOUSE = {
  app: 'varnolt-arch',
  version: 1,
  name: 'House by the orchard',
  region: 'Tver region',
  site: { w: 20_000, h: 25_000, fall: 600, fence: 'wood' },
  levels: [ground, upper],
  build: { util: { baths: 2 } },
  prices: { block: { price: 7400, note: 'Sample price' }, concrete: { price: 6900, note: 'Sample price' } },
};
