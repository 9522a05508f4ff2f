import type { SentAttachment, SubmitPayload } from '../../../../shared/channels/outbox.ts';
import { listOf, textOf } from '../../../../shared/values.ts';
import type { WatcherRow } from '../dispatch/outbox-view.ts';
import type { OutboxAgent, OutboxRecord } from '../outbox-types.ts';
import { allRecs } from '../records/outbox-record.ts';

/**
 * A message from the phone or from Telegram, which have no composer: it runs under the column's rights as they are now,
 * with the model and the effort of the chat's newest message.
 */
export function remotePayload(
  column: WatcherRow,
  text: string,
  atts: readonly SentAttachment[] = [],
): SubmitPayload {
  const { agent, chatId, instanceId, modeNow } = column;
  const ofAgent = [...allRecs()].filter((r) => r.agent === agent);
  const { model, effort } = newestOf(ofAgent.filter((r) => r.chatId === chatId))?.settings ?? {};
  return {
    agent: agent as OutboxAgent,
    chatId,
    instanceId,
    text,
    atts,
    // The engines read their rights from the settings; the queue watches `modeNow`.
    settings: { ...(model && { model }), ...(effort && { effort }), ...modeNow },
    modeNow,
    brainSel: lastingSelections(newestOf(ofAgent)),
  };
}

const newestOf = (records: readonly OutboxRecord[]) =>
  records.reduce<OutboxRecord | undefined>(
    (newest, r) => (r.seq > (newest?.seq ?? 0) ? r : newest),
    undefined,
  );

/** The person's settings hold in every chat, without the specialists that were connected for one message alone. */
function lastingSelections(newest: OutboxRecord | undefined): OutboxRecord['brainSel'] {
  if (!newest?.brainSel) return null;
  const { brainSel, extraProfiles } = newest;
  const isLasting = (id: unknown) => !extraProfiles.includes(textOf(id));
  return { ...brainSel, enabledProfiles: listOf(brainSel.enabledProfiles).filter(isLasting) };
}
