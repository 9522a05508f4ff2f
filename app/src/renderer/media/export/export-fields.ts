// The body of the export window: the platforms on the left, the settings on the right.
import {
  EXPORT_FITS,
  EXPORT_FORMATS,
  EXPORT_QUALITY,
  EXPORT_SIDE_MAX,
} from '../../../shared/video/video-library.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { numberInput } from '../../base/number-input.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { soundLine, soundPick, soundSeg, soundSwitch } from '../../media-kit/widgets.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { customSide, EXPORT_FPS, EXPORT_PRESETS, EXPORT_RES, PLATFORMS, SIDE_MIN } from './export-choices.ts';
import type { ExportRecord } from './export-record.ts';

/**
 * Length in pixels of the longer side of the little shape that shows a preset's proportions.
 */
const SHAPE_PX = 26;

/** Changes the record and repaints; with `keepsFields` only the foot, so that a field that is being left stays. */
export type SetChoice = (change: Partial<ExportRecord>, keepsFields?: boolean) => void;

const note = (text: string) => el('p', 'side-note export-note', text);

export function exportPlatforms({ preset: chosen, info, cw, ch }: ExportRecord, set: SetChoice): HTMLElement {
  const rows = EXPORT_PRESETS.map((preset) => {
    // Only platforms have a ratio; for the custom and the source frame it is undefined, and the
    // lines below tell them apart by that.
    const [w, h, ratio] = PLATFORMS[preset] ?? (preset === 'custom' ? [cw, ch] : [info.width, info.height]);
    const size = w ? `${w}×${h}` : '';
    const line = preset === 'custom' ? t('mexport.customSub') : ratio ? `${ratio} · ${size}` : size;
    const shape = el('i', '');
    // The 1 keeps an unknown size from dividing by zero. A frame of 1080 × 1920 is drawn as 14.6 ×
    // 26, one of 0 × 0 as a square of 26.
    const k = SHAPE_PX / Math.max(w, h, 1);
    Object.assign(shape.style, { width: `${(w || 1) * k}px`, height: `${(h || 1) * k}px` });
    const words = [el('span', 'cut', t(`mexport.p.${preset}`)), el('span', 'side-note cut', line)];
    // The file has the size that its platform names, until another resolution is chosen.
    const own = ratio && Object.keys(EXPORT_RES).find((res) => EXPORT_RES[res] === Math.min(w, h));
    // Choosing `telegram`, with a short side of 720, also sets `720p`; the other platforms set
    // `1080p`. The source and custom presets leave the resolution as it was.
    const choose = () => set({ preset, ...(own && { res: own }) });
    const row = button('tool export-platform', choose, shape, ...words);
    row.ariaPressed = String(preset === chosen);
    return focusKey(row, preset);
  });
  return el('div', 'export-platforms', el('div', 'list-title', t('mexport.where')), ...rows);
}

/**
 * The custom preset gets two fields, a platform the choice of resolution. Sound has no frame and
 * the source keeps its own, so both get nothing.
 */
function sizeFields(record: ExportRecord, set: SetChoice): (HTMLElement | '')[] {
  const { tab, preset, res, info } = record;
  if (tab === 'audio' || preset === 'source') return [];
  if (preset === 'custom') {
    const side = (key: 'cw' | 'ch') => {
      const input = numberInput({ min: SIDE_MIN, max: EXPORT_SIDE_MAX, step: 2 });
      input.value = String(record[key]);
      input.addEventListener('change', () => {
        // `true` leaves the fields standing: the change event comes as a field is being left, and
        // rebuilding them would take away the one the person is going to.
        set({ [key]: customSide(input.valueAsNumber) }, true);
        // Shows what was really taken, such as 16 for a typed 5. This relies on `set` having
        // changed this same record by the time it returns.
        input.value = String(record[key]);
      });
      return el('label', 'field num', focusKey(input, key));
    };
    return [soundLine(t('mexport.size'), el('span', 'export-pair', side('cw'), '×', side('ch')))];
  }
  const have = Math.min(info.width, info.height) || 0;
  // Warns only when the resolution exceeds the film's short side by more than a tenth: for 720 the
  // bound is 792, so `1080p` warns and `720p` doesn't. An unknown size gives no warning.
  const isStretched = have > 0 && (EXPORT_RES[res] ?? 0) > have * 1.1;
  const choice = soundSeg(
    Object.keys(EXPORT_RES),
    res,
    (key) => key.replace('k', 'K'),
    (picked) => set({ res: picked }),
  );
  const warning = t(tab === 'video' ? 'mexport.upNote' : 'mexport.upNotePhoto', { have: `${have}p` });
  return [soundLine(t('mexport.res'), choice), isStretched ? note(warning) : ''];
}

function destField({ dest }: ExportRecord, set: SetChoice): HTMLElement {
  const change = async () => {
    const picked = await answerOf(() => sundrel().exportPickDir(dest));
    // If no folder comes back, the old destination stays.
    if (picked?.ok) set({ dest: picked.dir });
  };
  // Only the last four parts are shown, split at either kind of slash; the tooltip has the full
  // path.
  const path = el('span', 'side-note', dest.split(/[/\\]/).filter(Boolean).slice(-4).join(' / '));
  path.title = dest;
  return soundLine(
    t('mexport.dest'),
    el('span', 'export-pair', path, button('btn small', change, t('mexport.change'))),
  );
}

/**
 * Lists the settings for the current tab. A setting that doesn't apply leaves an empty string in
 * its place, so the result isn't made up of elements alone.
 */
export function exportSettings(
  studio: StudioState,
  record: ExportRecord,
  set: SetChoice,
): (HTMLElement | '')[] {
  const { tab, info, format } = record;
  // One line with a pick list. `words` names the family of texts for the keys; when it is empty,
  // as for fps, the key itself is shown.
  const drop = <Key extends string | number>(
    name: string,
    keys: readonly Key[],
    on: Key,
    words: string,
    pick: (key: Key) => void,
  ) => {
    const made = soundPick(
      studio,
      keys,
      on,
      (key) => (words ? t(`mexport.${words}.${key}`) : String(key)),
      pick,
    );
    // A list with a single entry offers no choice, as with subtitles when the film has none.
    made.disabled = keys.length < 2;
    return soundLine(t(`mexport.${name}`), focusKey(made, name));
  };
  // Without subtitles or sound in the film, the controls show `none` and off, but the record keeps
  // the person's choice. A GIF gets no sound switch, in line with `exportBytes`, which counts no
  // sound for it.
  const videoOnly = () =>
    [
      drop(
        'subs',
        info.srt ? (['none', 'burn'] as const) : (['none'] as const),
        info.srt ? record.subs : 'none',
        'subs',
        (subs) => set({ subs }),
      ),
      info.srt ? '' : note(t(info.srtFile ? 'mexport.subsNoFilter' : 'mexport.subsNone')),
      format.video === 'gif'
        ? ''
        : soundLine(
            t('mexport.withSound'),
            soundSwitch(record.audio && info.audio, (audio) => set({ audio }), !info.audio),
          ),
    ] as const;
  // The moment of the film that a photo is taken from. The line is used only on the photo tab, and
  // only if the film lasts at least 0.1 seconds.
  const frame = el('span', '', t('mexport.frameAt', { time: soundTime(record.src.at) }));
  return [
    ...sizeFields(record, set),
    tab === 'video' ? drop('fps', EXPORT_FPS, record.fps, '', (fps) => set({ fps })) : '',
    drop('quality', EXPORT_QUALITY, record.quality, 'q', (quality) => set({ quality })),
    drop<string>('format', EXPORT_FORMATS[tab], format[tab], 'f', (type) =>
      set({ format: { ...format, [tab]: type } }),
    ),
    tab === 'audio' ? '' : drop('fit', EXPORT_FITS, record.fit, 'fit', (fit) => set({ fit })),
    ...(tab === 'video' ? videoOnly() : []),
    tab === 'photo' && info.duration >= 0.1 ? soundLine(t('mexport.frame'), frame) : '',
    destField(record, set),
  ];
}
