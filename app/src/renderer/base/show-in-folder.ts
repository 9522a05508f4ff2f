import { answerOf } from './setting-row.ts';
import { sundrel } from './sundrel.ts';
import { flashStatus } from './toast.ts';
import { saveTypedFiles } from './typed-files.ts';

/** A file in the system's file manager, where it is renamed or thrown away. Where none opens, its place is told. */
export async function showInFolder(path: string, near: HTMLElement): Promise<void> {
  // Another program may open it from there.
  void saveTypedFiles();
  if (!(await answerOf(() => sundrel().exportReveal(path)))) flashStatus(path, near);
}
