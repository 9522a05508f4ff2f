import { basename } from 'node:path';
import { STUDIO_DIR } from '../../../shared/file-types.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { tellingName } from '../../../shared/telling-name.ts';
import { t } from '../../core/i18n.ts';
import { filesInNotice } from './notice-parts.ts';
import { runGit } from './run-git.ts';

/** The studios of this project and of those further down. */
export const STUDIOS = `**/${STUDIO_DIR}/**`;

/** The studios keep lists of their own, which nobody else opens. */
const isPersons = (name: string): boolean => kindOf(name) !== undefined || !/^\.|\.json$/i.test(name);

/**
 * The studios stay when all else goes back. A person knows a page by its name and not by its place, so they read which of
 * that version's documents and pictures are not as they were, and who brings one back: the studio's own undo ends with the workspace.
 */
export async function keptInStudios(version: string, dir: string): Promise<string | undefined> {
  const changed = [
    'diff',
    '--name-only',
    '-z',
    '--no-renames',
    '--diff-filter=a',
    version,
    '--',
    `:(glob)${STUDIOS}`,
  ];
  const names = (await runGit(changed, dir)).stdout
    .split('\0')
    .filter((name) => name && isPersons(basename(name)));
  return names.length > 0
    ? t('main.git.studioKept', { files: filesInNotice(names.map(tellingName)) })
    : undefined;
}
