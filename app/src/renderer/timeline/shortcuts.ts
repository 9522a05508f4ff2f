// The timeline's shortcuts: each key with what it does. Buttons, menus and the guide name a key by `keyOf`.
import { cutStopNext } from '../../shared/montage/edits.ts';
import { cutLayout } from '../../shared/montage/layout.ts';
import { vtlSelAll } from '../../shared/montage/selection.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { keyLabel } from '../base/shortcuts.ts';
import * as act from './actions.ts';
import type { TimelineHost, Tool } from './host.ts';
import { vtlSourceVideo, vtlToggle } from './listen.ts';
import { cutsRange, vtlMark, vtlMarkClear } from './range-marks.ts';
import { viewOf } from './view.ts';
import { vtlGo, vtlZoomBy } from './zoom.ts';

/**
 * Entries may share a key, because a failing `when` hands the press to the next one. `Delete`
 * stands first at `cutRange`, which needs `cutsRange` to hold, and again at `remove`, which needs
 * a selection. Swapping the two would let a selection win over the marked range.
 */
export interface Shortcut {
  /** Such as `V`, `Shift+E` or `Mod+Z`; `Mod` is Command or Control. A letter stands for its place on the keyboard. */
  readonly key: string;
  /** Without it the key goes on to the page. */
  readonly when?: (host: TimelineHost) => boolean;
  readonly run: (host: TimelineHost) => unknown;
}

/**
 * Looks at the one main selection, whereas `hasAny` below counts whatever `vtlSelAll` gathers.
 * Actions that work on a single item ask this one.
 */
const hasMain = ({ film }: TimelineHost) => !!film.sel;
const hasAny = ({ film }: TimelineHost) => vtlSelAll(film).length > 0;

/**
 * Sets no `when`, so the key is taken even if the tool is already chosen. `leaveTool` spreads the
 * result and adds a condition, which leaves Escape free for `marksOff` once the select tool is
 * back.
 */
const tool = (key: string, name: Tool): Shortcut => ({ key, run: (host) => act.vtlTool(host, name) });

/** The video in the Source view has a time of its own. */
function goTo(host: TimelineHost, time: number): void {
  // Before its metadata is there a player's duration is NaN. `|| 0` then gives `clamp` a real
  // upper bound, and the time becomes 0 instead of NaN, which a media element refuses.
  const player = vtlSourceVideo(host);
  if (player) player.currentTime = clamp(time, 0, player.duration || 0);
  else vtlGo(host, time);
}

/**
 * Reads the time from the same place to which `goTo` writes it: the source video where there is
 * one, else the film's playhead. Mixing the two would make the first step jump.
 */
const step = (host: TimelineHost, seconds: number) =>
  goTo(host, (vtlSourceVideo(host)?.currentTime ?? host.film.prog.T) + seconds);
/**
 * The film's frame rate sets the step in the Source view too, whatever the video's own rate is. At
 * 30 frames a second it is 1/30 s.
 */
const frame = ({ film }: TimelineHost) => 1 / film.cut.fps;

/**
 * Stops one frame short of the end, so that the last frame is the one shown: a film of 10 s at 30
 * frames a second goes to 10 − 1/30, about 9.967.
 */
function goToEnd(host: TimelineHost): void {
  const player = vtlSourceVideo(host);
  goTo(host, (player ? player.duration || 0 : cutLayout(host.film).total) - frame(host));
}

/** The first one whose key and condition fit is done. Shift is free where none above names it. */
export const SHORTCUTS = {
  redo: { key: 'Mod+Shift+Z', run: (host) => act.vtlUndo(host, true) },
  undo: { key: 'Mod+Z', run: (host) => act.vtlUndo(host) },
  copy: { key: 'Mod+C', when: hasAny, run: act.vtlCopy },
  paste: {
    key: 'Mod+V',
    // The clipboard belongs to the view, not to the film. While it is empty the key stays with the
    // page.
    when: (host) => viewOf(host).clipboard.length > 0,
    run: (host) => act.vtlPaste(host, host.film.prog.T),
  },
  duplicate: { key: 'Mod+D', when: hasAny, run: act.vtlDuplicate },
  selectAll: { key: 'Mod+A', run: act.vtlSelEverything },
  ungroup: { key: 'Mod+Shift+G', run: (host) => act.vtlGroup(host, false) },
  group: { key: 'Mod+G', run: (host) => act.vtlGroup(host, true) },
  link: { key: 'Mod+L', when: hasMain, run: act.vtlLinkSel },
  zoomIn: { key: 'Mod+Equal', run: (host) => vtlZoomBy(host, 1.4) },
  zoomOut: { key: 'Mod+Minus', run: (host) => vtlZoomBy(host, 1 / 1.4) },

  play: { key: 'Space', run: (host) => (host.film.prog.shuttle ? host.progPause() : vtlToggle(host)) },
  shuttleBack: { key: 'J', run: (host) => host.vtlShuttle(-1) },
  shuttleStop: { key: 'K', run: (host) => host.vtlShuttle(0) },
  shuttleOn: { key: 'L', run: (host) => host.vtlShuttle(1) },
  secondBack: { key: 'Shift+ArrowLeft', run: (host) => step(host, -1) },
  secondOn: { key: 'Shift+ArrowRight', run: (host) => step(host, 1) },
  frameBack: { key: 'ArrowLeft', run: (host) => step(host, -frame(host)) },
  frameOn: { key: 'ArrowRight', run: (host) => step(host, frame(host)) },
  stopBefore: { key: 'ArrowUp', run: (host) => vtlGo(host, cutStopNext(host.film, host.film.prog.T, -1)) },
  stopAfter: { key: 'ArrowDown', run: (host) => vtlGo(host, cutStopNext(host.film, host.film.prog.T, 1)) },
  start: { key: 'Home', run: (host) => goTo(host, 0) },
  end: { key: 'End', run: goToEnd },

  select: tool('V', 'select'),
  blade: tool('B', 'blade'),
  trim: tool('T', 'trim'),
  fwd1: tool('Shift+A', 'fwd1'),
  fwd: tool('A', 'fwd'),
  range: tool('R', 'range'),
  leaveTool: { ...tool('Escape', 'select'), when: ({ film }) => film.tool !== 'select' },
  marksOff: { key: 'Escape', when: ({ film }) => !!(film.range || film.srcIO), run: vtlMarkClear },

  off: { key: 'Shift+E', when: hasMain, run: act.vtlOffSel },
  split: { key: 'S', run: act.vtlSplitSel },
  trimL: { key: 'Q', run: (host) => act.vtlTrimToHead(host, 'l') },
  trimR: { key: 'W', run: (host) => act.vtlTrimToHead(host, 'r') },
  marker: { key: 'M', run: act.vtlMarkToggle },
  markIn: { key: 'I', run: (host) => vtlMark(host, 'in') },
  markOut: { key: 'O', run: (host) => vtlMark(host, 'out') },
  cutRange: { key: 'Delete', when: cutsRange, run: act.vtlRangeExtract },
  removeAndClose: { key: 'Shift+Delete', when: hasMain, run: (host) => act.vtlRemoveSel(host, true) },
  remove: { key: 'Delete', when: hasMain, run: (host) => act.vtlRemoveSel(host) },
} satisfies Readonly<Record<string, Shortcut>>;

/**
 * Works because the table uses `satisfies`: an annotation as a Record would widen the names to
 * plain strings, and a misspelt one would compile.
 */
export type ShortcutName = keyof typeof SHORTCUTS;

/**
 * Looked up with the last word of a key alone: `Mod+Minus` becomes `Mod+−` before `keyLabel` gets
 * it. Words without an entry, such as `Z` or `Space`, pass unchanged.
 */
const SIGNS: Readonly<Record<string, string>> = {
  ArrowLeft: '←',
  ArrowRight: '→',
  ArrowUp: '↑',
  ArrowDown: '↓',
  Equal: '+',
  Minus: '−',
  Escape: 'Esc',
};

/** The key of a shortcut, for people. */
export const keyOf = (name: ShortcutName): string =>
  keyLabel(SHORTCUTS[name].key.replace(/\w+$/, (key) => SIGNS[key] ?? key));
