import { messageOf } from '../../../shared/errors.ts';
import { attempt } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';

/** An engine whose turns belong to a page. */
export interface WindowEngine<Page> {
  /** For the log. */
  readonly name: string;
  readonly busyForWc: (page: Page) => boolean;
  readonly stopTurnsForWc: (page: Page) => void;
}

/** Whether an agent of one window works, and how to stop them all: for the guards of that window. */
export const windowTurns = <Page>(engines: readonly WindowEngine<Page>[], page: Page) => ({
  windowBusy(): boolean {
    try {
      return engines.some(({ busyForWc }) => busyForWc(page));
    } catch (error) {
      // Better one question too many than a lost answer.
      warn('[window] занятость окна не определена:', messageOf(error));
      return true;
    }
  },
  stopWindowTurns(): void {
    for (const { name, stopTurnsForWc } of engines)
      attempt(`[stopWindowTurns] ${name}`, () => stopTurnsForWc(page));
  },
});
