/*
 * Ties the project list, the file viewer, the documentation search and the tree marks to the rest
 * of the program. The functions that others reach through `calls` are offered first, then the
 * listeners are registered. The stored list is loaded and announced last, so that whatever this
 * sets off finds them in place.
 */
import './files.css';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss } from '../base/toast.ts';
import { calls, offer } from '../state/calls/index.ts';
import {
  changeProjects,
  loadProjectsList,
  onProjectsChanged,
  projectTitle,
  projectWith,
} from '../state/projects.ts';
import { createDocSearch } from './doc-search-results.ts';
import { createDocsStatus } from './files-docs-status.ts';
import { onFsChangedApply, renderProjects } from './files-panel.ts';
import { refreshProjectsAvailability } from './project-availability.ts';
import { createTreeMarks } from './tree-marks.ts';

const DAY_MS = 86_400_000;

export function startFiles(): void {
  const docSearch = createDocSearch();
  offer({
    renderProjects,
    refreshProjectsAvailability,
    fillDocSearch: docSearch.fill,
    // A studio gets the file first. The viewer's code is loaded when that answers null or
    // undefined.
    openFileViewer: async (entry, trigger, line) =>
      calls.openInStudio(entry.path, trigger) ??
      (await import('./viewer/file-viewer.ts')).openFileViewer(entry, trigger, line),
  });
  onProjectsChanged(createDocsStatus().scheduleDocsRecompute);
  sundrel().onFsChanged(onFsChangedApply);
  sundrel().onTreeMarks(createTreeMarks());
  sundrel().onChangeUndone((file) =>
    flashDismiss(
      t('files.changeUndone', { name: projectTitle(projectWith(file)) }),
      DAY_MS,
      t('common.close'),
    ),
  );
  // A change inside one project names its root, and `??` stops there. The folders are checked
  // again when no single project is named.
  onProjectsChanged((changed) => void (changed ?? refreshProjectsAvailability()));
  onProjectsChanged((changed) => void (changed ?? docSearch.searchRest()));
  // A disk that is plugged in again tells nobody.
  window.addEventListener('focus', refreshProjectsAvailability);
  loadProjectsList();
  changeProjects();
}
