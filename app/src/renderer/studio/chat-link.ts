// What joins a studio to its chat: the quotes that tell the agent, their label, and the number on a file's card.
import { STUDIO_QUOTE_HEAD } from '../../shared/studio-docs.ts';
import { ask } from '../base/ask.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { saveTypedFiles } from '../base/typed-files.ts';
import { planChatOf, planStageAround } from '../plan/plan-stage.ts';
import type { StudioQuotes } from '../state/calls/studio.ts';
import type { Chat } from '../state/chats.ts';
import { projectBaseName } from '../state/projects.ts';
import type { Attachment } from '../state/windows.ts';
import { nameStudio, studioAdopt, studioAdoptMade, studioHas, studioRebase } from './studio-folder.ts';
import { type StudioState, type StudioView, studioOf } from './studio-state.ts';
import { studioMedia } from './studio-table.ts';

const COMMANDS = new Map<string, StudioView>([
  ['/студия', 'docs'],
  ['/studio', 'docs'],
  ['/медиа', 'media'],
  ['/media', 'media'],
]);

/** The folder that each chat's agent was told about in this run. */
const studioTold = new WeakMap<Chat, string>();

export const studioCommand = (text: string): StudioView | undefined =>
  text.length > 40 ? undefined : COMMANDS.get(text.trim().toLowerCase());

/** The agent window that holds an element, itself or in its floating window. */
export const colAround = (element?: Element | null): HTMLElement | undefined =>
  element?.closest<HTMLElement>('.agent-col') ?? (element ? planStageAround(element)?._col : undefined);

/** Who points at a place may say in the chat what to change there: its empty field then goes, and the place goes along. */
function takePlaces({ sheet }: StudioState): string[] {
  const fields = [...sheet.querySelectorAll<HTMLTextAreaElement>('textarea[data-place]')];
  return fields.flatMap((field) => {
    if (field.value.trim()) return [];
    field.remove();
    return field.dataset.place ?? [];
  });
}

const IN_VIEW = 'The user has ';
const UNSAVED =
  "But what they have typed there could not be saved, so the file on the disk has another text. Work with the text that they see, and tell them that it isn't saved yet: its window says why. They see:";

/** "Make this text shorter": the agent is told which one that is, and finds in it what stands on the screen. */
async function shownFile(studio: StudioState | undefined): Promise<string> {
  const unsaved = await saveTypedFiles();
  const inStudio =
    studio?.view === 'docs' ? studio.file?.path : studio && studioMedia.entry?.shownFile(studio);
  const path = studio ? inStudio : document.querySelector<HTMLElement>('.viewer-docked')?.dataset.path;
  if (!path) return '';
  const inView = `${IN_VIEW}\`${path}\` in view beside the chat: words such as "this text" mean that file.`;
  const typed = unsaved.find((file) => file.path === path)?.text;
  return typed === undefined ? inView : `${inView} ${UNSAVED}\n\n${typed}`;
}

/** A document written meanwhile would begin the folder anew, in the way of the one that may come back. */
async function awayFolder(dir: string): Promise<string> {
  const listing = await ask(() => sundrel().studioList(dir));
  return listing.ok && listing.gone
    ? "This folder is not there now: the user may have renamed or moved it, with the chat's documents and film. Before you write there, say so, and ask whether they put it back or want a new one."
    : '';
}

export function studioSendQuotes(
  col: HTMLElement,
  text: string,
  atts: readonly Attachment[],
): StudioQuotes | undefined {
  const { chat } = planChatOf(col);
  const known = chat?.studio;
  const studio = studioOf(col);
  const places = studio ? takePlaces(studio) : [];
  // Also beside another chat than its own: its agent would have to guess which page is meant.
  const shownNow = shownFile(studio);
  const quotesOf = (told: string) =>
    [...(told ? [STUDIO_QUOTE_HEAD + told] : []), ...places].map((text) => ({ text }));
  if (!chat || !known) return { quotes: shownNow.then(quotesOf), onRefused: () => undefined };
  let fresh = studioTold.get(chat) !== known;
  // Before the message leaves, so that two in quick succession carry the rules once.
  studioTold.set(chat, known);
  const onRefused = () => void (fresh && studioTold.delete(chat));
  const isOpen = studio?.folder === known;
  const gather = async () => {
    const home = (await studioRebase(col)) ?? known;
    fresh ||= home !== known;
    const dir = fresh ? await nameStudio(col, home, text) : home;
    studioTold.set(chat, dir);
    const news = (await studioMedia.entry?.sendQuotes(chat, fresh)) ?? [];
    const taken = (atts.length > 0 && (await studioMedia.entry?.takeAtts(dir, atts))) || '';
    const about = fresh
      ? await (await import('./studio-rules.ts')).studioRuleText(dir)
      : isOpen || taken
        ? `Studio folder: \`${dir}\` — a plan, text, design or page asked for here is a document file in that folder (the Studio rules above).`
        : '';
    const rules = about ? [about, await awayFolder(dir)] : [];
    const shown = await shownNow;
    // One quote, since the person's bubble shows a line for each.
    return quotesOf([...rules, shown, taken, ...news].filter(Boolean).join('\n'));
  };
  const quotes = gather().catch(() => {
    onRefused();
    return [];
  });
  return { quotes, onRefused };
}

export function studioQuoteLabel(text: string): string | undefined {
  if (!text.startsWith(STUDIO_QUOTE_HEAD)) return undefined;
  const path = /`([^`]+)`/.exec(text)?.[1];
  const name = path && projectBaseName(path);
  if (text.startsWith(STUDIO_QUOTE_HEAD + IN_VIEW)) return `▣ ${name}`;
  return `▣ ${t('studio.title')}${name ? ` · ${name}` : ''}`;
}

/** An open studio goes along into the folder that the agent has begun. */
async function showAdopted(col: HTMLElement, adopt: () => Promise<void>): Promise<void> {
  const studio = studioOf(col);
  const before = studio?.folder;
  await adopt();
  if (studio && studio.folder !== before)
    (await import('./studio-window.ts')).studioFollow(studio, { root: studio.folder, all: true });
}

export async function studioTakesMade(steps: HTMLElement): Promise<void> {
  const col = colAround(steps);
  if (col) await showAdopted(col, () => studioAdoptMade(col, steps));
}

export async function studioCardTag(card: HTMLElement, path: string): Promise<void> {
  const col = colAround(card);
  if (!col) return;
  await showAdopted(col, () => studioAdopt(col, path));
  if (!studioHas(col, path)) return;
  const listing = await ask(() => sundrel().studioList(planChatOf(col).chat?.studio ?? ''));
  const n = listing.ok ? listing.docs.findIndex((doc) => doc.path === path) + 1 : 0;
  if (!n || !card.isConnected) return;
  card.append(el('span', 'file-card-studio cut', t('studio.cardTag', { n })));
  // The answer's foot has just moved down by this line.
  scrollDown(card.closest<HTMLElement>('.agent-history'));
}
