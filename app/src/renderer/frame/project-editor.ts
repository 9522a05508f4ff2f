// A project is a folder. No path can be typed here: the main process approves only one that the person chose or dropped.
import { button, firstPress, named } from '../base/buttons.ts';
import { type Dialog, openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { iconMark, type Marked } from '../chats/icon-mark.ts';
import { buildIconPicker } from '../chats/icon-picker.ts';
import { hasSomethingToSend } from '../send/send-button.ts';
import { leaveFormerProject } from '../send/unsent-text.ts';
import { DRAG_PATH_TYPE } from '../state/drag-types.ts';
import {
  changeProjects,
  type ProjectEntry,
  projectAt,
  projectBaseName,
  projectOfWindow,
  projects,
} from '../state/projects.ts';
import { allGroups, feedOf, focusInput } from '../windows/lookups.ts';
import { frontOf } from '../windows/tabs.ts';
import { chooseProject } from './side-drawers.ts';

interface EditorOptions {
  /** The project to edit; without one, a new project is made. */
  readonly project?: ProjectEntry | undefined;
  readonly folder?: string;
  readonly trigger?: HTMLElement | null;
}

let current: Dialog | undefined;

export function openProjectEditor({ project, folder = '', trigger }: EditorOptions = {}): void {
  current?.close();
  const look: Marked = { icon: project?.icon ?? '', color: project?.color ?? '' };
  let path = project?.path ?? folder;
  const name = el('input', '');
  name.value = project?.name ?? '';
  name.placeholder = t('projEd.namePh');
  name.setAttribute('aria-label', t('projEd.namePh'));
  const access = el('input', '');
  access.type = 'checkbox';
  access.checked = project?.enabled !== false;
  const folderPart = el('div', 'proj-ed-folder');

  function setFolder(given: string | null): void {
    if (!given) return;
    path = given;
    drawFolder();
    saveButton.focus();
  }

  async function createFolder(): Promise<void> {
    if (!name.value.trim()) {
      name.focus();
      return flashStatus(t('projEd.folderNewName'));
    }
    const made = await sundrel().createProjectFolder(name.value.trim());
    if (!made) flashStatus(t('projEd.folderNewFail'));
    setFolder(made);
  }

  function drawFolder(): void {
    const shown = el('div', path ? 'proj-ed-path' : 'proj-ed-hint', path || t('projEd.folderHint'));
    shown.title = path;
    const choose = async () => setFolder(await sundrel().chooseProject());
    folderPart.replaceChildren(shown);
    if (!project)
      folderPart.append(button('btn small', choose, t(path ? 'projEd.folderChange' : 'projEd.folderAdd')));
    if (!path) folderPart.append(button('btn small', firstPress(createFolder), t('projEd.folderNew')));
    saveButton.disabled = !path;
  }

  function save(): void {
    if (!path) return;
    if (!project && projectAt(path)) {
      flashStatus(t('projEd.exists'));
      return;
    }
    const target = project ?? { path, enabled: true };
    const typed = name.value.trim();
    const chosen = { ...look, name: typed === projectBaseName(path) ? '' : typed };
    for (const field of ['name', 'icon', 'color'] as const) {
      if (chosen[field]) target[field] = chosen[field];
      else delete target[field];
    }
    target.enabled = access.checked;
    if (!project) {
      projects.unshift(target);
      if (target.enabled) leaveFormerProject();
      chooseProject(path);
    }
    dialog.close();
    changeProjects();
    if (project) return;
    // Its first task is written next, in a chat in sight that has no project, else in a new one: the key for a blank
    // would open this dialog again.
    const front = frontOf(allGroups()[0]);
    const newChat = document.getElementById('new-chat');
    if (front && !projectOfWindow(front)) focusInput(front);
    // Another project's chat in which nothing was written yet looks just like a new one.
    else if (front && !feedOf(front)?.querySelector('.bubble-row') && !hasSomethingToSend(front))
      newChat?.click();
    else newChat?.focus();
  }

  const saveButton = button('btn primary', save, t(project ? 'projEd.save' : 'projEd.create'));
  name.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    // Else the key would go on to the button that gets the focus back.
    event.preventDefault();
    save();
  });
  drawFolder();
  const line = el('div', 'proj-ed-line', el('label', 'field', name));
  const dialog = openDialog({
    title: t(project ? 'projEd.editTitle' : 'projEd.createTitle'),
    className: 'proj-ed',
    body: [
      line,
      el('div', 'proj-ed-label', t('projEd.folder')),
      folderPart,
      el('label', 'proj-ed-access', access, t('projEd.access')),
    ],
    foot: [button('btn', () => dialog.close(), t('common.cancel')), saveButton],
    hasCross: true,
    initialFocus: name,
    trigger,
  });
  line.prepend(markButton(look, line, dialog.panel));
  current = dialog;
}

/** Opens the picker under the line. Escape and a press elsewhere in the dialog close the picker alone. */
function markButton(look: Marked, line: HTMLElement, panel: HTMLElement): HTMLElement {
  let picker: HTMLElement | undefined;
  const paint = () => mark.replaceChildren(iconMark(look, 'folder'));
  const show = (isShown: boolean) => {
    picker?.remove();
    picker = isShown ? buildIconPicker(look, paint) : undefined;
    if (picker) line.after(picker);
    mark.setAttribute('aria-expanded', String(isShown));
  };
  const mark = named(
    button(
      'btn proj-ed-mark',
      firstPress(() => show(!picker)),
    ),
    t('projEd.icon'),
  );
  // At the end of the click: what is pressed must not move away under the pointer.
  panel.addEventListener('click', (event) => {
    if (picker && !event.composedPath().some((each) => each === picker || each === mark)) show(false);
  });
  panel.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !picker) return;
    event.preventDefault();
    event.stopPropagation();
    show(false);
    mark.focus();
  });
  paint();
  show(false);
  return mark;
}

/** A folder dragged from the system onto the left drawer opens the editor. */
export function initProjectDrop(zone: HTMLElement): void {
  const isFromSystem = ({ dataTransfer }: DragEvent) =>
    dataTransfer?.types.includes('Files') && !dataTransfer.types.includes(DRAG_PATH_TYPE);
  zone.addEventListener('dragover', (event) => {
    if (!event.dataTransfer || !isFromSystem(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    zone.classList.add('drop-ready');
  });
  zone.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!zone.contains(relatedTarget as Node | null)) zone.classList.remove('drop-ready');
  });
  zone.addEventListener('drop', async (event) => {
    zone.classList.remove('drop-ready');
    if (!event.dataTransfer || !isFromSystem(event)) return;
    event.preventDefault();
    const folder = await sundrel().projectFromDrop([...event.dataTransfer.files]);
    if (folder) openProjectEditor({ project: projectAt(folder), folder });
    else flashStatus(t('projEd.dropNotFolder'));
  });
}
