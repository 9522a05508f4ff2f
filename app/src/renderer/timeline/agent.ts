// The agents' side of the timeline: the snapshot that they read, and the jobs that they write.
import { cutAiApply } from '../../shared/montage/agent-ops.ts';
import { cutAiSnapshot } from '../../shared/montage/snapshot.ts';
import { ask } from '../base/ask.ts';
import { sundrel } from '../base/sundrel.ts';
import type { TimelineHost } from './host.ts';
import { pressedLast } from './pressed.ts';
import { say, viewOf } from './view.ts';

const AI_SYNC_MS = 400;
const SYNC_AGAIN_MS = 5000;

/**
 * Writes timeline.json now, with the playhead and the selection of the window in which the person pressed last.
 * What finds no room on the disk is tried again, else agents would read the old film until the next edit.
 */
export async function videoAiWrite(host: TimelineHost): Promise<void> {
  const view = viewOf(host);
  clearTimeout(view.aiSyncTimer);
  const timer = view.aiSyncTimer;
  if (!host.live() || !host.film.studio || !host.film.dirs) return;
  const windows = host.windows();
  const studio = pressedLast((pressed) => windows.some((each) => each.studio === pressed));
  const { film } = windows.find((each) => each.studio === studio) ?? host;
  const text = JSON.stringify(cutAiSnapshot(film), null, 1);
  const saved = await ask(() => sundrel().videoSaveTimeline(film.studio, text));
  if (!saved.ok && view.aiSyncTimer === timer) videoAiSync(host, SYNC_AGAIN_MS);
}

/** Writes it once the timeline has rested for a moment. */
export function videoAiSync(host: TimelineHost, delay = AI_SYNC_MS): void {
  const view = viewOf(host);
  clearTimeout(view.aiSyncTimer);
  view.aiSyncTimer = setTimeout(() => void videoAiWrite(host), delay);
}

/** Applies a timeline job as one undo step. The caller runs the change handler. */
export function videoAiApply(host: TimelineHost, job: { readonly ops?: unknown }) {
  const result = cutAiApply(host.film, job.ops);
  const { changed, failures } = result;
  if (changed) {
    host.film.source = false;
    say(host, failures ? 'mvideo.ai.partly' : 'mvideo.ai.applied', { n: failures });
  } else if (failures) say(host, 'mvideo.ai.failed');
  return result;
}
