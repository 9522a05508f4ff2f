// The Sound section of one studio: what it remembers, and how its modules reach each other.
import { variantOf } from '../../shared/media/names.ts';
import type { MediaJobCard, Quote, RunOptions } from '../../shared/media/runs.ts';
import type {
  OwnVoiceState,
  SongCatalogModel,
  SoundItem,
  SoundJob,
  VoiceCatalog,
} from '../../shared/media/sound.ts';
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { mediaState } from '../media/media-state.ts';
import { type RunRecord, studioRuns } from '../media-kit/progress.ts';
import { mapByPath } from '../studio/studio-notes.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { type EditKind, SOUND_CHIPS, SOUND_STYLES, type SoundTab } from './catalogues.ts';
import { type SoundPrefs, soundPrefs, soundSavePrefs } from './forms.ts';

/** The main process fills in what a job leaves out. */
export type SoundOrder = Partial<SoundJob> & Pick<SoundJob, 'kind'>;
export type SoundRun = RunRecord & { readonly job: SoundOrder };

/** A module adds its own fields with `declare module './sound-state.ts' { interface SoundState { … } }`. */
export interface SoundState extends SoundPrefs {
  /** Oldest first. */
  items: readonly SoundItem[];
  models: readonly SongCatalogModel[];
  voiceCat: VoiceCatalog | null;
  prices: { readonly edit: number; readonly stems: number };
  /** None until the first list has come. */
  dirs: { readonly sound: string; readonly jobs: string } | null;
  /** Whether there is a key for paid runs. */
  key: boolean;
  /** Shown instead of the list. */
  error: string;
  /** The path of the file in the editor, empty once that was thrown away, and whether it plays as soon as it is loaded. */
  cur: string | null;
  autoplay: boolean;
  edit: { readonly mode: EditKind; lyrics: string } | null;
  /** New words wait here, by the song's path and the kind of change, while the person looks at something else. */
  readonly typed: Map<string, string>;

  /** Agents' jobs that wait for the person, and what each job file said when it was last listed. */
  jobs: MediaJobCard<SoundJob>[];
  readonly seenJobs: Map<string, string>;
  readonly running: Map<string, SoundRun>;
  confirm: { readonly job: SoundOrder; readonly quote: Quote | undefined; readonly opts: RunOptions } | null;
  /** The last run that made several songs. */
  batch: string;

  /** The unfolded blocks of the board. */
  readonly open: Record<string, boolean>;
  lyricsEdit: boolean;
  styleBusy: boolean;
  /** The suggested styles, and where they begin in the list of all. */
  chips: readonly string[];
  chipsAt: number;
  /** None until it was asked for. */
  ownVoice: OwnVoiceState | null;
}

/**
 * The first argument of the section's functions. Painting imports the handlers, so a handler reaches the
 * painting through this record, which `sound-section.ts` fills. Nothing is painted behind another section.
 */
export interface SoundHost {
  readonly studio: StudioState;
  readonly sound: SoundState;
  paintPanel(): void;
  /** Only the two go buttons: a field that is typed in stays as it is. */
  paintGo(): void;
  paintMain(): void;
  reload(): Promise<void>;
}

declare module '../media/media-state.ts' {
  interface MediaState {
    snd?: SoundState;
  }
}

export const styleChips = (from: number): string[] =>
  Array.from({ length: SOUND_CHIPS }, (_, n) =>
    t(`msound.style.${SOUND_STYLES[(from + n) % SOUND_STYLES.length]}`),
  );

/** They outlive the studio's window. */
const typedWords = mapByPath<string>();

export function soundState(studio: StudioState): SoundState {
  const media = mediaState(studio);
  media.snd ??= {
    ...soundPrefs(),
    items: [],
    models: [],
    voiceCat: null,
    prices: { edit: 0.15, stems: 0.09 },
    dirs: null,
    key: true,
    error: '',
    cur: null,
    autoplay: false,
    edit: null,
    typed: typedWords,
    jobs: [],
    seenJobs: new Map(),
    running: studioRuns('sound', studio.folder),
    confirm: null,
    batch: '',
    open: { lyrics: true, style: true, more: true, text: true, sound: true, sfxMore: true },
    lyricsEdit: false,
    styleBusy: false,
    chips: styleChips(0),
    chipsAt: 0,
    ownVoice: null,
  };
  return media.snd;
}

export const tell = ({ studio }: SoundHost, text: string): void => flashStatus(text, studio.sheet);

/** A choice was made on the board. */
export function soundChanged(host: SoundHost): void {
  soundSavePrefs(host.sound);
  host.paintPanel();
}

export const soundTabOf = (kind?: string): SoundTab => (kind === 'speech' || kind === 'sfx' ? kind : 'songs');

export const soundGroup = ({ meta }: SoundItem): SoundTab => soundTabOf(meta.kind);

export const soundTabItems = (sound: SoundState, tab = sound.tab): SoundItem[] =>
  sound.items.filter((item) => soundGroup(item) === tab);

export const soundCurrent = (sound: SoundState): SoundItem | undefined =>
  soundTabItems(sound).find(({ path }) => path === sound.cur);

/** The songs of the last run that made several. */
export const soundBatch = ({ items, batch }: SoundState): SoundItem[] =>
  items
    .filter(({ meta }) => batch && meta.batch === batch)
    .sort((a, b) => variantOf(a.name) - variantOf(b.name));

/** The song whose melody the next one takes. */
export const soundRef = ({ items, draft }: SoundState): SoundItem | undefined =>
  items.find(({ name }) => name === draft.ref);

/** An open edit form belongs to the file that it was opened on. */
export function soundSelect(sound: SoundState, path: string | null, autoplay = false): void {
  if (path !== sound.cur) sound.edit = null;
  Object.assign(sound, { cur: path, autoplay });
}

/** What came in after a while is shown, unless the person writes the words for a change by now. */
export function soundShowNew(sound: SoundState, path: string | null): void {
  if (!sound.edit) soundSelect(sound, path);
}

/**
 * Keeps the selection within the tab: the newest file stands in for one that isn't there. Not for one that was thrown
 * away, as the next press would hit it.
 */
export function soundPickCur(sound: SoundState): void {
  if (sound.cur !== '' && !soundCurrent(sound)) soundSelect(sound, soundTabItems(sound).at(-1)?.path ?? null);
}

export function soundSetTab(host: SoundHost, tab: SoundTab): void {
  if (host.sound.tab === tab) return;
  host.sound.tab = tab;
  soundSelect(host.sound, null);
  soundPickCur(host.sound);
  soundChanged(host);
  host.paintMain();
}
