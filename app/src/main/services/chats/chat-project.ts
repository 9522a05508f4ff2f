import { orElse } from '../../core/attempt.ts';
import { isThere, resolveSafe } from '../../core/safe/index.ts';
import { awayRoots, closedFolders, enabledRoots, silentRoots } from '../files/index.ts';
import { getChatMeta, updateMeta } from './chat-store/index.ts';

/** Where the agent of a chat works, as it stands when a turn begins. */
export interface ChatProject {
  /** Its commands run there, and its plans name files from there. Nothing while no project can be opened. */
  readonly folder?: string | undefined;
  /** What the agent is told of it. */
  readonly note: string;
}

/** Folders inside the open ones: an agent would take them for a part of the project. */
function closedNote(): string {
  const closed = closedFolders();
  return closed.length > 0 ? `\nSwitched off by the user, and closed to you: ${closed.join(', ')}` : '';
}

/**
 * The folder that the chat belongs to. While that can't be opened there is none: the work would be done in another
 * project. A chat of no project stays in the folder where it began, whatever projects are added later.
 */
export function chatProject(agent: string, chatId: string | undefined): ChatProject {
  // A chat that can't be read must not keep the person's words from the agent.
  const meta = chatId ? orElse(() => getChatMeta(agent, chatId), undefined) : undefined;
  const own = meta?.project;
  const roots = enabledRoots();
  // A project on an unplugged disk must not stop the turn.
  const open = roots.filter((root) => isThere(root));
  const isOwn = (root: string) =>
    Boolean(own) && (root === own || resolveSafe(root) === resolveSafe(String(own)));
  const began = open.find((root) => root === meta?.workFolder);
  const folder = own ? open.find(isOwn) : (began ?? open[0]);
  if (meta && chatId && !own && folder && !meta.workFolder) updateMeta(agent, chatId, { workFolder: folder });
  if (folder) return { folder, note: `This chat's project: ${folder}${closedNote()}` };
  if (!own) return { note: '' };
  const reason = [...roots, ...silentRoots(), ...awayRoots()].some(isOwn)
    ? 'its folder is not there now. Its disk may be away; if it was moved or renamed, the user can press "not found" beside it in the left panel and choose its new place'
    : "the user has switched it off, or removed it from the left panel. They can switch it on or add its folder again there, or move this chat to another project in the chat's menu";
  return {
    note: `This chat's project ${own} is closed to you: ${reason}. Until then you can change and run nothing here. Say so when the task needs it.${closedNote()}`,
  };
}
