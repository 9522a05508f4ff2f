export const FILE_FORMATS = ['JAVASCRIPT', 'TYPESCRIPT', 'JSON', 'TEXT'] as const;
export type FileFormat = (typeof FILE_FORMATS)[number];

const FORMAT_BY_EXTENSION = new Map<string, FileFormat>([
  ...['js', 'mjs', 'cjs', 'jsx'].map((extension) => [extension, 'JAVASCRIPT'] as const),
  ...['ts', 'mts', 'cts', 'tsx'].map((extension) => [extension, 'TYPESCRIPT'] as const),
  ['json', 'JSON'],
  ['txt', 'TEXT'],
]);

export const hasControlLetter = (text: string): boolean => /[^ -\uffff]/.test(text);

/** A path relative to the project root that names the same file on every system. */
export function isProfilePath(value: unknown): value is string {
  if (typeof value !== 'string' || value !== value.trim()) return false;
  if (hasControlLetter(value) || /[\\:*?[\]{}]/.test(value)) return false;
  return value.split('/').every((part) => part !== '' && part !== '.' && part !== '..');
}

/** The text after the last dot, as it is written. */
export const extensionOf = (path: string): string => path.slice(path.lastIndexOf('.') + 1);

export const formatForPath = (value: unknown): FileFormat | null =>
  typeof value === 'string' ? (FORMAT_BY_EXTENSION.get(extensionOf(value).toLowerCase()) ?? null) : null;

export function isCodePath(value: unknown): boolean {
  const format = formatForPath(value);
  return format === 'JAVASCRIPT' || format === 'TYPESCRIPT';
}
