import type { SentAttachment, SubmitPayload } from '../../../../shared/channels/outbox.ts';
import { listOf, textOf } from '../../../../shared/values.ts';
import type { WatcherRow } from '../dispatch/outbox-view.ts';
import type { OutboxAgent, OutboxRecord } from '../outbox-types.ts';
import { allRecs } from '../records/outbox-record.ts';

/**
 * A message from the phone or from Telegram, which have no composer: it runs under the column's rights as they are now,
 * with the model, the effort and the brain selections of the chat's newest message.
 */
export function remotePayload(
  column: WatcherRow,
  text: string,
  atts: readonly SentAttachment[] = [],
): SubmitPayload {
  const { agent, chatId, instanceId, modeNow } = column;
  let newest: OutboxRecord | undefined;
  for (const r of allRecs())
    if (r.agent === agent && r.chatId === chatId && r.seq > (newest?.seq ?? 0)) newest = r;
  const { model, effort } = newest?.settings ?? {};
  return {
    agent: agent as OutboxAgent,
    chatId,
    instanceId,
    text,
    atts,
    // The engines read their rights from the settings; the queue watches `modeNow`.
    settings: { ...(model && { model }), ...(effort && { effort }), ...modeNow },
    modeNow,
    brainSel: newest ? lastingSelections(newest) : null,
  };
}

/** Without the specialists that were connected for that one message alone. */
function lastingSelections({ brainSel, extraProfiles }: OutboxRecord): OutboxRecord['brainSel'] {
  const enabledProfiles = listOf(brainSel?.enabledProfiles).filter(
    (id) => !extraProfiles.includes(textOf(id)),
  );
  return brainSel && { ...brainSel, enabledProfiles };
}
