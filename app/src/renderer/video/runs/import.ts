// The person's own files, from the system's dialog or dropped on the section.
import { AUDIO_RE, IMG_RE } from '../../../shared/media/names.ts';
import type { Imported } from '../../../shared/media/runs.ts';
import { cutAddClip } from '../../../shared/montage/edits.ts';
import { type BinItem, cutPut } from '../../../shared/montage/put.ts';
import { isClip } from '../../../shared/montage/record.ts';
import { chatsAwaiting, type VideoListItem } from '../../../shared/video/video-library.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { importSounds } from '../../media-kit/sound-import.ts';
import { warnNotTaken } from '../../media-kit/warn.ts';
import { projectBaseName } from '../../state/projects.ts';
import { settle, vtlEdit } from '../../timeline/index.ts';
import { say } from '../properties/rows.ts';
import type { VideoHost, VideoState } from '../video-state.ts';
import { videoSubsToCut } from './results.ts';

const LOOK_MS = 3000;

/** Why no file came. It goes once some do: most likely the same ones, added again. */
const refusals = new WeakMap<VideoHost, HTMLElement>();

/** The paths of the files that came, once the lists hold them. */
export async function imported(host: VideoHost, call: Promise<Imported>): Promise<readonly string[]> {
  const answer = await call;
  const warning = warnNotTaken(host.studio, answer);
  if (warning && !answer.ok) refusals.set(host, warning);
  if (!answer.ok || !host.live()) return [];
  await host.videoReload();
  return host.live() ? answer.files : [];
}

const KINDS = ['video', 'image', 'audio'] as const;
type Kind = (typeof KINDS)[number];

/** Photos that can't be shown, such as an iPhone's, are refused as such. */
const OTHER_PHOTO = /\.(hei[cf]|avif|bmp|tiff?)$/i;

/** A dropped file, or the path of a chosen one. */
type Source = File | string;

/** What is neither a photo nor a sound is refused as a video. */
function kindOf(source: Source): Kind {
  const name = typeof source === 'string' ? source : source.name;
  return IMG_RE.test(name) || OTHER_PHOTO.test(name) ? 'image' : AUDIO_RE.test(name) ? 'audio' : 'video';
}

const callOf = ({ film, studio }: VideoHost, kind: Kind, files: Source[], toCut: boolean) =>
  ({
    video: () => sundrel().videoImport(film.studio, files, '', toCut),
    image: () => sundrel().mediaImport(film.studio, files),
    audio: () => importSounds(studio, files),
  })[kind]();

/** Puts a file into the film; a photo goes between the videos that it came with, by the places in `order`. */
function putAmong(film: VideoState, item: BinItem, order: ReadonlyMap<string, number>): boolean {
  const added = cutPut(film, item, 'auto');
  const place = order.get(item.name);
  if (!added || !isClip(added) || place === undefined) return !!added;
  const others = film.cut.clips.filter((c) => c !== added);
  const next = others.findIndex(({ name }) => (order.get(name) ?? -1) > place);
  if (next >= 0) film.cut.clips = others.toSpliced(next, 0, added);
  return true;
}

/** Files of every kind come into the library; without any, the system's dialog asks for videos and photos. */
export async function videoImport(
  host: VideoHost,
  dropped: File[] | null,
  toCut: boolean,
): Promise<readonly BinItem[]> {
  const { film } = host;
  const sources: readonly Source[] = dropped ?? (await sundrel().videoChoose());
  const refusal = refusals.get(host);
  const before = new Set([...film.items, ...film.photos, ...film.music].map(({ name }) => name));
  const taken: BinItem[] = [];
  const order = new Map<string, number>();
  // A big video takes minutes, and the list says that it is on its way.
  const looks = window.setInterval(() => void (host.live() && host.videoReload()), LOOK_MS);
  try {
    for (const kind of KINDS) {
      const files = sources.filter((source) => kindOf(source) === kind);
      if (files.length === 0) continue;
      const paths = await imported(host, callOf(host, kind, files, toCut));
      // An edit form that was opened meanwhile keeps the video that it is for.
      if (kind === 'video' && paths.length > 0 && !film.edit) film.cur = paths.at(-1) ?? null;
      const names = paths.map(projectBaseName);
      taken.push(...names.map((name) => ({ kind, name })));
      // Where one was refused, nobody can tell which.
      if (files.length === names.length)
        for (const [at, name] of names.entries()) order.set(name, sources.indexOf(files[at] as Source));
    }
  } finally {
    window.clearInterval(looks);
  }
  if (taken.length === 0 || !host.live()) return [];
  const placeOf = ({ name }: BinItem) => order.get(name) ?? sources.length;
  taken.sort((one, other) => placeOf(one) - placeOf(other));
  refusal?.remove();
  const onlyVideos = taken.every(({ kind }) => kind === 'video');
  const n = taken.filter(({ name }) => !before.has(name)).length;
  say(host, t(n === 0 ? 'mvideo.known' : onlyVideos ? 'mvideo.imported' : 'msound.imported', { n }));
  // The videos were put there by the reload.
  const others = toCut ? taken.filter(({ kind }) => kind !== 'video') : [];
  const putAll = () => others.filter((item) => putAmong(film, item, order)).length > 0;
  if (others.length > 0 && vtlEdit(host, putAll)) return taken;
  host.videoPaintMain();
  host.videoPaintPanel();
  return taken;
}

/** Puts into the film what was copied in or transcribed for it, maybe while the studio was closed. */
export async function videoJoin(host: VideoHost): Promise<void> {
  const { film } = host;
  const joins = ({ meta }: VideoListItem) => chatsAwaiting(meta).includes(projectBaseName(film.studio));
  if (!film.cutRead || !film.items.some(joins)) return;
  const joining = await sundrel().videoJoining(film.studio);
  if (!host.live()) return;
  const added = joining.filter(({ name, subs }) => !subs && cutAddClip(film, { name }, 'video'));
  settle(host, added.length > 0, true);
  for (const { name, subs } of joining) if (subs) videoSubsToCut(host, name, subs);
}

/** Goes on with what a restart cut off. */
export async function videoImportRest(host: VideoHost): Promise<void> {
  const { length: n } = await imported(host, sundrel().videoImportRest(host.film.studio));
  if (n > 0) say(host, t('mvideo.imported', { n }));
}

export function videoWireDrop(host: VideoHost, pane: HTMLElement): void {
  const onFiles = (type: 'dragover' | 'drop', action?: (files: FileList) => void) =>
    pane.addEventListener(type, (event) => {
      if (!event.dataTransfer?.types.includes('Files')) return;
      // The window around would take the files for attachments of its chat.
      event.preventDefault();
      event.stopPropagation();
      pane.classList.toggle('is-drop', type === 'dragover');
      action?.(event.dataTransfer.files);
    });
  onFiles('dragover');
  onFiles('drop', (files) => void videoImport(host, [...files], false));
  pane.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!pane.contains(relatedTarget as Node | null)) pane.classList.remove('is-drop');
  });
}
