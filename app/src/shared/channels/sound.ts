// The sound section of a studio. `dir` is a chat's studio folder.
import type {
  Imported,
  MediaAnswer,
  MediaProgressEvent,
  MediaSpendState,
  Quote,
  RunOptions,
  Trashed,
} from '../media/runs.ts';
import type { OwnVoiceState, SoundJob, SoundListing, SoundRunResult } from '../media/sound.ts';
import { BARE_NO, event, invoke } from './contract.ts';

type Saved = MediaAnswer<{ readonly file: string }>;
type Audio = { readonly mime: string; readonly dataBase64: string };

const PROJECT_OFF = {
  foreign: (t: (key: string) => string) => ({ ok: false as const, error: t('studio.projectOff') }),
};

export const soundBridge = {
  soundList: invoke<[dir: string], MediaAnswer<SoundListing>>('sound:list', PROJECT_OFF),
  soundAudio: invoke<[file: string], MediaAnswer<Audio>>('sound:audio', BARE_NO),
  soundQuote: invoke<
    [dir: string, job: Partial<SoundJob>],
    MediaAnswer<Quote & { readonly spend: MediaSpendState }>
  >('sound:quote', BARE_NO),
  soundRun: invoke<[id: string, dir: string, job: Partial<SoundJob>, options?: RunOptions], SoundRunResult>(
    'sound:run',
    BARE_NO,
  ),
  soundStop: invoke<[id: string], boolean>('sound:stop', { foreign: false }),
  onSoundProgress: event<[progress: MediaProgressEvent]>('sound:progress'),
  /** With `untilSaved` it answers once the disk has taken the recording. */
  soundSaveRecord: invoke<[dir: string, wav: Uint8Array, title: string, untilSaved?: boolean], Saved>(
    'sound:saveRecord',
    BARE_NO,
  ),
  soundJobMark: invoke<[dir: string, jobPath: string, status: 'canceled' | 'applied'], MediaAnswer>(
    'sound:jobMark',
    BARE_NO,
  ),
  /** Without paths the system's dialog asks. */
  soundImport: invoke<[dir: string, paths?: readonly string[], name?: string], Imported>(
    'sound:import',
    BARE_NO,
  ),
  soundSaveAs: invoke<[file: string], MediaAnswer<{ readonly path: string }>>('sound:saveAs', BARE_NO),
  soundTrash: invoke<[dir: string, file: string], Trashed>('sound:trash', BARE_NO),
  soundOwnVoice: invoke<[dir: string], MediaAnswer<OwnVoiceState>>('sound:ownVoice', PROJECT_OFF),
  /** From a recording, from a file of the sound folder, or from the file that the system's dialog asks for. */
  soundOwnVoiceSave: invoke<[dir: string, source?: Uint8Array | string | null], MediaAnswer<OwnVoiceState>>(
    'sound:ownVoiceSave',
    PROJECT_OFF,
  ),
  soundOwnVoiceDrop: invoke<[dir: string], MediaAnswer>('sound:ownVoiceDrop', PROJECT_OFF),
};
