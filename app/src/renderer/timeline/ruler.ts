// The time axis: the ruler with its markers, the time under the pointer, and the timecode that can be typed.
import { isRange } from '../../shared/montage/range.ts';
import {
  isMultiple,
  progCode,
  rulerLabel,
  rulerScale,
  vtlCodeParse,
  vtlTime,
} from '../../shared/montage/timecode.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { control, type Drawn, drawn, pathPicture, setVars, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { pointerTime } from './pointer.ts';
import { type Drawing, type Parts, seek, viewOf } from './view.ts';
import { vtlShow } from './zoom.ts';

/**
 * Draws the time axis for the visible stretch and turns places and typed codes into times. The
 * ruler gets its window in pixels and hands `sync` one path with the ticks, the labels and the
 * marker flags. Hovering rounds the pointer to a frame and remembers it in the view, so work is
 * done only when the frame changes. A pressed flag and a typed timecode both move the playhead
 * through `seek`.
 */
const TICKS_H = 8;

export function vtlRuler(host: TimelineHost, ruler: HTMLElement, { from, to, pps }: Drawing): void {
  const { fps, marks } = host.film.cut;
  const { major, minor, mid } = rulerScale(pps, fps);
  const labels: Drawn[] = [];
  let ticks = '';
  // Starts at the first step inside the window: with `from` 250, 100 pixels per second and steps
  // of 0.5, count is 5 and the time 2.5. Multiplying the count instead of adding up steps keeps
  // rounding errors from growing.
  for (let count = Math.ceil(from / pps / minor); count * minor * pps < to; count++) {
    const at = count * minor;
    if (isMultiple(at, major)) {
      const text = rulerLabel(at, major, fps);
      labels.push(
        drawn({ key: text, make: () => el('span', '', text), update: (label) => setVars(label, { at }) }),
      );
    } else {
      const height = mid && isMultiple(at, mid) ? TICKS_H : minor < 1 && isMultiple(at, 1) ? 6 : 4;
      // Ticks rise from the lower edge, at x counted from `from`. The half pixel centres a line of
      // one pixel on its column.
      ticks += `M${Math.round(at * pps - from) + 0.5} ${TICKS_H}v-${height}`;
    }
  }
  const flags = marks
    .filter(({ at }) => at * pps >= from && at * pps <= to)
    .map(({ id, at }) =>
      control({
        key: `mark:${id}`,
        className: 'tl-marker',
        face: '',
        title: t('mvideo.mark.go', { at: vtlTime(at) }),
        at,
        press: () => seek(host, at),
      }),
    );
  // `look` lists the values that shape the path; whatever else comes to influence the ticks
  // belongs in it too.
  const scale = drawn({
    key: 'ticks',
    look: [from, to, pps, fps].join(),
    make: () => pathPicture('tl-ticks', to - from, TICKS_H, ticks),
    update: (picture) => setVars(picture, { left: `${from}px`, width: `${to - from}px` }),
  });
  sync(ruler, [scale, ...labels, ...flags]);
}

export function vtlHover(host: TimelineHost, { lanes, hover }: Parts): void {
  const { film } = host;
  const view = viewOf(host);
  lanes.addEventListener('pointerenter', () => void Promise.resolve(host.scrubWarm()).catch(() => {}));
  lanes.addEventListener('pointerleave', () => {
    // Forgetting the frame lets the line appear again when the pointer comes back at the same
    // place.
    view.hoverAt = null;
    hover.hidden = true;
  });
  lanes.addEventListener('pointermove', (event) => {
    // Rounds to the nearest frame: at 25 fps, 1.23 seconds is frame 30.75, so 31, which gives
    // 1.24.
    const at = Math.round(pointerTime(host, event) * film.cut.fps) / film.cut.fps;
    if (at === view.hoverAt) return;
    view.hoverAt = at;
    hover.hidden = false;
    hover.dataset.time = progCode(at, film.cut.fps);
    setVars(hover, { at });
    // With one red line set, the person listens for the place of the second.
    if (film.tool === 'range' && film.range && !isRange(film.range) && !event.buttons && !film.prog.playing)
      host.progScrub(at);
  });
}

export function vtlCodeEdit(host: TimelineHost, code: HTMLElement): void {
  code.addEventListener('click', () => {
    const field = Object.assign(el('input', 'timecode tl-code-field'), {
      value: code.textContent,
      spellcheck: false,
    });
    field.ariaLabel = t('mvideo.tl.codeHint');
    // The one way out of the field: Enter and Escape get here as well, by calling `blur`.
    field.addEventListener('blur', () => {
      code.hidden = false;
      field.remove();
    });
    field.addEventListener('keydown', (event) => {
      // Keeps what is typed here from key handlers further up the page.
      event.stopPropagation();
      if (event.key !== 'Enter' && event.key !== 'Escape') return;
      // Escape and a code that can't be parsed both give null, which closes the field and leaves
      // the playhead alone.
      const time =
        event.key === 'Enter' ? vtlCodeParse(field.value, host.film.prog.T, host.film.cut.fps) : null;
      field.blur();
      if (time === null) return;
      seek(host, time);
      // The view scrolls no further than its end, even for a later time.
      vtlShow(host, Math.min(time, viewOf(host).end));
    });
    code.hidden = true;
    code.after(field);
    field.focus();
    field.select();
  });
}
