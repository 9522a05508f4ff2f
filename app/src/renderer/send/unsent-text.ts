// What a person has written and not sent belongs to its chat: it goes out of the field with the chat, comes back with
// it, and outlives the workspace.
import { listOf, recordOf, textOf } from '../../shared/values.ts';
import { saveBeforeLeaving } from '../base/last-edits.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';
import { storeOf } from '../chats/agent-store.ts';
import { openProject } from '../frame/side-drawers.ts';
import { calls } from '../state/calls/index.ts';
import { noteChatInFront } from '../state/chat-in-front.ts';
import { birthProjects } from '../state/projects.ts';
import { type Attachment, chatIdOfWindow, instOf, knownInst, type Quote } from '../state/windows.ts';
import { wordsOnCard } from '../windows/lookups.ts';

const KEY = 'composer:unsent';
const KEEP_AFTER_MS = 500;

export interface Words {
  readonly text: string;
  readonly attachments: readonly Attachment[];
  readonly quotes: readonly Quote[];
}

/** Whose words they are: a chat's, or those of the next new chat in a project. */
interface Home {
  readonly agent: string;
  readonly chatId?: string | undefined;
  readonly project?: string | undefined;
}

interface Unsent extends Words, Home {
  /** The window in whose field they stood when the page ended. Empty: they wait until their chat is opened. */
  readonly instanceId: string;
  /** That window was in front of its screen, or its chat stood in a separate one. */
  readonly isInFront?: boolean;
  /** Perhaps the answer to a secret question: written nowhere. */
  readonly isSecret?: boolean;
}

type Change = (words: Words) => Words;

const NOTHING: Words = { text: '', attachments: [], quotes: [] };

/** A window's time with one chat. */
export interface Visit {
  /** Aborted when the window shows another chat. */
  readonly left: AbortSignal;
  /** The window that shows the chat by now. */
  shownIn(): HTMLElement | undefined;
  /** Changes what is written for the chat, wherever that stands by then. */
  write(change: Change): void;
  /** What is being said comes into the field only at the end. `add` puts it behind the typed text if that end never comes. */
  keepSpoken(add?: Spoken): void;
}

type Spoken = (typed: string) => string;

const visits = new WeakMap<
  HTMLElement,
  { readonly leaving: AbortController; home?: Home; spoken?: Spoken | undefined }
>();

/** All that stands in no field. */
let kept: Unsent[] | undefined;
/** While a change waits to be written. */
let due: AbortController | undefined;

/** An older workspace stored one for each agent, and before that the text alone. */
function readUnsent(agent: string, stored: unknown): Unsent {
  const { text = stored, instanceId = agent, ...rest } = recordOf(stored);
  const { attachments, quotes, chatId, project, isInFront } = rest;
  return {
    agent,
    isInFront: isInFront === true,
    text: textOf(text),
    attachments: listOf(attachments) as Attachment[],
    quotes: listOf(quotes) as Quote[],
    chatId: textOf(chatId) || undefined,
    project: textOf(project) || undefined,
    instanceId: textOf(instanceId),
  };
}

function keptUnsent(): Unsent[] {
  kept ??= Object.entries(readStoredRecord(KEY)).flatMap(([agent, stored]) =>
    [stored].flat().map((each) => readUnsent(agent, each)),
  );
  return kept;
}

function take(isWanted: (unsent: Unsent) => boolean): Unsent | undefined {
  const at = keptUnsent().findIndex(isWanted);
  return at < 0 ? undefined : keptUnsent().splice(at, 1)[0];
}

export const joinTexts = (...texts: readonly string[]): string => texts.filter(Boolean).join('\n\n');

const windows = () => [...document.querySelectorAll<HTMLElement>('.agent-col:not(.is-closed)')];
const fieldOf = (col: HTMLElement) => col.querySelector<HTMLTextAreaElement>('.composer .input');

function homeOf(col: HTMLElement): Home {
  const { agent = '', instanceId = '' } = col.dataset;
  const chatId = chatIdOfWindow(col);
  return chatId ? { agent, chatId } : { agent, project: birthProjects.get(instanceId) ?? openProject() };
}

const isHome = (a: Home, b: Home): boolean =>
  a.agent === b.agent && a.chatId === b.chatId && a.project === b.project;

function wordsIn(col: HTMLElement): Words | undefined {
  const { agent = '', instanceId = '' } = col.dataset;
  const { attachments = [], quotes = [] } = knownInst(agent, instanceId) ?? {};
  const text = fieldOf(col)?.value ?? '';
  return text.trim() || attachments.length + quotes.length > 0 ? { text, attachments, quotes } : undefined;
}

function fill(col: HTMLElement, { text, attachments, quotes }: Words): void {
  const { agent = '', instanceId = '' } = col.dataset;
  Object.assign(instOf(agent, instanceId), { attachments: [...attachments], quotes: [...quotes] });
  calls.renderAttach(instanceId);
  calls.renderQuote(instanceId);
  const field = fieldOf(col);
  if (!field || field.value === text) return;
  const { value, selectionStart, selectionEnd } = field;
  field.value = text;
  // Who is in the middle of a line goes on writing there, whatever comes in below.
  if (/.$/.test(value) && text.startsWith(value)) field.setSelectionRange(selectionStart, selectionEnd);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

const mayBeSecret = (col: HTMLElement): boolean => col.querySelector('.perm-card [type="password"]') !== null;

/** The window is about to show another chat: what stands in its field stays with this one. */
export function putUnsentAway(col: HTMLElement): void {
  const home = homeOf(col);
  const words = wordsIn(col);
  if (words) {
    keptUnsent().push({ ...home, ...words, instanceId: '', isSecret: mayBeSecret(col) });
    fill(col, NOTHING);
  }
  const visit = visits.get(col);
  visits.delete(col);
  if (visit) visit.home = home;
  visit?.leaving.abort();
}

function writeIn(shown: HTMLElement | undefined, home: Home, change: Change): void {
  if (shown) fill(shown, change(wordsIn(shown) ?? NOTHING));
  else if (!storeOf(home.agent).deleted.has(home.chatId ?? '')) {
    const unsent = take((each) => isHome(each, home));
    keptUnsent().push({ ...unsent, ...home, ...change(unsent ?? NOTHING), instanceId: '' });
    keepUnsent();
  }
}

/** Changes what is written for a chat, whether a window shows it or not. */
export function writeForChat(agent: string, chatId: string, change: Change): void {
  const home = { agent, chatId };
  writeIn(
    windows().find((col) => isHome(homeOf(col), home)),
    home,
    change,
  );
}

/** For what takes a while, such as a long document that is read: by then the window may show another chat. */
export function visitOf(col: HTMLElement): Visit {
  const visit = visits.get(col) ?? { leaving: new AbortController() };
  visits.set(col, visit);
  const shownIn = () => {
    const { home } = visit;
    if (!home) return col;
    // A new chat in another window is another one.
    const places = home.chatId ? windows() : windows().filter((each) => each === col);
    return places.find((each) => isHome(homeOf(each), home));
  };
  const write = (change: Change) => writeIn(shownIn(), visit.home as Home, change);
  const keepSpoken = (add?: Spoken) => {
    visit.spoken = add;
    keepUnsent();
  };
  return { left: visit.leaving.signal, shownIn, write, keepSpoken };
}

/** An empty field has again what was written for the chat that the window shows. */
export function bringUnsentBack(col: HTMLElement): void {
  if (wordsIn(col)) return;
  const home = homeOf(col);
  const isLoose = (each: Home) => !home.chatId && each.agent === home.agent && !each.chatId && !each.project;
  const unsent = take((each) => isHome(each, home)) ?? take(isLoose);
  if (unsent) fill(col, unsent);
}

/** Whether words of this agent stood in a window when the page ended, and wait for one. */
export const hasUnsent = (agent: string): boolean =>
  keptUnsent().some((unsent) => unsent.agent === agent && unsent.instanceId);

/** A window from before has its words again: those of that very window, or the agent's next ones. */
export function giveUnsent(col: HTMLElement, formerId?: string): Unsent | undefined {
  const { agent, instanceId = '' } = col.dataset;
  const unsent = take(
    (each) => each.agent === agent && (formerId ? each.instanceId === formerId : !!each.instanceId),
  );
  if (!unsent) return undefined;
  const { chatId, project } = unsent;
  if (chatId) col.dataset.awaitedChat = chatId;
  else if (project) birthProjects.set(instanceId, project);
  fill(col, unsent);
  return unsent;
}

/** The project is somewhere else now, or no project any more: then the words come back in any new chat. */
export function moveUnsent(from: string, project?: string): void {
  for (const [instanceId, path] of birthProjects)
    if (path === from && project) birthProjects.set(instanceId, project);
    else if (path === from) birthProjects.delete(instanceId);
  kept = keptUnsent().map((unsent) => (unsent.project === from ? { ...unsent, project } : unsent));
  keepUnsent();
}

/** A project was just made, and is the open one. A new chat in sight that is still without a word begins there. */
export function leaveFormerProject(): void {
  for (const col of windows())
    if (!col.classList.contains('is-bg') && !wordsIn(col)) birthProjects.delete(col.dataset.instanceId ?? '');
}

/** The chat is deleted. */
export function dropUnsent(agent: string, chatId: string): void {
  while (take((each) => each.agent === agent && each.chatId === chatId));
  keepUnsent();
}

/** Runs at every key, when a message has left its field, and when the tabs are drawn. */
export function keepUnsent(): void {
  if (due) return;
  due = new AbortController();
  window.setTimeout(writeUnsent, KEEP_AFTER_MS);
  // Else a message that was sent just before a quit would stand in its field again.
  saveBeforeLeaving(writeUnsent, due.signal);
}

export function writeUnsent(): void {
  due?.abort();
  due = undefined;
  noteChatInFront(windows());
  const inFields = windows().flatMap((col): Unsent[] => {
    const typed = wordsIn(col) ?? NOTHING;
    const text = visits.get(col)?.spoken?.(typed.text) ?? typed.text;
    // A card is gone with the page, and its agent asks again or waits for a message.
    const words = { ...typed, text: joinTexts(text, wordsOnCard(col)) };
    const { instanceId = '' } = col.dataset;
    const isInFront = !col.matches('.is-bg:not([data-separate])');
    return words.text || typed !== NOTHING
      ? [{ ...homeOf(col), ...words, instanceId, isInFront, isSecret: mayBeSecret(col) }]
      : [];
  });
  const unsent = [...keptUnsent(), ...inFields].filter(({ isSecret }) => !isSecret);
  if (unsent.length === 0) writeStored(KEY, null);
  // Beside texts for which there is no room, the words at least are kept.
  else if (!store(unsent)) store(unsent.map((each) => ({ ...each, attachments: [], quotes: [] })));
}

function store(unsent: readonly Unsent[]): boolean {
  const byAgent: Record<string, Unsent[]> = {};
  for (const each of unsent) byAgent[each.agent] = [...(byAgent[each.agent] ?? []), each];
  const text = JSON.stringify(byAgent);
  writeStored(KEY, text);
  return readStored(KEY) === text;
}
