import type { Desk } from '../services/media/media-desk.ts';
import { endAll } from '../services/media/media-ffmpeg.ts';
import { tellOrders } from '../services/permissions/change-in-words.ts';
import { registerVideo } from '../services/video/media-video.ts';
import type { Workspace } from './workspace.ts';

export function wireVideo({ shell, registry }: Workspace, desk: Desk) {
  const video = registerVideo(registry, { desk, shell });
  tellOrders(video.orderInWords);

  function stopRuns(): void {
    video.abortAll();
    desk.quit();
    endAll();
  }
  return { stopRuns };
}
