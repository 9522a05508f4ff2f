// Whether a project's folder can be reached. A missing one is never switched off: it may lie on a disk that comes back.
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { projectAt, saveProjectsList } from '../state/projects.ts';
import { isAtOrBelow, refreshOpenDirs } from './file-tree.ts';

const missing = new Set<string>();

export const projectItems = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>('#projects-tree > .proj'),
];

export const isProjectMissing = (path: string): boolean => missing.has(path);

export function showAvailability(item: HTMLElement): void {
  const { path = '' } = item.dataset;
  const name = item.querySelector<HTMLElement>('.proj-name');
  if (!name) return;
  item.classList.toggle('broken', missing.has(path));
  item.querySelector('.proj-warn')?.remove();
  name.title = missing.has(path) ? t('files.pathMissing', { path }) : path;
  if (!missing.has(path)) return;
  const label = el('span', 'proj-warn', t('files.notFound'));
  label.title = name.title;
  name.after(label);
}

async function recheck(item: HTMLElement): Promise<void> {
  const { path = '' } = item.dataset;
  const answer = await sundrel()
    ?.pathExists?.(path)
    .catch(() => undefined);
  if (!answer?.ok || !item.isConnected || answer.exists !== missing.has(path)) return;
  if (answer.exists) {
    missing.delete(path);
    // While it was away it lost its watcher, and perhaps its place among the agents' folders.
    if (projectAt(path)?.enabled) void saveProjectsList();
    refreshOpenDirs((open) => isAtOrBelow(open, path));
  } else missing.add(path);
  showAvailability(item);
}

export const refreshProjectsAvailability = oneAtATime(async () => {
  for (const path of missing) if (!projectAt(path)) missing.delete(path);
  await Promise.all(projectItems().map(recheck));
});
