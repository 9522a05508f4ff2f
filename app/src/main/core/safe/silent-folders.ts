/** Folders whose disk doesn't answer, with their real paths. Whoever looked at one in this process would stand still. */
const silent = new Map<string, string>();

let count = 0;

export function markSilent(folder: string, real = folder): void {
  if (!silent.has(folder)) count += 1;
  silent.set(folder, real);
}
export const unmarkSilent = (folder: string): void => void silent.delete(folder);

/** Has grown when a folder was silent meanwhile, though it may answer again by now: whoever looked there has missed it. */
export const silences = (): number => count;

/** Whether a path lies in such a folder, by its text alone. */
export function isSilent(path: string): boolean {
  for (const folder of [...silent].flat()) if (path === folder || path.startsWith(`${folder}/`)) return true;
  return false;
}
