import type { LibraryFile, MediaJobCard, MediaSpendState, RunFailure } from './runs.ts';

export type Gender = 'male' | 'female';
type EditMode = 'words' | 'intro' | 'extend';

export interface SongJob {
  readonly kind: 'song' | 'edit' | 'stems';
  readonly model: string;
  readonly style: string;
  readonly lyrics: string;
  readonly voice: 'none' | Gender | 'duet';
  /** The timbre of each singer. */
  readonly male: string;
  readonly female: string;
  readonly exclude: string;
  /** Seconds; 0 leaves the length to the model. */
  readonly length: number;
  readonly mood: string;
  readonly genre: string;
  readonly tempo: string;
  readonly lang: string;
  readonly variants: number;
  /** The song whose melody is sung anew. */
  readonly ref: string;
  readonly weirdness: number;
  readonly influence: number;
  readonly title: string;
  /** The song that is edited or split. */
  readonly song: string;
  readonly mode: EditMode;
  readonly at: number;
  readonly until: number;
  /** An agent only filled in the settings; the person starts the run. */
  readonly draft: boolean;
}

export interface SpeechJob {
  readonly kind: 'speech';
  readonly model: string;
  readonly own: boolean;
  readonly text: string;
  readonly gender: Gender;
  readonly voice: string;
  readonly emotion: string;
  readonly lang: string;
  readonly stability: string;
  readonly age: string;
  readonly tone: string;
  readonly accent: string;
  readonly speed: number;
  readonly pitch: number;
  readonly title: string;
  readonly draft: boolean;
}

export interface SfxJob {
  readonly kind: 'sfx';
  readonly model: string;
  readonly prompt: string;
  readonly duration: number;
  readonly loop: boolean;
  readonly influence: number;
  readonly exclude: string;
  readonly title: string;
  readonly draft: boolean;
}

export type VoiceJob = SpeechJob | SfxJob;
export type SoundJob = SongJob | VoiceJob;

/** A file's entry in the index. One that was copied in by hand has only `duration`. */
export interface SoundItemMeta {
  readonly kind?: SoundJob['kind'] | 'import' | 'record';
  readonly title?: string;
  readonly model?: string;
  readonly voice?: string;
  readonly voiceName?: string;
  readonly male?: string;
  readonly female?: string;
  readonly style?: string;
  readonly lyrics?: string;
  readonly own?: boolean;
  readonly text?: string;
  readonly prompt?: string;
  readonly loop?: boolean;
  readonly at?: number;
  readonly price?: number;
  readonly mode?: EditMode | '';
  readonly source?: string;
  /** The run's id, which its variants share. */
  readonly batch?: string;
  readonly fixOf?: string;
  readonly duration?: number;
}

interface Named {
  readonly id: string;
  readonly label: string;
  readonly vendor: string;
}

/** Priced by the song (Suno: by the task of two songs) or by the started minute. */
export type SongCatalogModel = Named & {
  readonly price?: number;
  readonly perMinute?: number;
  readonly needLyrics: boolean;
};

/** Dollars for 1000 characters, and the least that a voice-over costs. */
export interface SpeechPrice {
  readonly perK: number;
  readonly min: number;
}

export type SpeechCatalogModel = Named & SpeechPrice & { readonly kind: 'minimax' | 'eleven' | 'omni' };

export type SfxCatalogModel = Named & {
  readonly perSec: number;
  readonly max: number;
  readonly loop: boolean;
  readonly exclude: boolean;
};

type Words = readonly string[];
type Voices = readonly { readonly id: string; readonly gender: Gender }[];

export interface VoiceCatalog {
  readonly speech: readonly SpeechCatalogModel[];
  readonly sfx: readonly SfxCatalogModel[];
  readonly own: SpeechPrice;
  readonly voices: Voices;
  readonly eleven: Voices;
  readonly langs: Words;
  readonly emotions: Words;
  readonly tags: Words;
  readonly stability: Words;
  readonly omni: {
    readonly delivery: Words;
    readonly ages: Words;
    readonly tones: Words;
    readonly accents: Words;
  };
}

export type SoundItem = LibraryFile & { readonly meta: SoundItemMeta };

export interface SoundListing {
  readonly dir: string;
  readonly jobsDir: string;
  /** Oldest first. */
  readonly items: readonly SoundItem[];
  readonly jobs: readonly MediaJobCard<SoundJob>[];
  readonly models: readonly SongCatalogModel[];
  readonly voice: VoiceCatalog;
  readonly prices: { readonly edit: number; readonly stems: number };
  readonly spend: MediaSpendState;
  readonly key: boolean;
}

export interface SoundOutcome {
  readonly ok: true;
  readonly file: string;
  readonly files: readonly string[];
  /** Stems have none. */
  readonly meta?: SoundItemMeta;
  readonly paid: number;
  /** Why a variant or a track is missing, when others were made, or why new words stand by themselves. */
  readonly error?: string;
}

export type SoundRunResult = (SoundOutcome & { readonly spend: MediaSpendState }) | RunFailure;

export interface OwnVoiceState {
  /** Empty without a sample. */
  readonly file: string;
  readonly duration: number;
}
