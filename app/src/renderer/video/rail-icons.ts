/*
 * Holds the SVG path data for the icon of each tab; the two helpers build the shapes that repeat.
 */
import type { VideoTab } from './video-prefs.ts';

/**
 * The side is 6.5, so squares at 4 and 13.5 leave a gap of 3.
 */
const square = (x: number, y: number) => `M${x} ${y}h6.5v6.5H${x}z`;
/**
 * A circle of radius 2.2 around the point, drawn as two half arcs from its left edge: around 14.7
 * it begins at 12.5, where the line before it ends.
 */
const knob = (x: number, y: number) => `M${x - 2.2} ${y}a2.2 2.2 0 1 0 4.4 0a2.2 2.2 0 1 0-4.4 0`;

/** Outline icons on a 24 grid, for `svgIcon`. */
export const VIDEO_RAIL_ICON: Readonly<Record<VideoTab, readonly string[]>> = {
  media: [square(4, 4), square(13.5, 4), square(4, 13.5), square(13.5, 13.5)],
  create: ['M10.5 6l1.9 5.1 5.1 1.9-5.1 1.9-1.9 5.1-1.9-5.1L3.5 13l5.1-1.9zM18.5 3.5v4M16.5 5.5h4'],
  motion: [
    'M5.5 6.5h8a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2h-8a2 2 0 0 1-2-2v-7a2 2 0 0 1 2-2z',
    'M15.5 10.5l5-2.7v8.4l-5-2.7',
  ],
  layouts: [
    'M6 4.5h12a2 2 0 0 1 2 2v11a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2v-11a2 2 0 0 1 2-2z',
    'M4 10h16M12 10v9.5',
  ],
  text: ['M5.5 7.5V5h13v2.5M12 5v14M9.5 19h5'],
  trans: ['M4.5 5v14M19.5 5v14M8 12h8M13 9l3 3-3 3'],
  color: [
    'M12 3.7a8.3 8.3 0 0 0 0 16.6c1.6 0 2.1-1.1 1.6-2.2-.6-1.3.2-2.6 1.7-2.6H17a3.3 3.3 0 0 0 3.3-3.5A8.3 8.3 0 0 0 12 3.7z',
    'M7.8 12h.4M10.1 8h.4M14.8 8.7h.4',
  ],
  project: ['M4 8h8.5M17 8h3M4 16h3M11.5 16H20', knob(14.7, 8), knob(9.2, 16)],
};
