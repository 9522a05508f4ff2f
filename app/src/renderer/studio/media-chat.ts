import { recordOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { chatStoreInit } from '../chats/chat-loading.ts';
import { findPoolChat } from '../chats/chat-pool.ts';
import { openChatInWindow } from '../chats/window-chat.ts';
import { currentFoldersProject } from '../frame/side-drawers.ts';
import { planChatOf } from '../plan/plan-stage.ts';
import { calls } from '../state/calls/index.ts';
import { chatsOf } from '../state/chats.ts';
import { birthProjects, chatProjectPath, projectAt } from '../state/projects.ts';
import { instOf } from '../state/windows.ts';
import { agentLabel } from '../windows/agents.ts';
import { openWindowsOf } from '../windows/lookups.ts';
import { renderAllTabs } from '../windows/tabs.ts';
import { beginChat } from './studio-folder.ts';

/** Titles of chats that were opened for Media alone. */
const MEDIA_TITLES = ['Media', 'Медиа'];

/** The chat in which Media was last open, by agent and project; one with anything in its studio as `{ worked: id }`. */
const KEY = 'media:chats';
const chatWorkedIn = (noted: unknown) => recordOf(noted).worked;
/** Those from before this start: whoever presses Media then looks for the film of before. */
let left: Map<string, unknown> | undefined;
const leftChats = () => {
  left ??= new Map(Object.entries(readStoredRecord(KEY)));
  return left;
};
const placeOf = (agent: string, project: string) => `${agent} ${project}`;

/** The person has found the project's folder in another place. */
export function moveMediaChats(from: string, to: string): void {
  const follow = ([place, noted]: [string, unknown]): [string, unknown] => {
    const agent = place.split(' ', 1)[0] ?? '';
    return [place === placeOf(agent, from) ? placeOf(agent, to) : place, noted];
  };
  left = new Map([...leftChats()].map(follow));
  const noted = Object.entries(readStoredRecord(KEY)).map(follow);
  writeStored(KEY, JSON.stringify(Object.fromEntries(noted)));
}

/** An empty studio doesn't take the place of one with a film or documents. */
export function noteMediaChat(col: HTMLElement, hasWork = false): void {
  const { agent, chat, project } = planChatOf(col);
  const place = placeOf(agent, project?.path ?? '');
  leftChats().delete(place);
  const noted = readStoredRecord(KEY);
  const worked = chatWorkedIn(noted[place]);
  if (hasWork ? worked === chat?.id : findPoolChat(agent, worked)) return;
  writeStored(KEY, JSON.stringify({ ...noted, [place]: hasWork ? { worked: chat?.id } : chat?.id }));
}

/** In a window that nobody has used since the start. */
async function openChatOfBefore({ dataset: { agent = '', instanceId = '' } }: HTMLElement): Promise<void> {
  const noted = leftChats().get(placeOf(agent, currentFoldersProject()));
  const chatId = chatWorkedIn(noted) ?? noted;
  if (!chatId || birthProjects.has(instanceId)) return;
  await chatStoreInit(agent).catch(() => undefined);
  const { chat, isEmptied } = instOf(agent, instanceId);
  const found = findPoolChat(agent, chatId)?.chat;
  const isShown = openWindowsOf(agent).some((col) => planChatOf(col).chat === found);
  if (found && !found.archived && !chat && !isEmptied && !isShown) openChatInWindow(agent, instanceId, found);
}

/** Two films of a project are told apart by their chats. */
function freeName(agent: string): string {
  const taken = new Set(chatsOf(agent).map(({ customTitle, title }) => customTitle || title));
  const name = agentLabel(agent);
  let free = name;
  for (let n = 2; taken.has(free); n++) free = `${name} ${n}`;
  return free;
}

/** Media opens in an empty window too: it gets a chat, in the project that the right drawer shows. */
export async function mediaNewChat(col: HTMLElement): Promise<void> {
  if (!planChatOf(col).chat) await openChatOfBefore(col);
  const { agent, chat: known } = planChatOf(col);
  const chat = known ?? beginChat(col);
  if (!chat) return;
  // One that has its studio stays where the person has put it.
  const project = chatProjectPath(chat) || chat.studio ? undefined : projectAt(currentFoldersProject());
  if (project) chat.project = project.path;
  const isOwn = known && !MEDIA_TITLES.includes(known.title);
  if (!isOwn) {
    chat.title = freeName(agent);
    renderAllTabs();
  }
  if (known && (project || !isOwn)) calls.persistChatMeta(agent, chat);
  if (project) calls.refreshProjectChats();
}
