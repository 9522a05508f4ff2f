// The right column of the board, in which a song is described.
import { variantOf } from '../../../shared/media/names.ts';
import type { SongCatalogModel } from '../../../shared/media/sound.ts';
import { cutLayout } from '../../../shared/montage/layout.ts';
import { ask } from '../../base/ask.ts';
import { button, iconButton } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaState } from '../../media/media-state.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaMenu, mediaMenuItem, soundAlignRight } from '../../media-kit/menu.ts';
import type { ModelChoice } from '../../media-kit/model-drawer.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { importSounds } from '../../media-kit/sound-import.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { soundSeg } from '../../media-kit/widgets.ts';
import { projectBaseName } from '../../state/projects.ts';
import { studioLive } from '../../studio/studio-state.ts';
import { lengthLabel, lengthOf, soundTitleOf } from '../captions.ts';
import {
  AS_THE_FILM,
  SOUND_FEMALE,
  SOUND_GENRES,
  SOUND_LANGS,
  SOUND_LENGTHS,
  SOUND_MALE,
  SOUND_MOODS,
  SOUND_TEMPO_BPM,
  SOUND_TEMPOS,
  SOUND_VARIANTS,
  SOUND_VOICES,
} from '../catalogues.ts';
import { soundPrice } from '../estimates.ts';
import { soundSavePrefs } from '../forms.ts';
import { PLAY_ICON } from '../play-button.ts';
import { soundRun } from '../sound-runs.ts';
import {
  type SoundHost,
  soundBatch,
  soundRef,
  soundSelect,
  soundSetTab,
  soundTabItems,
} from '../sound-state.ts';
import {
  type Block,
  block,
  type GoFace,
  lineOf,
  pickOf,
  row,
  setter,
  soundField,
  soundTitleRow,
  ticksOf,
  wordsOf,
} from './fields.ts';
import { soundLyricsBody, soundStyleBody } from './song-words.ts';

/**
 * In seconds; the least that `soundLength` asks for when a song follows the film.
 */
const SHORTEST_SONG = 10;
const REFS_OFFERED = 12;

declare module '../sound-state.ts' {
  interface SoundState {
    /** The main process's price for the settings that `of` names; none while it is being asked. */
    songQuote?: { readonly of: string; total?: number };
  }
}

/**
 * In seconds. The 0 for a project without a cut makes `lengthPick` leave out the film's length.
 */
function soundCutLength({ studio }: SoundHost): number {
  const { vid } = mediaState(studio);
  return vid ? cutLayout(vid).total : 0;
}

/**
 * A cut of 93.4 seconds asks for 93, one of 4.2 for 10. Other choices pass unchanged, also the 0
 * by which the length is left open.
 */
function soundLength(host: SoundHost): number {
  const { length } = host.sound.draft;
  return length === AS_THE_FILM ? Math.max(SHORTEST_SONG, Math.round(soundCutLength(host))) : length;
}

/**
 * `length` comes after the spread and replaces the draft's own, so the marker `AS_THE_FILM` is
 * turned into seconds before the job leaves the board. The price and the run use the same job.
 */
const songJob = (host: SoundHost) =>
  ({ kind: 'song', ...host.sound.draft, length: soundLength(host) }) as const;

/**
 * The tab of the songs is opened before the run starts, so that the person is looking at the list
 * to which the song belongs.
 */
export function soundCreate(host: SoundHost): Promise<void> {
  soundSetTab(host, 'songs');
  return soundRun(host, songJob(host));
}

/** The estimate knows neither the markup on a cover nor that some models sing two songs for one price. */
function quotedPrice(host: SoundHost, model: SongCatalogModel): number | undefined {
  const { sound } = host;
  const job = songJob(host);
  // Names only the settings that call for a new price. Typing lyrics or a title leaves it the
  // same, so it sends no request.
  const of = JSON.stringify([model, job.length, job.variants, job.ref]);
  // Gives undefined while the answer is awaited and after a failed one; the caller then shows its
  // estimate, and the same settings aren't asked about again.
  if (sound.songQuote?.of === of) return sound.songQuote.total;
  const quote: typeof sound.songQuote = { of };
  // Stored before the request goes out, since each painting of the go button comes through here
  // and would otherwise ask once more.
  sound.songQuote = quote;
  void ask(() => sundrel().soundQuote(host.studio.folder, job)).then((answer) => {
    // Written to the object of this request. If the settings have changed meanwhile, the state
    // holds another object and the late total is never shown.
    if (answer.ok) quote.total = answer.total;
    host.paintGo();
  });
  return undefined;
}

export function soundSongGo(host: SoundHost): GoFace {
  const { draft, models, key } = host.sound;
  // A draft whose model isn't in the list is priced and judged by the first one.
  const model = models.find(({ id }) => id === draft.model) ?? models[0];
  // The estimate fills in until the quote is there. A quoted 0 counts as a price, as `??` passes
  // over only null and undefined.
  const price = mediaMoney(
    (model && quotedPrice(host, model)) ?? soundPrice(model, soundLength(host), draft),
  );
  // Lyrics are asked for only when the model needs them, someone sings and no melody is being
  // covered.
  const lacksLyrics = model?.needLyrics && !draft.ref && draft.voice !== 'none' && !draft.lyrics.trim();
  return {
    label: t(draft.variants > 1 ? 'msound.createN' : 'msound.create', { price, n: draft.variants }),
    hasModel: model !== undefined,
    lacks: key ? lacksLyrics && 'msound.needLyrics' : 'mstudio.start.noKey',
  };
}

export const soundSongModels = ({ sound: { models, draft } }: SoundHost): ModelChoice<SongCatalogModel> => ({
  items: models,
  on: draft.model,
  head: t('msound.modelFor'),
  // A rate per minute goes before a fixed price; a model with neither shows as 0.
  price: ({ perMinute, price = 0 }) =>
    perMinute ? t('msound.perMin', { price: mediaMoney(perMinute) }) : mediaMoney(price),
  pick: (model) => Object.assign(draft, { model }),
});

/**
 * Offers 0 for an open length, the film's length if there is a cut, and the fixed lengths.
 */
function lengthPick(host: SoundHost): HTMLElement {
  const { draft } = host.sound;
  const film = soundCutLength(host);
  const lengths = [0, ...(film > 0 ? [AS_THE_FILM] : []), ...SOUND_LENGTHS];
  // Happens when the cut is gone but the draft still follows it. Left alone, `soundLength` would
  // turn that into a song of 10 seconds.
  if (!lengths.includes(draft.length)) draft.length = 0;
  // Three cases: 90 is shown as a length, 0 as automatic, and the film's marker, which is neither
  // positive nor 0, with the time of the cut.
  const label = (seconds: number) =>
    seconds > 0
      ? lengthLabel(seconds)
      : t(seconds ? 'msound.len.cut' : 'msound.len.auto', { time: soundTime(film) });
  return pickOf(host, draft, 'length', lengths, label);
}

function soundMusicFields(host: SoundHost): HTMLElement {
  const { draft } = host.sound;
  // A duet shows both lists of voices, a single singer one, and a song without a singer none. A
  // hidden choice stays in the draft.
  const range = (singer: 'male' | 'female', keys: readonly string[]): Block =>
    draft.voice === singer || draft.voice === 'duet'
      ? soundField(singer, pickOf(host, draft, singer, keys, wordsOf(singer)), 'voiceHint')
      : '';
  const tempo = (key: string) => t(`msound.tempo.${key}`, { bpm: SOUND_TEMPO_BPM[key] });
  const language = pickOf(host, draft, 'lang', SOUND_LANGS, wordsOf('lang'), 'msound.langAuto');
  return el(
    'div',
    'snd-grid',
    soundField('mood', pickOf(host, draft, 'mood', SOUND_MOODS, wordsOf('mood'), 'msound.any')),
    soundField('genre', pickOf(host, draft, 'genre', SOUND_GENRES, wordsOf('style'), 'msound.any')),
    soundField(
      'vocal',
      soundSeg(SOUND_VOICES, draft.voice, wordsOf('vs'), setter(host, draft, 'voice')),
      '',
      true,
    ),
    range('male', SOUND_MALE),
    range('female', SOUND_FEMALE),
    soundField('lang', language, draft.voice === 'none' ? 'langNone' : ''),
    soundField('tempo', pickOf(host, draft, 'tempo', SOUND_TEMPOS, tempo, 'msound.any')),
    soundField('length', lengthPick(host), 'lengthHint'),
    soundField('variantsN', pickOf(host, draft, 'variants', SOUND_VARIANTS, String), 'variantsHint'),
  );
}

/** The board shows the new melody once the list has it. */
async function importRef(host: SoundHost): Promise<void> {
  const answer = await ask(() => importSounds(host.studio));
  // Of several imported files the last becomes the melody. A failed or empty import leaves the
  // draft alone.
  const file = answer.ok && answer.files.at(-1);
  if (!file || !studioLive(host.studio)) return;
  host.sound.draft.ref = projectBaseName(file);
  // Saved without a repaint: `soundRefRow` clears a melody that the list doesn't hold, so the list
  // has to be reloaded before the board is painted.
  soundSavePrefs(host.sound);
  await host.reload();
}

function refMenu(host: SoundHost, anchor: HTMLElement): void {
  const { studio, sound } = host;
  const menu = mediaMenu(studio, anchor, (list, close) => {
    // The menu closes before the work starts, because the work may repaint the board or open a
    // dialog.
    const item = (label: string, sub: string, on: boolean, work: () => unknown) =>
      list.append(
        mediaMenuItem(label, sub, on, () => {
          close();
          work();
        }),
      );
    item(t('msound.refFile'), '', false, () => importRef(host));
    // The end of the list, last song first. The mark compares names, since `ref` holds a file's
    // name and not its path.
    for (const song of soundTabItems(sound, 'songs').slice(-REFS_OFFERED).reverse())
      item(soundTitleOf(song), lengthOf(song), song.name === sound.draft.ref, () =>
        setter(host, sound.draft, 'ref')(song.name),
      );
  });
  soundAlignRight(studio, anchor, menu);
}

/**
 * Painting this row also tidies the draft: a melody that a loaded list no longer holds is dropped.
 * While the list is loading or has failed, the name is kept.
 */
function soundRefRow(host: SoundHost): HTMLElement {
  const { sound } = host;
  const song = soundRef(sound);
  // A list that failed says nothing of the file.
  if (!song && sound.dirs && !sound.error) sound.draft.ref = '';
  // The type is written out because the handler refers to `pick` inside its own initializer.
  const pick: HTMLElement = button(
    'linkbtn',
    () => refMenu(host, pick),
    t(song ? 'msound.refChange' : 'msound.refPick'),
  );
  pick.ariaHasPopup = 'menu';
  const line = el(
    'div',
    'snd-line snd-part',
    el('span', 'cut', song ? t('msound.refOn', { name: soundTitleOf(song) }) : t('msound.refAsk')),
    focusKey(pick, 'ref'),
    song
      ? iconButton('close', t('msound.refOff'), () => setter(host, sound.draft, 'ref')(''), 'row-btn')
      : '',
  );
  line.title = t('msound.refHint');
  return line;
}

/**
 * Shows the songs of one batch side by side for comparing. With fewer than two there is nothing to
 * compare and the row is left out.
 */
function soundVariants(host: SoundHost): Block {
  const { sound } = host;
  const rows = soundBatch(sound).map((song, at) => {
    // The song lies in the list of songs, so that tab is opened first, then the song is selected
    // and the main part painted.
    const play = () => {
      soundSetTab(host, 'songs');
      soundSelect(sound, song.path, true);
      host.paintMain();
    };
    // The number comes from the file's name; a name without one falls back to the place in the
    // batch, counted from 1.
    const made = button(
      'btn small',
      play,
      svgIcon(PLAY_ICON),
      t('msound.variant', { n: variantOf(song.name) || at + 1 }),
      el('span', 'side-note', lengthOf(song)),
    );
    made.ariaPressed = String(song.path === sound.cur);
    return focusKey(made, `variant-${at}`);
  });
  return rows.length < 2
    ? ''
    : el('div', 'snd-part snd-variants', el('b', '', t('msound.variants')), el('div', 'pane-acts', ...rows));
}

/**
 * The line and both sliders save as they are used and don't repaint, so a drag or the typing isn't
 * broken off.
 */
function soundMoreBody(host: SoundHost): HTMLElement {
  const { draft } = host.sound;
  return el(
    'div',
    '',
    row('exclude', lineOf(host, draft, 'exclude', 'msound.excludePh'), 'excludeHint'),
    row('weirdness', ticksOf(host, draft, 'weirdness'), 'weirdnessHint'),
    row('influence', ticksOf(host, draft, 'influence'), 'influenceHint'),
  );
}

/**
 * The order of the list is the order on the board. Building it can change the draft:
 * `soundMusicFields` may reset the length and `soundRefRow` the melody.
 */
export const soundMusicBlocks = (host: SoundHost): Block[] => [
  soundMusicFields(host),
  block(host, 'lyrics', soundLyricsBody(host), 'msound.fromChat'),
  soundRefRow(host),
  soundVariants(host),
  block(host, 'style', soundStyleBody(host)),
  block(host, 'more', soundMoreBody(host)),
  soundTitleRow(host, host.sound.draft),
];
