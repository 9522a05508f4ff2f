// The editor under the list. It plays any file, saves a copy of it or trashes it; a song can also be changed.
import type { SoundItem } from '../../../shared/media/sound.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashUnsaved } from '../../base/toast.ts';
import { neededByFilm } from '../../media/film-files.ts';
import { keepFocus } from '../../media-kit/keep-focus.ts';
import { trashedWords } from '../../media-kit/warn.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import { soundTitleOf } from '../captions.ts';
import { playButton } from '../play-button.ts';
import { type SoundHost, soundGroup, soundSelect, tell } from '../sound-state.ts';
import { soundPaintEdits } from './edit-form.ts';
import { soundPeaks, soundSongParts } from './song-math.ts';
import { playerOf, soundLoad } from './sound-files.ts';
import { isPlaying, type SongWave, soundDropWave, soundToggle, wirePlayer } from './wave.ts';
import { showWave } from './wave-surface.ts';

async function saveCopy(host: SoundHost, { path }: SoundItem): Promise<void> {
  const answer = await sundrel().soundSaveAs(path);
  if (answer.ok) tell(host, t('msound.saved'));
  flashUnsaved(answer, t('msound.saveFail'), host.studio.sheet);
}

/**
 * The film is asked about first, and nothing is trashed if it needs the file. A refusal with an
 * error is told, and one without stays silent.
 */
async function trash(host: SoundHost, { name, path }: SoundItem): Promise<void> {
  if (await neededByFilm(host.studio, name)) return;
  const answer = await sundrel().soundTrash(host.studio.folder, path);
  if (!answer.ok) return answer.error ? tell(host, answer.error) : undefined;
  tell(host, trashedWords(answer, name));
  // The choice is checked after the waiting, since another file may have been chosen meanwhile.
  // The wave is dropped and the selection cleared before the reload, so the editor doesn't hold on
  // to a file that is gone.
  if (host.sound.cur === path) {
    soundDropWave(host.sound);
    soundSelect(host.sound, '');
  }
  await host.reload();
}

/**
 * Runs once for each opened wave, not on each paint. The tools keep the item they were built with,
 * and the returned pieces are what later steps fill without replacing the root.
 */
function buildEditor(host: SoundHost, item: SoundItem): SongWave['ui'] {
  const words = soundGroup(item) === 'songs' ? 'msound.edit' : 'msound.listen';
  const tool = (paths: readonly string[], name: string, work: typeof trash) =>
    // The second click of a double press would meet the next file's button.
    named(
      button('iconbtn', ({ detail }) => detail < 2 && void work(host, item), svgIcon(paths)),
      name,
    );
  const head = el(
    'div',
    'snd-line',
    el('b', '', t(`${words}Title`)),
    el('span', 'side-note cut', t(`${words}Hint`)),
    tool(STUDIO_ICON.download, `${t('common.save')} · ${soundTitleOf(item)}`, saveCopy),
    tool(STUDIO_ICON.trash, `${t('msound.trash')} · ${t('msound.trashHint')}`, trash),
  );
  const strip = Object.assign(el('div', 'snd-strip'), { title: t('msound.partsHint') });
  const surface = Object.assign(named(el('div', 'snd-wave'), t('msound.waveHint')), { role: 'img' });
  const ruler = el('div', 'snd-ruler side-note');
  const status = el('span', 'snd-status side-note', t('msound.loading'));
  const play = playButton('editor', false, () => soundToggle(host));
  const actions = el('div', 'pane-acts');
  const form = el('div', 'snd-form');
  const root = el(
    'section',
    'snd-editor',
    head,
    strip,
    surface,
    ruler,
    el('div', 'snd-line snd-controls', play, status, actions),
    form,
  );
  return { root, strip, surface, ruler, play, status, actions, form };
}

/**
 * The request is used up once. It stays set while the audio is loading, so both soundOpen and
 * soundEditor call this, and whichever first finds the audio ready starts it.
 */
function playIfAsked(host: SoundHost): void {
  const { sound } = host;
  if (!sound.autoplay || !sound.wave?.audio) return;
  sound.autoplay = false;
  // soundToggle would stop a sound that is already playing, hence the test.
  if (!isPlaying(sound)) soundToggle(host);
}

/** Of two openings that overlap, the later one wins. */
async function soundOpen(host: SoundHost, wave: SongWave): Promise<void> {
  const { item, ui } = wave;
  const sound = await soundLoad(item.path);
  // The wave object itself marks the opening. If B is chosen while A loads, A's result is dropped
  // here. Going back to A makes a new wave, so the first load of A is dropped as well.
  if (host.sound.wave !== wave) return;
  // Without a first channel the audio stays null, which also keeps the edit buttons disabled.
  if (!sound?.channels[0]) return ui.status.replaceChildren(t('msound.loadFail'));
  const paintEdits = () => keepFocus(ui.root, () => soundPaintEdits(host, wave));
  // Audio, duration and parts are set before the edits are painted: canEdit reads the audio, and
  // the music form takes its lines from the parts.
  wave.audio = playerOf(sound);
  wave.duration = sound.duration;
  // For a 200 s song with parts of 4 and 6 lines and no sung intro, the lead is 12 s and each line
  // gets (190 - 12) / 10 = 17.8 s. The parts then run from 12 to 83.2 and from 83.2 to 190, and
  // the outro fills the rest.
  wave.parts = soundSongParts(item.meta, sound.duration, {
    intro: t('msound.part.intro'),
    outro: t('msound.part.outro'),
  });
  wirePlayer(host, wave, wave.audio);
  showWave(wave, soundPeaks(sound.channels[0]), paintEdits);
  paintEdits();
  playIfAsked(host);
}

/** The same element for as long as the same file is chosen; what plays, plays on. */
export function soundEditor(host: SoundHost, item: SoundItem): HTMLElement {
  const { sound } = host;
  let { wave } = sound;
  // The time of change is compared too, so a file rewritten under the same path is opened afresh.
  // With no wave at all the first test is already true, and the second is never reached.
  if (wave?.item.path !== item.path || wave.item.mtimeMs !== item.mtimeMs) {
    soundDropWave(sound);
    wave = { item, ui: buildEditor(host, item), audio: null, duration: 0, parts: [], sel: null };
    // The new wave must be in the shared state by the time its load ends, or soundOpen would take
    // it for an outdated one.
    sound.wave = wave;
    void soundOpen(host, wave);
  }
  // Also runs for a wave that is still loading; its edit buttons are then disabled until soundOpen
  // paints them again.
  soundPaintEdits(host, wave);
  playIfAsked(host);
  return wave.ui.root;
}
