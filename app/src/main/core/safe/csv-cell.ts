/** One cell of a semicolon-separated file: no separators inside, and nothing a spreadsheet would run as a formula. */
export function csvSafeCell(value: unknown): string {
  const text = String(value ?? '').replace(/[;\r\n]/g, ' ');
  return /^\s*[=+\-@]/.test(text) ? `'${text}` : text;
}
