// Development: the studio's pages in a preview, from where they go to the browser, the editor or the person's server.
import type { StudioDoc } from '../../../shared/channels/studio.ts';
import { ask } from '../../base/ask.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { pageFrame } from '../../base/page-sandbox.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { mediaNote } from '../../media-kit/menu.ts';
import { planButtonEl, planIconBtn } from '../../plan/plan-elements.ts';
import { reopenStudio } from '../../studio/own-chat.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { mediaPaint, mediaSkeleton } from '../media-view.ts';
import type { MediaSection } from '../section-table.ts';
import { docsOfKind, mediaDevPanel } from './dev-panel.ts';
import { publishButtons } from './dev-publish.ts';
import { listStudio } from './section-parts.ts';

const DESKTOP = ['M3.5 5.5h17v11h-17z', 'M9 20h6M12 16.5V20'];

declare module '../media-state.ts' {
  interface MediaState {
    devText?: string;
    devPhone?: boolean;
  }
}

const shownPage = (S: StudioState) => docsOfKind(S, 'page').find(({ path }) => path === mediaState(S).devAt);

async function mediaDevReload(S: StudioState): Promise<void> {
  if (!(await listStudio(S))) return;
  const M = mediaState(S);
  const path = (shownPage(S) ?? docsOfKind(S, 'page').at(-1))?.path;
  M.devAt = path;
  const read = path ? await ask(() => sundrel().readFile(path)) : undefined;
  await pressOver(docOf(S.sheet));
  if (!mediaShows(S, 'dev') || M.devAt !== path) return;
  M.devText = read?.ok && read.kind === 'text' ? read.content : '';
  mediaPaint(S);
}

function pageButtons(S: StudioState, page: StudioDoc): HTMLElement[] {
  const M = mediaState(S);
  const view = (name: string, paths: readonly string[], isPhone: boolean) => {
    const made = planIconBtn('', svgIcon(paths), t(`dev.view.${name}`), () => {
      M.devPhone = isPhone;
      keepFocus(S.sheet, () => mediaDevMain(S));
    });
    made.ariaPressed = String(Boolean(M.devPhone) === isPhone);
    return focusKey(made, name);
  };
  const browse = async () => {
    if (!(await ask(() => sundrel().studioOpenPage(S.studio, page.path))).ok)
      flashStatus(t('dev.browserFail'), S.sheet);
  };
  return [
    view('desktop', DESKTOP, false),
    view('phone', STUDIO_ICON.phone, true),
    planButtonEl('btn small quiet', t('dev.browser'), t('dev.browserHint'), browse),
    planButtonEl('btn small', t('dev.edit'), t('dev.editHint'), () => void reopenStudio(S, page.path)),
    ...publishButtons(S),
  ];
}

function mediaDevMain(S: StudioState): void {
  const { devText = '', devPhone, docsError } = mediaState(S);
  const { main } = mediaSkeleton(S);
  const page = shownPage(S);
  const head = el(
    'div',
    'pane-head docs-head',
    el('h2', 'pane-title cut', page?.name ?? t('mstudio.sec.dev')),
  );
  if (page) {
    head.append(...pageButtons(S, page));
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
      el('div', `dev-browser${devPhone ? ' is-phone' : ''}`, bar, pageFrame(devText, page.name)),
    );
  } else main.replaceChildren(head, mediaNote(docsError || t('dev.empty')));
}

export const devSection: MediaSection = {
  reload: mediaDevReload,
  folders: (S) => [S.studio],
  paint(S) {
    mediaDevPanel(S);
    keepFocus(S.sheet, () => mediaDevMain(S));
  },
};
