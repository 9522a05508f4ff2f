// One open studio. It lives for as long as it owns the floating window of its agent window.
import type { StudioDoc } from '../../shared/channels/studio.ts';
import type { StudioKind } from '../../shared/studio-docs.ts';
import { type PlanStage, planStageOf, planStages } from '../plan/plan-stage.ts';
import { mapByPath } from './studio-notes.ts';

export const STUDIO_HISTORY_MAX = 30;
/** Of the steps of all documents together: a page that holds its photos is a step of megabytes. */
export const STUDIO_HISTORY_CHARS = 64 * 1024 * 1024;

export type StudioView = 'docs' | 'media';

export interface StudioFile {
  readonly path: string;
  readonly name: string;
  readonly kind: StudioKind;
  text: string;
  /** As read or last written: the next write is refused when the disk has another. 0 while there is no such file. */
  mtimeMs: number;
  /** The text that the disk had then. */
  saved: string;
  /** The text had waited for room on the disk when it was opened, and may be written there without this window. */
  readonly waited?: string | undefined;
  /** The save that waits for its pause; 0 when none does. */
  timer: number;
  /** When the first letter was typed that the disk may not have. */
  since?: number;
  /** The text is only the file's beginning: it is never saved, copied or made an undo step. */
  readonly truncated: boolean;
  /** Set while a change is on its way to the disk: writes it now and settles when it is there. */
  flush?: (() => Promise<void>) | undefined;
  /** Whether letters wait in a page that `text` doesn't hold yet. */
  isTyping?: (() => boolean) | undefined;
  /** Set while the text is being typed in: shows there what another program has written, as far as that moves no cursor. */
  follow?: (() => void) | undefined;
}

/** A room adds its own fields with `declare module '../studio/studio-state.ts' { interface StudioState { … } }`. */
export interface StudioState {
  /** The studio's folder. It changes with the name of an empty studio, and where the person finds a moved project. */
  folder: string;
  readonly col: HTMLElement;
  readonly stage: PlanStage;
  readonly sheet: HTMLElement;
  /** Aborted when the window is closed or taken by something else: stop players, listeners and timers on it. */
  readonly signal: AbortSignal;
  /** Earlier texts by document path, oldest first. */
  readonly history: Map<string, string[]>;
  /** The undone ones, each with the text that undo put in its place. */
  readonly redo: Map<string, { readonly text: string; over: string }[]>;
  view: StudioView;
  docs: readonly StudioDoc[];
  /** Documents that left the disk under an unsaved edit. They stay in the list, empty, so that undo can bring it back. */
  readonly lost: Map<string, StudioDoc>;
  /** The path of the current document. */
  at: string | null;
  file: StudioFile | null;
  /** Why the current document isn't shown. */
  unread?: string;
  /** The paths of the last listing. */
  seen: ReadonlySet<string> | null;
  /** How many documents there were when the sheet was last drawn. */
  shown: number;
  /** The disk changed while the person was typing in the sheet. */
  stale: boolean;
  edit: boolean;
  wide: boolean;
  phone: boolean;
  pick: boolean;
}

/** The steps of all documents. They outlive their studio, and end with the page. */
export const allSteps: Pick<StudioState, 'history' | 'redo'> = {
  history: mapByPath(),
  redo: mapByPath(),
};

export const studioLive = (studio: StudioState): boolean =>
  studio.stage.isConnected && studio.stage._owner === studio;

const studioOn = (stage: PlanStage | null): StudioState | undefined =>
  stage?._owner && 'folder' in stage._owner ? (stage._owner as StudioState) : undefined;

/** The studio that an agent window has open. */
export const studioOf = (col: Element): StudioState | undefined => studioOn(planStageOf(col));

export const openStudios = (): StudioState[] => planStages().flatMap((stage) => studioOn(stage) ?? []);

/** Appends an undo step. Where they take too much room the oldest go, of the documents left alone longest first. */
export function studioRemember({ history }: Pick<StudioState, 'history'>, path: string, text: string): void {
  const steps = history.get(path) ?? [];
  if (steps.at(-1) === text) return;
  history.delete(path);
  history.set(path, [...steps, text].slice(-STUDIO_HISTORY_MAX));
  let chars = [...history.values()].flat().reduce((sum, step) => sum + step.length, 0);
  for (const kept of history.values())
    while (chars > STUDIO_HISTORY_CHARS && kept.length > 0) chars -= kept.shift()?.length ?? 0;
}
