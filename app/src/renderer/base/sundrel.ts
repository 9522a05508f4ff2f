import type { Sundrel } from '../../shared/channels/index.ts';

declare global {
  interface Window {
    /** The only way to the main process. Absent in a page that isn't the workspace's own. */
    readonly sundrel: Sundrel;
  }
}

export const sundrel = (): Sundrel => window.sundrel;
