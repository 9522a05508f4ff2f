// Compared without "_" and "-" and in lower case, so that "file_path" and "filePath" are one key.
const MCP_PATH_KEYS: ReadonlySet<string> = new Set([
  ...['path', 'paths', 'file', 'files', 'filepath', 'filepaths', 'filename', 'filenames', 'notebookpath'],
  ...['dir', 'directory', 'directories', 'folder', 'folders', 'root', 'cwd', 'workdir', 'workingdirectory'],
  ...[
    'oldpath',
    'newpath',
    'sourcepath',
    'targetpath',
    'destinationpath',
    'outputpath',
    'outputfile',
    'inputfile',
  ],
]);
const DISK_PATH_LIKE = /^(?:\/|~(?:\/|$)|\.{1,2}\/|[A-Za-z]:[\\/]|file:)/i;

/** Every text of a tool call's input that names a file or looks like a disk path, at any depth. */
export function toolPathOperands(input: unknown): string[] {
  const operands: string[] = [];
  const seen = new Set<unknown>();
  const waiting: unknown[] = [input];
  while (waiting.length > 0) {
    const value = waiting.pop();
    if (typeof value !== 'object' || value === null || seen.has(value)) continue;
    seen.add(value);
    for (const [key, member] of Object.entries(value)) {
      const namesFiles = MCP_PATH_KEYS.has(key.toLowerCase().replace(/[_-]/g, ''));
      const texts = namesFiles && Array.isArray(member) ? member : [member];
      for (const text of texts) {
        if (typeof text === 'string' && text && (namesFiles || DISK_PATH_LIKE.test(text)))
          operands.push(text);
      }
      waiting.push(member);
    }
  }
  return operands;
}

/** The engine's built-in web search or page read. */
export const webStep = (name: unknown): boolean => name === 'WebSearch' || name === 'WebFetch';

/** Whether a web step may go without the step door: nothing it sends out looks like a secret. */
export function webStepFree(
  name: unknown,
  input: { url?: unknown; query?: unknown } | null | undefined,
  carriesSecret: ((text: string) => boolean) | undefined,
): boolean {
  if (!webStep(name) || !carriesSecret) return false;
  return [input?.url, input?.query].every((text) => text == null || !carriesSecret(String(text)));
}
