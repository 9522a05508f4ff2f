/** Folders whose disk doesn't answer, with their real paths. Whoever looked at one in this process would stand still. */
const silent = new Map<string, string>();

export const markSilent = (folder: string, real = folder): void => void silent.set(folder, real);
export const unmarkSilent = (folder: string): void => void silent.delete(folder);

/** Whether a path lies in such a folder, by its text alone. */
export function isSilent(path: string): boolean {
  for (const folder of [...silent].flat()) if (path === folder || path.startsWith(`${folder}/`)) return true;
  return false;
}
