import type { PageHandle } from '../../../core/shell-types.ts';
import { claudeModeFor, migrateLevel, providerAccessFor } from '../../access/access-levels.ts';
import type { TurnBinding } from '../../tasks/tools/turn-tools.ts';
import type { ClaudeTurnPayload } from '../claude-types.ts';

/** What a turn's task tools may do. A turn without a message of the person, or without a project, has none. */
export function claudeTaskBinding(
  { opts, soFar }: ClaudeTurnPayload,
  wc: PageHandle,
): TurnBinding | undefined {
  const { userSource, instanceId = '' } = opts;
  const projectRef = opts.project?.folder;
  if (!userSource || !projectRef) return undefined;
  const level = migrateLevel(opts.mode);
  const mode = claudeModeFor(level);
  return {
    ...{ engineId: 'claude', permissionAgent: 'claude', projectRef, userSource, wc, instanceId },
    fileRead: providerAccessFor(level).read,
    fileTools: mode !== 'plan',
    commandTools: mode !== 'plan',
    commandNetwork: mode === 'full',
    nativeShell: mode === 'full',
    hasActed: soFar?.hadTool === true,
  };
}
