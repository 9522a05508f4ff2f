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
  soundTabItems,
  tell,
} from './sound-state.ts';

/** Without dropped files the system's dialog asks for them. */
export async function soundImport(H: SoundHost, dropped?: readonly File[]): Promise<void> {
  const answer = await sundrel().soundImport(H.S.studio, dropped);
  if (!studioLive(H.S)) return;
  if (!answer.ok) return answer.error ? tell(H, answer.error) : undefined;
  soundSetTab(H, 'songs');
  soundSelect(H.snd, answer.files.at(-1) ?? null);
  tell(H, t('msound.imported', { n: answer.files.length }));
  void H.reload();
}

/** Files dropped here go into the library, and not into the chat's message as they do elsewhere. */
export function soundWireDrop(H: SoundHost, main: HTMLElement): void {
  const take = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.stopPropagation();
    main.classList.toggle('is-drop', event.type === 'dragover');
    if (event.type === 'drop') void soundImport(H, [...event.dataTransfer.files]);
  };
  main.addEventListener('dragover', take);
  main.addEventListener('drop', take);
  main.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!main.contains(relatedTarget as Node | null)) main.classList.remove('is-drop');
  });
}

function listHead(H: SoundHost): HTMLElement {
  const label = (tab: SoundTab) => {
    const count = soundTabItems(H.snd, tab).length;
    return t(`msound.list.${tab}`) + (count ? ` · ${count}` : '');
  };
  const own = button('btn small', () => void soundImport(H), icon('plus'), t('msound.ownSong'));
  own.title = t('msound.ownSongHint');
  const tabs = soundSeg(SOUND_TABS, H.snd.tab, label, (tab) => soundSetTab(H, tab));
  return el(
    'div',
    'pane-head',
    tabs,
    el('span', 'spacer'),
    H.snd.tab === 'songs' ? focusKey(own, 'import') : '',
  );
}

function pendingRow(id: string, run: SoundRun): HTMLElement {
  run.el = el('span', 'snd-words cut', soundRunText(run));
  const stop = mediaStopBtn(
    '',
    () => run.paid === true,
    () => void sundrel().soundStop(id),
  );
  return el('div', 'snd-row is-pending', el('span', 'snd-cover', el('i', 'dot')), run.el, focusKey(stop, id));
}

function soundSongRow(H: SoundHost, item: SoundItem): HTMLElement {
  const { snd } = H;
  const isCurrent = item.path === snd.cur;
  const choose = (autoplay = false) => {
    if (item.path === snd.cur && !autoplay) return;
    soundSelect(snd, item.path, autoplay);
    H.paintMain();
    if (!autoplay) reveal(H, '.snd-editor');
  };
  const cover = el('span', 'snd-cover');
  cover.dataset.cover = String(coverOf(item.name));
  const words = el(
    'div',
    'snd-words',
    el('b', 'cut', soundTitleOf(item)),
    el('span', 'side-note cut', soundMetaLine(item) || item.name),
  );
  keyActivate(focusKey(words, item.path), () => choose());
  const play = playButton(item.path, isCurrent && isPlaying(snd), () =>
    isCurrent ? soundToggle(H) : choose(true),
  );
  const row = el('div', 'snd-row', cover, words, play);
  row.title = item.meta.style ?? '';
  row.ariaCurrent = String(isCurrent);
  row.addEventListener('click', () => choose());
  return row;
}

function rows(H: SoundHost): HTMLElement[] {
  const { snd } = H;
  const all = [
    ...[...snd.running].map(([id, run]) => pendingRow(id, run)),
    ...soundTabItems(snd)
      .reverse()
      .map((item) => soundSongRow(H, item)),
  ];
  // On the first day the buttons above are off, and only their hints would say why.
  return all.length > 0 ? all : [mediaNote(t(snd.key ? `msound.empty.${snd.tab}` : 'mstudio.start.noKey'))];
}

/** The editor stays in the page while its file stays chosen, so that a drag on the wave goes on. */
export function soundPaintMain(H: SoundHost, main: HTMLElement): void {
  const { snd } = H;
  const item = soundCurrent(snd);
  if (!item) soundDropWave(snd);
  if (snd.error) return void main.replaceChildren(mediaNote(snd.error));
  keepFocus(main, () => {
    const editor = item && soundEditor(H, item);
    const scrolled = main.querySelector('.snd-list')?.scrollTop ?? 0;
    const list = el('div', 'snd-list', ...rows(H));
    for (const old of [...main.childNodes]) if (old !== editor) old.remove();
    main.prepend(listHead(H), list, soundCards(H) ?? '');
    if (editor && editor.parentNode !== main) main.append(editor);
    list.scrollTop = scrolled;
  });
}
