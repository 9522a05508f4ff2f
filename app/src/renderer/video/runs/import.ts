// The person's own files, from the system's dialog or dropped on the middle.
import type { Imported } from '../../../shared/media/runs.ts';
import { cutAddClip } from '../../../shared/montage/edits.ts';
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

export async function videoImport(host: VideoHost, dropped: File[] | null, toCut: boolean): Promise<void> {
  const { film } = host;
  // A big video takes minutes, and the list says that it is on its way.
  const looks = window.setInterval(() => void (host.live() && host.videoReload()), LOOK_MS);
  const files = await imported(host, sundrel().videoImport(film.studio, dropped ?? undefined)).finally(() =>
    window.clearInterval(looks),
  );
  if (files.length === 0) return;
  Object.assign(film, { cur: files.at(-1), edit: null });
  say(host, t('mvideo.imported', { n: files.length }));
  const before = film.cut.clips.length;
  if (toCut) files.every((file) => cutAddClip(film, { name: projectBaseName(file) }, 'video'));
  if (settle(host, film.cut.clips.length > before)) return;
  host.videoPaintMain();
  host.videoPaintPanel();
}

export function videoWireDrop(host: VideoHost, middle: HTMLElement): void {
  const onFiles = (type: 'dragover' | 'drop', action?: (files: FileList) => void) =>
    middle.addEventListener(type, (event) => {
      if (!event.dataTransfer?.types.includes('Files')) return;
      // The window around would take the files for attachments of its chat.
      event.preventDefault();
      event.stopPropagation();
      middle.classList.toggle('is-drop', type === 'dragover');
      action?.(event.dataTransfer.files);
    });
  onFiles('dragover');
  onFiles('drop', (files) => void videoImport(host, [...files], false));
  middle.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!middle.contains(relatedTarget as Node | null)) middle.classList.remove('is-drop');
  });
}
