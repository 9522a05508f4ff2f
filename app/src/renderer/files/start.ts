import './files.css';
import { sundrel } from '../base/sundrel.ts';
import { offer } from '../state/calls/index.ts';
import { changeProjects, loadProjectsList, onProjectsChanged } from '../state/projects.ts';
import { onFsChangedApply, renderProjects } from './files-panel.ts';
import { refreshProjectsAvailability } from './project-availability.ts';
import { createTreeMarks } from './tree-marks.ts';

export function startFiles(): void {
  offer({ renderProjects });
  sundrel()?.onFsChanged(onFsChangedApply);
  sundrel()?.onTreeMarks(createTreeMarks());
  onProjectsChanged(refreshProjectsAvailability);
  // A disk that is plugged in again tells nobody.
  window.addEventListener('focus', refreshProjectsAvailability);
  loadProjectsList();
  changeProjects();
}
