import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { isDiskFolder } from '../../../shared/file-types.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { warn } from '../../core/log.ts';
import { mkdirSync } from '../../core/safe/patient-fs.ts';

/**
 * Where a whole disk is one repository, its trash stands among the files, and a version would take along what the person
 * has deleted. So git is told to pass it over, in the repository's own list that goes nowhere else.
 */
export async function leaveOutDiskFolders(root: string): Promise<void> {
  const disk = diskReader(root);
  const entries = (await disk.list(root).catch(() => undefined)) ?? [];
  const own = entries.filter((entry) => entry.isDirectory() && isDiskFolder(entry.name));
  if (own.length === 0 || !entries.some((entry) => entry.name === '.git' && entry.isDirectory())) return;
  const folder = join(root, '.git', 'info');
  const list = join(folder, 'exclude');
  try {
    const found = await disk.lstat(list).catch(() => undefined);
    // A stranger's repository may lead anywhere from here.
    if (found && !found.isFile()) return;
    const known = new Set((found && (await disk.text(list)))?.split('\n'));
    const missing = own.map(({ name }) => `/${name}/`).filter((line) => !known.has(line));
    if (missing.length === 0) return;
    mkdirSync(folder, { recursive: true });
    await disk.append(list, Buffer.from(`\n${missing.join('\n')}\n`));
  } catch (error) {
    warn('[git] the trash of a disk may get into its versions:', messageOf(error));
  }
}
