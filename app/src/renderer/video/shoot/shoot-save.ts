// A finished recording becomes a video of the studio, and lies on V1 where it began.

import type { RecordingSaved } from '../../../shared/channels/video.ts';
import { clockTime } from '../../../shared/clock.ts';
import { cutLayout, fileNamed, isNear } from '../../../shared/montage/layout.ts';
import type { Clip, CutFiles } from '../../../shared/montage/record.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../../base/toast.ts';
import { mediaWarn } from '../../media-kit/warn.ts';
import { projectBaseName } from '../../state/projects.ts';
import { vtlPut, vtlShow } from '../../timeline/index.ts';
import type { VideoHost } from '../video-state.ts';
import { type ShootRecord, type ShootSaving, shootSaving } from './shoot-views.ts';

const FAILURE_MS = 30_000;

async function convert({ film }: VideoHost, rec: ShootRecord, saving: ShootSaving): Promise<RecordingSaved> {
  const at = clockTime(new Date());
  const title = t(`mvideo.shoot.title.${rec.mode}`, { at });
  const unsubscribe = sundrel().onVideoProgress((event) => {
    if (event.id !== saving.id) return;
    if (event.type === 'pct') saving.show(event.pct);
    else if (event.type === 'waits') saving.show(0, t('mstudio.waits.disk'));
  });
  return sundrel()
    .videoSaveRecord(film.studio, rec.token, title, rec.sec + 1, saving.id, rec.copy)
    .catch((): RecordingSaved => ({ ok: false }))
    .finally(unsubscribe);
}

/** By the path of a take: the playhead's second when it began. */
const beganAt = new Map<string, number>();

/** The playhead stays while one records, so the next take goes behind those that began there. */
function behindTakes(film: CutFiles, time: number): number {
  const beganHere = ({ name }: Clip) => beganAt.get(fileNamed(film.items, name)?.path ?? '') === time;
  let free = time;
  for (const { c, start, len } of cutLayout(film).clips)
    if (isNear(start, free) && beganHere(c)) free = start + len;
  return free;
}

async function place(host: VideoHost, file: string, at: number): Promise<void> {
  await host.videoReload();
  Object.assign(host.film, { cur: file, fitNext: true });
  const src = { kind: 'video', name: projectBaseName(file), voice: true };
  // The studio may be closed by now, or the lane locked.
  if (!host.live() || !vtlPut(host, src, 'v', behindTakes(host.film, at)))
    mediaWarn(host.studio, t('mvideo.tl.recKept'));
  beganAt.set(file, at);
}

/** It lands in the studio's folder even when the studio was closed meanwhile. A failure is told then too. */
export async function vtlShootSave(
  host: VideoHost,
  rec: ShootRecord,
  still: HTMLCanvasElement,
): Promise<void> {
  const saving = shootSaving(still, rec);
  host.film.saving = saving;
  host.videoPaint();
  vtlShow(host, rec.at);
  await rec.sent;
  if (rec.size > 0) flashStatus(t('mvideo.shoot.saving'), host.live() ? host.studio.sheet : null);
  const saved = await convert(host, rec, saving);
  if (saved.ok) await place(host, saved.file, rec.at);
  else {
    // The bin lists no raw recordings.
    if (saved.kept) void sundrel().exportReveal(saved.kept);
    flashDismiss(saved.error || t('mvideo.tl.recFail'), FAILURE_MS, t('docs.dismiss'));
  }
  if (host.film.saving === saving) host.film.saving = null;
  host.videoPaint();
}
