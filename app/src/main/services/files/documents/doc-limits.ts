// What the main process and the worker that reads a document agree on.
import type { DocumentChange } from '../changes/document-change.ts';
import type { FileStates, HandEdit, HandWork } from '../changes/hand-edits.ts';

export const DOC_MAX_BYTES = 25 * 1024 * 1024;
export const DOC_TEXT_MAX_CHARS = 5_000_000;
/** Well above what an attachment keeps that stands in the message itself. */
export const DOC_TEXT_RETURN_MAX_CHARS = 64_000;

export interface DocJob {
  readonly fp: string;
  readonly ext: string;
  readonly maxChars: number;
  /** An earlier state of the document, with which it is compared. */
  readonly oldPath: string;
  /** With this the answer tells only what becomes of the work that somebody has done there by hand. */
  readonly hands?: HandJob;
}

/** The states before `oldPath`, and what `handWork` needs beside them. */
export interface HandJob extends Pick<FileStates<string>, 'base' | 'last'> {
  readonly earlier: readonly HandEdit[];
  readonly isRun: boolean;
  readonly line: string;
}

export type DocReply =
  | { readonly ok: true; readonly text: string; readonly change?: DocumentChange; readonly work?: HandWork }
  | { readonly ok: false; readonly kind: 'src-too-big' | 'text-too-big' | 'parse' | 'locked' };
