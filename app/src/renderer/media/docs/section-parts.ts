// What the document sections and Development have in common.
import './docs.css';
import type { StudioDoc } from '../../../shared/channels/studio.ts';
import { studioDocTitle } from '../../../shared/studio-docs.ts';
import { t } from '../../base/i18n.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { noteMediaChat } from '../../studio/media-chat.ts';
import { studioBeginRequest } from '../../studio/own-chat.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaShows, mediaState } from '../media-state.ts';

declare module '../media-state.ts' {
  interface MediaState {
    /**
     * The whole studio's list, not just the section's kinds. Undefined before the first listing,
     * empty after a failed one.
     */
    docs?: readonly StudioDoc[];
    /** Shown in place of the documents when the studio can't be listed. */
    docsError?: string;
  }
}

/**
 * The file's name stands in only when `title` is undefined; an empty title stays empty.
 */
export const titleOf = ({ name, title = studioDocTitle(name) }: StudioDoc): string => title;

/** False when the answer came too late to count. */
export async function listStudio(studio: StudioState): Promise<boolean> {
  const media = mediaState(studio);
  const { section } = media;
  const listing = await answerOf(() => sundrel().studioList(studio.folder));
  // Checked before anything is written, so a late answer leaves the state as it was.
  if (!mediaShows(studio, section)) return false;
  media.docs = listing?.ok ? listing.docs : [];
  const gone = listing?.ok && listing.gone ? t('files.pathMissing', { path: studio.folder }) : '';
  // A stated reason comes first, then a missing folder, then the general text for a listing that
  // failed without a reason. A good listing ends with an empty string, which callers read as no
  // error.
  media.docsError = listing?.why ?? (listing?.ok ? gone : t('studio.projectOff'));
  // An empty list leaves the chat's mark alone; it is never taken back here.
  if (media.docs.length > 0) noteMediaChat(studio.col, true);
  return true;
}

/**
 * Three plans give `Plans · 3`; none give just `Plans`.
 */
export const counted = (title: string, count: number): string => (count ? `${title} · ${count}` : title);

/**
 * `pre` chooses another family of texts and `lead` is put before the request, untranslated.
 */
export const mediaDocsAsk = (studio: StudioState, k: string, pre = 'mdoc', lead = ''): void =>
  studioBeginRequest(studio, lead + t(`${pre}.prompt.${k}`));
