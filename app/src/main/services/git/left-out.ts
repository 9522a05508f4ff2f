import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { isDiskFolder, PART_NAME, STUDIO_DIR } from '../../../shared/file-types.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { warn } from '../../core/log.ts';
import { mkdirSync } from '../../core/safe/patient-fs.ts';
import { sharedGitFolderOf } from './git-folder.ts';

/**
 * What no version is to take along: where a whole disk is one repository, its trash, which stands among the files; and in
 * a project with a studio the halves of films that are being made, or were when the workspace crashed. So git is told to
 * pass them over, in the repository's own list that goes nowhere else.
 */
export async function leaveOutOfVersions(root: string, project: string): Promise<void> {
  const disk = diskReader(root);
  const entries = (await disk.list(root).catch(() => undefined)) ?? [];
  const trash = entries.filter((entry) => entry.isDirectory() && isDiskFolder(entry.name));
  const hasStudio = await disk.stat(join(project, STUDIO_DIR)).catch(() => undefined);
  const lines = [...trash.map(({ name }) => `/${name}/`), ...(hasStudio ? [`${PART_NAME}*`] : [])];
  if (lines.length === 0) return;
  const git = await sharedGitFolderOf(root);
  // A stranger's repository may lead anywhere from here.
  if (!git || !(await disk.stat(join(git, 'HEAD')).catch(() => undefined))) return;
  const folder = join(git, 'info');
  const list = join(folder, 'exclude');
  try {
    const found = await disk.lstat(list).catch(() => undefined);
    if (found && !found.isFile()) return;
    const known = new Set((found && (await disk.text(list)))?.split('\n'));
    const missing = lines.filter((line) => !known.has(line));
    if (missing.length === 0) return;
    mkdirSync(folder, { recursive: true });
    await disk.append(list, Buffer.from(`\n${missing.join('\n')}\n`));
  } catch (error) {
    warn('[git] trash or half a film may get into a version:', messageOf(error));
  }
}
