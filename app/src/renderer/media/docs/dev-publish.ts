// Publishing the studio's site to the person's own server.
import type { OwnAnswer, OwnServerReason, PublishedSite } from '../../../shared/channels/own-server.ts';
import { clockTime } from '../../../shared/clock.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { button } from '../../base/buttons.ts';
import { confirmDialog } from '../../base/dialog.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../../base/toast.ts';
import { saveTypedFiles } from '../../base/typed-files.ts';
import { allAgentChats } from '../../chats/chat-pool.ts';
import { planButtonEl } from '../../plan/plan-elements.ts';
import { openOwnServerModal, ownErr } from '../../settings/connections/own-server-panel.ts';
import { chatDisplayTitle } from '../../state/chat-record.ts';
import { projectBaseName } from '../../state/projects.ts';
import { liesIn } from '../../studio/studio-folder.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { waitingTexts } from '../../studio/waiting-texts.ts';
import { mediaState } from '../media-state.ts';

const NAMED_MAX = 6;
/** Mended in the server's data. */
const IN_SERVER_DATA: readonly OwnServerReason[] = ['host', 'key', 'dir'];

type Taken = Extract<OwnAnswer, { ok: false }>;

declare module '../media-state.ts' {
  interface MediaState {
    /** They outlive a repaint of the section, so that a publish under way can't be started twice. */
    devPublish?: {
      readonly publish: HTMLButtonElement;
      readonly site: HTMLButtonElement;
      readonly unfinished: HTMLElement;
      readonly published: HTMLElement;
    };
    /** What the person was warned of after the last publishing. */
    devWarnings?: HTMLElement[];
    /** Published beside another start page. */
    devPage?: string;
  }
}

/** The buttons, and the words of how the last publishing ended. */
export function publishParts(studio: StudioState) {
  const media = mediaState(studio);
  const openSite = () => void answerOf(() => sundrel().ownServerOpenSite(media.devPage ?? ''));
  media.devPublish ??= {
    publish: planButtonEl(
      'btn small primary dev-publish',
      t('dev.publish'),
      t('dev.publishHint'),
      () => void devPublish(studio),
    ),
    site: Object.assign(planButtonEl('btn small quiet', t('dev.siteOpen'), '', openSite), { hidden: true }),
    unfinished: Object.assign(el('div', 'notice warn', el('span', '', t('dev.unfinished'))), {
      hidden: true,
    }),
    published: Object.assign(el('div', 'notice'), { hidden: true }),
  };
  return media.devPublish;
}

export async function devPublishReload(studio: StudioState): Promise<void> {
  const { publish, site, unfinished } = publishParts(studio);
  const status = await answerOf(() => sundrel().ownServerStatus());
  unfinished.hidden = publish.disabled || !(status?.ok && status.unfinished.includes(studio.folder));
  const online = status?.ok ? status.online[studio.folder] : undefined;
  if (online) showSite(studio, online);
  else site.hidden = true;
}

function showSite(studio: StudioState, { page, url }: { readonly page: string; readonly url: string }): void {
  mediaState(studio).devPage = page;
  Object.assign(publishParts(studio).site, { title: url, hidden: url === '' });
}

/** A studio's folder keeps the name that its chat had first, and the person knows the one in the list. */
function ownerOf(folder: string): string {
  const owner = allAgentChats().find(({ chat }) => chat.studio === folder);
  if (owner) return t('dev.ofChat', { name: chatDisplayTitle(owner.chat) });
  // The project, its folder of studios, and the studio.
  return t('dev.ofFolder', { name: folder.split(/[/\\]/).slice(-3).join('/') });
}

const listed = (names: readonly string[]) => names.slice(0, NAMED_MAX).join(', ');
const pageName = (file: string) => file.replace(/\.html?$/i, '');

/** What would be replaced, and what a visitor sees first from then on. */
function questionOf({ studio, start, before }: Taken) {
  const owner = studio ? ownerOf(studio) : '';
  const begins = start ? ` ${t('dev.replaceBegins', { name: pageName(start) })}` : '';
  if (before) {
    const place = before.replace(/:\d+ /, ' · ');
    return {
      title: t('dev.stray'),
      text: t('dev.strayText', { place, owner }) + begins,
      yes: t('dev.strayGo'),
    };
  }
  const text = studio ? t('dev.replaceText', { owner }) : t('dev.replaceStart');
  return { title: t('dev.replace'), text: text + begins, yes: t('dev.replaceGo') };
}

/** What would go online unseen, and what a visitor sees first. */
function besideQuestionOf({ pages = [], start = '' }: Taken) {
  const begins = start ? `${t('dev.startsWith', { name: pageName(start) })}.` : '';
  const others = pages.filter((name) => name !== start);
  if (others.length === 0) return { title: t('dev.besideStart'), text: begins, yes: t('dev.publish') };
  const text = t('dev.besideText', { names: others.join(', ') });
  return { title: t('dev.beside'), text: `${begins}\n\n${text}`.trim(), yes: t('dev.besideGo') };
}

function warn(studio: StudioState, text: string): HTMLElement {
  const media = mediaState(studio);
  const warning = flashDismiss(text, undefined, t('common.close'), studio.sheet);
  media.devWarnings = [...(media.devWarnings ?? []), warning];
  return warning;
}

/** What is left to do comes into sight once the good news has been read. */
function tellPublished(studio: StudioState, { count, missing, start, left }: PublishedSite): void {
  if (left.length > 0) warn(studio, t('dev.left', { names: listed(left) }));
  if (missing.length > 0) warn(studio, t('dev.missing', { names: listed(missing) }));
  const told = t('dev.published', { n: count });
  flashStatus(start ? `${told}. ${t('dev.startsWith', { name: pageName(start) })}` : told, studio.sheet);
}

async function devPublish(
  studio: StudioState,
  mayTakeAlong: readonly string[] = [],
  mayReplace = false,
): Promise<void> {
  const media = mediaState(studio);
  const { devAt: page } = media;
  if (!page) return;
  for (const warning of media.devWarnings?.splice(0) ?? []) warning.remove();
  const { publish, unfinished, published } = publishParts(studio);
  const publishAgain = (isSaved: boolean) => isSaved && devPublish(studio);
  // Were it to widen, another button could slide under the pointer of whoever presses twice.
  publish.style.width = `${publish.offsetWidth}px`;
  Object.assign(publish, { disabled: true, textContent: t('dev.publishing') });
  unfinished.hidden = true;
  published.hidden = true;
  await saveTypedFiles();
  const unsaved = [...waitingTexts().keys()].find(
    (path) => kindOf(path) === 'page' && liesIn(path, studio.folder),
  );
  const answer = unsaved
    ? undefined
    : await answerOf(() => sundrel().ownServerPublish(studio.folder, page, mayTakeAlong, mayReplace));
  Object.assign(publish, { disabled: false, textContent: t('dev.publish') }).style.width = '';
  void devPublishReload(studio);
  if (unsaved) warn(studio, t('dev.unsaved', { name: projectBaseName(unsaved) }));
  else if (answer?.ok) {
    tellPublished(studio, answer);
    const words = [t('dev.publishedAt', { time: clockTime(new Date()) }), answer.url];
    published.replaceChildren(el('span', '', words.filter(Boolean).join(' · ')));
    published.hidden = false;
    showSite(studio, answer);
  } else if (answer?.error === 'none') await openOwnServerModal(publish, publishAgain);
  else if (answer?.error && IN_SERVER_DATA.includes(answer.error))
    await openOwnServerModal(publish, publishAgain, answer.error);
  else if (answer?.error === 'beside') {
    const question = besideQuestionOf(answer);
    if (await confirmDialog({ ...question, trigger: publish })) await devPublish(studio, answer.pages);
  } else if (answer?.error === 'taken') {
    const question = questionOf(answer);
    if (await confirmDialog({ ...question, trigger: publish })) await devPublish(studio, mayTakeAlong, true);
  } else {
    const failure = warn(studio, ownErr(answer?.error));
    // The network may be down for a moment, or the port may be wrong.
    const edit = () => {
      failure.remove();
      void openOwnServerModal(publish, publishAgain, 'reach');
    };
    if (answer?.error === 'reach')
      failure.lastElementChild?.before(button('btn small quiet', edit, t('dev.serverData')));
  }
}
