// Format, length, quality and sound of the clip, as far as its model offers them.
import { videoModel } from '../../../shared/video/video-draft.ts';
import type { VideoCatalogModel } from '../../../shared/video/video-jobs.ts';
import { videoScenePlan } from '../../../shared/video/video-orders.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { soundLine, soundPick, soundSeg } from '../../media-kit/widgets.ts';
import { VTL_LENGTHS, vtlLenLabel } from '../../timeline/index.ts';
import { binLine, binOnOff } from '../properties/rows.ts';
import type { VideoHost } from '../video-state.ts';
import { fixedValue, setDraft } from './draft.ts';

/**
 * Builds the rows of settings from the catalogue entry of the chosen model: where it offers
 * several values there is a control, where it leaves no choice a fixed text. Controls write
 * through `setDraft` and the panel is redrawn. The field for exclusions is the exception, as it
 * saves without repainting.
 */
const NEGATIVE_MAX = 500;

/**
 * Two draft fields share this one picker: `duration` is the length of a single clip, `length` that
 * of a longer film made in scenes, with 0 for none.
 */
function lengthRow(host: VideoHost, { durations, longOnly1080 }: VideoCatalogModel): HTMLElement {
  const { draft } = host.film;
  const plan = videoScenePlan(host.film);
  const max = Math.max(...durations);
  // Longer lengths are added only above the model's own maximum: durations 5 and 10 with extra
  // lengths 10 and 30 give 5, 10, 30, without a second 10.
  const lengths = [...durations, ...VTL_LENGTHS.filter((length) => length > max)];
  // A length within the maximum also resets `length` to 0, or the longer choice made before would
  // stay in the draft beside it.
  const pick = (length: number) =>
    setDraft(host, length > max ? { length } : { duration: length, length: 0 });
  const limit = longOnly1080 ? t('mvideo.longOnly', { n: longOnly1080 }) : t('mvideo.lengthHint', { max });
  // With a scene plan the picker shows the long length, and the hint explains the scenes in place
  // of the model's limit.
  const picker = soundPick(host.studio, lengths, plan ? draft.length : draft.duration, vtlLenLabel, pick);
  return soundLine(t('mvideo.length'), picker, plan ? t('mvideo.scenesHint', plan) : limit);
}

function excludeRow(host: VideoHost): HTMLElement {
  const { draft } = host.film;
  const field = Object.assign(el('input', ''), { value: draft.negative, maxLength: NEGATIVE_MAX });
  Object.assign(field, { placeholder: t('mvideo.excludePh'), spellcheck: false });
  // Writes straight to the draft, as a repaint at each letter would replace the field being typed
  // in.
  field.addEventListener('input', () => {
    draft.negative = field.value;
    host.videoSavePrefs();
  });
  return binLine('mvideo.exclude', el('span', 'field', field), 'mvideo.excludeHint');
}

export function videoMoreBody(host: VideoHost): HTMLElement {
  const { draft } = host.film;
  const model = videoModel(host.film);
  // The caller puts the result into a card, so an unknown model still yields an element, an empty
  // one.
  if (!model) return el('div', '');
  // A list of one value, or none, is no choice and is shown as `otherwise`.
  const choice = (field: 'ratio' | 'resolution', values: readonly string[], otherwise: string) =>
    values.length > 1
      ? soundSeg(values, draft[field], String, (value) => setDraft(host, { [field]: value }))
      : fixedValue(otherwise);
  // From a photo the ratio is never offered, whatever the model lists.
  const ratio =
    draft.from === 'photo'
      ? fixedValue(t('mvideo.ratioPhoto'))
      : choice('ratio', model.ratios, t('mvideo.ratioFixed'));
  // Only 'toggle' gives a switch; 'always' and everything else differ just in the text.
  const sound =
    model.audio === 'toggle'
      ? binLine(
          'mvideo.sound',
          binOnOff(draft.audio, (audio) => setDraft(host, { audio })),
          'mvideo.soundHint',
        )
      : binLine(
          'mvideo.sound',
          fixedValue(t(model.audio === 'always' ? 'mvideo.soundAlways' : 'mvideo.soundNone')),
        );
  return el(
    'div',
    '',
    binLine('mvideo.ratio', ratio),
    lengthRow(host, model),
    binLine('mvideo.quality', choice('resolution', Object.keys(model.res), draft.resolution)),
    sound,
    model.negative ? excludeRow(host) : '',
  );
}
