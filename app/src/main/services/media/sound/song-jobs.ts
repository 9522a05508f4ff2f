// Songs, their edits and their stems: a clean job, its price before the run, and what windows and agents learn of the models.
import { basename } from 'node:path';
import tables from '../../../../../data/media/songs.json' with { type: 'json' };
import { AUDIO_RE } from '../../../../shared/media/names.ts';
import type { Quote } from '../../../../shared/media/runs.ts';
import type { SongCatalogModel, SongJob, SoundJob } from '../../../../shared/media/sound.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { money, num, str } from '../media-util.ts';
import { EXCLUDE_MAX, keyOf, numberIn, TITLE_MAX, wordOf } from './job-fields.ts';
import { isVoiceJob, isVoiceKind, normalizeVoiceJob, quoteVoice, voiceModelOf } from './media-voice.ts';

/**
 * One shape for the song models and for the cover, edit and stems rows, so that price and request
 * can treat them alike. A row is priced either by `price` or by `perMinute`.
 */
interface SongModel {
  /** Picks the request's body. */
  readonly kind?: string;
  readonly model: string;
  readonly label: string;
  /** Of one song; of one task with two songs at Suno. */
  readonly price?: number;
  /**
   * Wins over `price` where a row has it. Started minutes count in full.
   */
  readonly perMinute?: number;
  /** Needs lyrics, and has no switch for an instrumental. */
  readonly lite?: boolean;
  /**
   * Keeps the singer's gender out of a Mureka request.
   */
  readonly noGender?: boolean;
}

const SONG_MODELS: Readonly<Record<string, SongModel & { vendor: string; best: string }>> = tables.models;
const MODEL_DEFAULT = 'minimax-2.6';
const LEN_MIN = 10;
const LEN_MAX = 600;
/** What a price by the minute assumes for a song without a length. */
export const LEN_DEFAULT = 180;
const VARIANTS_MAX = 4;
const STYLE_MAX = 1500;
const LYRICS_MAX = 5000;

/**
 * Takes anything and returns a whole job: unknown words fall back to a default, and texts are cut
 * to their limits. Voice kinds are handed on first, since the last fallback would turn them into
 * songs.
 */
export function normalizeSong(given: unknown): SoundJob {
  const raw = recordOf(given);
  if (isVoiceKind(raw.kind)) return normalizeVoiceJob(raw);
  // Zero means that no length was asked for, and it must survive the bounds of 10 to 600 below.
  // Rounding comes first, so 0.4 counts as no length too.
  const length = Math.round(num(raw.length));
  // A missing or null value becomes 50 before it is read as a number. At 50 songPrompt says
  // nothing about it.
  const percent = (value: unknown) => Math.round(numberIn(value ?? 50, 0, 100, 50));
  // An empty style falls back to the prompt. `ref` and `song` are cut to bare file names, so
  // "a/b.mp3" becomes "b.mp3", and a `ref` without an audio ending is dropped.
  return {
    kind: wordOf(['edit', 'stems'], raw.kind, 'song'),
    model: keyOf(SONG_MODELS, raw.model, MODEL_DEFAULT),
    style: str(raw.style, STYLE_MAX) || str(raw.prompt, STYLE_MAX),
    lyrics: str(raw.lyrics, LYRICS_MAX),
    voice: wordOf(['none', 'female', 'duet'], raw.voice, 'male'),
    male: keyOf(tables.timbre.male, raw.male, 'baritone'),
    female: keyOf(tables.timbre.female, raw.female, 'mezzo'),
    exclude: str(raw.exclude, EXCLUDE_MAX),
    length: length === 0 ? 0 : numberIn(length, LEN_MIN, LEN_MAX, 0),
    mood: keyOf(tables.moods, raw.mood, ''),
    genre: keyOf(tables.genres, raw.genre, ''),
    tempo: keyOf(tables.tempos, raw.tempo, ''),
    lang: wordOf(tables.langs, raw.lang, ''),
    variants: Math.round(numberIn(raw.variants, 1, VARIANTS_MAX, 1)),
    ref: AUDIO_RE.test(textOf(raw.ref)) ? basename(textOf(raw.ref)) : '',
    weirdness: percent(raw.weirdness),
    influence: percent(raw.influence),
    title: str(raw.title, TITLE_MAX),
    song: basename(textOf(raw.song)),
    mode: wordOf(['intro', 'extend'], raw.mode, 'words'),
    at: Math.max(0, num(raw.at)),
    until: Math.max(0, num(raw.until)),
    draft: raw.draft === true,
  };
}

/** The model that will run the job: a song on a sample, an edit and a split each have their own. */
export function songModelOf(job: SongJob): SongModel {
  // The kinds 'edit' and 'stems' are also the keys of their rows in the table.
  if (job.kind !== 'song') return tables[job.kind];
  // A sample overrides the chosen model, so label, price and request follow the cover row.
  return job.ref ? tables.cover : (SONG_MODELS[job.model] as SongModel);
}

export const songLabel = (job: SoundJob): string =>
  (isVoiceJob(job) ? voiceModelOf(job) : songModelOf(job)).label;

/**
 * Judged by the model that will run, not by `job.model`: a song on a sample goes by the cover row.
 */
export const isSuno = (job: SoundJob): boolean => !isVoiceJob(job) && songModelOf(job).kind === 'suno';

/** How many files a job asks for, and in how many tasks. */
export function tasksOf(job: SoundJob): { count: number; tasks: number; perTask: number } {
  // Only songs have variants; an edit or a split is one task. Suno makes two songs in a task, so
  // three variants need two tasks.
  const count = job.kind === 'song' ? job.variants : 1;
  const perTask = isSuno(job) ? 2 : 1;
  return { count, perTask, tasks: Math.ceil(count / perTask) };
}

export function quoteSong(job: SoundJob): Quote {
  if (isVoiceJob(job)) return quoteVoice(job);
  // A row without any price yields NaN, so that the song doesn't look free.
  const { price = Number.NaN, perMinute } = songModelOf(job);
  const { count, tasks } = tasksOf(job);
  // 200 seconds count as four minutes, and a song without a length as three. Whole tasks are paid:
  // three variants at Suno cost two tasks, and `each` is a third of that.
  const total = (perMinute ? Math.ceil((job.length || LEN_DEFAULT) / 60) * perMinute : price) * tasks;
  return { each: money(total / count), total: money(total), count };
}

/**
 * buildSong refuses by the same test, so the catalog and the guide can't promise otherwise.
 */
export const needsLyrics = ({ kind, lite }: SongModel): boolean => lite === true || kind === 'mureka';

/**
 * A row shows one of the two prices, with the one by the minute first, as in quoteSong.
 */
export const catalog = (): SongCatalogModel[] =>
  Object.entries(SONG_MODELS).map(([id, row]) => ({
    id,
    label: row.label,
    vendor: row.vendor,
    ...(row.perMinute ? { perMinute: row.perMinute } : { price: row.price ?? 0 }),
    needLyrics: needsLyrics(row),
  }));

export const soundExtras = () => ({
  cover: tables.cover.price,
  edit: tables.edit.price,
  stems: tables.stems.price,
});

export const songGuide = (mul = 1): string[] =>
  Object.entries(SONG_MODELS).map(([id, row]) => {
    // The unit must follow the choice of price in the next line: a Suno price is for a task, which
    // gives two songs.
    const unit = row.perMinute ? 'started minute' : row.kind === 'suno' ? 'pair of songs' : 'song';
    const price = `$${money((row.perMinute ?? row.price ?? 0) * mul)} per ${unit}`;
    return `${id} (${row.label}) — ${price}${needsLyrics(row) ? ', needs "lyrics"' : ''} — ${row.best}`;
  });

/**
 * Prices are scaled by `mul`, as in songGuide. The pieces are joined by spaces into one text, so
 * each must read on from the one before.
 */
export function songEditGuide(mul = 1): string {
  const price = (row: { price: number }) => `$${money(row.price * mul)}`;
  return [
    `Work on a song of the sound folder ("kind" instead of a model, "song" = the file): edit ${price(tables.edit)}`,
    '("mode": words = new "lyrics" from "at" to "until" seconds, intro = a new opening up to "at", extend = more "lyrics" from "at" on),',
    `stems ${price(tables.stems)} (the vocals and the music as two files).`,
    `A new song on the melody of a file ("ref" = the file, ${tables.cover.label}) ${price(tables.cover)} per song.`,
  ].join(' ');
}
