// The captions under the playhead. A picture is drawn when its caption changes; a played frame only moves it.
import { cutFrame } from '../../../shared/montage/layout.ts';
import type { Caption } from '../../../shared/montage/record.ts';
import { clamp } from '../../../shared/video/numbers.ts';
import { textFxAt } from '../../../shared/video/video-textfx.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import type { VideoHost } from '../video-state.ts';
import { captionFonts, hasCaptionFont, videoTextPng } from './caption-picture.ts';
import { progEls } from './elements.ts';
import { frameDrag } from './frame-drag.ts';

/** The middle of the frame attracts a caption from this far. */
const SNAP = 0.015;

/**
 * The values of a caption at rest: fully opaque, not shifted, at its own size.
 */
const STANDING = { a: 1, dx: 0, dy: 0, s: 1 };

/** What each box shows. */
const keys = new WeakMap<HTMLElement, string>();

/**
 * A share of 0.5 becomes "50%", so positions hold at whatever size the monitor is shown.
 */
const percent = (share: number) => `${100 * share}%`;

/**
 * Selects the caption and lets the pointer move it. `x` is the record in the cut itself, not a
 * copy, so the moves change the film directly.
 */
function progTextDrag(host: VideoHost, id: string, press: PointerEvent): void {
  const { film } = host;
  const x = film.cut.texts.find((caption) => caption.id === id);
  const frame = progEls(host)?.frame;
  if (!x || !frame || press.button !== 0) return;
  host.progPause();
  Object.assign(film, { sel: { track: 't', id }, multi: [], tab: 'text' });
  const start = { x: x.x, y: x.y };
  // Within 0.015 of the middle the share becomes exactly 0.5: 0.51 snaps, 0.52 stays. Elsewhere it
  // is kept between 0 and 1.
  const placed = (share: number) => (Math.abs(share - 0.5) < SNAP ? 0.5 : clamp(share, 0, 1));
  frameDrag(host, press, 't', ({ clientX, clientY }) => {
    const { width, height } = frame.getBoundingClientRect();
    // A frame that is hidden or nearly without size would turn a small movement into a huge share,
    // or divide by zero.
    if (width < 10 || height < 10) return;
    // Reckoned from the place at the press, not from the last move, so snapping doesn't add up:
    // from 0.3, a pull of 80 pixels in a frame 800 wide gives 0.4.
    x.x = placed(start.x + (clientX - press.clientX) / width);
    x.y = placed(start.y + (clientY - press.clientY) / height);
  });
}

/**
 * Makes a canvas and a box to grab for each caption, in the order of `on`. `progTexts` pairs
 * canvases with captions by that order.
 */
function progTextsBuild(host: VideoHost, texts: HTMLElement, on: readonly Caption[], selected: string): void {
  const parts = on.flatMap((x) => {
    const { canvas, box } = videoTextPng(x, ...cutFrame(host.film.cut));
    canvas.dataset.id = x.id;
    // An animation scales about the caption's own middle and not the frame's, as the canvas is as
    // large as the whole frame.
    canvas.style.transformOrigin = `${percent(box.left + box.width / 2)} ${percent(box.top + box.height / 2)}`;
    const hit = el('div', x.id === selected ? 'vid-caption-hit is-selected' : 'vid-caption-hit');
    hit.title = t('mvideo.text.dragHint');
    // The box's fields are named left, top, width and height, so they serve directly as CSS
    // properties.
    for (const [side, share] of Object.entries(box)) hit.style.setProperty(side, percent(share));
    hit.addEventListener('pointerdown', (press) => progTextDrag(host, x.id, press));
    return [canvas, hit];
  });
  texts.replaceChildren(...parts);
  if (on.every(hasCaptionFont)) return;
  // Once the fonts are there, the key is dropped, or `progTexts` would take the old picture for
  // current. If a font still fails to come, nothing is redrawn, which prevents an endless round of
  // attempts.
  void captionFonts(on).then(() => on.every(hasCaptionFont) && keys.delete(texts) && progTexts(host));
}

export function progTexts(host: VideoHost): void {
  const { cut, prog, sel, typed } = host.film;
  const texts = progEls(host)?.texts;
  if (!texts) return;
  // The end is exclusive: of two captions that meet at second 4, only the later one shows there.
  // Text still being typed is laid over a copy, leaving the record as it was.
  const on = cut.texts
    .filter(({ at, dur }) => prog.T >= at && prog.T < at + dur)
    .map((x) => (x.id === typed?.id ? { ...x, ...typed } : x));
  const selected = sel?.track === 't' && on.some(({ id }) => id === sel.id) ? sel.id : '';
  // Holds everything the pictures depend on, frame size and selection included, but not the
  // playhead. Playing within the same captions therefore draws nothing anew.
  const key = JSON.stringify([on, cutFrame(cut), selected]);
  if (keys.get(texts) !== key) progTextsBuild(host, texts, on, selected);
  keys.set(texts, key);
  for (const [index, canvas] of texts.querySelectorAll('canvas').entries()) {
    const x = on[index];
    // A caption without animation needs no style: changing its animation changes the key, and that
    // brings a new canvas.
    if (!x?.anim && !x?.out) continue;
    // Whoever writes a caption sees it whole, though it has yet to come in at this very second.
    const isEdited = x.id === selected && !prog.playing;
    // The effect counts from the caption's own start: one that begins at 4 is at 0.5 when the
    // playhead is at 4.5.
    const { a, dx, dy, s } = isEdited ? STANDING : textFxAt(x, prog.T - x.at);
    Object.assign(canvas.style, {
      opacity: a,
      transform: `translate(${percent(dx)}, ${percent(dy)}) scale(${s})`,
    });
  }
}
