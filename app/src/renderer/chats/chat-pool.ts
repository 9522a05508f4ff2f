// Which chats the person sees, and where each belongs.
import { asSearched, patternOf, wordsOf } from '../../shared/as-searched.ts';
import { PROVIDER_CHAT_AGENTS } from '../state/agents.ts';
import { byRecency, type Chat, chatsOf, codexAccount } from '../state/chats.ts';
import { chatProjectPath, projects } from '../state/projects.ts';
import { offeredAgents } from '../windows/lookups.ts';

export interface AgentChat {
  readonly agent: string;
  readonly chat: Chat;
  /** What a search found in its messages. */
  readonly snippet?: string | undefined;
}

const AGENTS = ['claude', 'codex', ...PROVIDER_CHAT_AGENTS];
const CHAT_SEARCH_SCAN = 500;

export const chatAgents = (): string[] => AGENTS.filter((agent) => offeredAgents().includes(agent));

/** Codex chats of another account stay in the store, and come back with that account. */
const isShown = (agent: string, { acct }: Chat) =>
  agent !== 'codex' || (codexAccount.fp !== '' && acct === codexAccount.fp);

/** All chats, also those that the person doesn't see now. */
export const everyChat = (): AgentChat[] =>
  AGENTS.flatMap((agent) => chatsOf(agent).map((chat) => ({ agent, chat })));

/** Freshest first. */
export const allAgentChats = (): AgentChat[] =>
  everyChat()
    .filter(({ agent, chat }) => isShown(agent, chat))
    .sort((a, b) => byRecency(a.chat, b.chat));

export const findPoolChat = (agent: unknown, chatId: unknown): AgentChat | undefined =>
  allAgentChats().find((each) => each.agent === agent && each.chat.id === chatId);

/** The chats that aren't archived, by the path of their project; those of no listed project under the empty path. */
export function chatsByProject(): Map<string, AgentChat[]> {
  const loose: AgentChat[] = [];
  const groups = new Map<string, AgentChat[]>([['', loose]]);
  for (const { path } of projects) groups.set(path, []);
  for (const each of allAgentChats())
    if (!each.chat.archived) (groups.get(chatProjectPath(each.chat)) ?? loose).push(each);
  return groups;
}

export type Snippets = Readonly<Record<string, string>>;

/** Whether a chat holds all of these in its title, or in one of its messages. */
function saying(parts: readonly string[]): (each: AgentChat) => boolean {
  const patterns = parts.map(patternOf);
  const has = (text: unknown) => typeof text === 'string' && patterns.every((pattern) => pattern.test(text));
  return ({ chat }) =>
    has(chat.customTitle || chat.title) ||
    has(chat.preview) ||
    chat.messages.slice(-CHAT_SEARCH_SCAN).some(({ text }) => has(text));
}

/** Archived chats too. `stored`: those in whose messages on the disk the words stand, by their ids. */
export function searchChats(query: string, stored: Snippets = {}): AgentChat[] {
  const all = allAgentChats();
  const wanted = asSearched(query);
  const whole = all.filter(saying([wanted]));
  const found = new Set(whole.length > 0 ? whole : all.filter(saying(wordsOf(wanted))));
  return all
    .filter((each) => found.has(each) || Object.hasOwn(stored, each.chat.id))
    .map((each) => ({ ...each, snippet: stored[each.chat.id] }));
}
