// What the main process and the worker that reads a document agree on.

export const DOC_MAX_BYTES = 25 * 1024 * 1024;
export const DOC_TEXT_MAX_CHARS = 5_000_000;
/** Well above what an attachment keeps that stands in the message itself. */
export const DOC_TEXT_RETURN_MAX_CHARS = 64_000;

export type DocReply =
  | { readonly ok: true; readonly text: string }
  | { readonly ok: false; readonly kind: 'src-too-big' | 'text-too-big' | 'parse' | 'locked' };
