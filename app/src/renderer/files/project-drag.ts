// What may be dropped on a project: another project, which takes its place beside it, or a chat, which moves into it.
import { parseRecord } from '../../shared/values.ts';
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { moveChat } from '../chats/chat-actions.ts';
import { findPoolChat } from '../chats/chat-pool.ts';
import { PROJECT_DRAG_TYPE } from '../state/drag-types.ts';
import {
  changeProjects,
  chatProjectPath,
  type ProjectEntry,
  projectAt,
  projects,
  projectTitle,
} from '../state/projects.ts';
import { CHAT_DRAG_TYPE } from '../windows/drop.ts';

/**
 * The row is measured rather than the whole item, so a pointer over the chats below it counts as
 * below the middle. With a top of 100 and a height of 30, a pointer at 114 is above and one at 115
 * is not.
 */
function isAboveMiddle(row: HTMLElement, { clientY }: DragEvent): boolean {
  const { top, height } = row.getBoundingClientRect();
  return clientY < top + height / 2;
}

/**
 * The target's index is looked up after the dragged entry is taken out, because that shifts all
 * that stood behind it. With A, B, C and A dropped behind C, the list is B, C first, C is at 1,
 * and A goes in at 2. An unknown path or a drop on itself changes nothing.
 */
function dropProject(dragged: ProjectEntry | undefined, target: ProjectEntry, isBefore: boolean): void {
  if (!dragged || dragged === target) return;
  projects.splice(projects.indexOf(dragged), 1);
  projects.splice(projects.indexOf(target) + (isBefore ? 0 : 1), 0, dragged);
  changeProjects();
}

/**
 * A chat that is no longer in the pool, or that belongs to the target already, is left alone
 * without a message.
 */
function dropChat(data: string, target: ProjectEntry): void {
  const { agent, chatId } = parseRecord(data) ?? {};
  const found = findPoolChat(agent, chatId);
  if (!found || chatProjectPath(found.chat) === target.path) return;
  moveChat(found.agent, found.chat, target.path);
  flashStatus(t('projChats.moved', { name: projectTitle(target) }));
}

export function wireProjectDrag(item: HTMLElement, row: HTMLElement, project: ProjectEntry): void {
  const carries = (event: DragEvent, type: string) => event.dataTransfer?.types.includes(type) === true;
  // While something is dragged over the page the browser shows its types but not its data. So the
  // project under its own drag is known by the class that dragstart has set, not by its path.
  const isTaken = (event: DragEvent) =>
    carries(event, CHAT_DRAG_TYPE) ||
    (carries(event, PROJECT_DRAG_TYPE) && !item.classList.contains('dragging'));
  const unmark = () => item.classList.remove('drop-before', 'drop-after');

  row.draggable = true;
  row.addEventListener('dragstart', ({ dataTransfer }) => {
    if (!dataTransfer) return;
    dataTransfer.setData(PROJECT_DRAG_TYPE, project.path);
    dataTransfer.effectAllowed = 'move';
    item.classList.add('dragging');
  });
  row.addEventListener('dragend', () => item.classList.remove('dragging'));
  item.addEventListener('dragover', (event) => {
    if (!event.dataTransfer || !isTaken(event)) return;
    // Without this the browser refuses the drop, and no drop event comes.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    // A chat has no place beside a project, so it shows the lower mark wherever the pointer is.
    const isBefore = carries(event, PROJECT_DRAG_TYPE) && isAboveMiddle(row, event);
    item.classList.toggle('drop-before', isBefore);
    item.classList.toggle('drop-after', !isBefore);
  });
  item.addEventListener('dragleave', ({ relatedTarget }) => {
    // The event also comes when the pointer passes between children of the item, and the marks
    // must stay then.
    if (!item.contains(relatedTarget as Node | null)) unmark();
  });
  item.addEventListener('drop', (event) => {
    unmark();
    if (!event.dataTransfer || !isTaken(event)) return;
    event.preventDefault();
    if (carries(event, CHAT_DRAG_TYPE)) dropChat(event.dataTransfer.getData(CHAT_DRAG_TYPE), project);
    else
      dropProject(
        projectAt(event.dataTransfer.getData(PROJECT_DRAG_TYPE)),
        project,
        isAboveMiddle(row, event),
      );
  });
}
