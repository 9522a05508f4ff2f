// The row under the monitor's frame.
import { cutLayout, type Layout } from '../../../shared/montage/layout.ts';
import { CUT_RATIOS } from '../../../shared/montage/limits.ts';
import { progCode } from '../../../shared/montage/timecode.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { mediaMenu, mediaMenuItem, soundAlignRight } from '../../media-kit/menu.ts';
import { soundDropBtn } from '../../media-kit/widgets.ts';
import { VTL_ICON, vtlEdit, vtlGo } from '../../timeline/index.ts';
import { vidMeterEl, vidMeterPaint } from '../video-meter.ts';
import type { VideoHost } from '../video-state.ts';
import type { ProgramEls } from './elements.ts';

/**
 * The names do more than pick a drawing: `setFace` writes them to `data-act` and looks up the
 * label as `mvideo.prog.` plus the name. Renaming one changes all three.
 */
export const PROG_ICON = {
  start: ['M6 6v12M18 6.5v11L9.5 12z'],
  frameBack: ['M14 7l-5 5 5 5'],
  play: VTL_ICON.play,
  pause: VTL_ICON.pause,
  frameFwd: ['M10 7l5 5-5 5'],
  end: ['M18 6v12M6 6.5v11l8.5-5.5z'],
  full: ['M4.5 9V4.5H9M15 4.5h4.5V9M19.5 15v4.5H15M9 19.5H4.5V15'],
} as const;

function setFace(control: HTMLElement, name: keyof typeof PROG_ICON): HTMLElement {
  // `data-act` remembers which face is on, so repainting with an unchanged state leaves the icon
  // and label alone. A new button has no `data-act` and always gets its face.
  if (control.dataset.act === name) return control;
  control.dataset.act = name;
  control.replaceChildren(svgIcon(PROG_ICON[name]));
  return named(control, t(`mvideo.prog.${name}`));
}

function ratioMenu(host: VideoHost, anchor: HTMLElement): void {
  const fill = (menu: HTMLElement, close: () => void) => {
    // Returns the handler for one ratio. The menu closes before the edit, and the change to the
    // cut goes through `vtlEdit` instead of being written directly.
    const pick = (ratio: string) => () => {
      close();
      vtlEdit(host, () => Object.assign(host.film.cut, { ratio, ratioSet: true }));
    };
    menu.append(
      ...CUT_RATIOS.map((ratio) => mediaMenuItem(ratio, '', ratio === host.film.cut.ratio, pick(ratio))),
    );
  };
  soundAlignRight(host.studio, anchor, mediaMenu(host.studio, anchor, fill));
}

/**
 * Builds the row once and hands back the parts that change; `paintBar` fills them in later. Until
 * then the timecode and total are empty.
 */
export function progBar(host: VideoHost, frame: HTMLElement): ProgramEls['bar'] {
  const { film } = host;
  const control = (name: keyof typeof PROG_ICON, press: () => void) =>
    setFace(button('iconbtn', press), name);
  // Takes a function and not a number, because the playhead, frame rate and film length must be
  // read at the press, not when the bar is built. At 25 frames a second and T = 2, the step
  // forward asks for 2.04.
  const seeker = (name: keyof typeof PROG_ICON, second: () => number) =>
    control(name, () => vtlGo(host, second()));
  // Shuttling counts as playing here, so one press stops either. `paintBar` picks the icon by the
  // same condition; the two must stay alike, or the button would show one thing and do another.
  const play = control('play', () =>
    film.prog.playing || film.prog.shuttle ? host.progPause() : host.progPlay(),
  );
  play.classList.add('active');
  const code = el('output', '');
  const total = el('span', '');
  const meter = vidMeterEl();
  // An `output` element is a live region by default, and a screen reader would try to read out the
  // running timecode.
  code.ariaLive = 'off';
  const ratio = soundDropBtn('quiet', '', t('mvideo.prog.formatHint'), (anchor) => ratioMenu(host, anchor));
  // The end button aims one frame before the total, where the last frame begins: a film of 10
  // seconds at 25 frames a second goes to 9.96.
  const transport = [
    seeker('start', () => 0),
    seeker('frameBack', () => film.prog.T - 1 / film.cut.fps),
    play,
    seeker('frameFwd', () => film.prog.T + 1 / film.cut.fps),
    seeker('end', () => cutLayout(film).total - 1 / film.cut.fps),
  ];
  // The frame's parent is looked up at the press, since the frame may not be attached yet when the
  // bar is built. A refused request is ignored.
  const full = control('full', () => void frame.parentElement?.requestFullscreen().catch(() => {}));
  const groups = [[el('span', 'timecode', code, total)], transport, [meter, ratio, full]];
  const box = el('div', 'toolbar centred vid-bar', ...groups.map((group) => el('div', '', ...group)));
  return { box, code, total, play, meter, ratio };
}

/**
 * Writes only a text that differs, which spares the page needless changes when the bar is painted
 * often. Null is allowed because a button may have no first child.
 */
function setText(element: Element | null, text: string): void {
  if (element && element.textContent !== text) element.textContent = text;
}

export function paintBar({ film }: VideoHost, bar: ProgramEls['bar'], layout: Layout): void {
  setText(bar.code, progCode(film.prog.T, film.cut.fps));
  setText(bar.total, ` / ${progCode(layout.total, film.cut.fps)}`);
  // Only the button's first child gets the ratio, so whatever else the button holds stays in
  // place.
  setText(bar.ratio.firstElementChild, film.cut.ratio);
  setFace(bar.play, film.prog.playing || film.prog.shuttle ? 'pause' : 'play');
  vidMeterPaint(bar.meter, film.prog.playing);
}
