/** What a caught value says: anything may have been thrown. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The word by which callers tell errors apart, the system's own ("ENOENT") or ours; the empty text for none. */
export function codeOf(error: unknown): string {
  const code = (error as { readonly code?: unknown } | null | undefined)?.code;
  return typeof code === 'string' ? code : '';
}

/** The disk is full, or the person's share of it. */
export const isNoSpace = (error: unknown): boolean => ['ENOSPC', 'EDQUOT'].includes(codeOf(error));

/** The file or folder isn't there. */
export const isMissing = (error: unknown): boolean => codeOf(error) === 'ENOENT';
