// The monitor in the middle of the section: the film, or one video of the bin.
import './monitor.css';
import { cutFrame } from '../../../shared/montage/layout.ts';
import { CUT_OVER_LANES } from '../../../shared/montage/limits.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { mediaNote } from '../../media-kit/menu.ts';
import { vtlShootView } from '../shoot/shoot-views.ts';
import { progGradeRelease } from '../video-gl.ts';
import { type VideoHost, videoItem } from '../video-state.ts';
import { progBar } from './bar.ts';
import { copiesAhead } from './copies-ahead.ts';
import { layersOf, type ProgramEls } from './elements.ts';
import { layerUnload, makeLayer } from './layer.ts';
import { progPause, progShow } from './playback.ts';
import { unload } from './players.ts';
import { scrubStopAll } from './scrub-engine.ts';
import { progAudioRelease } from './sound.ts';
import { sourceRow, videoPlayer } from './source-view.ts';

/**
 * Builds the monitor's elements once per host and keeps them, so that a repaint mostly exchanges
 * what stands in the column. `videoProgram` chooses between the film and the source video and puts
 * the chosen parts into a box that this map remembers. `filmParts` makes the film's layers on
 * first use, stores them in `film.progEl` and brings their ratio and hidden lanes up to date. When
 * the studio's signal aborts, `release` stops what sounds and then unloads the media.
 */
const boxes = new WeakMap<VideoHost, HTMLElement>();

function makeElements(host: VideoHost): ProgramEls {
  const layer = (className: string) => makeLayer(host, className);
  const [main, tr, pip] = [layer('is-v1'), layer('is-v1'), layer('is-pip')];
  // A loaded file, a finished seek or an error in `main` or `tr` has the copies ahead looked at
  // again; the other layers don't ask for it.
  for (const { video } of [main, tr])
    for (const event of ['loadeddata', 'seeked', 'error'])
      video.addEventListener(event, () => copiesAhead(host));
  const overs = Array.from({ length: CUT_OVER_LANES }, () => layer('is-over'));
  const halves = { out: layer(''), in: layer('') };
  const half = (side: 'out' | 'in') =>
    el('div', '', halves[side].box, el('small', '', t(`mvideo.two.${side}`)));
  const two = { ...halves, box: el('div', 'vid-two', half('out'), half('in')) };
  // These three start mute, so they add a picture and no second voice.
  for (const { video } of [pip, two.out, two.in]) video.muted = true;
  const veil = el('div', 'vid-veil');
  const texts = el('div', 'vid-captions');
  const above = [...overs, pip].map(({ box }) => box);
  const frame = el('div', 'stage-frame vid-frame', main.box, tr.box, veil, ...above, texts, two.box);
  // The result isn't kept, but the frame now has a parent: `filmParts` finds this stage through
  // `frame.parentElement`.
  el('div', 'stage', frame);
  return { frame, main, tr, waitingSince: null, veil, overs, pip, texts, two, bar: progBar(host, frame) };
}

function filmParts(host: VideoHost): Element[] {
  const { film } = host;
  film.progEl ??= makeElements(host);
  const { frame, bar } = film.progEl;
  // A frame of 1920 by 1080 becomes `1920 / 1080`, a form that CSS takes as a ratio.
  frame.style.setProperty('--ratio', cutFrame(film.cut).join(' / '));
  frame.classList.toggle('no-video', film.cut.hide.v);
  frame.classList.toggle('no-captions', film.cut.hide.t);
  return [frame.parentElement ?? frame, bar.box];
}

/** Nothing may sound on where nobody can stop it. */
export function progSilence(host: VideoHost): void {
  progPause(host);
  scrubStopAll();
  host.film.player?.video.pause();
}

function release(host: VideoHost): void {
  const { film } = host;
  progSilence(host);
  progAudioRelease(film);
  if (film.player) unload(film.player.video);
  // A host that has shown nothing but source videos has no `progEl`, and then there are no layers
  // to unload.
  for (const layer of film.progEl ? layersOf(film.progEl) : []) {
    layerUnload(layer);
    progGradeRelease(layer);
  }
}

/** Brings the monitor up to date. What stays is not taken off the page, so playback goes on across a repaint. */
export function videoProgram(host: VideoHost, column: HTMLElement): HTMLElement {
  const { film } = host;
  // This must come before `boxes.set`: the missing entry marks the first paint, so one listener is
  // added per host.
  if (!boxes.has(host)) host.studio.signal.addEventListener('abort', () => release(host));
  const box = boxes.get(host) ?? el('div', 'vid-prog');
  boxes.set(host, box);
  if (box.parentElement !== column) column.append(box);
  const isFilm = film.cut.clips.length > 0 && !film.source;
  const item = videoItem(film, film.cur);
  // The film's frame is still on the page from the paint before, and would play on unseen once it
  // is taken off.
  if (!isFilm && film.progEl?.frame.isConnected) progPause(host);
  // A function, so that no source player is made, and no file loaded into it, while the film is
  // shown.
  const source = () =>
    item
      ? [sourceRow(host, item), videoPlayer(host, item)]
      : [mediaNote(`${t('mvideo.empty')} ${t('mdoc.otherChats')}`)];
  const parts = [...(isFilm ? filmParts(host) : source()), ...vtlShootView(film)];
  // When a separate window closes, the canvases that were last in it go blank, also those taken off the page.
  for (const child of [...box.children]) if (!parts.includes(child)) document.adoptNode(child);
  // With a and b in the box and a, x, b wanted, x goes in at index 1 and neither a nor b is moved.
  // Moving a playing video would pause it.
  for (const [index, part] of parts.entries())
    if (part.parentElement !== box) box.insertBefore(part, box.children[index] ?? null);
  box.classList.toggle('is-film', isFilm);
  progShow(host);
  void copiesAhead(host);
  return box;
}
