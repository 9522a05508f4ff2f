// The Video section on its channels, beside the other media services.
import { readdirSync } from 'node:fs';
import { vi } from 'vitest';
import type { MediaService } from '../../../../../test/doubles/media-service.ts';
import type { MediaAnswer } from '../../../core/device-types.ts';
import type { Registry } from '../../../core/serve.ts';
import { openStudio } from '../../media/testing/studio.ts';
import { registerVideo } from '../media-video.ts';
import type { RecorderEvent } from '../media-video-rec.ts';
import { dirsOf } from '../video-folders.ts';

export function openVideoStudio(service: MediaService, ...keys: string[]) {
  const studio = openStudio(service, ...keys);
  // Until `registerVideo` hands over its own handler through `shell.media.handle`, a request gets
  // an error response.
  let answer: MediaAnswer = () => Response.error();
  const shell = {
    mediaAccess: async () => 'granted' as const,
    openPrivacy: async () => false,
    showItemInFolder: vi.fn(async () => {}),
    media: {
      address: (key: string) => key,
      handle(given: MediaAnswer) {
        answer = given;
      },
    },
  };
  // Video registers on the studio's own registry and desk, so a test reaches its channels beside
  // those of the other services. The cast changes only the type.
  const { abortAll, orderInWords } = registerVideo(studio.registry as unknown as Registry<RecorderEvent>, {
    desk: studio.desk,
    shell,
  });
  const d = dirsOf(studio.dir);
  return {
    ...studio,
    d,
    quit: abortAll,
    // Both services are asked, even when the first has an answer. The first one that isn't empty
    // counts, and the studio's come before the Video section's. This replaces the `orderInWords`
    // spread in above.
    orderInWords: (path: string, job: object) =>
      [...studio.orderInWords(path, job), orderInWords(path, JSON.stringify(job))].find(Boolean),
    quitAll(): void {
      for (const end of [abortAll, studio.quit, studio.quitSounds]) end();
    },
    shell,
    // Looks up `answer` at each call, so it uses the handler given last.
    stream: async (key: string, range?: string) => answer(key, range),
    /** Everything in the Video folder but its index and the orders, hidden files too. */
    videoFiles: () =>
      readdirSync(d.video)
        .filter((name) => name !== '.video.json' && name !== 'Задания')
        .sort(),
  };
}
