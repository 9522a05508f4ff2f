import './git.css';
import { sundrel } from '../base/sundrel.ts';
import { offer } from '../state/calls/index.ts';
import { onProjectsChanged } from '../state/projects.ts';
import { createGitColouring } from './git-colouring.ts';
import { wireVersionsRow } from './git-panel.ts';
import { onGitScan, refreshGit, refreshGitSoon } from './git-state.ts';
import { buildGithubJournalStrip, openGithubJournalModal } from './github-journal.ts';
import {
  githubSignOut,
  openGithubLoginModal,
  openGithubPanel,
  refreshGithubSidebar,
} from './github-panel.ts';

/** After the frame, whose account menu holds the two rows. */
export function startGit(): void {
  offer({
    openGithubPanel,
    openGithubLoginModal,
    githubSignOut,
    openGithubJournalModal,
    buildGithubJournalStrip,
  });
  const colouring = createGitColouring();
  onGitScan(colouring.apply);
  const row = document.getElementById('versions-row');
  if (row) wireVersionsRow(row);
  onProjectsChanged((changed) => {
    if (changed !== undefined) return refreshGitSoon(changed);
    // A list that was drawn anew shows what is known while the scan runs.
    colouring.paintProjects();
    void refreshGit();
  });
  sundrel().onGitChanged(refreshGitSoon);
  window.addEventListener('focus', () => void refreshGit());
  void refreshGithubSidebar();
}
