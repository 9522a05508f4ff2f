// The Download window: one file of a studio's library, encoded anew. Its progress comes by `onVideoProgress`.
import type { MediaAnswer } from '../media/runs.ts';
import type { Exported, ExportInfo, ExportRequest, WorkFailure } from '../video/video-library.ts';
import { BARE_NO, invoke } from './contract.ts';

export const exportBridge = {
  exportInfo: invoke<[dir: string, src: string], MediaAnswer<ExportInfo>>('export:info', BARE_NO),
  exportPickDir: invoke<[start?: string], MediaAnswer<{ readonly dir: string }>>('export:pickDir', BARE_NO),
  exportRun: invoke<[id: string, dir: string, request: ExportRequest], Exported | WorkFailure>(
    'export:run',
    BARE_NO,
  ),
  exportStop: invoke<[id: string], boolean>('export:stop', { foreign: false }),
  exportReveal: invoke<[file: string], boolean>('export:reveal', { foreign: false }),
};
