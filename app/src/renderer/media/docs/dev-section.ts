// Development: the studio's pages in a preview, from where they go to the browser, the editor or the person's server.
import type { StudioDoc } from '../../../shared/channels/studio.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { ask } from '../../base/ask.ts';
import { browserButton } from '../../base/browser-button.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { pageFrame } from '../../base/page-sandbox.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { changedFilesIn } from '../../feed/step-row.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { mediaNote } from '../../media-kit/menu.ts';
import { planButtonEl, planIconBtn } from '../../plan/plan-elements.ts';
import { planChatOf } from '../../plan/plan-stage.ts';
import { calls } from '../../state/calls/index.ts';
import { chatDisplayTitle } from '../../state/chat-record.ts';
import { projectBaseName } from '../../state/projects.ts';
import { reopenStudio, studioBeginRequest } from '../../studio/own-chat.ts';
import { chatWithDoc, liesIn } from '../../studio/studio-folder.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import { openStudios, type StudioState } from '../../studio/studio-state.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { mediaPaint, mediaShow, mediaSkeleton } from '../media-view.ts';
import type { MediaSection } from '../section-table.ts';
import { docsOfKind, mediaDevPanel } from './dev-panel.ts';
import { devPublishReload, publishParts } from './dev-publish.ts';
import { listStudio } from './section-parts.ts';

const DESKTOP = ['M3.5 5.5h17v11h-17z', 'M9 20h6M12 16.5V20'];

declare module '../media-state.ts' {
  interface MediaState {
    /**
     * Text of the page at `devAt`. It is kept so that a repaint, such as the switch between
     * desktop and phone, needs no new read. It is empty when the file gave no text.
     */
    devText?: string;
    /** Why the page isn't shown. */
    devUnread?: string | undefined;
    /**
     * Kept with the studio's state, so the choice outlives a repaint. Until a view is pressed it
     * is undefined, which counts as desktop.
     */
    devPhone?: boolean;
  }
}

/**
 * Looks `devAt` up in the current list, so a page that has left the list, or a path of another
 * kind, gives undefined instead of a stale document.
 */
const shownPage = (studio: StudioState) =>
  docsOfKind(studio, 'page').find(({ path }) => path === mediaState(studio).devAt);

/**
 * Prefers index.html in whatever case, else takes the last page of the list: `a.html, INDEX.html,
 * b.html` gives the second, `a.html, b.html` gives `b.html`. An empty list gives undefined, which
 * lets the caller try the next candidate.
 */
const startOf = (pages: readonly StudioDoc[]) =>
  pages.find(({ name }) => name.toLowerCase() === 'index.html') ?? pages.at(-1);

/**
 * A page that has just been made, or else the one that the person has opened last, here or as a document; before that the one
 * with which the site begins. `known`: the documents of before.
 */
function pageToShow(studio: StudioState, known: readonly StudioDoc[] = []): string | undefined {
  const media = mediaState(studio);
  // Where the person came from counts once. It replaces `devAt` only if it was a page, and is then
  // cleared, so that a later reload doesn't go back to it over a newer choice.
  if (media.from?.kind === 'page') media.devAt = media.from.path;
  media.from = null;
  const pages = docsOfKind(studio, 'page');
  // With nothing known before, no page counts as new; otherwise the first listing would make every
  // page new and override `devAt`. If `a.html` was known and the list now has `a.html` and
  // `b.html`, only `b.html` is new and gets shown.
  const made = known.length > 0 ? pages.filter(({ path }) => known.every((doc) => doc.path !== path)) : [];
  return (startOf(made) ?? shownPage(studio) ?? startOf(pages))?.path;
}

/**
 * Lists the studio, picks a page, reads it and only then paints. State can change during each
 * wait, so the answer is checked again before it is stored.
 */
async function mediaDevReload(studio: StudioState): Promise<void> {
  // Taken before `listStudio` puts the new list in its place, because `pageToShow` compares the
  // two to find pages just made.
  const { docs } = mediaState(studio);
  if (!(await listStudio(studio))) return;
  // Not awaited: reading and painting the page don't wait for what publishing has to say.
  void devPublishReload(studio);
  const media = mediaState(studio);
  const path = pageToShow(studio, docs);
  // Set before the read, so that it also marks which read is wanted: if `devAt` differs
  // afterwards, the answer belongs to another page and is dropped.
  media.devAt = path;
  const read = path ? await ask(() => sundrel().readFile(path)) : undefined;
  // Painting replaces the buttons, and one replaced in mid-press would lose its click.
  await pressOver(docOf(studio.sheet));
  if (!mediaShows(studio, 'dev') || media.devAt !== path) return;
  media.devText = read?.ok && read.kind === 'text' ? read.content : '';
  // A binary file gives its note, a failed read its error, and a text an empty string, which lets
  // the frame be shown. Without a page this is undefined, and `mediaDevMain` goes to `noPage`
  // anyway.
  media.devUnread = read?.ok ? (read.kind === 'binary' ? read.note : '') : read?.error;
  mediaPaint(studio);
}

function pageButtons(studio: StudioState, page: StudioDoc): HTMLElement[] {
  const media = mediaState(studio);
  const { publish, site } = publishParts(studio);
  const view = (name: string, paths: readonly string[], isPhone: boolean) => {
    // Only the main part is drawn again, from the text already in the state. The key given below
    // lets the focus find the new button that replaces the pressed one.
    const made = planIconBtn('', svgIcon(paths), t(`dev.view.${name}`), () => {
      media.devPhone = isPhone;
      keepFocus(studio.sheet, () => mediaDevMain(studio));
    });
    made.ariaPressed = String(Boolean(media.devPhone) === isPhone);
    return focusKey(made, name);
  };
  return [
    view('desktop', DESKTOP, false),
    view('phone', STUDIO_ICON.phone, true),
    browserButton(studio.folder, page.path, studio.sheet),
    planButtonEl('btn small', t('dev.edit'), t('dev.editHint'), () => void reopenStudio(studio, page.path)),
    publish,
    site,
  ];
}

/**
 * Draws from the state alone and reads no file, so it can run as often as needed. Three outcomes:
 * the page in its frame, the reason why the page can't be read, or a note when there is no page to
 * show.
 */
function mediaDevMain(studio: StudioState): void {
  const { devText = '', devUnread, devPhone, docsError } = mediaState(studio);
  const { main } = mediaSkeleton(studio);
  const { unfinished, published } = publishParts(studio);
  const page = shownPage(studio);
  const head = el(
    'div',
    'pane-head docs-head',
    el('h2', 'pane-title cut', page?.name ?? t('mstudio.sec.dev')),
  );
  if (page) {
    head.append(...pageButtons(studio, page));
    const bar = el(
      'div',
      'dev-bar',
      el('i', ''),
      el('i', ''),
      el('i', ''),
      el('span', 'side-note cut', page.name),
    );
    main.replaceChildren(
      head,
      unfinished,
      published,
      el(
        'div',
        `dev-browser${devPhone ? ' is-phone' : ''}`,
        bar,
        devUnread ? mediaNote(devUnread) : pageFrame(devText, page.name),
      ),
    );
  } else main.replaceChildren(head, docsError ? mediaNote(docsError) : noPage(studio));
}

/**
 * Explains the empty section. With no page found elsewhere it is a plain note; a page that another
 * chat has leads to that chat; one that no chat has can be taken in through a request to the
 * agent.
 */
function noPage(studio: StudioState): HTMLElement {
  const { col, folder } = studio;
  // The changed files of this column count only if its chat's studio is this very folder.
  // Otherwise a page of some unrelated chat would be offered here.
  const isOwn = planChatOf(col).chat?.studio === folder;
  // Before it had a studio, the chat's agent may have put a page beside the project's other files.
  const page =
    isOwn && changedFilesIn(col).findLast((path) => kindOf(path) === 'page' && !liesIn(path, folder));
  if (!page) return mediaNote(t('dev.empty'));
  const name = projectBaseName(page);
  const other = chatWithDoc(page);
  if (other) {
    const note = mediaNote(t('dev.inOther', { name, chat: chatDisplayTitle(other.chat) }));
    const open = async () => {
      await calls.openInStudio(page);
      // Looked up only after the call has finished, since the other studio may not have been open
      // before. If it still isn't, there is nothing to switch.
      const there = openStudios().find((each) => each.folder === other.chat.studio);
      if (!there) return;
      // Set before the section is shown, because `pageToShow` falls back on `devAt` when no page
      // is new.
      mediaState(there).devAt = page;
      await mediaShow(there, 'dev');
    };
    note.append(planButtonEl('btn small primary', t('dev.openThere'), '', open));
    return note;
  }
  const note = mediaNote(t('dev.elsewhere', { name }));
  note.append(
    planButtonEl('btn small primary', t('dev.takeIn'), '', () =>
      studioBeginRequest(studio, t('dev.prompt.takeIn', { name })),
    ),
  );
  return note;
}

export const devSection: MediaSection = {
  reload: mediaDevReload,
  folders: (studio) => [studio.folder],
  paint(studio) {
    mediaDevPanel(studio);
    // The buttons in the main part are made anew with each paint; `keepFocus` spares the keyboard
    // user from losing their place.
    keepFocus(studio.sheet, () => mediaDevMain(studio));
  },
};
