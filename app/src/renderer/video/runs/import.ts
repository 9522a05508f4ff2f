// The person's own files, from the system's dialog or dropped on the section.
import { AUDIO_RE, IMG_RE } from '../../../shared/media/names.ts';
import type { Imported } from '../../../shared/media/runs.ts';
import { type BinItem, cutPut } from '../../../shared/montage/put.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { warnNotTaken } from '../../media-kit/warn.ts';
import { projectBaseName } from '../../state/projects.ts';
import { settle } from '../../timeline/index.ts';
import { say } from '../properties/rows.ts';
import type { VideoHost } from '../video-state.ts';

const LOOK_MS = 3000;

/** The paths of the files that came, once the lists hold them. */
export async function imported(host: VideoHost, call: Promise<Imported>): Promise<readonly string[]> {
  const answer = await call;
  if (!host.live()) return [];
  warnNotTaken(host.studio, answer);
  if (answer.ok) await host.videoReload();
  else if (answer.error) say(host, answer.error);
  return answer.ok && host.live() ? answer.files : [];
}

const KINDS = ['video', 'image', 'audio'] as const;
type Kind = (typeof KINDS)[number];

/** An iPhone's photos, which can't be shown, are refused as such. */
const APPLE_PHOTO = /\.hei[cf]$/i;

/** What is neither a photo nor a sound is refused as a video. */
const kindOf = ({ name }: File): Kind =>
  IMG_RE.test(name) || APPLE_PHOTO.test(name) ? 'image' : AUDIO_RE.test(name) ? 'audio' : 'video';

const callOf = ({ film }: VideoHost, kind: Kind, files?: File[]): Promise<Imported> =>
  ({
    video: sundrel().videoImport,
    image: sundrel().mediaImport,
    audio: sundrel().soundImport,
  })[kind](film.studio, files);

/** Dropped files of every kind come into the library; without any, the system's dialog asks for videos. */
export async function videoImport(host: VideoHost, dropped: File[] | null, toCut: boolean): Promise<void> {
  const { film } = host;
  const taken: BinItem[] = [];
  // A big video takes minutes, and the list says that it is on its way.
  const looks = window.setInterval(() => void (host.live() && host.videoReload()), LOOK_MS);
  try {
    for (const kind of KINDS) {
      const files = dropped?.filter((file) => kindOf(file) === kind);
      if (files ? files.length === 0 : kind !== 'video') continue;
      const paths = await imported(host, callOf(host, kind, files));
      if (kind === 'video' && paths.length > 0) Object.assign(film, { cur: paths.at(-1), edit: null });
      taken.push(...paths.map((path) => ({ kind, name: projectBaseName(path) })));
    }
  } finally {
    window.clearInterval(looks);
  }
  if (taken.length === 0) return;
  const onlyVideos = taken.every(({ kind }) => kind === 'video');
  say(host, t(onlyVideos ? 'mvideo.imported' : 'msound.imported', { n: taken.length }));
  const placed = toCut && taken.filter((item) => cutPut(film, item, 'auto')).length > 0;
  if (settle(host, placed)) return;
  host.videoPaintMain();
  host.videoPaintPanel();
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
