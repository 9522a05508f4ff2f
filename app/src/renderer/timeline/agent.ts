// The agents' side of the timeline: the snapshot that they read, and the jobs that they write.
import { cutAiApply } from '../../shared/montage/agent-ops.ts';
import { cutAiSnapshot } from '../../shared/montage/snapshot.ts';
import { sundrel } from '../base/sundrel.ts';
import type { TimelineHost } from './host.ts';
import { say, viewOf } from './view.ts';

export const AI_SYNC_MS = 400;
const REST_MS = 50;

/** Writes timeline.json now, unless it would say the same as last time. */
export async function videoAiWrite(host: TimelineHost): Promise<void> {
  const view = viewOf(host);
  clearTimeout(view.aiSyncTimer);
  if (!host.live() || !host.film.studio || !host.film.dirs) return;
  const text = JSON.stringify(cutAiSnapshot(host.film), null, 1);
  if (text === view.aiLast) return;
  view.aiLast = text;
  await sundrel().videoSaveTimeline(host.film.studio, text);
}

/** Writes it once the timeline has rested for a moment. */
export function videoAiSync(host: TimelineHost): void {
  const view = viewOf(host);
  clearTimeout(view.aiSyncTimer);
  view.aiSyncTimer = setTimeout(() => void videoAiWrite(host), AI_SYNC_MS);
}

/** After a press: another window on the film may have written its own playhead and selection meanwhile. */
export function videoAiTellAgain(host: TimelineHost): void {
  viewOf(host).aiLast = '';
  videoAiSync(host);
}

const isDragged = (host: TimelineHost) =>
  host.windows().some((each) => viewOf(each).cancelDrag || each.film.endDrag);

/** Waits until no window drags anything of the film: an edit from elsewhere would take the drag back. */
export async function filmAtRest(host: TimelineHost): Promise<void> {
  while (isDragged(host)) await new Promise((resolve) => setTimeout(resolve, REST_MS));
}

/** Applies a timeline job as one undo step; true when the film changed. The caller runs the change handler. */
export function videoAiApply(host: TimelineHost, job: { readonly ops?: unknown }): boolean {
  const { changed, failures } = cutAiApply(host.film, job.ops);
  if (changed) {
    host.film.source = false;
    say(host, failures ? 'mvideo.ai.partly' : 'mvideo.ai.applied', { n: failures });
  } else if (failures) say(host, 'mvideo.ai.failed');
  return changed;
}
