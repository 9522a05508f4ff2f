// What a montage may hold, and the choices that the editor offers.

/** The most items of each list; `voice` also holds for the pieces of one own track. */
export const CUT_MAX = { clips: 300, over: 30, texts: 200, voice: 300, music: 100, tracks: 6 } as const;
/** The latest second that a record stores, on the timeline and inside a file. */
export const CUT_TIME_MAX = 3600;
export const CUT_OVER_LANES = 3;
export const CUT_MARKS_MAX = 50;
export const CUT_HISTORY = 100;
/** Of one job of an agent. */
export const TIMELINE_OPS_MAX = 100;

/** The shortest clip or piece. */
export const CUT_MIN_SEC = 0.2;
export const CUT_PHOTO_SEC = 3;
export const CUT_PHOTO_MAX = 60;
/** Stands in for the length of a file that the studio's lists don't know. */
export const CUT_UNKNOWN_SEC = 5;
export const CUT_TEXT_DUR = { min: 0.3, max: 600 } as const;
export const FADE_MAX = 10;

export const CUT_TRANS = [
  '',
  'fade',
  'fadeblack',
  'fadewhite',
  'dissolve',
  'slideleft',
  'slideright',
  'wipeleft',
  'wiperight',
  'circleopen',
  'zoomin',
  'smoothleft',
  'radial',
  'pixelize',
] as const;
export const CUT_TRANS_DURS = [0.2, 0.3, 0.5, 0.8, 1, 1.5, 2] as const;

export const CUT_RATIOS = ['9:16', '16:9', '1:1', '4:5', '3:4', '4:3', '2:3', '3:2', '21:9'] as const;
export const CUT_RES = ['720p', '1080p', '1440p', '4K'] as const;
export const CUT_FPS = [24, 30, 60] as const;
export const CUT_PRESETS = [
  { id: 'vertical', ratio: '9:16', res: '1080p', fps: 30 },
  { id: 'wide', ratio: '16:9', res: '1080p', fps: 30 },
  { id: 'wide4k', ratio: '16:9', res: '4K', fps: 30 },
  { id: 'smooth', ratio: '16:9', res: '1080p', fps: 60 },
  { id: 'square', ratio: '1:1', res: '1080p', fps: 30 },
  { id: 'feed', ratio: '4:5', res: '1080p', fps: 30 },
  { id: 'cinema', ratio: '21:9', res: '1080p', fps: 24 },
] as const;

/** A caption's middle, as a share of the frame's height; `bottom` keeps clear of a player's controls. */
export const CUT_TEXT_Y = { top: 0.15, center: 0.5, bottom: 0.82 } as const;
/** Letter sizes in percent of the frame's height. */
export const CUT_TEXT_SIZE = { s: 3.5, m: 5, l: 7.5 } as const;
export const CUT_TEXT_PX = { min: 2, max: 20 } as const;

export const CUT_LOCK_KEYS: readonly string[] = 't v v2 v3 v4 a1 a2 a3 a4 a5 a6 a7 a8'.split(' ');
export const LANE_H = { min: 28, max: 160 } as const;
