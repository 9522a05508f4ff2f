import { messageOf } from '../../shared/errors.ts';
import { offer } from '../state/calls/index.ts';
import { ONB_FLAG, SETUP_FLAG, wasSeen } from './seen.ts';

const slides = () => import('./slides.ts');
const setup = () => import('./setup.ts');

/** The slides, then the setup: each until it has been closed once. */
async function showFirstRun(): Promise<void> {
  if (!wasSeen(ONB_FLAG)) {
    const { openOnboarding } = await slides();
    // They may have been opened and closed by other means while they loaded.
    if (!wasSeen(ONB_FLAG)) await new Promise<void>((onClose) => openOnboarding({ onClose }));
  }
  if (!wasSeen(SETUP_FLAG)) (await setup()).openFirstSetup({});
}

export function startFirstRun(): void {
  offer({
    openOnboarding: (options) => void slides().then(({ openOnboarding }) => openOnboarding(options)),
    openFirstSetup: (options) => void setup().then(({ openFirstSetup }) => openFirstSetup(options)),
  });
  // biome-ignore lint/suspicious/noConsole: the workspace goes on without it; seen in the developer tools
  showFirstRun().catch((error: unknown) => console.warn('[first-setup] skipped:', messageOf(error)));
}
