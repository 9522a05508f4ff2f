// The area under the board: the library's sounds in three tabs, the cards, and the editor of the chosen file.
import type { SoundItem } from '../../shared/media/sound.ts';
import { button } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { keyActivate } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { mediaStopBtn } from '../media-kit/cards.ts';
import { focusKey, keepFocus } from '../media-kit/keep-focus.ts';
import { mediaNote } from '../media-kit/menu.ts';
import { followRun, libraryRuns } from '../media-kit/progress.ts';
import { importSounds } from '../media-kit/sound-import.ts';
import { warnNotTaken } from '../media-kit/warn.ts';
import { soundSeg } from '../media-kit/widgets.ts';
import { studioLive } from '../studio/studio-state.ts';
import { coverOf, soundMetaLine, soundRunText, soundTitleOf } from './captions.ts';
import { SOUND_TABS, type SoundTab } from './catalogues.ts';
import { soundEditor } from './editor/song-editor.ts';
import { isPlaying, soundDropWave, soundToggle } from './editor/wave.ts';
import { soundCards } from './job-cards.ts';
import { playButton } from './play-button.ts';
import { reveal } from './sound-runs.ts';
import {
  type SoundHost,
  type SoundRun,
  soundCurrent,
  soundSelect,
  soundSetTab,
  soundShowNew,
  soundTabItems,
  tell,
} from './sound-state.ts';

/** Without dropped files the system's dialog asks for them. */
export async function soundImport(host: SoundHost, dropped?: readonly File[]): Promise<void> {
  // What wasn't taken is reported before the check below, which ends the import if it failed or
  // the studio was closed during the wait.
  const answer = await importSounds(host.studio, dropped);
  warnNotTaken(host.studio, answer);
  if (!answer.ok || !studioLive(host.studio)) return;
  soundSetTab(host, 'songs');
  // Shows the last of the imported files, or null when the answer lists none.
  soundShowNew(host.sound, answer.files.at(-1) ?? null);
  tell(host, t('msound.imported', { n: answer.files.length }));
  void host.reload();
}

/** Files dropped here go into the library, and not into the chat's message as they do elsewhere. */
export function soundWireDrop(host: SoundHost, main: HTMLElement): void {
  // Serves both dragover and drop. The browser allows a drop only where dragover was prevented,
  // and stopping the event keeps it from handlers further out. A drag without files, such as
  // selected text, passes through untouched.
  const take = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.stopPropagation();
    main.classList.toggle('is-drop', event.type === 'dragover');
    // The files are copied into an array during the event, because a DataTransfer can't be read
    // once its event is over.
    if (event.type === 'drop') void soundImport(host, [...event.dataTransfer.files]);
  };
  main.addEventListener('dragover', take);
  main.addEventListener('drop', take);
  // This event also fires when the pointer moves between elements inside `main`. Only a target
  // outside it, or none when the drag leaves the window, takes the highlight away.
  main.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!main.contains(relatedTarget as Node | null)) main.classList.remove('is-drop');
  });
}

function listHead(host: SoundHost): HTMLElement {
  // An empty tab shows its bare name, without a 0.
  const label = (tab: SoundTab) => {
    const count = soundTabItems(host.sound, tab).length;
    return t(`msound.list.${tab}`) + (count ? ` · ${count}` : '');
  };
  const own = button('btn small', () => void soundImport(host), icon('plus'), t('msound.ownSong'));
  own.title = t('msound.ownSongHint');
  const tabs = soundSeg(SOUND_TABS, host.sound.tab, label, (tab) => soundSetTab(host, tab));
  return el(
    'div',
    'pane-head',
    tabs,
    el('span', 'spacer'),
    host.sound.tab === 'songs' ? focusKey(own, 'import') : '',
  );
}

/**
 * `followRun` gets the element with the words, so that the run's progress can show in it. The
 * run's id serves both to stop it and to find the button after a repaint.
 */
function pendingRow(id: string, run: SoundRun): HTMLElement {
  const words = followRun(run, el('span', 'snd-words cut', soundRunText(run)));
  const stop = mediaStopBtn(
    () => [run],
    () => void sundrel().soundStop(id),
  );
  return el('div', 'snd-row is-pending', el('span', 'snd-cover', el('i', 'dot')), words, focusKey(stop, id));
}

const pendingRows = ({ studio }: SoundHost) =>
  libraryRuns<SoundRun>('sound', studio.folder).map(([id, run]) => pendingRow(id, run));

function soundSongRow(host: SoundHost, item: SoundItem): HTMLElement {
  const { sound } = host;
  const isCurrent = item.path === sound.cur;
  // A second press on the chosen row changes nothing, so its selection and player stay. With
  // `autoplay` the editor isn't revealed, and the list stays where the person pressed.
  const choose = (autoplay = false) => {
    if (item.path === sound.cur && !autoplay) return;
    soundSelect(sound, item.path, autoplay);
    host.paintMain();
    if (!autoplay) reveal(host, '.snd-editor');
  };
  const cover = el('span', 'snd-cover');
  cover.dataset.cover = String(coverOf(item.name));
  const words = el(
    'div',
    'snd-words',
    el('b', 'cut', soundTitleOf(item)),
    el('span', 'side-note cut', soundMetaLine(item) || item.name),
  );
  // The words take the keyboard's focus under the bare path; the play button's key has `play-`
  // before it, so the two don't clash.
  keyActivate(focusKey(words, item.path), () => choose());
  // `isCurrent` is fixed when the row is made, so a change of the chosen file needs a repaint, as
  // `choose` does. The chosen row pauses or resumes; another one is chosen and starts.
  const play = playButton(item.path, isCurrent && isPlaying(sound), () =>
    isCurrent ? soundToggle(host) : choose(true),
  );
  const row = el('div', 'snd-row', cover, words, play);
  row.title = item.meta.style ?? '';
  // More than a hint for screen readers: `wirePlayer` finds the row whose play button it must
  // update by `aria-current="true"`.
  row.ariaCurrent = String(isCurrent);
  row.addEventListener('click', () => choose());
  return row;
}

function rows(host: SoundHost): HTMLElement[] {
  const { sound } = host;
  // Runs still going come first, then the items in reverse order. `reverse` works in place, so
  // `soundTabItems` has to return an array of its own.
  const all = [
    ...pendingRows(host),
    ...soundTabItems(sound)
      .reverse()
      .map((item) => soundSongRow(host, item)),
  ];
  // On the first day the buttons above are off, and only their hints would say why.
  return all.length > 0
    ? all
    : [mediaNote(t(sound.key ? `msound.empty.${sound.tab}` : 'mstudio.start.noKey'))];
}

/** The editor stays in the page while its file stays chosen, so that a drag on the wave goes on. */
export function soundPaintMain(host: SoundHost, main: HTMLElement): void {
  const { sound } = host;
  const item = soundCurrent(sound);
  // Without a chosen file the player is paused, its blob URL released and its frames cancelled,
  // even if an error is shown next.
  if (!item) soundDropWave(sound);
  if (sound.error) return void main.replaceChildren(mediaNote(sound.error), ...pendingRows(host));
  keepFocus(main, () => {
    const editor = item && soundEditor(host, item);
    // Read while the former list is still in the page; the new one starts at 0 and gets this value
    // at the end.
    const scrolled = main.querySelector('.snd-list')?.scrollTop ?? 0;
    const list = el('div', 'snd-list', ...rows(host));
    // Collected before the new nodes go in, so it holds only old ones. It includes the empty text
    // node that stands for absent cards.
    const former = [...main.childNodes].filter((each) => each !== editor);
    main.prepend(listHead(host), list, soundCards(host) ?? '');
    // Appending an editor that is already here would take it out and put it back, which ends the
    // pointer capture of a running drag.
    if (editor && editor.parentNode !== main) main.append(editor);
    // Last, or the section would be short for a moment and jump to its top.
    for (const each of former) each.remove();
    list.scrollTop = scrolled;
  });
}
