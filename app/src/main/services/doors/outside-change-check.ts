import { isSecretFile, resolveSafe } from '../../core/safe/index.ts';
import type { AgentChange } from '../evidence/changes/agent-change-facts.ts';
import { isAllowedPath } from '../files/index.ts';
import { judgeProposal, nextProposalId, proposalText, wordForVerdict } from './judge-proposal.ts';
import type { ChangePermission, DoorFields } from './proposal-types.ts';

export const textOfChange = ({ kind, oldTexts, newText }: AgentChange): string =>
  proposalText(kind.toLowerCase(), oldTexts?.join('\n') ?? '', newText);

/**
 * A file outside every project is none of the project guards' business. After the person's yes only its bytes are
 * looked at, for a secret. A secret file stays the person's own decision.
 */
export function outsideChangeWord(
  {
    providerId,
    requestId,
    changePermission,
  }: DoorFields & { readonly changePermission?: ChangePermission | undefined },
  change: AgentChange | null | undefined,
): string | null {
  if (changePermission !== 'EXACT_ACTION' || !change) return null;
  const real = resolveSafe(change.path);
  if (isAllowedPath(real) || isSecretFile(real)) return null;
  const proposalId = nextProposalId('OUT');
  return wordForVerdict(
    judgeProposal({
      providerId,
      requestId,
      proposalId,
      kind: change.kind,
      text: textOfChange(change),
      wordTarget: change.path,
    }),
  );
}
