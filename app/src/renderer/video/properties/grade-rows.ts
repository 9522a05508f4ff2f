// Tint, tone curve, LUT, crop, blend mode and chroma key.
import { cutFind } from '../../../shared/montage/lanes.ts';
import type { ClipFx, Selection } from '../../../shared/montage/record.ts';
import { vtlSame } from '../../../shared/montage/selection.ts';
import { gradeParseCube, VIDEO_BLENDS, VIDEO_CROP_MAX } from '../../../shared/video/video-grade.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { soundPick } from '../../media-kit/widgets.ts';
import type { VideoHost } from '../video-state.ts';
import { progPickMode } from './eyedropper.ts';
import { fxSlider, LEVEL, type Picture } from './picture-rows.ts';
import {
  binButton,
  binColorField,
  binLine,
  binSec,
  binSwitch,
  changeOf,
  percent,
  say,
  signed,
} from './rows.ts';

/**
 * The entry of the LUT list that starts an import. Picking it runs addLut, and the sign itself is
 * not written to the clip.
 */
const GRADE_LUT_ADD = '+';
/**
 * What the key holds when its switch goes on. `sim` and `soft` are also the rest values of their
 * sliders, so a fresh key marks neither slider as set.
 */
const FIRST_KEY = { color: '#00ff00', sim: 25, soft: 10 };

/**
 * Merges only the top level of `fx`: a nested record such as `key` is replaced whole, so a caller
 * that changes one part of it spreads the rest.
 */
export const setFx = (host: VideoHost, { fx }: Picture, fields: Partial<ClipFx>): void =>
  changeOf(host)(() => Object.assign(fx, fields));

async function addLut(host: VideoHost, sel: Selection): Promise<void> {
  const { film } = host;
  const added = await sundrel().videoLutImport(film.studio);
  // Cancelling the dialog stays silent; any other failure is told.
  if (!added.ok) return void (added.canceled || say(host, t('mvideo.gr.lutBad')));
  // Several files may come, but only the first goes onto the clip. With none, the empty name leads
  // to the message below.
  const [lut = ''] = added.items;
  const [listed, file] = await Promise.all([
    sundrel().videoLuts(film.studio),
    sundrel().videoLutText(film.studio, lut),
  ]);
  // The section may have closed during the calls; nothing is written then.
  if (!host.live()) return;
  if (listed.ok) film.luts = listed.items;
  // A file that came again under its name is read anew.
  for (const name of added.items) film.lutCache?.delete(name);
  // Looked up only after the waiting, since the film may have changed meanwhile. When nothing with
  // `fx` is found, the LUT just stays in the list.
  const clip = cutFind(film, sel);
  // With a file that holds no table the film could not be built.
  if (!lut || (file.ok && !gradeParseCube(file.text))) say(host, t('mvideo.gr.lutBad'));
  else if (clip && 'fx' in clip) setFx(host, clip, { lut });
  // Needed even when the clip already had this name: the record is the same then, and only the
  // dropped cache entry differs.
  host.progShow();
}

function binLutPick(host: VideoHost, sel: Selection, clip: Picture): HTMLElement {
  // The clip's own LUT stays a choice when the list lacks it, and the Set drops it when listed
  // twice. With a.cube listed and b.cube on the clip, the choices are none, a.cube, b.cube and the
  // import.
  const names = [...new Set(['', ...host.film.luts, clip.fx.lut, GRADE_LUT_ADD])];
  const label = (name: string) =>
    name === GRADE_LUT_ADD ? t('mvideo.gr.lutAdd') : name.replace(/\.cube$/i, '') || t('mvideo.fx.no');
  const pick = (lut: string) => (lut === GRADE_LUT_ADD ? addLut(host, sel) : setFx(host, clip, { lut }));
  const row = binLine(
    'mvideo.gr.lut',
    soundPick(host.studio, names, clip.fx.lut, label, pick),
    'mvideo.gr.lutHint',
  );
  if (clip.fx.lut) row.dataset.set = label(clip.fx.lut);
  return row;
}

export function binGradeBlend(host: VideoHost, clip: Picture): HTMLElement {
  // The empty mode is the normal one, and needs a name for its dictionary key.
  const label = (mode: string) => t(`mvideo.gr.blend.${mode || 'normal'}`);
  const picker = soundPick(host.studio, VIDEO_BLENDS, clip.fx.blend, label, (blend) =>
    setFx(host, clip, { blend }),
  );
  const row = binLine('mvideo.gr.blend', picker, 'mvideo.gr.blendHint');
  if (clip.fx.blend) row.dataset.set = label(clip.fx.blend);
  return row;
}

function binGradeKey(host: VideoHost, sel: Selection, clip: Picture): HTMLElement[] {
  const { film } = host;
  const { key } = clip.fx;
  // A copy, because the sliders below write into the clip's key in place and would otherwise
  // change the defaults for later clips.
  const toggle = binSwitch('mvideo.gr.keyOn', !!key, (on) =>
    setFx(host, clip, { key: on ? { ...FIRST_KEY } : null }),
  );
  if (!key) return [toggle];
  toggle.dataset.set = key.color;
  // The film remembers which selection waits for a colour, so a second press of the button on the
  // same clip ends the waiting.
  const isWaiting = vtlSame(film.pickKey, sel);
  const wait = () => {
    film.pickKey = isWaiting ? null : sel;
    progPickMode(host);
    host.videoPaintSide();
  };
  const pick = binButton(isWaiting ? 'mvideo.gr.pickNow' : 'mvideo.gr.pick', wait, 'mvideo.gr.pickHint');
  pick.ariaPressed = String(isWaiting);
  const field = binColorField(t('mvideo.gr.keyColor'), key.color, (color) =>
    setFx(host, clip, { key: { ...key, color } }),
  );
  return [
    toggle,
    binLine('mvideo.gr.keyColor', el('span', 'bin-pair', field, pick)),
    fxSlider(host, 'mvideo.gr.sim', { min: 1, max: 60, def: FIRST_KEY.sim }, key, 'sim', percent),
    fxSlider(host, 'mvideo.gr.soft', { max: 50, def: FIRST_KEY.soft }, key, 'soft', percent),
  ];
}

export function binGrade(host: VideoHost, sel: Selection, clip: Picture): HTMLElement[] {
  const { fx } = clip;
  // Without `min` a side starts at 0, which is also the value that counts as not set.
  const crop = { max: VIDEO_CROP_MAX };
  return [
    fxSlider(host, 'mvideo.gr.tint', LEVEL, fx, 'tint', signed),
    binSec('mvideo.gr.curve'),
    ...(['s', 'm', 'h'] as const).map((k) =>
      fxSlider(host, `mvideo.gr.curve.${k}`, LEVEL, fx.curve, k, signed),
    ),
    binLutPick(host, sel, clip),
    binSec('mvideo.gr.crop'),
    ...(['l', 'r', 't', 'b'] as const).map((k) =>
      fxSlider(host, `mvideo.gr.crop.${k}`, crop, fx.crop, k, percent),
    ),
    binSec('mvideo.gr.key'),
    ...binGradeKey(host, sel, clip),
  ];
}
