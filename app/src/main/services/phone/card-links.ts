// Joins a permission request to its card on the phone. Neither side learns the other's ids.
import { dropOldest } from '../../core/drop-oldest.ts';
import type * as permissions from '../permissions/permissions.ts';
import { maskedMessage } from './masked.ts';
import type { OvrelRemote } from './ovrel-remote.ts';
import type { CardListeners, PublicCard } from './ovrel-remote-confirms.ts';
import { type Refusal, type RemoteReply, refuse } from './ovrel-remote-protocol.ts';

export type PermissionCentre = Pick<typeof permissions, 'replyFromRemote' | 'closeFromRemote'>;

interface LinkDeps {
  desktop(): OvrelRemote['desktop'];
  readonly permissions: PermissionCentre;
  chatOfColumn(agent: string, instanceId: string): string;
  log(line: string): void;
}

const MAX_LINKS = 500;
const CARD_LOST = '[ovrel] карточка на телефон не ушла: ';

export function createCardLinks({ desktop, permissions, chatOfColumn, log }: LinkDeps) {
  const cardOf = new Map<string, string>();

  /** The pair goes first, so that the centre's own close that follows finds nothing. */
  function takePermId(cardId: string): string | undefined {
    const permId = [...cardOf].find(([, linked]) => linked === cardId)?.[0];
    if (permId !== undefined) cardOf.delete(permId);
    return permId;
  }

  function closeRemoteCard(permId: string, reason: string): RemoteReply {
    const cardId = cardOf.get(permId);
    if (cardId === undefined) return { ok: true, unknown: true };
    cardOf.delete(permId);
    try {
      return desktop().closeConfirm(cardId, reason);
    } catch (error) {
      log(`[ovrel] карточку на телефоне закрыть не вышло: ${maskedMessage(error)}`);
      return refuse('close-failed');
    }
  }

  const listeners: Required<CardListeners> = {
    onAnswered({ cardId, outcome, fingerprint }) {
      const permId = takePermId(cardId);
      if (!permId) return;
      const result = permissions.replyFromRemote({
        permId,
        decision: outcome === 'confirmed' ? 'allow' : 'deny',
        fingerprint,
      });
      if (!result.ok) log(`[ovrel] ответ с телефона не принят Центром разрешений: ${result.reason}`);
    },
    // The desk must not go on offering what the phone shows as declined.
    onExpired({ cardId }) {
      const permId = takePermId(cardId);
      if (!permId) return;
      const result = permissions.closeFromRemote({ permId, reason: 'remote-expired' });
      if (!result.ok) log(`[ovrel] просрочка карточки не принята Центром разрешений: ${result.reason}`);
    },
  };

  return {
    listeners,
    closeRemoteCard,

    /** A card that no phone can answer stays at the desk: published, it would expire there too. */
    publishRemoteCard(card: permissions.RemoteCard): { ok: true; card: PublicCard } | Refusal {
      try {
        const outOfReach = desktop().outOfReach();
        if (outOfReach) return refuse(outOfReach);
        const answer = desktop().createConfirm({
          ...card,
          chatId: chatOfColumn(card.agent, card.instanceId),
        });
        if (answer.ok) cardOf.set(card.permId, answer.card.cardId);
        else log(CARD_LOST + answer.reason);
        dropOldest(cardOf, MAX_LINKS);
        return answer;
      } catch (error) {
        log(CARD_LOST + maskedMessage(error));
        return refuse('publish-failed');
      }
    },

    /** Closes the phone's cards and leaves the desk's open. */
    withdrawAll(reason: string): void {
      for (const permId of cardOf.keys()) closeRemoteCard(permId, reason);
    },
  };
}
