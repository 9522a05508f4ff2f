// What a window is told of ffmpeg's work: how far it is, and why it gave nothing.
import { videoBridge } from '../../../shared/channels/video.ts';
import { clamp } from '../../../shared/video/numbers.ts';
import type { WorkFailure } from '../../../shared/video/video-library.ts';
import { t } from '../../core/i18n.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { counted, remembered } from '../media/at-work.ts';
import type { FfResult } from '../media/media-ffmpeg.ts';

export const shareTeller =
  (page: PageHandle, id: string) =>
  (share: number): void => {
    if (!page.isDestroyed())
      page.send(videoBridge.onVideoProgress.channel, { id, type: 'pct', pct: clamp(share, 0, 1) });
  };

/** A full disk is no fault of the video, and its words say what to do. */
export const ffWords = ({ unwritten, error = '' }: FfResult): string =>
  unwritten && error ? error : t('main.mvideo.ffFail', { error });

export const ffFailure = (result: FfResult): WorkFailure =>
  result.stopped
    ? { ok: false, stopped: true }
    : { ok: false, unwritten: result.unwritten, error: ffWords(result) };

/** Runs work under an id by which it can be stopped. An id that is running already is refused. */
export async function stoppable<Answer>(
  runs: Map<string, AbortController>,
  id: string,
  work: (stop: AbortSignal) => Promise<Answer>,
): Promise<Answer | WorkFailure> {
  if (typeof id !== 'string' || runs.has(id)) return { ok: false };
  const ac = new AbortController();
  runs.set(id, ac);
  try {
    return await remembered(
      id,
      counted(() => work(ac.signal)),
    );
  } finally {
    runs.delete(id);
  }
}
