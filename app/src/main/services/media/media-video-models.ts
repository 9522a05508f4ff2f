// The outside video models and what is asked of them. Pure: no files, no network, no clock.
export type { VideoCatalog, VideoJob } from '../../../shared/video/video-jobs.ts';
export { perSec } from '../../../shared/video/video-jobs.ts';
export { hasT2v, labelOf, videoCatalog, videoEditGuide, videoGuide } from './video-models/catalog.ts';
export { normalizeVideo, quoteVideo, subsOf, talkSeconds, videoMeta } from './video-models/jobs.ts';
export { buildVideo, nearestRatio, vocalsStep } from './video-models/requests.ts';
export {
  DUB_LANGS,
  EDIT_KINDS,
  EDITS,
  TALK,
  VIDEO_DEFAULT,
  VIDEO_MODELS,
  VOCALS,
} from './video-models/tables.ts';
