// The bar of the Source view: mark a piece of one long video and put just that into the film.
import { cutAddPiece, cutInsertClip } from '../../shared/montage/extract.ts';
import { cutLayout, cutLen, cutStart } from '../../shared/montage/layout.ts';
import { isRange } from '../../shared/montage/range.ts';
import type { VideoFile } from '../../shared/montage/record.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { control, drawn, plain, setAttributes, setVars, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { withKey } from './icons.ts';
import { vtlSourceVideo } from './listen.ts';
import { decimals, lengthText } from './names.ts';
import { follow } from './pointer.ts';
import { marksOf, vtlSrcMark } from './range-marks.ts';
import { keyOf } from './shortcuts.ts';
import { say, settle, viewOf } from './view.ts';

/** Puts the marked piece of a video into the film. False when none is marked. */
function vtlSrcPut(host: TimelineHost, item: VideoFile, atLine = false): boolean {
  const { film } = host;
  const piece = marksOf(host, item);
  if (!piece || !isRange(piece)) return false;
  const x = atLine ? cutInsertClip(film, item, film.prog.T, piece) : cutAddPiece(film, item, piece);
  // The view stays on the video, also when it showed it only because the film was empty.
  if (x) Object.assign(film, { srcIO: null, source: true });
  // The next piece follows this one.
  if (x && atLine) film.prog.T = cutStart(film, x) + cutLen(film, x);
  if (!settle(host, x, true)) return true;
  vtlSrcRepaint(host);
  const told = { n: decimals(piece.b - piece.a), at: progCode(cutLayout(film).total, film.cut.fps) };
  say(host, atLine ? 'mvideo.io.putLineDone' : 'mvideo.io.putDone', told);
  return true;
}

/** Adds what is marked to the end of the film: where only In is, all from there on. False when nothing is marked. */
export function vtlSrcAdd(host: TimelineHost, item: VideoFile): boolean {
  const marks = marksOf(host, item);
  const end = host.sourcePlayer()?.duration || item.meta?.duration;
  if (marks && end && !isRange(marks)) host.film.srcIO = { ...marks, b: end };
  return vtlSrcPut(host, item);
}

function makeStrip(host: TimelineHost): HTMLElement {
  const strip = el('div', 'tl-source-strip');
  const move = ({ clientX }: PointerEvent) => {
    const player = vtlSourceVideo(host);
    const { left, width } = strip.getBoundingClientRect();
    if (player && Number.isFinite(player.duration))
      player.currentTime = clamp((clientX - left) / width, 0, 1) * player.duration;
  };
  strip.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    move(press);
    follow(host, press, { move });
  });
  return strip;
}

function vtlSrcRepaint(host: TimelineHost): void {
  const shown = viewOf(host).sourceBar;
  if (!shown) return;
  const { bar, item } = shown;
  const marks = marksOf(host, item);
  const player = host.sourcePlayer();
  const piece = isRange(marks) ? marks : null;
  const share = (second = 0) => Math.min(1, second / (player?.duration || item.meta?.duration || Infinity));
  const markButton = (end: 'in' | 'out', second: number | undefined) =>
    control({
      key: end,
      className: 'btn small quiet',
      face: `${t(`mvideo.io.${end}`)} ${second === undefined ? '' : progCode(second, host.film.cut.fps)}`.trim(),
      title: withKey(t(`mvideo.io.${end}Hint`), keyOf(end === 'in' ? 'markIn' : 'markOut')),
      press: () => vtlSrcMark(host, end),
    });
  const putButton = (key: string, hint: string, atLine: boolean) =>
    control({
      key,
      className: atLine ? 'btn small' : 'btn small primary',
      face: t(`mvideo.io.${key}`),
      title: t(`mvideo.io.${hint}`),
      disabled: !piece,
      press: () => vtlSrcPut(host, item, atLine),
    });
  sync(bar, [
    markButton('in', marks?.a),
    markButton('out', piece?.b),
    drawn({
      key: 'strip',
      make: () => makeStrip(host),
      update(strip) {
        setAttributes(strip, { title: t('mvideo.io.stripHint'), 'data-marked': !!marks });
        setVars(strip, { now: share(player?.currentTime), a: share(marks?.a), b: share(marks?.b) });
      },
    }),
    plain('length', 'side-note', piece ? lengthText(piece.b - piece.a) : t('mvideo.io.srcHint')),
    putButton('putLine', 'putLineHint', true),
    putButton('putBtn', 'putHint', false),
  ]);
}

export function vtlSrcBar(host: TimelineHost, item: VideoFile): HTMLElement {
  const view = viewOf(host);
  // The event doesn't bubble, but the sheet sees it on its way down, whichever player is shown.
  if (!view.sourceBar)
    host.studio.sheet.addEventListener(
      'timeupdate',
      ({ target }) => target === host.sourcePlayer() && vtlSrcRepaint(host),
      {
        capture: true,
        signal: host.studio.signal,
      },
    );
  view.sourceBar = { bar: el('div', 'toolbar tl-source-bar'), item };
  view.paintSource = () => vtlSrcRepaint(host);
  view.paintSource();
  return view.sourceBar.bar;
}
