// Voice-overs and sound effects: a clean job, its price, its request at WaveSpeed and its entry in the index.
import tables from '../../../../../data/media/voices.json' with { type: 'json' };
import { withPlainTables } from '../../../../shared/md-plain.ts';
import type { Quote } from '../../../../shared/media/runs.ts';
import type {
  Gender,
  SfxCatalogModel,
  SfxJob,
  SoundItemMeta,
  SpeechCatalogModel,
  SpeechJob,
  VoiceCatalog,
  VoiceJob,
} from '../../../../shared/media/sound.ts';
import { money, str } from '../media-util.ts';
import type { WaveSpeedStep } from '../wavespeed.ts';
import { EXCLUDE_MAX, keyOf, numberIn, TITLE_MAX, titleFrom, wordOf } from './job-fields.ts';
import { scriptLang } from './script-lang.ts';

/**
 * The table's key serves as the id, so a row leaves it out. It adds `model`, the name that goes
 * into the request, and `best`, the closing words of a line in voiceGuide.
 */
type Row<Model> = Omit<Model, 'id'> & { readonly model: string; readonly best: string };
type Table<Value> = Readonly<Record<string, Value>>;
type Raw = Table<unknown>;

/**
 * A JSON import types `kind` as a plain string, so the speech rows need an assertion where the
 * sound effects only need an annotation. The compiler therefore doesn't check a wrong `kind` in
 * the JSON.
 */
const SPEECH_MODELS = tables.speech as Table<Row<SpeechCatalogModel>>;
const SFX_MODELS: Table<Row<SfxCatalogModel>> = tables.sfx;
const {
  own: OWN_MODEL,
  voices: VOICES,
  eleven: ELEVEN_VOICES,
  langs: MINIMAX_LANGS,
  emotions: EMOTIONS,
  omni,
} = tables;
const ELEVEN_TAGS: Table<string> = tables.tags;
const STABILITY: Table<number> = tables.stability;
const SPEECH_DEFAULT = 'speech-turbo';
const SFX_DEFAULT = 'eleven-sfx';
const VOICE_DEFAULT = { male: 'Russian_ReliableMan', female: 'Russian_BrightHeroine' };
const ELEVEN_DEFAULT = { male: 'George', female: 'Sarah' };
/**
 * The deliveries that each kind of speech model takes. normalizeSpeech picks the list by the
 * model's kind, so a new kind needs its own list here.
 */
const DELIVERIES = { minimax: EMOTIONS, eleven: Object.keys(ELEVEN_TAGS), omni: omni.delivery };
const TEXT_MAX = 10_000;
const PROMPT_MAX = 2000;
const TITLE_WORDS = 7;

/**
 * The cast hides the undefined of an unknown id. Pass only a model that normalizeSpeech has
 * settled; the same goes for sfxModel and normalizeSfx.
 */
const speechModel = (id: string) => SPEECH_MODELS[id] as Row<SpeechCatalogModel>;
const sfxModel = (id: string) => SFX_MODELS[id] as Row<SfxCatalogModel>;

/** The model that will run the job. */
export function voiceModelOf(job: VoiceJob): { readonly model: string; readonly label: string } {
  // Effects go first because only a speech job has `own`. With `own` set, the chosen speech model
  // plays no part in the request, the label or the price.
  if (job.kind === 'sfx') return sfxModel(job.model);
  return job.own ? OWN_MODEL : speechModel(job.model);
}

/**
 * Takes an unknown value because normalizeSong asks it about raw input, before there is a job.
 */
export const isVoiceKind = (kind: unknown): boolean => kind === 'speech' || kind === 'sfx';
export const isVoiceJob = (job: { readonly kind: string }): job is VoiceJob => isVoiceKind(job.kind);

function normalizeSpeech(raw: Raw): SpeechJob {
  // The model is settled before the rest: its kind decides which voices and deliveries are valid.
  const model = keyOf(SPEECH_MODELS, raw.model, SPEECH_DEFAULT);
  const { kind } = speechModel(model);
  // Whatever is not exactly 'female' counts as male. The result also picks the fallback voice
  // below.
  const gender = raw.gender === 'female' ? 'female' : 'male';
  // Every field gets a value, so the builders need no checks for missing ones. The voice is looked
  // up in the ElevenLabs table for that kind and in the MiniMax table for the others, omni too.
  // Speed keeps two decimals: 1.234 becomes 123.4, then 123, then 1.23.
  return {
    kind: 'speech',
    model,
    own: raw.own === true,
    text: withPlainTables(str(raw.text, TEXT_MAX), ', '),
    gender,
    voice:
      kind === 'eleven'
        ? keyOf(ELEVEN_VOICES, raw.voice, ELEVEN_DEFAULT[gender])
        : keyOf(VOICES, raw.voice, VOICE_DEFAULT[gender]),
    emotion: wordOf(DELIVERIES[kind], raw.emotion, 'neutral'),
    lang: wordOf(MINIMAX_LANGS, raw.lang, ''),
    stability: keyOf(STABILITY, raw.stability, 'normal'),
    age: keyOf(omni.ages, raw.age, 'young'),
    tone: keyOf(omni.tones, raw.tone, 'mid'),
    accent: keyOf(omni.accents, raw.accent, 'none'),
    speed: Math.round(numberIn(raw.speed, 0.5, 2, 1) * 100) / 100,
    pitch: Math.round(numberIn(raw.pitch, -12, 12, 0)),
    title: str(raw.title, TITLE_MAX),
    draft: raw.draft === true,
  };
}

function normalizeSfx(raw: Raw): SfxJob {
  const model = keyOf(SFX_MODELS, raw.model, SFX_DEFAULT);
  // The model's own row bounds the job: `max` limits the seconds, and `loop` and `exclude` are
  // emptied where the model doesn't take them, whatever was asked.
  const { max, loop, exclude } = sfxModel(model);
  return {
    kind: 'sfx',
    model,
    prompt: str(raw.prompt, PROMPT_MAX),
    duration: Math.round(numberIn(raw.duration, 1, max, 5)),
    loop: loop && raw.loop === true,
    influence: Math.round(numberIn(raw.influence, 0, 100, 30)),
    exclude: exclude ? str(raw.exclude, EXCLUDE_MAX) : '',
    title: str(raw.title, TITLE_MAX),
    draft: raw.draft === true,
  };
}

/**
 * Whatever is not speech becomes a sound effect, even a missing kind, so a caller checks with
 * isVoiceKind first.
 */
export const normalizeVoiceJob = (raw: Raw): VoiceJob =>
  raw.kind === 'speech' ? normalizeSpeech(raw) : normalizeSfx(raw);

function priceOf(job: VoiceJob): number {
  if (job.kind === 'sfx') return job.duration * sfxModel(job.model).perSec;
  // An own voice has its own rate and minimum, even though the job still names a speech model.
  const { min, perK } = job.own ? OWN_MODEL : speechModel(job.model);
  // The minimum is a floor for short texts. With a rate of 0.1 and a minimum of 0.01, 50
  // characters come to 0.005 and cost 0.01, while 500 cost 0.05. The length counts UTF-16 units,
  // so most emoji count as two or more.
  return Math.max(min, (job.text.length / 1000) * perK);
}

/**
 * A voice job makes one file, so the price of each is also the total.
 */
export const quoteVoice = (job: VoiceJob): Quote => ({
  each: money(priceOf(job)),
  total: money(priceOf(job)),
  count: 1,
});

/**
 * Each kind of model takes different fields, and what a kind has no field for is left out: pitch
 * goes to MiniMax alone, and ElevenLabs gets no speed.
 */
function speechBody(job: SpeechJob): object {
  const { text, voice, emotion, speed } = job;
  const { kind } = speechModel(job.model);
  if (kind === 'eleven') {
    // The delivery travels inside the text, as a tag in square brackets at its start. An emotion
    // without a tag leaves the text as it is.
    const tag = ELEVEN_TAGS[emotion];
    return {
      text: tag ? `[${tag}] ${text}` : text,
      voice_id: voice,
      stability: STABILITY[job.stability],
      similarity: 0.75,
    };
  }
  if (kind === 'omni') {
    const phrase = (table: Table<string>, word: string) => table[word];
    // This kind has no voice id: the voice is described in words, put together from the gender and
    // these phrases.
    const traits = [
      phrase(omni.ages, job.age),
      phrase(omni.tones, job.tone),
      phrase(omni.accents, job.accent),
    ];
    // Of the emotions only the whisper is passed on. Empty phrases drop out, so a whispering woman
    // with no other traits becomes "female, whisper".
    const description = [job.gender, ...traits, emotion === 'whisper' && emotion].filter(Boolean).join(', ');
    return { text, voice_description: description, speed };
  }
  // A chosen language wins over the one guessed from the letters. "Привет" gives 'Russian', which
  // is used only if the model's list has it. A Latin text gives the empty string, and then the
  // field is left out below.
  const language = job.lang || wordOf(MINIMAX_LANGS, scriptLang(text), '');
  return {
    text,
    voice_id: voice,
    speed,
    pitch: job.pitch,
    emotion,
    format: 'mp3',
    ...(language && { language_boost: language }),
  };
}

function sfxBody({ model, prompt, duration, loop, influence, exclude }: SfxJob): object {
  // A model that can loop takes the influence as a fraction, so 30 is sent as 0.3. The other shape
  // has neither loop nor influence, but can take what to exclude.
  if (sfxModel(model).loop) return { prompt, duration, loop, prompt_influence: influence / 100 };
  return { prompt, duration, output_format: 'mp3', ...(exclude && { negative_prompt: exclude }) };
}

/** `sampleUrl` is the address of the uploaded sample of the person's own voice. */
export function buildVoice(job: VoiceJob, sampleUrl = ''): WaveSpeedStep | { errorKey: string } {
  // The model comes from voiceModelOf, as the label does, so an own voice is sent to its own
  // model.
  const step = (body: object) => ({ model: voiceModelOf(job).model, body, audio: true });
  if (job.kind === 'sfx') return job.prompt ? step(sfxBody(job)) : { errorKey: 'main.msound.needSound' };
  if (!job.text) return { errorKey: 'main.msound.needText' };
  // From here on it is the person's own voice: only text, sample and speed are sent, and the
  // sample must have been uploaded before.
  if (!job.own) return step(speechBody(job));
  return sampleUrl
    ? step({ text: job.text, audio: sampleUrl, speed: job.speed })
    : { errorKey: 'main.msound.noOwnVoice' };
}

/**
 * The limit of split drops the words after the seventh, so a long text never becomes a long title.
 */
const firstWords = (text: string): string => titleFrom(text.split(/\s+/, TITLE_WORDS).join(' '));

export function voiceMeta(job: VoiceJob): SoundItemMeta {
  const model = voiceModelOf(job).label;
  if (job.kind === 'sfx')
    return {
      kind: 'sfx',
      title: job.title || firstWords(job.prompt),
      model,
      prompt: job.prompt,
      loop: job.loop,
    };
  const { own, text } = job;
  // At most one of the two voice fields is filled, by the model's kind. An own voice and an omni
  // voice leave both empty: omni jobs carry a MiniMax voice from normalizing that is never sent.
  const voiceOf = (kind: string) => (!own && speechModel(job.model).kind === kind ? job.voice : '');
  const title = job.title || firstWords(text);
  return { kind: 'speech', title, model, own, voice: voiceOf('minimax'), voiceName: voiceOf('eleven'), text };
}

/**
 * The voice tables map an id to its gender. The cast trusts the JSON to hold only known genders.
 */
const withGender = (voices: Table<string>) =>
  Object.entries(voices).map(([id, gender]) => ({ id, gender: gender as Gender }));

/**
 * What the window gets to offer. The provider's `model` names and the `best` texts stay out of it.
 */
export const voiceCatalog = (): VoiceCatalog => ({
  speech: Object.entries(SPEECH_MODELS).map(([id, { kind, label, vendor, perK, min }]) => ({
    id,
    kind,
    label,
    vendor,
    perK,
    min,
  })),
  sfx: Object.entries(SFX_MODELS).map(([id, { label, vendor, perSec, max, loop, exclude }]) => ({
    id,
    label,
    vendor,
    perSec,
    max,
    loop,
    exclude,
  })),
  own: { perK: OWN_MODEL.perK, min: OWN_MODEL.min },
  voices: withGender(VOICES),
  eleven: withGender(ELEVEN_VOICES),
  langs: MINIMAX_LANGS,
  emotions: EMOTIONS,
  tags: DELIVERIES.eleven,
  stability: Object.keys(STABILITY),
  omni: {
    delivery: omni.delivery,
    ages: Object.keys(omni.ages),
    tones: Object.keys(omni.tones),
    accents: Object.keys(omni.accents),
  },
});

/**
 * `mul` scales the prices in the text alone; quoteVoice doesn't know it. Voices are listed with
 * the first letter of their gender, as in "George (m)" for a male one.
 */
export function voiceGuide(mul = 1): string[] {
  const perK = (price: number) => `$${money(price * mul)} per 1000 characters`;
  const voices = (table: Table<string>) =>
    withGender(table)
      .map(({ id, gender }) => `${id} (${gender[0]})`)
      .join(', ');
  return [
    ...Object.entries(SPEECH_MODELS).map(
      ([id, row]) => `${id} (${row.label}), "kind": "speech" — ${perK(row.perK)} — ${row.best}`,
    ),
    `"own": true (${OWN_MODEL.label}), "kind": "speech" — ${perK(OWN_MODEL.perK)} — the person's own voice, once they have recorded a sample`,
    `"voice" for MiniMax: ${voices(VOICES)}. For ElevenLabs: ${voices(ELEVEN_VOICES)}.`,
    ...Object.entries(SFX_MODELS).map(
      ([id, row]) =>
        `${id} (${row.label}), "kind": "sfx" — $${money(row.perSec * mul)} per second, up to ${row.max} s — ${row.best}`,
    ),
  ];
}
