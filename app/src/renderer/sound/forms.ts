// The three forms of the board, made from what was stored or from an agent's draft. What doesn't fit takes its default.
import type { SfxJob, SongJob, SpeechJob } from '../../shared/media/sound.ts';
import { recordOf, textOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { listed } from '../media/media-state.ts';
import {
  AS_THE_FILM,
  SOUND_FEMALE,
  SOUND_LENGTHS,
  SOUND_MALE,
  SOUND_MODEL_DEFAULT,
  SOUND_TABS,
  SOUND_VARIANTS,
  SOUND_VOICE_TABS,
  SOUND_VOICES,
  type SoundTab,
  TEXT_MAX,
} from './catalogues.ts';

/**
 * Both `soundPrefs` and `soundSavePrefs` go by this key. Under a new one the forms saved so far
 * would not be found.
 */
const SOUND_PREFS_KEY = 'vnt.soundPrefs';

type Form<Job> = { -readonly [Field in Exclude<keyof Job, 'kind' | 'draft'>]: Job[Field] };
/**
 * `mode`, `at` and `until` come with the order for an edit, so the form has no field for them.
 */
type SongForm = Form<Omit<SongJob, 'song' | 'mode' | 'at' | 'until'>>;
type SpeechForm = Form<SpeechJob>;
type SfxForm = Form<SfxJob>;

/**
 * The forms can't be swapped for others, but their fields can be written: an agent's draft is
 * copied into the same objects.
 */
export interface SoundPrefs {
  /** Of the list, and of the board's left column. */
  tab: SoundTab;
  vtab: (typeof SOUND_VOICE_TABS)[number];
  readonly draft: SongForm;
  readonly speech: SpeechForm;
  readonly sfx: SfxForm;
}

const cut = (value: unknown, max: number): string => textOf(value).slice(0, max);
/**
 * `Number.isFinite` converts nothing, so the text '9' gives 0, as do NaN and Infinity. Callers
 * that add `|| 5` or `|| 1` therefore treat a real 0 like a missing value; `pitch` keeps it.
 */
const numberOf = (value: unknown): number => (Number.isFinite(value) ? Number(value) : 0);

/**
 * Out of range means 50, not the nearest end: 101 and 50.5 both become 50, while 0 and 100 stay.
 */
const soundPct = (value: unknown): number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 100 ? Number(value) : 50;

/**
 * Picks its own fields and ignores the rest, so it can be given a whole stored record, a job or
 * null. `model` only has to be some text; the choices passed through `listed` have to be in their
 * lists.
 */
export function songForm(given: unknown): SongForm {
  const raw = recordOf(given);
  return {
    model: textOf(raw.model) || SOUND_MODEL_DEFAULT,
    voice: listed(SOUND_VOICES, raw.voice, 'male'),
    male: listed(SOUND_MALE, raw.male, 'baritone'),
    female: listed(SOUND_FEMALE, raw.female, 'mezzo'),
    style: cut(raw.style, TEXT_MAX.style),
    lyrics: cut(raw.lyrics, TEXT_MAX.lyrics),
    exclude: cut(raw.exclude, TEXT_MAX.exclude),
    title: cut(raw.title, TEXT_MAX.title),
    length: listed([AS_THE_FILM, ...SOUND_LENGTHS], raw.length, 0),
    mood: cut(raw.mood, 20),
    genre: cut(raw.genre, 40),
    lang: cut(raw.lang, 20),
    tempo: cut(raw.tempo, 20),
    ref: cut(raw.ref, 120),
    variants: listed(SOUND_VARIANTS, raw.variants, 1),
    weirdness: soundPct(raw.weirdness),
    influence: soundPct(raw.influence),
  };
}

/**
 * The choices here are cut to a length but not compared with a list, so an unknown emotion or
 * accent stays. `own` needs a real true; 1 counts as false.
 */
export function speechForm(given: unknown): SpeechForm {
  const raw = recordOf(given);
  return {
    model: cut(raw.model, 40) || 'speech-turbo',
    text: cut(raw.text, TEXT_MAX.text),
    /** Without one the column takes the first that it offers. */
    voice: cut(raw.voice, 60),
    emotion: cut(raw.emotion, 20) || 'neutral',
    speed: numberOf(raw.speed) || 1,
    pitch: numberOf(raw.pitch),
    title: cut(raw.title, TEXT_MAX.title),
    own: raw.own === true,
    gender: raw.gender === 'female' ? 'female' : 'male',
    lang: cut(raw.lang, 20),
    stability: cut(raw.stability, 10) || 'normal',
    age: cut(raw.age, 10) || 'young',
    tone: cut(raw.tone, 10) || 'mid',
    accent: cut(raw.accent, 12) || 'none',
  };
}

export function sfxForm(given: unknown): SfxForm {
  const raw = recordOf(given);
  return {
    model: cut(raw.model, 40) || 'eleven-sfx',
    prompt: cut(raw.prompt, TEXT_MAX.prompt),
    duration: numberOf(raw.duration) || 5,
    loop: raw.loop === true,
    influence: soundPct(raw.influence),
    exclude: cut(raw.exclude, TEXT_MAX.exclude),
    title: cut(raw.title, TEXT_MAX.title),
  };
}

/**
 * The song's fields lie at the top of the record, next to `tab` and `vtab`, while speech and
 * effects have a record each. That is why `songForm` gets all of `stored`.
 */
export function soundPrefs(): SoundPrefs {
  const stored = readStoredRecord(SOUND_PREFS_KEY);
  return {
    tab: listed(SOUND_TABS, stored.tab, 'songs'),
    vtab: listed(SOUND_VOICE_TABS, stored.vtab, 'speech'),
    draft: songForm(stored),
    speech: speechForm(stored.speech),
    sfx: sfxForm(stored.sfx),
  };
}

/**
 * Has to write the layout that `soundPrefs` reads. Put under a `draft` key, the song's fields
 * would come back as defaults.
 */
export function soundSavePrefs({ draft, tab, vtab, speech, sfx }: SoundPrefs): void {
  writeStored(SOUND_PREFS_KEY, JSON.stringify({ ...draft, tab, vtab, speech, sfx }));
}
