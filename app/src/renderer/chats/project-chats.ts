// The chats in the left drawer: under their projects, or as the results of a search.
import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { drawLongList } from '../base/long-list.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls/index.ts';
import { type AgentChat, chatsByProject, type Snippets, searchChats } from './chat-pool.ts';
import { projectChatRow } from './chat-row.ts';

const PROJECT_CHATS_SHOWN = 5;
const CHAT_SEARCH_DEBOUNCE_MS = 150;
/** In characters. Fewer stand in nearly every chat. */
const STORED_SEARCH_MIN = 3;
/** Dictation ends what it writes like a sentence, also in a search. */
const SENTENCE_END = /(?<=[\p{L}\p{N}])[.!?…։]+$/u;

/** The paths of the projects whose whole list is shown; the empty one stands for the chats without a project. */
const expanded = new Set<string>();
let query = '';
/** Where the query was said, on the disk: after a start the chats' messages aren't here. Not known at first. */
let stored: Snippets | undefined;
let isDue = false;

const byId = (id: string) => document.getElementById(id);

/** Every change of a chat asks for this: the lists are drawn once for each frame. */
export function refreshProjectChats(): void {
  calls.refreshWelcome();
  if (isDue) return;
  isDue = true;
  requestAnimationFrame(() => {
    isDue = false;
    drawChatLists();
  });
}

/** Nothing moves under a title that is being edited; the end of the edit asks again. */
export function drawChatLists(): void {
  const tree = byId('projects-tree');
  const focused = document.activeElement as HTMLElement | null;
  if (!tree || focused?.matches('.chat-rename')) return;
  const wasInList = focused?.closest('.chat-row');
  if (query) fillSearchResults();
  else fillProjects(tree);
  // A row that moves loses the focus, and one that is gone must leave it somewhere near.
  if (wasInList && document.activeElement !== focused)
    (wasInList.isConnected ? (wasInList as HTMLElement) : byId('chat-search'))?.focus({
      preventScroll: true,
    });
}

function fillProjects(tree: HTMLElement): void {
  const groups = chatsByProject();
  const title = () => el('div', 'list-title', t('projChats.looseTitle'));
  const loose =
    tree.querySelector(':scope > .proj-loose') ?? el('div', 'proj-loose', title(), el('div', 'proj-chats'));
  if (tree.lastElementChild !== loose) tree.append(loose);
  for (const block of tree.querySelectorAll<HTMLElement>(':scope > .proj, :scope > .proj-loose')) {
    const { path = '' } = block.dataset;
    const chats = groups.get(path) ?? [];
    const box = block.lastElementChild as HTMLElement;
    block.classList.toggle('no-chats', chats.length === 0);
    box.hidden = chats.length === 0;
    box.role = 'list';
    const shown = expanded.has(path) ? chats : chats.slice(0, PROJECT_CHATS_SHOWN);
    drawLongList(box, shown, projectChatRow, moreButton(box, path, chats));
  }
}

function moreButton(box: HTMLElement, path: string, chats: readonly AgentChat[]): HTMLElement[] {
  const n = chats.length - PROJECT_CHATS_SHOWN;
  if (n <= 0) return [];
  const toggle = () => {
    if (!expanded.delete(path)) expanded.add(path);
    drawChatLists();
  };
  const more = box.querySelector<HTMLElement>('.chats-more') ?? button('chats-more', toggle);
  const label = expanded.has(path) ? t('projChats.less') : t('projChats.more', { n });
  if (more.textContent !== label) more.textContent = label;
  const row = more.parentElement ?? el('div', '', more);
  row.role = 'listitem';
  return [row];
}

function fillSearchResults(): void {
  const chats = byId('found-chats');
  const docs = byId('found-docs');
  if (!chats || !docs) return;
  const found = searchChats(query, stored);
  drawLongList(chats, found, projectChatRow);
  calls.fillDocSearch(docs, query, found.length > 0 || !stored);
}

/** Whoever then types the same words again wants a new search. */
function clearSearchResults(): void {
  byId('found-chats')?.replaceChildren();
  const docs = byId('found-docs');
  if (docs) calls.fillDocSearch(docs, '', true);
}

async function searchStored(words: string): Promise<void> {
  const answer = await ask(() => sundrel().chatsFind(words));
  if (query !== words) return;
  stored = answer.ok ? answer.snippets : {};
  drawChatLists();
}

export function applySearch(text: string): void {
  query = text.trim().replace(SENTENCE_END, '');
  const isLong = query.length >= STORED_SEARCH_MIN;
  stored = isLong ? undefined : {};
  if (isLong) void searchStored(query);
  byId('projects-tree')?.toggleAttribute('hidden', query !== '');
  byId('search-results')?.toggleAttribute('hidden', query === '');
  if (!query) clearSearchResults();
  drawChatLists();
}

export function wireChatSearch(): void {
  const field = byId('chat-search') as HTMLInputElement | null;
  let timer: number | undefined;
  field?.addEventListener('input', () => {
    clearTimeout(timer);
    timer = window.setTimeout(() => applySearch(field.value), CHAT_SEARCH_DEBOUNCE_MS);
  });
  field?.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !field.value) return;
    event.stopPropagation();
    field.value = '';
    applySearch('');
  });
}
