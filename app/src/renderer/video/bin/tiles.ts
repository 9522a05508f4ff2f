// The Media tab: the studio's videos, photos and sounds, to be viewed, dragged or added to the film.
import { pictureName } from '../../../shared/media/photo.ts';
import type { BinItem } from '../../../shared/montage/put.ts';
import type { PhotoFile, SoundFile, VideoFile } from '../../../shared/montage/record.ts';
import { videoVoiceKind } from '../../../shared/montage/used-files.ts';
import { firstPress, iconButton } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaStopBtn } from '../../media-kit/cards.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { libraryRuns } from '../../media-kit/progress.ts';
import { lengthTime } from '../../media-kit/sound-wav.ts';
import { speakerOf } from '../../media-kit/speaker.ts';
import { VTL_DRAG_TYPE, vtlPut, vtlSrcAdd } from '../../timeline/index.ts';
import { binHint, binSec } from '../properties/rows.ts';
import { videoPendingTile } from '../runs/run-views.ts';
import { type Trash, videoShowSource, videoTrash } from '../source-clip.ts';
import { type VideoHost, type VideoRun, videoLabel } from '../video-state.ts';
import { photoPicture, posterPicture } from './pictures.ts';

/**
 * Builds the Media tab: runs and coming videos first, then finished videos, photos and sounds.
 * `binTile` gives a tile its press and its Enter key, and `binEntry` makes a tile or row draggable
 * and returns its add and trash buttons. Each finished entry has a small `BinItem` with its kind
 * and name, which is both what a drag carries and what `vtlPut` receives. Pressing and dragging
 * therefore describe a file in the same way.
 */
const isShown = ({ film }: VideoHost, { path }: PhotoFile) => film.source && film.cur === path;

/** Makes `entry` draggable, and gives its two buttons. */
function binEntry(host: VideoHost, entry: HTMLElement, item: PhotoFile, src: BinItem, trash: Trash) {
  // Videos and photos go to `v-end`, a voice to `a1` and other sounds to `a2`. The second word
  // picks the button's hint to match.
  const [lane, hint] =
    src.kind !== 'audio' ? ['v-end', 'add'] : src.voice ? ['a1', 'addVoice'] : ['a2', 'addMusic'];
  Object.assign(focusKey(entry, item.path), { draggable: true, tabIndex: 0 }).dataset.name = item.name;
  entry.addEventListener('dragstart', ({ dataTransfer }) => {
    // Only this text travels with the drag: kind, name and, for a sound, whether it is a voice.
    // The path is not in it.
    dataTransfer?.setData(VTL_DRAG_TYPE, JSON.stringify(src));
    if (dataTransfer) dataTransfer.effectAllowed = 'copy';
  });
  const act = (sign: string, key: string, action: () => unknown) => {
    const once = firstPress(action);
    const press = (event: MouseEvent) => {
      // Stands outside `once`, so whatever `once` makes of the press, it does not reach the tile
      // and open it.
      event.stopPropagation();
      once(event);
    };
    const made = iconButton(sign, t(key), press, src.kind === 'audio' ? 'row-btn on-hover' : 'row-btn');
    made.dataset.act = sign === 'plus' ? 'add' : 'trash';
    return made;
  };
  return [
    act(
      'plus',
      `mvideo.bin.${hint}`,
      () => (isShown(host, item) && vtlSrcAdd(host, item)) || vtlPut(host, src, lane),
    ),
    act('close', 'mvideo.trash', () => videoTrash(host, item, trash)),
  ];
}

function binTile(picture: HTMLElement, hint: string, open: () => unknown): HTMLElement {
  const tile = Object.assign(el('div', 'thumb', picture), { title: hint });
  tile.addEventListener('click', firstPress(open));
  // Enter on a button inside the tile bubbles up to here. The check of the target keeps it from
  // opening the tile as well.
  tile.addEventListener('keydown', (event) => event.key === 'Enter' && event.target === tile && open());
  return tile;
}

function videoTile(host: VideoHost, item: VideoFile): HTMLElement {
  const picture = posterPicture(host, item);
  const label = videoLabel(item);
  const tile = binTile(picture, label, () => videoShowSource(host, item));
  const acts = binEntry(host, tile, item, { kind: 'video', name: item.name }, sundrel().videoTrash);
  // An unknown length, or one of 0, gets no time label.
  if (item.meta?.duration) picture.append(el('span', 'thumb-time', lengthTime(item.meta.duration)));
  picture.append(el('span', 'thumb-acts', ...acts));
  tile.append(el('div', 'cut', label));
  tile.ariaCurrent = String(isShown(host, item));
  return tile;
}

function photoTile(host: VideoHost, item: PhotoFile): HTMLElement {
  const picture = photoPicture(host, item);
  const src = { kind: 'image', name: item.name };
  // A photo has no source view here: pressing its tile puts it at `v-end` straight away.
  const tile = binTile(picture, t('mvideo.bin.photoHint'), () => vtlPut(host, src, 'v-end'));
  picture.append(el('span', 'thumb-acts', ...binEntry(host, tile, item, src, sundrel().mediaTrash)));
  tile.append(el('div', 'cut', pictureName(item)));
  return tile;
}

function binSound(host: VideoHost, item: SoundFile): HTMLElement {
  // Of an own file only its lane tells.
  const isSpoken = item.kind === 'import' && host.film.cut.voice.some(({ name }) => name === item.name);
  // An imported file counts as a voice once a piece with its name lies in the voice lane; its add
  // button then leads to `a1`. Otherwise its kind decides. This is worked out when the row is
  // built.
  const voice = isSpoken || videoVoiceKind(item.kind);
  const [kind, word] = voice
    ? ['voice', 'mvideo.tl.voice']
    : item.kind === 'sfx'
      ? ['sound', 'mvideo.bin.sfx']
      : ['music', 'mvideo.tl.music'];
  const row = el(
    'div',
    'media-row',
    el('span', '', t(word)),
    Object.assign(el('span', 'cut', item.title), {
      title: [item.title, speakerOf(item)].filter(Boolean).join(' · '),
    }),
    el('span', 'side-note', item.duration ? lengthTime(item.duration) : ''),
  );
  row.dataset.media = kind;
  row.append(...binEntry(host, row, item, { kind: 'audio', name: item.name, voice }, sundrel().soundTrash));
  return row;
}

function comingTile({ film }: VideoHost, words: string): HTMLElement {
  const stop = mediaStopBtn(
    () => [],
    () => film.dirs && void sundrel().videoStop(film.dirs.video),
  );
  const tile = el('div', 'thumb', el('div', 'thumb-pic', el('i', 'dot'), stop), el('div', 'cut', words));
  return Object.assign(tile, { ariaBusy: 'true', title: words });
}

export function binMedia(host: VideoHost): (Node | string)[] {
  const { items, photos, music, coming, studio } = host.film;
  const clips = [
    ...libraryRuns<VideoRun>('video', studio)
      .filter(([, { job }]) => job.download === undefined)
      .map(([id, run]) => videoPendingTile(run, id)),
    ...coming.map((words) => comingTile(host, words)),
    ...items.toReversed().map((item) => videoTile(host, item)),
  ];
  const pictures = el('div', 'thumbs', ...photos.toReversed().map((item) => photoTile(host, item)));
  return [
    binSec('mvideo.bin.clips', { n: items.length }),
    clips.length ? el('div', 'thumbs', ...clips) : binHint(t('mvideo.bin.noClips')),
    ...(photos.length ? [binSec('mvideo.bin.photos', { n: photos.length }), pictures] : []),
    binSec('mvideo.bin.sound', { n: music.length }),
    music.length ? '' : binHint(t('mvideo.bin.noSound')),
    ...music.toReversed().map((item) => binSound(host, item)),
  ];
}
