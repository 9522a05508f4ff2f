// Which folder is the studio of a window's chat.
import { STUDIO_DIR } from '../../shared/file-types.ts';
import { kindOf } from '../../shared/studio-docs.ts';
import { chatTitleFrom, NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { ask } from '../base/ask.ts';
import { confirmDialog } from '../base/dialog.ts';
import { t } from '../base/i18n.ts';
import { answerOf } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { dropWarnings, flashFailure, flashStatus } from '../base/toast.ts';
import { type AgentChat, allAgentChats, everyChat } from '../chats/chat-pool.ts';
import { ensureProviderChat } from '../chats/provider-records.ts';
import { changedIn } from '../feed/step-row.ts';
import { currentFoldersProject } from '../frame/side-drawers.ts';
import { moveRuns } from '../media-kit/progress.ts';
import { planChatOf } from '../plan/plan-stage.ts';
import { isSendBusy } from '../send/busy.ts';
import { calls } from '../state/calls/index.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import type { Chat } from '../state/chats.ts';
import { birthProjects, chatProjectPath, projectAt, projectBaseName, projects } from '../state/projects.ts';
import { moveNotes } from './studio-notes.ts';
import { openStudios, type StudioState, studioOf } from './studio-state.ts';
import { keepWaiting, waitingTexts } from './waiting-texts.ts';

const bare = (path: string) => path.replace(/[/\\]+$/, '');
export const liesIn = (path: string, folder: string) =>
  path.startsWith(bare(folder)) && /^[/\\]/.test(path.slice(bare(folder).length));

/** The project's folder in which a chat's studio lies. */
export const projectOfStudio = (studio?: string): string | undefined =>
  studio && bare(studio).replace(/(?:[/\\][^/\\]+){2}$/, '');

/**
 * The chat's studio. It goes along with a project's folder that was renamed and added as a new one (`moveStudios` has seen
 * to one that was found again). A chat moved to another project keeps it, also while the first project is off the list.
 */
export async function studioRebase(col: HTMLElement): Promise<string | undefined> {
  const { agent, chat, project } = planChatOf(col);
  const known = chat?.studio;
  if (!known || !project || liesIn(known, project.path)) return known || undefined;
  const separator = known.includes('/') ? '/' : '\\';
  const isBusy = isSendBusy(col);
  if (projects.some(({ path }) => liesIn(known, path))) {
    const there = await ask(() => sundrel().studioList(known));
    // An empty one is made in the new project, or what the agent writes for that would lie in the first. An agent that is
    // at work was told of the old one.
    if (there.ok && !there.gone) return isBusy ? known : takePlaceOf(col, known, projectBaseName(known));
    // One that the person has moved by hand, too, is looked for there. Its own project may be away.
    if (!there.ok || there.why) return known;
  } else {
    const before = await ask(() => sundrel().pathExists(projectOfStudio(known) ?? ''));
    if (!before.ok || before.exists) return known;
  }
  const moved = [bare(project.path), ...bare(known).split(separator).slice(-2)].join(separator);
  const listing = await ask(() => sundrel().studioList(moved));
  if (!listing.ok || listing.gone || chat.studio !== known) return chat.studio;
  // A namesake in which all is older than the chat is somebody else's, maybe on another computer.
  const isOlder = listing.docs.length > 0 && listing.docs.every(({ born }) => born < (chat.createdAt ?? 0));
  if (isOlder || everyChat().some((other) => other.chat.studio === moved)) return known;
  giveStudio(agent, chat, moved);
  return moved;
}

/** What could not be written is written where the folder is now. */
export function moveWaiting(placeOf: (path: string) => string): void {
  for (const [path, waiting] of waitingTexts())
    if (placeOf(path) !== path) {
      keepWaiting(placeOf(path), waiting);
      keepWaiting(path);
    }
}

/** Makes the folder the chat's studio, with what the page has of the one before. */
function giveStudio(agent: string, chat: Chat, to: string): void {
  const from = chat.studio;
  chat.studio = to;
  calls.persistChatMeta(agent, chat);
  if (!from) return;
  const placeOf = (path: string) =>
    path === from || liesIn(path, from) ? to + path.slice(from.length) : path;
  moveRuns(placeOf);
  moveWaiting(placeOf);
  moveNotes(placeOf);
  // What is typed into an open document from now on is saved there.
  for (const { file } of openStudios()) if (file) Object.assign(file, { path: placeOf(file.path) });
}

/** The windows that show it, also beside another chat. */
const studiosOn = (folder?: string): StudioState[] =>
  openStudios().filter((studio) => studio.folder === folder);

/** The same, in place of an empty one: the windows on that go along. */
function replaceEmpty(agent: string, chat: Chat, to: string): void {
  const open = studiosOn(chat.studio);
  giveStudio(agent, chat, to);
  for (const studio of open) studio.folder = to;
}

export function beginChat({ dataset: { agent = '', instanceId = '' } }: HTMLElement): Chat | undefined {
  if (agent === 'claude') return calls.ensureClaudeChat(instanceId);
  return agent === 'codex' ? calls.ensureCodexChat(instanceId) : ensureProviderChat(agent, instanceId);
}

/** A chat of no project goes into the one that its agent works in, or the open one, since the studio is kept there. */
function joinProject(agent: string, chat: Chat): void {
  const project = projectAt(chat.workFolder) ?? projectAt(currentFoldersProject());
  if (chatProjectPath(chat) || !project) return;
  chat.project = project.path;
  calls.persistChatMeta(agent, chat);
  calls.refreshProjectChats();
}

/** A second press while the folder is being made must not make a second one. */
const making = new WeakMap<Chat, Promise<string | undefined>>();

/**
 * A folder that has vanished may have another name for a moment, or be away with its git branch. Only the person can tell
 * that from one that was cleared up: it is made anew when they say so, and under its own name, so that nothing is lost.
 */
function askForNew(col: HTMLElement, path: string): Promise<boolean> {
  const sheet = studioOf(col)?.sheet;
  return confirmDialog({
    title: t('studio.away'),
    text: t('studio.awayHint', { path }),
    yes: t('studio.anew'),
    danger: false,
    // The press may have come from the main window, with the studio's own one behind it.
    trigger: sheet?.ownerDocument.hasFocus() ? sheet : undefined,
  });
}

/** The studio's folder, made at first need. A refusal is told to the person. */
export async function studioEnsure(col: HTMLElement): Promise<string | undefined> {
  // "New chat" in a project's row leaves the chat itself to the first message.
  if (!planChatOf(col).chat && birthProjects.has(col.dataset.instanceId ?? '')) beginChat(col);
  const { agent, chat } = planChatOf(col);
  const refuse = (key: string) => void flashStatus(t(key));
  if (!chat) return refuse('studio.needChat');
  const known = await studioRebase(col);
  const listing = known ? await ask(() => sundrel().studioList(known)) : undefined;
  const away = listing?.ok && listing.gone ? listing : undefined;
  if (known && !away) {
    if (listing?.ok && listing.docs.length === 0) await studioAdoptMade(col);
    return chat.studio;
  }
  // One that has its studio stays where the person has put it.
  if (!known) joinProject(agent, chat);
  const home = planChatOf(col).project?.path ?? '';
  if (!known && !home) return refuse('studio.needProject');
  const make = async () => {
    if (known && !away?.why && !(await askForNew(col, known))) return undefined;
    await studioAdoptMade(col);
    if (!known && chat.studio) return chat.studio;
    const made = await answerOf(() =>
      known ? sundrel().studioAnew(known) : sundrel().studioCreate(home, chatDisplayTitle(chat)),
    );
    if (!made?.ok)
      return made?.error === 'projectOff'
        ? refuse('studio.projectOff')
        : void flashFailure(t('studio.createFail'), made?.why);
    dropWarnings(t('studio.createFail'));
    chat.studio = made.dir;
    calls.persistChatMeta(agent, chat);
    return made.dir;
  };
  if (!making.has(chat))
    making.set(
      chat,
      make().finally(() => making.delete(chat)),
    );
  return making.get(chat);
}

/** A studio that was opened before the chat had a name is called like its first message, if it is still empty. */
export async function nameStudio(col: HTMLElement, dir: string, text: string): Promise<string> {
  const name = chatTitleFrom(text);
  const isNamed = planChatOf(col).chat?.title !== NEW_CHAT_SENTINEL || name === NEW_CHAT_SENTINEL;
  return isNamed ? dir : takePlaceOf(col, dir, name);
}

/** Makes the chat a studio of that name in its project, in place of one in which there is nothing. */
async function takePlaceOf(col: HTMLElement, dir: string, name: string): Promise<string> {
  const { agent, chat, project } = planChatOf(col);
  // The window may show another chat by now.
  if (!project || chat?.studio !== dir || studiosOn(dir).some(({ view }) => view === 'media')) return dir;
  const made = await ask(() => sundrel().studioCreate(project.path, name, dir));
  // A second press finds it moved already.
  if (!made.ok) return chat.studio;
  replaceEmpty(agent, chat, made.dir);
  return made.dir;
}

/**
 * The studio's folder in which an agent began the chat's first document becomes the chat's own, also in place of an empty
 * one that was opened before. One with documents older than the chat is somebody else's, maybe on another computer, and
 * was only named.
 */
export async function studioAdopt(col: HTMLElement, path: string): Promise<void> {
  const { agent, chat, project } = planChatOf(col);
  const above = (place: string) => place.replace(/[/\\][^/\\]*$/, '');
  const dir = above(path);
  const isStudio =
    projectBaseName(above(dir)) === STUDIO_DIR && above(above(dir)) === bare(project?.path ?? '');
  const own = chat?.studio;
  if (!chat || own === dir || !isStudio || !kindOf(path)) return;
  const listing = await ask(() => sundrel().studioList(dir));
  if (!listing.ok || listing.docs.some(({ born }) => born < (chat.createdAt ?? 0))) return;
  if (chat.studio !== own || everyChat().some((other) => other.chat.studio === dir)) return;
  if (own && !(await ask(() => sundrel().studioDrop(own))).ok) return;
  replaceEmpty(agent, chat, dir);
}

/** The same for all that the agent has made in this part of the window, also before it has answered. */
export async function studioAdoptMade(col: HTMLElement, part: ParentNode = col): Promise<void> {
  const home = bare(planChatOf(col).project?.path ?? '');
  const made = changedIn(part, home);
  for (const path of made) await studioAdopt(col, path);
}

/** The chat in whose studio a document lies. */
export const chatWithDoc = (path: string): AgentChat | undefined =>
  allAgentChats().find(({ chat }) => chat.studio === path.slice(0, -projectBaseName(path).length - 1));

/** Whether the path is a document directly in the studio of the window's chat. */
export function studioHas(col: HTMLElement, path: string): boolean {
  const dir = planChatOf(col).chat?.studio;
  return Boolean(
    dir && kindOf(path) && path.startsWith(dir) && /^[/\\][^/\\]+$/.test(path.slice(dir.length)),
  );
}
