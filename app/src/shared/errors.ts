/** What a caught value says: anything may have been thrown. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The word by which callers tell errors apart, the system's own ("ENOENT") or ours; the empty text for none. */
export function codeOf(error: unknown): string {
  const code = (error as { readonly code?: unknown } | null | undefined)?.code;
  return typeof code === 'string' ? code : '';
}

/** The file or folder isn't there. */
export const isMissing = (error: unknown): boolean => codeOf(error) === 'ENOENT';
