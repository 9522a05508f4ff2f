// The cards before the phone. The wait belongs to the permission centre; this queue reports what became of a card.
import { recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import {
  AGENT_IDS,
  type Append,
  type CardWarning,
  cardFingerprint,
  EVENT_TYPES,
  isChatId,
  isOneOf,
  LIMITS,
  MACHINE_ONLY_KINDS,
  normalizeCardWarnings,
  type Refusal,
  type RemoteReply,
  refuse,
} from './ovrel-remote-protocol.ts';

type Outcome = 'confirmed' | 'declined' | 'closed';

/** The only form in which a card leaves the queue. */
export interface PublicCard {
  readonly state: 'pending';
  readonly cardId: string;
  readonly kind: string;
  readonly agent: string;
  readonly instanceId: string;
  readonly chatId?: string;
  readonly text: string;
  readonly warnings: readonly CardWarning[];
  /**
   * Made from the card's id, redacted text and warnings, so an answer holds only for what was
   * shown. The expiry isn't part of it, and a renewed card keeps its fingerprint.
   */
  readonly fingerprint: string;
  readonly createdAt: number;
  readonly expiresAt: number;
}

/**
 * Pending as long as `resolved` is missing. Once set it isn't replaced, while `shown` is exchanged
 * whole when the card is renewed.
 */
interface ConfirmCard {
  shown: PublicCard;
  /** `deviceId` only when a phone answered. */
  resolved?: { readonly outcome: Outcome; readonly at: number; readonly deviceId?: string };
}

interface CardInput {
  readonly kind?: string;
  readonly text: string;
  readonly agent?: string;
  readonly instanceId?: string;
  readonly chatId?: string;
  readonly warnings?: unknown;
}

export interface CardListeners {
  onAnswered?(answer: { cardId: string; outcome: Outcome; deviceId: string; fingerprint: string }): void;
  onExpired?(info: { cardId: string; instanceId: string }): void;
}

interface QueueDeps extends CardListeners {
  now(): number;
  readonly bootId: string;
  readonly append: Append;
}

const REASON_MAX = 64;

/**
 * Cards enter by `create` and are settled by an answer, a close or a sweep, each through
 * `resolve`, so every decision leaves an event. They stay in the Map after that until `forgetOld`
 * removes them.
 */
export function createConfirmQueue({ now, bootId, append, onAnswered, onExpired }: QueueDeps) {
  // The counter starts from zero in every queue; the boot id is what keeps card ids of two runs
  // apart.
  if (!bootId) throw new Error('ovrel-remote-confirms: bootId is required');
  const cards = new Map<string, ConfirmCard>();
  let made = 0;

  function resolve(card: ConfirmCard, resolved: NonNullable<ConfirmCard['resolved']>, why: object): void {
    card.resolved = resolved;
    append(EVENT_TYPES.CONFIRM_RESOLVED, { cardId: card.shown.cardId, outcome: resolved.outcome, ...why });
  }

  /** A decided card is kept for a while, so that a repeated answer gets the same reply. */
  function forgetOld(at: number): void {
    // Goes by the time of the decision, so a card still pending isn't removed here, however old it
    // is.
    for (const [cardId, { resolved }] of cards)
      if (resolved && at - resolved.at > LIMITS.RESOLVED_KEEP_MS) cards.delete(cardId);
  }

  return {
    create(input: CardInput): { ok: true; card: PublicCard } | Refusal {
      const { kind = '', agent, instanceId = '', chatId } = input;
      // Both refusals come before the counter moves, so a refused card leaves no number, entry or
      // event.
      if (isOneOf(MACHINE_ONLY_KINDS, kind)) return refuse('machine-only');
      if (!input.text || input.text.length > LIMITS.TEXT_FIELD_MAX_CHARS) return refuse('bad-text');
      const createdAt = now();
      // Without a bot no sweep runs.
      forgetOld(createdAt);
      const cardId = `card-${bootId}-${++made}`;
      // Redacted before the fingerprint is taken, so that it covers the very text the phone
      // receives; the raw text isn't stored.
      const text = redactSecrets(input.text);
      const warnings = normalizeCardWarnings(input.warnings);
      const card: PublicCard = {
        state: 'pending',
        cardId,
        kind,
        agent: isOneOf(AGENT_IDS, agent) ? agent : '',
        instanceId,
        ...(isChatId(chatId) && { chatId }),
        text,
        warnings,
        fingerprint: cardFingerprint(cardId, text, warnings),
        createdAt,
        expiresAt: createdAt + LIMITS.CONFIRM_TTL_MS,
      };
      // Stored before the event goes out, so whoever acts on the event finds the card.
      cards.set(cardId, { shown: card });
      append(EVENT_TYPES.CONFIRM_PENDING, card);
      return { ok: true, card };
    },

    close(cardId: string, reason?: string): RemoteReply {
      const card = cards.get(cardId);
      if (!card) return refuse('unknown-card');
      // Closing a card that was already answered or has expired succeeds without changing its
      // outcome or adding an event.
      if (card.resolved) return { ok: true, duplicate: true };
      resolve(card, { outcome: 'closed', at: now() }, { reason: reason?.slice(0, REASON_MAX) || 'closed' });
      return { ok: true };
    },

    answer(deviceId: string, body: unknown): RemoteReply {
      const sent = recordOf(body);
      const card = cards.get(textOf(sent.cardId));
      if (!card) return refuse('unknown-card');
      if (sent.answer !== 'confirm' && sent.answer !== 'decline') return refuse('bad-answer');
      const outcome = sent.answer === 'confirm' ? 'confirmed' : 'declined';
      const { cardId, fingerprint } = card.shown;
      const isAsShown = sent.fingerprint === fingerprint;
      if (card.resolved) {
        // Only the same phone with the same decision and fingerprint counts as a repeat. A second
        // phone, or a changed mind, hears that the card is resolved.
        const isRepeat =
          isAsShown && card.resolved.deviceId === deviceId && card.resolved.outcome === outcome;
        return isRepeat ? { ok: true, outcome, duplicate: true } : refuse('already-resolved');
      }
      // The card stays pending, so the phone can fetch it again and answer what it really says.
      if (!isAsShown) return refuse('fingerprint-mismatch');
      // Settled before the listener runs: should the listener close the card, it meets a decided
      // one and gets a duplicate.
      resolve(card, { outcome, at: now(), deviceId }, { reason: 'phone' });
      attempt('[ovrel-remote-confirms] answer listener failed', () =>
        onAnswered?.({ cardId, outcome, deviceId, fingerprint }),
      );
      return { ok: true, outcome };
    },

    /** No phone could be reached: each card waits anew from now, and the phone is woken for it again. */
    renew(): void {
      for (const card of cards.values()) {
        if (card.resolved) continue;
        // A renewal may only lengthen the wait. A card due at 500 gets now plus the full term,
        // unless its own expiry lies later still.
        const expiresAt = Math.max(card.shown.expiresAt, now() + LIMITS.CONFIRM_TTL_MS);
        // A new object, so cards handed out earlier keep the expiry they had.
        card.shown = { ...card.shown, expiresAt };
        append(EVENT_TYPES.CONFIRM_PENDING, card.shown);
      }
    },

    /** Silence is a decline with the task paused. */
    sweep(at = now()): void {
      for (const card of cards.values()) {
        const { cardId, instanceId, expiresAt } = card.shown;
        // A card whose expiry equals `at` still waits; it is declined only once that moment has
        // passed.
        if (card.resolved || at <= expiresAt) continue;
        // The outcome is the same as for a decline on the phone, but no device is recorded, and
        // `onExpired` is told in place of `onAnswered`.
        resolve(card, { outcome: 'declined', at }, { reason: 'expired', pauseTask: true });
        attempt('[ovrel-remote-confirms] expiry notice refused', () => onExpired?.({ cardId, instanceId }));
      }
      forgetOld(at);
    },

    // In the order in which the cards were made; renewing one doesn't move it.
    pending: (): PublicCard[] =>
      [...cards.values()].filter(({ resolved }) => !resolved).map(({ shown }) => shown),
  };
}
