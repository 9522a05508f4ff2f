import { type FileState, KEPT_FILES_MAX, keptList, projectFiles } from './project-files.ts';

export type CopyCode =
  | 'TASK_WORKCOPY_LIMIT'
  | 'TASK_WORKCOPY_SOURCE_CHANGED'
  | 'TASK_WORKCOPY_DELETE_UNSUPPORTED'
  | 'TASK_WORKCOPY_UNSUPPORTED_CHANGE'
  | 'TASK_WORKCOPY_MODE_CHANGE'
  | 'TASK_WORKCOPY_INSPECTION_FAILED';

export const copyError = (code: CopyCode): Error => Object.assign(new Error(code), { code });

/** A kept file when the copy was made. */
export interface BaselineEntry {
  readonly signature: string;
  readonly clone: FileState;
}

export interface CopiedProject {
  readonly root: string;
  readonly copy: string;
  readonly baseline: ReadonlyMap<string, BaselineEntry>;
  /** These files and folders were left out. */
  readonly hidden: ReadonlySet<string>;
  /** Throws when the caller's turn has ended. */
  readonly alive: () => void;
}

/** A copy is whole or refused. With git the ignored output, often large, is never walked. */
export async function keptNames(root: string): Promise<string[]> {
  const listed = await keptList(root);
  const { names, whole } = listed ? { names: listed, whole: true } : await projectFiles(root);
  if (!whole || names.length > KEPT_FILES_MAX) throw copyError('TASK_WORKCOPY_LIMIT');
  return names;
}
