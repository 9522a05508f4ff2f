// The frame imports no sheet. Each kind of document, and the Media view, enters itself here in its room's `start.ts`.
import type { FsChange } from '../../shared/channels/files.ts';
import type { StudioKind } from '../../shared/studio-docs.ts';
import type { Chat } from '../state/chats.ts';
import type { Attachment } from '../state/windows.ts';
import type { StudioFile, StudioState } from './studio-state.ts';

export interface StudioSheet {
  /** Fills `studio.sheet`. A child of the class `plan-sheet-head` moves into the window's title bar. */
  draw(studio: StudioState, file: StudioFile): void;
  /** Rows (`menuRow`) of the download menu, after the one that saves the document. */
  menuItems?(studio: StudioState, file: StudioFile): readonly HTMLElement[];
  /** The "new" button of the kind's section was pressed. */
  create?(studio: StudioState, anchor: HTMLElement): void | Promise<void>;
  /** Another document or the Media view takes the sheet, or the studio ends. */
  leave?(studio: StudioState): void;
  /** Brings the person's text and another program's together, which both began from `before`. */
  merge?(before: string, own: string, other: string): string | undefined;
}

interface StudioKindEntry {
  load(): Promise<StudioSheet>;
  /** What agents are told about files of this kind. Asked when a message is sent, and loads no sheet. */
  rules?(): readonly string[] | Promise<readonly string[]>;
}

export interface MediaView {
  /** `studio.view` is "media" already. `isNew`: until now the studio stood in no window. */
  enter(studio: StudioState, isNew: boolean): void;
  paint(studio: StudioState): void;
  /** The tabs of the sections, `at` marked. */
  tabs(studio: StudioState, at: 'docs' | 'design' | 'arch'): HTMLElement;
  onFs(studio: StudioState, change: FsChange): void;
  /** A document takes the sheet, or the studio ends. */
  leave(studio: StudioState): void;
}

export interface MediaEntry {
  load(): Promise<MediaView>;
  /** The last lines of the agents' rules. */
  rules(dir: string): Promise<readonly string[]>;
  /** What the chat's agent hasn't heard yet. `fresh`: the whole rules go with this message. */
  sendQuotes(chat: Chat, fresh: boolean): Promise<readonly string[]>;
  /** The picture, sound, video or page that the Media view shows. */
  shownFile(studio: StudioState): string | undefined;
  /** Puts a message's attachments into the studio, and tells the agent where they are. */
  takeAtts(dir: string, atts: readonly Attachment[]): Promise<string>;
}

export const studioKinds = new Map<StudioKind, StudioKindEntry>();
/** The sheets whose code has come. */
export const studioSheets = new Map<StudioKind, StudioSheet>();
export const studioMedia: { entry?: MediaEntry; view?: MediaView | undefined } = {};

export const addStudioKind = (kind: StudioKind, entry: StudioKindEntry): void =>
  void studioKinds.set(kind, entry);

export function addStudioMedia(entry: MediaEntry): void {
  studioMedia.entry = entry;
}

export async function loadStudioSheet(kind: StudioKind): Promise<StudioSheet | undefined> {
  const sheet = await studioKinds.get(kind)?.load();
  if (sheet) studioSheets.set(kind, sheet);
  return sheet;
}
