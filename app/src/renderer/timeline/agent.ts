// The agents' side of the timeline: the snapshot that they read, and the jobs that they write.
import { cutAiApply } from '../../shared/montage/agent-ops.ts';
import { cutAiSnapshot } from '../../shared/montage/snapshot.ts';
import { sundrel } from '../base/sundrel.ts';
import type { TimelineHost } from './host.ts';
import { say, viewOf } from './view.ts';

export const AI_SYNC_MS = 400;

/** Writes timeline.json now, unless it would say the same as last time. */
export async function videoAiWrite(H: TimelineHost): Promise<void> {
  const view = viewOf(H);
  clearTimeout(view.aiSyncTimer);
  if (!H.live() || !H.V.studio || !H.V.dirs) return;
  const text = JSON.stringify(cutAiSnapshot(H.V), null, 1);
  if (text === view.aiLast) return;
  view.aiLast = text;
  await sundrel().videoSaveTimeline(H.V.studio, text);
}

/** Writes it once the timeline has rested for a moment. */
export function videoAiSync(H: TimelineHost): void {
  const view = viewOf(H);
  clearTimeout(view.aiSyncTimer);
  view.aiSyncTimer = setTimeout(() => void videoAiWrite(H), AI_SYNC_MS);
}

/** Applies a timeline job as one undo step; true when the film changed. The caller runs the change handler. */
export function videoAiApply(H: TimelineHost, job: { readonly ops?: unknown }): boolean {
  const { cancelDrag, typing } = viewOf(H);
  cancelDrag?.();
  typing?.rest();
  const { changed, failures } = cutAiApply(H.V, job.ops);
  typing?.goOn();
  if (changed) {
    H.V.source = false;
    say(H, failures ? 'mvideo.ai.partly' : 'mvideo.ai.applied', { n: failures });
  } else if (failures) say(H, 'mvideo.ai.failed');
  return changed;
}
