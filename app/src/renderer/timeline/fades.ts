// On a sound block: the fades with their handles, the volume line, and the line of music that ducks.
import { cutHold } from '../../shared/montage/history.ts';
import { cutFade } from '../../shared/montage/keyframes.ts';
import { cutLocked } from '../../shared/montage/lanes.ts';
import { cutAudioLen } from '../../shared/montage/layout.ts';
import { FADE_MAX } from '../../shared/montage/limits.ts';
import type { AudioPiece } from '../../shared/montage/record.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { t } from '../base/i18n.ts';
import { type Drawn, drawn, pathPicture, plain, setVars } from './drawn.ts';
import type { TimelineHost, TimelineState } from './host.ts';
import { dotted } from './names.ts';
import { follow, pointerSecond } from './pointer.ts';
import { type Drawing, repaint, settle, viewOf } from './view.ts';

/**
 * In screen pixels: at 10 pixels a second, a sound must last 4.8 seconds to get its handles.
 */
const HANDLES_MIN_PX = 48;

/** The values that the style sheet places wedges, handles and line by. */
export const fadeVars = (x: AudioPiece, len: number) => ({ ...cutFade(x, len), vol: x.vol });

/**
 * The wedges show wherever a fade is set, even on a locked lane or under another tool; the handles
 * need the select tool, an open lane and a wide enough block. Each key ends up in the handle's
 * data-part, by which fadeDrag tells them apart.
 */
export function vtlFades(film: TimelineState, x: AudioPiece, len: number, track: string): Drawn[] {
  const wedges = x.fi || x.fo ? [plain('wedges', 'tl-wedges')] : [];
  if (film.tool !== 'select' || cutLocked(film.cut, track) || len * film.pps < HANDLES_MIN_PX) return wedges;
  return [
    ...wedges,
    plain('vol', 'tl-handle tl-volume', '', t('mvideo.fade.volHint')),
    plain('fi', 'tl-handle tl-fade', '', t('mvideo.fade.inHint')),
    plain('fo', 'tl-handle tl-fade end', '', t('mvideo.fade.outHint')),
  ];
}

export function fadeDrag(host: TimelineHost, press: PointerEvent, x: AudioPiece, handle: HTMLElement): void {
  const { film } = host;
  const part = handle.dataset.part;
  const len = cutAudioLen(film, x);
  const start = pointerSecond(host, press);
  // The fades as they were at the press. Each move is measured from there, so the rounding of one
  // doesn't add up in the next.
  const fades = cutFade(x, len);
  const box = (handle.parentElement ?? handle).getBoundingClientRect();
  host.progPause();
  const edit = cutHold(film, () => {});
  let last: PointerEvent | undefined;
  const apply = (event: PointerEvent) => {
    edit.goOn();
    if (part !== 'fi' && part !== 'fo') {
      // The pointer's height in the block sets the volume, in steps of 5: the top gives 200, the
      // middle 100, the bottom 0.
      x.vol = clamp(Math.round((1 - (event.clientY - box.top) / box.height) * 40) * 5, 0, 200);
      return dotted(t('mvideo.fx.vol'), `${x.vol}%`);
    }
    // The fade at the end grows as the pointer goes left, so its sign is turned.
    const way = (pointerSecond(host, event) - start) * (part === 'fi' ? 1 : -1);
    x[part] = Math.round(clamp(fades[part] + way, 0, Math.min(FADE_MAX, len / 2)) * 10) / 10;
    return dotted(
      t(part === 'fi' ? 'mvideo.fx.fadeIn' : 'mvideo.fx.fadeOut'),
      t('mvideo.sec', { n: x[part] }),
    );
  };
  follow(host, press, {
    move(event) {
      last = event;
      const tip = apply(event);
      viewOf(host).draw();
      return tip;
    },
    end(cancelled) {
      // After a press without a move, apply has never run and the piece keeps its values.
      if (last) apply(last);
      if (!settle(host, edit.end(!cancelled))) repaint(host);
    },
  });
}

/** High at full volume, low under each voice piece. */
export function vtlDuckLine(film: TimelineState, x: AudioPiece, { from, to, pps }: Drawing): Drawn | false {
  if (!film.cut.duck || film.cut.voice.length === 0) return false;
  const width = to - from;
  // Pixels from the left edge of the shown part, not of the block, since the picture begins at
  // `from`.
  const place = (second: number) => Math.round((second - x.at) * pps - from);
  const voices = film.cut.voice
    .map((voice) => ({ a: place(voice.at), b: place(voice.at + cutAudioLen(film, voice)) }))
    .filter(({ a, b }) => b > 0 && a < width)
    .sort((one, other) => one.a - other.a);
  // Voices that overlap or butt keep the music down throughout.
  const spans: typeof voices = [];
  // This relies on the order by start: 10–50 and 40–90 become one span, 10–90.
  for (const voice of voices) {
    const last = spans.at(-1);
    if (last && voice.a <= last.b) last.b = Math.max(last.b, voice.b);
    else spans.push(voice);
  }
  // Each slope takes 6 pixels. In a narrow dip, such as 10 to 18, the maximum keeps the line from
  // running backwards: it is down at 16 and up again at 18.
  const dips = spans.map(({ a, b }) => `L${a} 6L${a + 6} 22L${Math.max(a + 6, b - 6)} 22L${b} 6`);
  const line = `M-9 6${dips.join('')}L${width + 9} 6`;
  return drawn({
    key: 'duck',
    look: from + line,
    // The path is set only here, so `look` contains it: a changed line gets a new picture.
    make: () => pathPicture('tl-duck', width, 30, line),
    update: (picture) => setVars(picture, { left: `${from}px`, width: `${width}px` }),
  });
}
