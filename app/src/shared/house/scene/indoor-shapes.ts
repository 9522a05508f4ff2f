/*
 * Builds each indoor piece from plain solids in millimetres. A kind maps to a function that takes
 * a kit holding the piece's own extents and the drawing helpers. The origin is the middle of the
 * footprint, y0 is the back and y1 the front, where doors and handles sit, and heights count up
 * from the floor. Helpers are told the lower and the upper height, so stacked parts must share a
 * height to meet without a gap.
 */
import type { Shapes } from './face.ts';

const NARROWEST_CUPBOARD = 250;

export const INDOOR_SHAPES: Shapes = {
  bed({ box, full, w, d, x0, x1, y0, y1 }) {
    // The gap between the pillows is 60 at any width: with w 1600 each is 700 wide, from -730 to
    // -30 and from 30 to 730.
    const pillow = (w - 200) / 2;
    full(0, 300, 'wood');
    box(x0 + 30, y0 + 90, x1 - 30, y1 - 30, 300, 500, 'linen');
    box(x0, y0, x1, y0 + 80, 0, 1050, 'wood');
    for (const left of [x0 + 70, x1 - 70 - pillow])
      box(left, y0 + 120, left + pillow, y0 + 470, 500, 620, 'linen');
    box(x0 + 20, y0 + 0.42 * d, x1 - 20, y1 - 20, 500, 540, 'fabric');
  },
  sofa({ box, full, legs, w, x0, x1, y0, y1 }) {
    const arm = Math.min(220, w / 6);
    // At least one, as a sofa narrower than 525 would round to none. With w 2000 the arms take
    // 440, and 1560 / 700 gives two cushions of 780.
    const cushions = Math.max(1, Math.round((w - 2 * arm) / 700));
    const width = (w - 2 * arm) / cushions;
    full(60, 420, 'fabric');
    box(x0, y0, x1, y0 + 220, 420, 820, 'fabric');
    for (const left of [x0, x1 - arm]) box(left, y0, left + arm, y1, 420, 620, 'fabric');
    for (let i = 0; i < cushions; i++) {
      const left = x0 + arm + i * width;
      box(left + 15, y0 + 230, left + width - 15, y1 - 20, 420, 520, 'fabric2');
    }
    legs(x0 + 40, y0 + 40, x1 - 40, y1 - 40, 60, 50, 'metal');
  },
  table({ full, legs, h, x0, x1, y0, y1 }) {
    full(h - 35, h, 'wood');
    legs(x0 + 50, y0 + 50, x1 - 50, y1 - 50, h - 35, 60, 'wood');
  },
  desk({ box, full, h, x0, x1, y0, y1 }) {
    full(h - 30, h, 'wood2');
    box(x0, y0, x0 + 40, y1, 0, h - 30, 'wood2');
    box(x1 - 420, y0, x1, y1 - 20, 0, h - 30, 'wood2');
  },
  chair({ box, full, legs, x0, x1, y0, y1 }) {
    full(420, 460, 'wood');
    legs(x0 + 20, y0 + 20, x1 - 20, y1 - 20, 420, 40, 'wood');
    box(x0, y0, x1, y0 + 40, 460, 900, 'wood');
  },
  wardrobe({ box, h, x0, x1, y0, y1 }) {
    box(x0, y0, x1, y1 - 20, 0, h, 'wood2');
    box(x0 + 5, y1 - 20, -5, y1, 60, h - 5, 'wood2');
    box(5, y1 - 20, x1 - 5, y1, 60, h - 5, 'wood2');
    for (const left of [-60, 30]) box(left, y1, left + 30, y1 + 25, 0.45 * h, 0.55 * h, 'metal');
  },
  kitchen({ box, full, w, x0, x1, y0, y1, solid }) {
    box(x0, y0, x1, y1 - 60, 0, 100, 'dark');
    box(x0, y0, x1, y1 - 20, 100, 860, 'cabinet');
    full(860, 900, 'counter');
    // The spans are the parts of the wall free of openings between these heights. A remnant
    // narrower than the limit stays bare.
    for (const [from, to] of solid(1450, 2150)) {
      if (to - from >= NARROWEST_CUPBOARD) box(from, y0, to, y0 + 350, 1450, 2150, 'cabinet');
    }
    box(x0 + 0.6 * w, y0 + 100, x0 + 0.6 * w + 500, y1 - 120, 900, 905, 'metal');
  },
  stove({ full }) {
    full(0, 850, 'white');
    full(850, 870, 'black');
  },
  fridge({ box, full, h, x1, y1 }) {
    full(0, 0.62 * h, 'white');
    full(0.62 * h + 10, h, 'white');
    box(x1 - 70, y1, x1 - 50, y1 + 30, 0.4 * h, 0.58 * h, 'metal');
  },
  toilet({ box, cone, x0, x1, y0 }) {
    box(x0 + 30, y0, x1 - 30, y0 + 180, 380, 780, 'white');
    // Half the width is x1, so it serves as a radius here: a width of 400 gives 160 at the foot
    // and 180 at the rim.
    cone([0, 90], x1 - 40, x1 - 20, 0, 400, 'white', { sides: 12 });
  },
  sink({ cone, full, y0 }) {
    cone([0, y0 + 120], 90, 70, 0, 700, 'white', { sides: 8 });
    full(700, 850, 'white');
  },
  bath({ box, full, x0, x1, y0, y1 }) {
    full(0, 150, 'white');
    for (const back of [y0, y1 - 70]) box(x0, back, x1, back + 70, 150, 600, 'white');
    for (const left of [x0, x1 - 70]) box(left, y0 + 70, left + 70, y1 - 70, 150, 600, 'white');
    box(x0 + 70, y0 + 70, x1 - 70, y1 - 70, 150, 380, 'water');
  },
  shower({ box, full, h, x0, x1, y0, y1 }) {
    full(0, 80, 'white');
    box(x0, y1 - 10, x1, y1, 80, h, 'glass');
    box(x1 - 10, y0, x1, y1, 80, h, 'glass');
    box(-20, y0, 20, y0 + 150, h - 150, h - 110, 'metal');
  },
  washer({ box, full, w, y1 }) {
    full(0, 850, 'white');
    box(-w / 4, y1, w / 4, y1 + 20, 250, 600, 'black');
  },
  radiator({ box, w, x0, y0, y1 }) {
    const sections = Math.max(2, Math.round(w / 80));
    for (let i = 0; i < sections; i++) {
      // Each section gives up 8 on both sides, so neighbours stand 16 apart: a width of 800 makes
      // ten sections of 64.
      box(x0 + (i * w) / sections + 8, y0, x0 + ((i + 1) * w) / sections - 8, y1, 150, 650, 'white');
    }
  },
  boiler: ({ full }) => full(1100, 1850, 'white'),
};
