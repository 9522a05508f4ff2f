// What the blocks of the create form share.
import { type VideoDraft, videoFit } from '../../../shared/video/video-draft.ts';
import { el } from '../../base/el.ts';
import type { VideoHost } from '../video-state.ts';

export function setDraft(host: VideoHost, fields: Partial<VideoDraft> = {}): void {
  Object.assign(host.film.draft, fields);
  videoFit(host.film);
  host.videoSavePrefs();
  host.videoPaintPanel();
}

/** A value that the model leaves no choice of. */
export const fixedValue = (text: string): HTMLElement => el('span', 'vid-fixed', text);
