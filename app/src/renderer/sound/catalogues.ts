// The fixed lists of the Sound section. The main process receives the keys; the dictionary has their words.

export const SOUND_TABS = ['songs', 'speech', 'sfx'] as const;
export type SoundTab = (typeof SOUND_TABS)[number];
export const SOUND_VOICE_TABS = ['speech', 'sfx'] as const;

export const SOUND_MODEL_DEFAULT = 'minimax-2.6';
export const SOUND_VOICES = ['none', 'male', 'female', 'duet'] as const;
/** From low to high. */
export const SOUND_MALE = ['bass', 'baritone', 'tenor', 'countertenor'];
export const SOUND_FEMALE = ['alto', 'mezzo', 'soprano'];
export const SOUND_VARIANTS = [1, 2, 3, 4];

const words = (text: string): readonly string[] => text.split(/\s+/);

export const SOUND_MOODS = words('calm upbeat cinema party romance sad energy tense kids');
export const SOUND_TEMPO_BPM: Readonly<Record<string, number>> = {
  slowest: 60,
  slow: 75,
  easy: 90,
  mid: 100,
  lively: 120,
  fast: 140,
  fastest: 170,
};
export const SOUND_TEMPOS = Object.keys(SOUND_TEMPO_BPM);
export const SOUND_LANGS = words(`Russian Armenian English Spanish French German Italian Portuguese
  Ukrainian Georgian Turkish Arabic Hindi Chinese Japanese Korean`);
export const SOUND_GENRES = words(`pop rock ballad rap electronic jazz lounge chill ambient acoustic folkAm
  chanson disco80 lofi orchestra cinematic piano guitar rnb soul funk blues country reggae latin kpop
  synthwave house techno dnb trap indie punk metal gospel`);
export const SOUND_STYLES = words(`pop rock ballad rap electronic jazz acoustic folkAm chanson disco80 lofi
  orchestra rnb soul funk blues country reggae latin kpop synthwave house techno dnb trap indie punk metal
  gospel cinematic piano guitar dreamy upbeat sad romantic`);
/** How many of the styles are suggested at a time. */
export const SOUND_CHIPS = 6;

/** Seconds. A form may also hold 0, which leaves the length to the model, or `AS_THE_FILM`. */
export const SOUND_LENGTHS = [15, 30, 45, 60, 90, 120, 150, 180, 240, 300, 420, 600];
export const AS_THE_FILM = -1;

export const SOUND_SPEEDS = [0.5, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2];
export const SOUND_PITCHES = [-6, -4, -2, 0, 2, 4, 6];
export const SOUND_SFX_LENGTHS = [1, 2, 3, 5, 8, 10, 15, 20, 30, 45, 60, 90, 120, 180, 300];
export const SOUND_SFX_IDEAS = words('rain steps applause thunder wind cafe door whoosh bell sea');

export const SOUND_EDITS = ['music', 'words', 'extend', 'stems'] as const;
export type EditKind = (typeof SOUND_EDITS)[number];

/** The longest text of each field. */
export const TEXT_MAX = { style: 1500, lyrics: 5000, exclude: 300, title: 80, text: 10_000, prompt: 2000 };
