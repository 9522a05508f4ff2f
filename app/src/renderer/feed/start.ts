import { offer } from '../state/calls/index.ts';
import { onProjectsChanged } from '../state/projects.ts';
import { setupFileChipOpen } from './file-chip-open.ts';
import { setupScrollDownBtn } from './scroll-down-btn.ts';
import { buildWelcomeInto, refreshWelcome } from './welcome.ts';

export function startFeed(): void {
  offer({ buildWelcomeInto, refreshWelcome, setupScrollDownBtn });
  onProjectsChanged(refreshWelcome);
  setupFileChipOpen();
}
