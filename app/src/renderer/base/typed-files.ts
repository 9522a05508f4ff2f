// What stands on the screen is what "this text" means: typed text goes into its file before anyone else reads that.

/** It could not be saved, and so stands only in its window. */
export interface UnsavedFile {
  readonly path: string;
  readonly text: string;
}

const savers = new Set<() => Promise<UnsavedFile | undefined>>();

/** `save` asks the person nothing: they may be away, and a message waits for it. It is kept until `signal` fires. */
export function saveBeforeOthersRead(
  save: () => Promise<UnsavedFile | undefined>,
  signal: AbortSignal,
): void {
  savers.add(save);
  signal.addEventListener('abort', () => savers.delete(save));
}

/** Before an agent, a version or an attachment takes the files. Gives what could not be saved. */
export async function saveTypedFiles(): Promise<readonly UnsavedFile[]> {
  const unsaved: UnsavedFile[] = [];
  // One after another: several windows may show one file, and the later ones join what they hold.
  for (const save of savers) {
    const left = await save();
    if (left) unsaved.push(left);
  }
  return unsaved;
}
