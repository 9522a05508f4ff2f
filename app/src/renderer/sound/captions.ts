// What the list and the cards say of a file, a job and a run.

import type { SoundItem, SoundItemMeta } from '../../shared/media/sound.ts';
import { shortened } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { waitText } from '../media-kit/progress.ts';
import { lengthTime, soundTime } from '../media-kit/sound-wav.ts';
import { speakerOf } from '../media-kit/speaker.ts';
import { SOUND_FEMALE, SOUND_MALE } from './catalogues.ts';
import type { SoundOrder, SoundRun } from './sound-state.ts';

const LINE_MAX = 140;
/**
 * A field that isn't listed here is expected to be text. A new field of another type must be
 * added, or checkedItem silently drops it.
 */
const NOT_TEXT: Readonly<Record<string, string>> = { duration: 'number', own: 'boolean', loop: 'boolean' };

/** The index lies in the project, where anybody may have edited it: a field of the wrong kind counts as missing. */
export const checkedItem = (item: SoundItem): SoundItem => ({
  ...item,
  meta: Object.fromEntries(
    Object.entries(item.meta ?? {}).filter(
      ([field, value]) => typeof value === (NOT_TEXT[field] ?? 'string'),
    ),
  ),
});

/**
 * Empty parts leave no stray separator: 'a', '' and 'b' give 'a · b'. A 0 is dropped as well.
 */
const joined = (...parts: unknown[]): string => parts.filter(Boolean).join(' · ');

/**
 * Without a title, only the last extension is cut: 'take.one.mp3' becomes 'take.one'.
 */
export const soundTitleOf = ({ name, meta }: SoundItem): string => meta.title || name.replace(/\.[^.]+$/, '');

export const lengthOf = ({ meta }: SoundItem): string => (meta.duration ? lengthTime(meta.duration) : '');

/**
 * 45 is worded in seconds, while 60 and above are shown as a time.
 */
export const lengthLabel = (seconds: number): string =>
  seconds < 60 ? t('msound.sec', { n: seconds }) : t('msound.len.min', { time: soundTime(seconds) });

/** Which of the four covers a file has. */
export const coverOf = (name: string): number =>
  [...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % 4;

/**
 * The kinds with words of their own are settled first. Everything else is described by its voice,
 * and gives an empty string if it has none.
 */
function whatItIs(meta: SoundItemMeta): string {
  const { kind, voice, loop, mode, male, female } = meta;
  if (kind === 'speech') return speakerOf(meta) || t('msound.kind.speech');
  if (kind === 'sfx') return t('msound.kind.sfx') + (loop ? `, ${t('msound.kind.loop')}` : '');
  if (kind === 'import' || kind === 'stems' || kind === 'record') return t(`msound.kind.${kind}`);
  // An edit with no recorded mode is worded as a change of words.
  if (kind === 'edit') return t(`msound.edited.${mode || 'words'}`);
  if (!voice) return '';
  // An older song may carry a range that is no longer offered.
  const range =
    voice === 'male'
      ? SOUND_MALE.find((key) => key === male)
      : voice === 'female' && SOUND_FEMALE.find((key) => key === female);
  // A male voice with tenor adds the words of msound.male.tenor. A range outside the lists, or a
  // voice such as duet, adds nothing.
  return t(`msound.voice.${voice}`) + (range ? `, ${t(`msound.${voice}.${range}`)}` : '');
}

/**
 * Only the first word of the model's name is kept, so 'Name 2.6' shows as 'Name'.
 */
export const soundMetaLine = (item: SoundItem): string =>
  joined(whatItIs(item.meta), lengthOf(item), item.meta.model?.split(' ')[0]);

function jobWords(job: SoundOrder): string {
  if (job.kind === 'speech') return joined(t('msound.kind.speech'), job.title, job.text);
  if (job.kind === 'sfx') return joined(t('msound.kind.sfx'), job.title, job.prompt);
  if (job.kind === 'stems') return t('msound.edit.stems');
  // The intro mode is what editOrder makes of the music button for a selection at the very start,
  // so it borrows that button's words.
  if (job.kind === 'edit') return t(`msound.edit.${job.mode === 'intro' ? 'music' : job.mode}`);
  // Without a title, the first line of the lyrics that is neither blank nor opened by a bracket
  // stands in: '[Verse]', an empty line and 'Hello' give 'Hello'.
  return joined(job.title || job.lyrics?.split('\n').find((line) => /^\s*[^[\s]/.test(line)), job.style);
}

export function soundJobLine(job: SoundOrder): string {
  // Line breaks and runs of spaces shrink to one space before the cut, so they don't use up the
  // limit.
  const line = jobWords(job).replace(/\s+/g, ' ').trim();
  return shortened(line, LINE_MAX);
}

/**
 * A text from waitText takes precedence. Otherwise an upload is named by its stage and other work
 * by its kind, and the time is left out while it is 0.
 */
export const soundRunText = (run: SoundRun): string =>
  waitText(run) ||
  joined(
    t(`msound.run.${run.stage === 'upload' ? run.stage : run.job.kind}`),
    run.sec > 0 && soundTime(run.sec),
  );
