import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { mediaNote } from '../../media-kit/menu.ts';
import type { VideoHost } from '../video-state.ts';

export const videoProgram = (_H: VideoHost): HTMLElement =>
  el('div', 'vid-prog', mediaNote(t('mvideo.empty')));
