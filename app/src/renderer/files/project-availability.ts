// Whether a project's folder can be reached. A missing one is never switched off: it may lie on a disk that comes back.
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { projectAt, saveProjectsList } from '../state/projects.ts';
import { isAtOrBelow, refreshOpenDirs } from './file-tree.ts';

/** By path; true for a folder whose place a link has taken. */
const missing = new Map<string, boolean>();

export const projectItems = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>('#projects-tree > .proj'),
];

export const isProjectMissing = (path: string): boolean => missing.has(path);

export const missingText = (path: string): string =>
  t(missing.get(path) ? 'files.pathElsewhere' : 'files.pathMissing', { path });

/** What the person picks in the system's dialog is theirs again, under whatever name the list has it. */
async function chooseAgain(): Promise<void> {
  if (await sundrel().chooseProject()) await refreshProjectsAvailability();
}

export function showAvailability(item: HTMLElement): void {
  const { path = '' } = item.dataset;
  const name = item.querySelector<HTMLElement>('.proj-name');
  if (!name) return;
  item.classList.toggle('broken', missing.has(path));
  item.querySelector('.proj-warn')?.remove();
  const isElsewhere = missing.get(path);
  name.title = missing.has(path) ? missingText(path) : path;
  if (isElsewhere === undefined) return;
  const label = isElsewhere
    ? button('proj-warn', chooseAgain, t('files.elsewhere'))
    : el('span', 'proj-warn', t('files.notFound'));
  label.title = name.title;
  name.after(label);
}

async function recheck(item: HTMLElement): Promise<void> {
  const { path = '' } = item.dataset;
  const answer = await sundrel()
    ?.pathExists?.(path)
    .catch(() => undefined);
  if (!answer?.ok || !item.isConnected) return;
  const isElsewhere = answer.elsewhere === true;
  if (answer.exists ? !missing.has(path) : missing.get(path) === isElsewhere) return;
  if (answer.exists) {
    missing.delete(path);
    // While it was away it lost its watcher, and perhaps its place among the agents' folders.
    if (projectAt(path)?.enabled) void saveProjectsList();
    refreshOpenDirs((open) => isAtOrBelow(open, path));
  } else missing.set(path, isElsewhere);
  showAvailability(item);
}

export const refreshProjectsAvailability = oneAtATime(async () => {
  for (const path of missing.keys()) if (!projectAt(path)) missing.delete(path);
  await Promise.all(projectItems().map(recheck));
});
