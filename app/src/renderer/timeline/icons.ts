/*
 * Holds the pictures of the timeline's buttons as plain data, plus a helper for their hints. An
 * icon is a list of parts, so separate strokes and rings can be combined, and a shape used twice
 * is written once and spread into each list. Nothing here draws or keeps state.
 */
import { ring } from '../base/icons.ts';

/**
 * It fills only the left half of the grid, which leaves room for the cross of `mute` and the arrow
 * of `duck`.
 */
const SPEAKER = 'M11.5 5.5L7.2 9H4v6h3.2l4.3 3.5z';
/**
 * `eyeOff` is this shape with a slash added, so a change here alters both.
 */
const EYE = ['M3 12s3.2-6 9-6 9 6 9 6-3.2 6-9 6-9-6-9-6z', ring(12, 12, 2.5)];

/** Outline icons on a 24 grid, for `svgIcon`. */
export const VTL_ICON = {
  select: ['M6 4l13 7.4-5.9 1.7-2.7 5.9z'],
  blade: [ring(6.5, 7, 2.5), ring(6.5, 17, 2.5), 'M8.6 8.4L20 17M8.6 15.6L20 7'],
  trim: ['M3.5 5v14M20.5 5v14M7.5 12h9M9.8 9.5L7.3 12l2.5 2.5M14.2 9.5l2.5 2.5-2.5 2.5'],
  fwd: ['M5.5 5v14M9.5 12h10M15.5 8l4 4-4 4'],
  range: ['M8 5H5v14h3M16 5h3v14h-3M10 12h4'],
  magnet: ['M5 4.5h4.5V12a2.5 2.5 0 0 0 5 0V4.5H19V12a7 7 0 0 1-14 0zM5 8.5h4.5M14.5 8.5H19'],
  link: [
    'M10.5 13.5a3.5 3.5 0 0 0 5 0l3.2-3.2a3.5 3.5 0 0 0-5-5l-1 1',
    'M13.5 10.5a3.5 3.5 0 0 0-5 0l-3.2 3.2a3.5 3.5 0 0 0 5 5l1-1',
  ],
  play: ['M8 5.5v13l10.5-6.5z'],
  pause: ['M8.5 5.5v13M15.5 5.5v13'],
  undo: ['M8.5 5.5l-4 4 4 4M4.5 9.5H15a4.5 4.5 0 0 1 0 9h-4'],
  redo: ['M15.5 5.5l4 4-4 4M19.5 9.5H9a4.5 4.5 0 0 0 0 9h4'],
  cut: ['M12 4v16'],
  trimL: ['M7 5v14M12 8l4 4-4 4'],
  trimR: ['M17 5v14M12 8l-4 4 4 4'],
  closeGap: ['M3 12h6M6.5 9.5L9 12l-2.5 2.5M21 12h-6M17.5 9.5L15 12l2.5 2.5'],
  trash: ['M4.5 7h15M9.5 7V4.5h5V7M6.5 7l.8 11a1.6 1.6 0 0 0 1.6 1.5h6.2a1.6 1.6 0 0 0 1.6-1.5l.8-11'],
  up: ['M7 14l5-5 5 5'],
  down: ['M7 10l5 5 5-5'],
  mute: [SPEAKER, 'M15.5 9.5l5 5M20.5 9.5l-5 5'],
  duck: [SPEAKER, 'M18 7.5v9M15.3 13.8l2.7 2.7 2.7-2.7'],
  eye: EYE,
  eyeOff: [...EYE, 'M5 20L19 4'],
  lock: [
    'M7.5 10.5h9a2 2 0 0 1 2 2V18a2 2 0 0 1-2 2h-9a2 2 0 0 1-2-2v-5.5a2 2 0 0 1 2-2zM8.5 10.5V8a3.5 3.5 0 0 1 7 0v2.5',
  ],
  plus: ['M12 5v14M5 12h14'],
  minus: ['M5 12h14'],
  more: [ring(5.5, 12, 0.8), ring(12, 12, 0.8), ring(18.5, 12, 0.8)],
  close: ['M6.5 6.5l11 11M17.5 6.5l-11 11'],
} as const;

/**
 * For example, "Split" with the key "S" becomes "Split (S)"; a missing or empty key leaves the
 * hint as it is.
 */
export const withKey = (hint: string, key?: string): string => (key ? `${hint} (${key})` : hint);
