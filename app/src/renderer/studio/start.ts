/*
 * Joins the studio to the rest of the renderer. `startStudio` registers a loader for each of two
 * document kinds and hands the functions that other code calls to `offer`. A pressed path is
 * matched to a window whose chat has that studio, or for some kinds to a chat that is opened for
 * it; `openStudio` then imports the window module on demand.
 */
import { kindOf } from '../../shared/studio-docs.ts';
import { named } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { allAgentChats } from '../chats/chat-pool.ts';
import { openChatFromProject } from '../chats/open-chat.ts';
import { offer } from '../state/calls/index.ts';
import { allGroups, winsInGroup } from '../windows/lookups.ts';
import {
  colAround,
  studioCardTag,
  studioCommand,
  studioQuoteLabel,
  studioSendQuotes,
  studioTakesMade,
} from './chat-link.ts';
import { mediaHeadButton, openMediaFromTop } from './media-entries.ts';
import { studioHas } from './studio-folder.ts';
import { studioOf } from './studio-state.ts';
import { addStudioKind } from './studio-table.ts';
import { waitingTexts } from './waiting-texts.ts';

const everyWindow = () => allGroups().flatMap(winsInGroup);

async function openStudio(col: HTMLElement, at: string | null, view: string): Promise<void> {
  await (await import('./studio-window.ts')).openStudio(col, at, view);
}

function studioOfNewChat(col: HTMLElement): void {
  // A window without a studio gets none here; one that has it keeps its view, with no document
  // named.
  const studio = studioOf(col);
  if (studio) void openStudio(col, null, studio.view);
}

/** A press in the tree belongs to no window: there the window counts whose chat has that studio. */
function openInStudio(path: string, trigger?: Element | null): Promise<void> | undefined {
  const own = colAround(trigger);
  // A press inside a window tests that window alone, even if another one shows the studio.
  const col =
    (own ? [own] : everyWindow()).find((each) => studioHas(each, path)) ?? openChatOf(path, Boolean(own));
  return col && openStudio(col, path, 'docs');
}

/**
 * A house is drawn nowhere but in its studio, and a page is published from there, so the chat opens, too. Who reads another
 * chat stays there with a page.
 */
function openChatOf(path: string, isInChat: boolean): HTMLElement | undefined {
  // Cuts the last segment with either separator: `C:\work\s\plan.md` gives `C:\work\s`, which must
  // equal `chat.studio` exactly.
  const folder = path.replace(/[/\\][^/\\]*$/, '');
  const kind = kindOf(path);
  const needsStudio = kind === 'arch' || (kind === 'page' && !isInChat);
  const found = needsStudio && allAgentChats().find(({ chat }) => chat.studio === folder);
  if (!found) return undefined;
  openChatFromProject(found.agent, found.chat);
  // Looked up only after the chat was opened, since no window passed this test before. Without a
  // match nothing opens.
  return everyWindow().find((each) => studioHas(each, path));
}

export function startStudio(): void {
  addStudioKind('doc', { load: async () => (await import('./md-sheet.ts')).mdSheet });
  addStudioKind('page', { load: async () => (await import('./page-sheet.ts')).pageSheet });
  offer({
    mediaHeadButton,
    openInStudio,
    openStudio,
    studioCardTag,
    studioCommand,
    studioOfNewChat,
    studioQuoteLabel,
    studioSendQuotes,
    studioTakesMade,
  });
  // The saving code is fetched at the start only if texts are still waiting to be written.
  if (waitingTexts().size > 0) void import('./studio-save.ts').then((saves) => saves.startWaitingTexts());
  const mark = document.querySelector<HTMLElement>('.media-top-mark');
  if (mark) named(mark, `${t('media.name')}: ${t('media.open')}`).addEventListener('click', openMediaFromTop);
}
