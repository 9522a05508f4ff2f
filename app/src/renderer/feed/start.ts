/*
 * Connects the feed to the rest of the window at its start: it offers the drawing functions, has
 * the welcome refreshed when the projects change, and sets up file chips, image homes and the
 * days.
 */
import { tellHomes } from '../base/md-images.ts';
import { offer } from '../state/calls/index.ts';
import { onProjectsChanged } from '../state/projects.ts';
import { followDays } from './answer-time.ts';
import { homeOf, placesMeant, setupFileChipOpen } from './file-chip-open.ts';
import { startLivePhase } from './live-phase.ts';
import { addBotText } from './saved-answer.ts';
import { setupScrollDownBtn } from './scroll-down-btn.ts';
import { buildWelcomeInto, refreshWelcome } from './welcome.ts';

export function startFeed(): void {
  // The shorthand keys are the names these functions are offered under, so renaming one changes
  // its key too.
  offer({
    addBotText,
    buildWelcomeInto,
    refreshWelcome,
    setupScrollDownBtn,
    startLivePhase,
  });
  onProjectsChanged(refreshWelcome);
  setupFileChipOpen();
  tellHomes(homeOf, placesMeant);
  followDays();
}
