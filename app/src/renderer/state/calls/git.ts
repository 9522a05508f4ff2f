export interface GitCalls {
  /** The connections page when signed in to GitHub, else the sign-in window. */
  openGithubPanel(trigger: HTMLElement): void;
  /** `onDone` runs after a sign-in. */
  openGithubLoginModal(trigger?: HTMLElement | null, onDone?: () => void): void;
  /** Asks first. `onDone` runs after the attempt. */
  githubSignOut(login: string, onDone?: () => void): Promise<void>;
  openGithubJournalModal(trigger?: HTMLElement | null): void;
  /** The last sign-ins in one line. It removes itself when there are none. */
  buildGithubJournalStrip(): HTMLElement;
}
