// What a music model is told of a song, and the request that each kind of model takes.
import tables from '../../../../../data/media/songs.json' with { type: 'json' };
import { HEAD_RE, MEDIA_NAMES, type Singer } from '../../../../shared/media/names.ts';
import type { SongJob, SoundJob } from '../../../../shared/media/sound.ts';
import { sunoStep } from '../apimart.ts';
import type { ProviderStep } from '../media-route.ts';
import { own } from '../media-util.ts';
import { buildVoice, isVoiceJob } from './media-voice.ts';
import { scriptLang } from './script-lang.ts';
import { LEN_DEFAULT, needsLyrics, songModelOf } from './song-jobs.ts';

/**
 * A job that can't be sent comes back as a message key instead of an exception.
 */
type Built = ProviderStep | { readonly errorKey: string };
type Phrases = Readonly<Record<string, string | number>>;

interface Lyrics {
  /** Without the singers' marks, which a model would sing. */
  readonly clean: string;
  /**
   * The headings in their order, each with its singer, or the empty text where none is named.
   */
  readonly parts: readonly { readonly tag: string; readonly who: Singer | '' }[];
}

const NEED_LYRICS = { errorKey: 'main.msound.needLyrics' };
const INSTRUMENTAL = '[Instrumental]';
const MINIMAX_QUALITY = { bitrate: 256_000, sample_rate: 44_100 };
const SINGERS = { male: 'the man', female: 'the woman', both: 'both together in harmony' };

/**
 * Splits the singers off the headings: the model gets the bare heading in the lyrics, while
 * vocalSentences tells who sings it in the prompt.
 */
export function parseLyrics(text: string): Lyrics {
  const parts: Lyrics['parts'][number][] = [];
  const lines = text.split(/\r?\n/).map((line) => {
    // A line that is no heading gives an empty match, so `name` is undefined and the line stays as
    // it was.
    const [, name, mark = ''] = HEAD_RE.exec(line) ?? [];
    if (!name) return line;
    const singer = mark.trim().toLowerCase();
    // A mark that names no known singer leaves `who` empty. It is still removed from the heading.
    parts.push({ tag: name.trim(), who: (own(MEDIA_NAMES.who, singer) && MEDIA_NAMES.who[singer]) || '' });
    return `[${name.trim()}]`;
  });
  return { clean: lines.join('\n').trim(), parts };
}

const phrase = (table: Phrases, key: string) => table[key] ?? '';
/**
 * songPrompt ends each sentence with a full stop itself, so "Slow rock. " must lose its own first.
 */
const bare = (text: string): string => text.replace(/[.\s]+$/, '');

/**
 * The result may hold empty texts, which songPrompt drops.
 */
function vocalSentences(job: SongJob, { clean, parts }: Lyrics): string[] {
  if (job.voice === 'none') return ['Instrumental, no vocals'];
  const timbre = {
    male: phrase(tables.timbre.male, job.male),
    female: phrase(tables.timbre.female, job.female),
  };
  // The language that the person chose wins; otherwise the letters of the lyrics decide, and Latin
  // ones tell nothing.
  const language = job.lang || scriptLang(clean);
  const sungIn = language && `Sung in ${language} with clear pronunciation`;
  if (job.voice !== 'duet') return [`Lead vocal: ${timbre[job.voice]}`, sungIn];
  // Headings without a singer drop out. A chorus for both becomes "Chorus — both together in
  // harmony", and if no heading has a singer the whole sentence is left out.
  const roles = parts.flatMap(({ tag, who }) => (who ? `${tag} — ${SINGERS[who]}` : [])).join('; ');
  return [`Duet of a ${timbre.male} and a ${timbre.female}`, roles && `Who sings: ${roles}`, sungIn];
}

/**
 * Callers cut the prompt at its end, so genre, mood and style come first and the finer hints are
 * the first to go.
 */
function songPrompt(job: SongJob, lyrics: Lyrics): string {
  const { length, weirdness, influence } = job;
  const tempo = job.tempo && `~${phrase(tables.tempos, job.tempo)} BPM`;
  // 89 stays "89 seconds", while 90 is rounded up to "2 min". A length of zero gets no sentence
  // below.
  const about = length < 90 ? `${length} seconds` : `${Math.round(length / 60)} min`;
  // Empty and false entries are dropped and the rest become sentences. Values between 30 and 70
  // add nothing for weirdness or influence.
  return [
    [phrase(tables.genres, job.genre), phrase(tables.moods, job.mood), tempo].filter(Boolean).join(', '),
    bare(job.style),
    ...vocalSentences(job, lyrics),
    bare(job.exclude) && `Avoid: ${bare(job.exclude)}`,
    // ElevenLabs takes the length as a field.
    length > 0 && songModelOf(job).kind !== 'eleven' && `Length: about ${about}`,
    weirdness <= 30 && 'Keep the arrangement familiar and conventional',
    weirdness >= 70 && 'Make the arrangement unusual and experimental',
    influence >= 70 && 'Follow the style above strictly',
    influence <= 30 && 'Treat the style above only as a loose hint',
  ]
    .flatMap((sentence) => (sentence ? `${sentence}.` : []))
    .join(' ');
}

const stepOf = (job: SongJob, body: object): ProviderStep => ({
  model: songModelOf(job).model,
  body,
  audio: true,
});

/**
 * One prompt and one set of lyrics are made for all kinds; the branches only fit them to each
 * model's fields and length limits.
 */
function buildSong(job: SongJob): Built {
  const row = songModelOf(job);
  const lyrics = parseLyrics(job.lyrics);
  const prompt = songPrompt(job, lyrics);
  const instrumental = job.voice === 'none';
  // An instrumental ignores lyrics that are still in the job.
  const sung = instrumental ? '' : lyrics.clean;
  // Empty for a duet and for an instrumental, where no single gender fits.
  const gender = job.voice === 'male' || job.voice === 'female' ? job.voice : '';
  if (needsLyrics(row) && !instrumental && !sung) return NEED_LYRICS;

  if (row.kind === 'suno') return sunoStep(job.model, { ...job, prompt, lyrics: sung, instrumental, gender });
  if (row.kind === 'minimax') {
    // A lite model has no switch, so the marker in the lyrics asks for an instrumental. A sung one
    // can't end up with the marker, because missing lyrics were refused above.
    const words = row.lite
      ? { lyrics: sung.slice(0, 3000) || INSTRUMENTAL }
      : { lyrics: sung.slice(0, 3000), is_instrumental: instrumental };
    return stepOf(job, { prompt: prompt.slice(0, 2000), ...words, ...MINIMAX_QUALITY });
  }
  if (row.kind === 'mureka') {
    // False or an empty text spreads to nothing, so the field is then absent from the body.
    const singer = gender && !row.noGender && { gender };
    return stepOf(job, {
      lyrics: sung || INSTRUMENTAL,
      prompt: prompt.slice(0, 1000),
      output_format: 'mp3',
      ...singer,
    });
  }
  // The remaining kinds have no field for lyrics. They follow the prompt, so the cut below takes
  // the end of the words, not the style.
  const whole = sung ? `${prompt}\n\nLyrics:\n${sung}` : prompt;
  if (row.kind === 'lyria') return stepOf(job, { prompt: whole.slice(0, 5000) });
  // The field is always sent, so a song without a length gets the default: 180 seconds, or 180000
  // ms.
  const lengthMs = (job.length || LEN_DEFAULT) * 1000;
  return stepOf(job, {
    prompt: whole.slice(0, 4100),
    music_length_ms: lengthMs,
    force_instrumental: instrumental,
  });
}

/** For new words the model sings from `at` on and ends the song there; the window splices that piece back. */
function buildEdit(job: SongJob, audio: string): Built {
  // The job counts in seconds, the model in milliseconds: 12.3456 becomes 12346.
  const at = Math.round(job.at * 1000);
  const edit = (lyrics: string, extend_at: number, extend_type: string) =>
    stepOf(job, { audio, lyrics, extend_at, extend_type, output_format: 'mp3' });
  // An opening is instrumental and needs no lyrics. It is joined at the head, never earlier than
  // one second in.
  if (job.mode === 'intro') return edit(`[Intro]\n${INSTRUMENTAL}`, Math.max(1000, at), 'head');
  const { clean } = parseLyrics(job.lyrics);
  // 'words' and 'extend' send the same request, from `at` to the tail. Words without a heading at
  // their start get "[Verse]".
  return clean ? edit(clean.startsWith('[') ? clean : `[Verse]\n${clean}`, at, 'tail') : NEED_LYRICS;
}

/** The sample's melody and words are sung in the new style. */
const buildCover = (job: SongJob, audio: string): Built =>
  stepOf(job, { audio, prompt: songPrompt(job, parseLyrics('')).slice(0, 2000), ...MINIMAX_QUALITY });

/** `url` is the address of the uploaded source, for a job that has one. */
export function buildSound(job: SoundJob, url: string): Built {
  // Here `url` is the sample of the person's own voice, and buildVoice refuses an own-voice job
  // when it is empty.
  if (isVoiceJob(job)) return buildVoice(job, url);
  // The `model` in the body is the splitter's version; the step itself names the model to call.
  if (job.kind === 'stems') return stepOf(job, { audio: url, model: tables.stems.version });
  if (job.kind === 'edit') return buildEdit(job, url);
  return job.ref ? buildCover(job, url) : buildSong(job);
}
