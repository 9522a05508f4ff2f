export interface GitCalls {
  /** The connections page when signed in to GitHub, else the sign-in window. */
  openGithubPanel(trigger: HTMLElement): void;
}
