// Draws the lanes. It runs at every move of a drag, at every zoom step and while scrolling, so it draws
// only the pixels in view and touches only what changed.
import { cutAudioOf, cutHears, cutIsAudio, cutIsOver, cutLocked } from '../../shared/montage/lanes.ts';
import { cutSpan, type Layout } from '../../shared/montage/layout.ts';
import { selKey } from '../../shared/montage/selection.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { type LaneDrawing, laneBlocks } from './blocks.ts';
import { classes, control, type Drawn, drawn, plain, setAttributes, setVars, sync } from './drawn.ts';
import { addHint, laneHeight, laneHue, laneKeys } from './heads.ts';
import type { TimelineHost } from './host.ts';
import { vtlAddMenu } from './menus.ts';
import { drawBand } from './range-marks.ts';
import { vtlRuler } from './ruler.ts';
import { type Parts, VTL_PAD, viewOf } from './view.ts';
import { placeHead } from './zoom.ts';

/** The drawn pixels begin and end on these steps, so that most scrolling changes nothing. */
const STEP_PX = 128;

function vtlLane(host: TimelineHost, parts: Parts, layout: Layout, lane: LaneDrawing): Drawn {
  const { cut, lastFilm } = host.film;
  const { track } = lane;
  const hidden = track === 't' || track === 'v' ? cut.hide[track] : cutIsOver(track) && cut.mute[track];
  const empty = cutIsAudio(track) && cutAudioOf(cut, track).length === 0;
  const add = () =>
    control({
      key: 'add',
      className: 'tl-add',
      face: addHint(track),
      press: (anchor) => vtlAddMenu(host, anchor, track),
    });
  return drawn({
    key: track,
    make: () => el('div', '', ...(track === 'v' ? [parts.ghost] : [])),
    update(element) {
      setAttributes(element, {
        class: classes('tl-lane', {
          'is-locked': cutLocked(cut, track),
          'is-muted': cutIsAudio(track) && !cutHears(cut, track),
          'is-unseen': hidden,
          'is-drop': element.classList.contains('is-drop'),
        }),
        title: track === 't' ? t('mvideo.text.laneHint') : undefined,
        'data-lane': track,
        'data-media': laneHue(track),
      });
      setVars(element, { height: `${lane.height}px` });
      sync(element, [
        track === 'v' && viewOf(host).end === 0 && lastFilm
          ? plain('last', 'side-note', t('mvideo.tl.last', { chat: lastFilm }))
          : false,
        ...(empty ? [add()] : laneBlocks(host, layout, lane)),
      ]);
    },
  });
}

const dropLane = (): Drawn =>
  drawn({
    key: 'auto',
    make: () => el('div', 'tl-lane tl-drop'),
    update(element) {
      setAttributes(element, { 'data-lane': 'auto' });
      sync(element, [plain('hint', 'side-note', t('mvideo.tl.drop'))]);
    },
  });

/** All is read before anything is written, and the scroll is set last: so the page is laid out only once. */
export function vtlRedrawBody(host: TimelineHost, scrollTo?: number): void {
  const { film } = host;
  const view = viewOf(host);
  const { parts } = view;
  if (!parts || film.tlOff) return;
  const { pps } = film;
  const { layout, end } = cutSpan(film);
  // Lanes that shrank during a drag would scroll away under the pointer.
  const length = Math.max(end + 10, 30, view.cancelDrag ? view.length : 0);
  const width = parts.scroll.clientWidth;
  const left = Math.max(0, Math.min(scrollTo ?? parts.scroll.scrollLeft, length * pps + 2 * VTL_PAD - width));
  Object.assign(view, { end, length, left, width });
  // The ruler and the timecode stay on top while the lanes scroll under them.
  setVars(parts.body, { pinned: `${parts.body.scrollTop}px`, pps });
  parts.lanes.style.width = `${length * pps + 2 * VTL_PAD}px`;
  const from = Math.max(0, Math.floor(left / STEP_PX - 0.5) * STEP_PX);
  const to = Math.ceil((left + width) / STEP_PX + 0.5) * STEP_PX;
  const selected = new Set([film.sel, ...(film.multi ?? [])].flatMap((sel) => (sel ? selKey(sel) : [])));
  setAttributes(parts.body, { 'data-tool': film.tool });
  vtlRuler(host, parts.ruler, { from, to, pps });
  sync(parts.rows, [
    ...laneKeys(film).map((track) =>
      vtlLane(host, parts, layout, { from, to, pps, track, selected, height: laneHeight(film, track) }),
    ),
    dropLane(),
  ]);
  drawBand(host);
  placeHead(host, parts.playhead, parts.code);
  if (scrollTo === undefined) return;
  parts.scroll.scrollLeft = left;
  view.left = parts.scroll.scrollLeft;
}
