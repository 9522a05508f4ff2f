import { startAccount } from './account/start.ts';
import { applyAppearance } from './base/appearance.ts';
import { startI18n } from './base/i18n.ts';
import { startLastEdits } from './base/last-edits.ts';
import { regainStored } from './base/stored.ts';
import { startChats } from './chats/start.ts';
import { startComposer } from './composer/start.ts';
import { startDesign } from './design/start.ts';
import { startFeed } from './feed/start.ts';
import { startFiles } from './files/start.ts';
import { startFirstRun } from './first-run/start.ts';
import { startFrame } from './frame/start.ts';
import { startGit } from './git/start.ts';
import { startHouse } from './house/start.ts';
import { startMcp } from './mcp/start.ts';
import { startMedia } from './media/start.ts';
import { startMemory } from './memory/start.ts';
import { startPermissions } from './permissions/start.ts';
import { startPhone } from './phone/start.ts';
import { startPlan } from './plan/start.ts';
import { startSchedule } from './schedule/start.ts';
import { startSelection } from './selection/start.ts';
import { startSend } from './send/start.ts';
import { startSettings } from './settings/start.ts';
import { startSound } from './sound/start.ts';
import { startSpecialists } from './specialists/start.ts';
import { startStudio } from './studio/start.ts';
import { startTerminal } from './terminal/start.ts';
import { startTurns } from './turns/start.ts';
import { startVideo } from './video/start.ts';
import { startVoice } from './voice/start.ts';
import { startWindows } from './windows/start.ts';

// Lower rooms first: each may use what stands above it.
const STARTS: readonly (() => void)[] = [
  startI18n,
  applyAppearance,
  startLastEdits,
  startAccount,
  startFeed,
  startTurns,
  startSend,
  startComposer,
  startVoice,
  startPlan,
  startStudio,
  startDesign,
  startMedia,
  startVideo,
  startSound,
  startHouse,
  startWindows,
  startChats,
  startFiles,
  startFrame,
  startGit,
  startTerminal,
  startPermissions,
  startMcp,
  startMemory,
  startPhone,
  startSchedule,
  startSelection,
  startSettings,
  startSpecialists,
  startFirstRun,
];

// Not from the module's own body: at the first stack trace through it, the browser would read the whole bundle again.
queueMicrotask(async () => {
  if (await regainStored().catch(() => false)) return location.reload();
  // Until here a press would be lost: at the first start the storage is asked for from the main process.
  document.body.inert = false;
  for (const start of STARTS) {
    try {
      start();
    } catch (error) {
      // The other rooms hold the person's chats and settings.
      reportError(error);
    }
  }
});
