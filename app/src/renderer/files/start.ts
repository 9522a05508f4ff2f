import './files.css';
import { sundrel } from '../base/sundrel.ts';
import { calls, offer } from '../state/calls/index.ts';
import { changeProjects, loadProjectsList, onProjectsChanged } from '../state/projects.ts';
import { createDocSearch } from './doc-search-results.ts';
import { createDocsStatus } from './files-docs-status.ts';
import { onFsChangedApply, renderProjects } from './files-panel.ts';
import { refreshProjectsAvailability } from './project-availability.ts';
import { createTreeMarks } from './tree-marks.ts';

export function startFiles(): void {
  const docSearch = createDocSearch();
  offer({
    renderProjects,
    refreshProjectsAvailability,
    fillDocSearch: docSearch.fill,
    openFileViewer: async (entry, trigger, line) =>
      calls.openInStudio(entry.path, trigger) ??
      (await import('./viewer/file-viewer.ts')).openFileViewer(entry, trigger, line),
  });
  onProjectsChanged(createDocsStatus().scheduleDocsRecompute);
  sundrel()?.onFsChanged(onFsChangedApply);
  sundrel()?.onTreeMarks(createTreeMarks());
  onProjectsChanged((changed) => void (changed ?? refreshProjectsAvailability()));
  onProjectsChanged((changed) => void (changed ?? docSearch.searchRest()));
  // A disk that is plugged in again tells nobody.
  window.addEventListener('focus', refreshProjectsAvailability);
  loadProjectsList();
  changeProjects();
}
