import type { DirEntry } from '../../../shared/channels/files.ts';

export interface FilesCalls {
  /** Draws the list of projects anew, after it was changed and saved. */
  renderProjects(): void;
  /** Looks which projects' folders are there. */
  refreshProjectsAvailability(): Promise<void>;
  /** `trigger` gets the focus back, and `line` is brought into view. Settles when the file is shown. */
  openFileViewer(entry: DirEntry, trigger?: HTMLElement | null, line?: number): Promise<void>;
  /** Fills the box under the chats that were found; says that nothing was found when there are no chats either. */
  fillDocSearch(box: HTMLElement, query: string, hasChats: boolean): void;
}
