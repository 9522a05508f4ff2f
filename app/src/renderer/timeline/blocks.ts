// The blocks of a lane, and the joints between the clips of V1. Only what lies in view is drawn.
import { cutLaneItems, cutLocked } from '../../shared/montage/lanes.ts';
import { cutItemLen, type Layout, NEAR } from '../../shared/montage/layout.ts';
import {
  type Clip,
  type CutItem,
  isAudio,
  isCaption,
  isClip,
  type OverClip,
} from '../../shared/montage/record.ts';
import { cutSelect, selKey } from '../../shared/montage/selection.ts';
import { cutIsMissing } from '../../shared/montage/used-files.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { lengthTime } from '../media-kit/sound-wav.ts';
import { vtlCloseGap } from './actions.ts';
import { classes, control, type Drawn, drawn, plain, setAttributes, setVars, sync } from './drawn.ts';
import { fadeVars, vtlDuckLine, vtlFades } from './fades.ts';
import { vtlShot } from './frames.ts';
import type { TimelineHost } from './host.ts';
import { VTL_ICON } from './icons.ts';
import { clipWords, dotted, oneLine, vtlAudioName, vtlPictureName } from './names.ts';
import { type Drawing, selectionChanged, viewOf } from './view.ts';
import { vtlWave } from './waves.ts';

/** What of a lane's height is not for the frames: margins and name, and a clip's waveform. */
const NAME_PX = 24;
const CLIP_WAVE_PX = 8;
const CONTENT_MIN_PX = 12;
/** A shorter block, such as a photo in a long film, is only carried: edges and joints would leave no place to take it by. */
const EDGES_MIN_PX = 24;
/** Once it is selected, it has them even so: its outline shows them. */
const EDGES_SELECTED_MIN_PX = 12;
/** Room for the button that closes a gap, for a larger one, and for its words. A hole that nobody sees is in the film. */
const GAP_MIN_PX = 10;
const GAP_PLAIN_PX = 28;
const GAP_WORDS_PX = 140;

export interface LaneDrawing extends Drawing {
  track: string;
  height: number;
  selected: ReadonlySet<string>;
}

interface Block {
  item: CutItem;
  start: number;
  len: number;
  /** A V1 clip's place, from 1. */
  n?: number;
  /** Its part of the lane's height, counted from the top, of as many as its stack has. */
  row?: number;
  stack?: { rows: number };
}

/**
 * Pieces that lie over one another share the lane's height, so that none of them hides another. Those that overlap as
 * in a transition, by a third at most, are seen without it.
 */
function stacked(blocks: readonly Block[]): readonly Block[] {
  let stack = { rows: 0 };
  let lasts: Block[] = [];
  for (const block of blocks.toSorted((one, other) => one.start - other.start)) {
    const isFree = ({ start, len }: Block) => start + len - block.start < Math.min(len, block.len) / 3 + NEAR;
    if (lasts.every(isFree)) [stack, lasts] = [{ rows: 0 }, []];
    const row = lasts.some(isFree) ? lasts.findIndex(isFree) : lasts.length;
    lasts[row] = block;
    stack.rows = lasts.length;
    Object.assign(block, { row, stack });
  }
  return blocks;
}

function wordsOf(
  host: TimelineHost,
  { item, len, n }: Block,
): { bold?: string; name: string; title: string } {
  if (isCaption(item)) return { name: oneLine(item.text), title: oneLine(item.text) };
  const missing = cutIsMissing(host.film, item) && t('mvideo.tl.capMissing');
  if (isClip(item)) {
    const bold = t('mvideo.tl.scene', { n });
    const words = dotted(missing, clipWords(host, item, len));
    return { bold, name: ` · ${words}`, title: dotted(bold, words) };
  }
  const name = dotted(missing, isAudio(item) ? vtlAudioName(host, item) : vtlPictureName(host, item));
  return { name, title: dotted(name, lengthTime(len), isAudio(item) && item.vol !== 100 && `${item.vol}%`) };
}

function keyMarks({ fx }: Clip | OverClip): Drawn[] {
  const times = new Set(
    Object.values(fx.kf).flatMap((keys) => keys.map(([time]) => Math.round(time * 100) / 100)),
  );
  return [...times].map((key) =>
    drawn({ key: `key${key}`, make: () => el('i', 'tl-key'), update: (mark) => setVars(mark, { key }) }),
  );
}

function contentOf(
  host: TimelineHost,
  { item, len }: Block,
  lane: LaneDrawing,
  shown: Drawing,
): (Drawn | false)[] {
  if (isCaption(item) || shown.to - shown.from < CONTENT_MIN_PX) return [];
  if (isAudio(item))
    return [
      vtlWave(host, item, len, shown),
      lane.track === 'a2' && vtlDuckLine(host.film, item, shown),
      ...vtlFades(host.film, item, len, lane.track),
    ];
  const wave = isClip(item) && vtlWave(host, item, len - item.fx.hold, shown);
  return [
    vtlShot(host, item, shown, lane.height - NAME_PX - (wave ? CLIP_WAVE_PX : 0)),
    wave,
    ...keyMarks(item),
  ];
}

/** The trim tool works on nothing but edges and joints. */
const hasEdges = ({ film }: TimelineHost, len: number, { pps, selected }: LaneDrawing, key = ''): boolean => {
  const isSelected = selected.size === 1 && selected.has(key);
  return film.tool === 'trim' || len * pps >= (isSelected ? EDGES_SELECTED_MIN_PX : EDGES_MIN_PX);
};

function vtlBlock(host: TimelineHost, block: Block, lane: LaneDrawing): Drawn | false {
  const { item, len } = block;
  const { pps } = lane;
  const key = selKey({ track: lane.track, id: item.id });
  const { carried, left } = viewOf(host);
  const isCarried = !!carried && selKey(carried.sel) === key;
  const at = block.start + (isCarried ? carried.dt : 0);
  if (at * pps > lane.to || (at + len) * pps < lane.from) return false;
  // A block that is in view whole keeps its pictures while it moves.
  const edge = (px: number, round: (value: number) => number) => round((px - at * pps) / 128) * 128;
  const shown = {
    pps,
    from: Math.max(0, edge(lane.from, Math.floor)),
    to: Math.min(len * pps, edge(lane.to, Math.ceil)),
  };
  const { bold = '', name, title } = wordsOf(host, block);
  return drawn({
    key,
    make: () => el('div', ''),
    update(element) {
      setAttributes(element, {
        class: classes('tl-clip', {
          'is-disabled': !isCaption(item) && item.off,
          'is-missing': cutIsMissing(host.film, item),
          'is-carried': isCarried,
          'is-begun': at * pps < left,
        }),
        title,
        role: 'group',
        'data-sel': key,
        'aria-current': lane.selected.has(key),
      });
      const { row = 0, stack = { rows: 1 } } = block;
      setVars(element, { at, len, row, rows: stack.rows, ...(isAudio(item) && fadeVars(item, len)) });
      sync(element, [
        drawn({ key: 'name', look: bold + name, make: () => el('span', 'cut', el('b', '', bold), name) }),
        ...(hasEdges(host, len, lane, key) ? [plain('left', 'tl-edge'), plain('right', 'tl-edge end')] : []),
        ...contentOf(host, block, lane, shown),
      ]);
    },
  });
}

function vtlJoint(host: TimelineHost, left: Clip, at: number, lane: LaneDrawing): Drawn {
  const { film } = host;
  const sel = { track: 'tr', id: left.id };
  return control({
    key: selKey(sel),
    className: classes('tl-joint', { has: left.tr.type }),
    face: '',
    title: t(left.tr.type ? `mvideo.tr.${left.tr.type}` : 'mvideo.tl.joint'),
    pressed: lane.selected.has(selKey(sel)),
    at,
    press() {
      // Under the trim tool the joint is an edit point, and its press has trimmed.
      if (film.tool === 'trim') return;
      cutSelect(film, sel);
      film.tab = 'trans';
      selectionChanged(host);
    },
  });
}

/** Stands in the middle of the empty time before a clip, where that has room for it. */
function vtlGap(host: TimelineHost, c: Clip, start: number, { pps }: LaneDrawing): Drawn | false {
  if (c.gap * pps < GAP_MIN_PX || cutLocked(host.film.cut, 'v')) return false;
  return control({
    key: `gap:${c.id}`,
    className: classes('tl-gap', { 'is-small': c.gap * pps < GAP_PLAIN_PX }),
    face: c.gap * pps < GAP_WORDS_PX ? VTL_ICON.closeGap : t('mvideo.tl.closeGap'),
    title: t('mvideo.tl.closeGap'),
    at: start - c.gap / 2,
    press: () => vtlCloseGap(host, c),
  });
}

export function laneBlocks(host: TimelineHost, layout: Layout, lane: LaneDrawing): (Drawn | false)[] {
  if (lane.track !== 'v')
    return stacked(
      cutLaneItems(host.film, lane.track).map((item) => ({
        item,
        start: item.at,
        len: cutItemLen(host.film, item),
      })),
    ).map((block) => vtlBlock(host, block, lane));
  return layout.clips.flatMap(({ c, start, len }, index) => {
    const next = layout.clips[index + 1];
    const at = start + len - (next?.cut ?? 0) / 2;
    const isInView = at * lane.pps >= lane.from && at * lane.pps <= lane.to;
    const joined = next?.c.gap === 0 && isInView && hasEdges(host, Math.min(len, next.len), lane);
    return [
      vtlBlock(host, { item: c, start, len, n: index + 1 }, lane),
      joined && vtlJoint(host, c, at, lane),
      vtlGap(host, c, start, lane),
    ];
  });
}
