// The one place that asks the person. It judges nothing: its callers do, before the card and after the answer.

import { createHash } from 'node:crypto';
import { onlyAgrees } from '../../../shared/agreed-words.ts';
import {
  type CardClosed,
  type CloseReason,
  type PermissionCard,
  permissionsBridge,
} from '../../../shared/channels/permissions.ts';
import type { Answer } from '../../../shared/said-words.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { awakeLimit } from '../../core/awake-limit.ts';
import { agent, t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { type BuiltCard, buildCard, cardInBrief, questionFromAway, refusalOf, remoteCardOf } from './card.ts';
import { logCard } from './card-log.ts';
import { answerOf, closed, refusalWith } from './card-reply.ts';
import { asOpened, changePreview, type TextChange } from './change-preview.ts';
import type {
  CardPage,
  PermissionAnswer,
  PermissionRequest,
  PhonePorts,
  RemoteCard,
  RemoteResult,
} from './permission-types.ts';

export type { TextChange } from './change-preview.ts';
export type * from './permission-types.ts';

const RESPONSE_TIMEOUT_MS = 60 * 60 * 1000;

interface OpenCard extends BuiltCard {
  readonly changes: readonly TextChange[];
  readonly page: CardPage;
  readonly keepAfterTurn: boolean;
  readonly restsOnTask: boolean;
  readonly isOutdated: (() => boolean) | undefined;
  /** "in-doubt": publishing threw, so the phone may have the card. */
  phone: 'none' | 'published' | 'in-doubt';
  fingerprint?: string;
  end(answer: PermissionAnswer): void;
}

/** The same for the same action: the review counts its earlier tries, too. */
const actionOf = ({
  wc: _page,
  signal: _signal,
  reviewText: _review,
  changes = [],
  ...action
}: PermissionRequest): string => {
  const hash = createHash('sha256').update(JSON.stringify(action));
  // The changes of a formatter are many megabytes.
  for (const { oldText = '', newText } of changes)
    hash.update(`${oldText.length} ${newText.length}`).update(oldText).update(newText);
  return hash.digest('hex');
};

export function createPermissions() {
  const cards = new Map<string, OpenCard>();
  /** By window: the actions of the running turn to which the person just said no. */
  const declined = new Map<string, Set<string>>();
  /** By window: what the person said beside a yes. */
  const besides = new Map<string, string>();
  let phone: PhonePorts = {};
  let raised = 0;

  function raise(
    asked: PermissionRequest,
    page: CardPage,
    resolve: (answer: PermissionAnswer) => void,
  ): void {
    raised += 1;
    const built = buildCard(`perm-${Date.now()}-${raised}`, asked);
    const action = actionOf(asked);
    if (declined.get(asked.instanceId)?.has(action)) {
      resolve({ allow: false });
      return;
    }
    const stop = () => settle(open, closed('stop'));
    const timer = awakeLimit(() => settle(open, closed('timeout')), RESPONSE_TIMEOUT_MS).unref();
    const open: OpenCard = {
      ...built,
      changes: asked.changes ?? [],
      page,
      keepAfterTurn: asked.keepAfterTurn === true,
      restsOnTask: asked.restsOnTask === true,
      isOutdated: asked.isOutdated,
      phone: 'none',
      end(answer) {
        clearTimeout(timer);
        asked.signal?.removeEventListener('abort', stop);
        noteAnswer(asked, action, answer);
        if (!asked.qIsSecret) keepAnswer(asked, answer);
        resolve(answer);
      },
    };
    cards.set(built.card.permId, open);
    asked.signal?.addEventListener('abort', stop);
    try {
      page.send(permissionsBridge.onPermRequest.channel, built.card);
    } catch {
      settle(open, closed('window-gone'));
      return;
    }
    const who = asked.principal ?? asked.agent;
    logCard(who, built.card);
    // A phone's answer to a question would reach the model unmasked.
    const { permId } = built.card;
    if (asked.kind !== 'question' && cards.has(permId)) publish(open, remoteCardOf(built.card, who));
    if (cards.has(permId))
      attempt('[permissions] nobody was called', () =>
        phone.callPerson?.({
          permId,
          agent: asked.agent,
          instanceId: asked.instanceId,
          label: asked.hearsMessages ? questionFromAway(built.card) : cardInBrief(built.card),
          isOnPhone: open.phone !== 'none',
          hearsMessages: asked.hearsMessages,
          isPlan: asked.qOptions?.some(({ said }) => said === 'plan') === true,
          // Beside one that outlasts its turn the agent's answer may have ended with a question.
          isYes: (words) => !asked.keepAfterTurn && onlyAgrees(built.card, words),
        }),
      );
  }

  function keepAnswer(
    { instanceId, qOptions }: PermissionRequest,
    { message, choice }: PermissionAnswer,
  ): void {
    const words = message?.trim();
    const chosen = qOptions?.find(({ id, label }) => String(id ?? label) === choice);
    if (words) phone.keepAnswer?.(instanceId, words, 'words');
    else if (chosen) phone.keepAnswer?.(instanceId, `→ ${chosen.label}`, 'choice');
  }

  /** A plain no stands until the person says more. Who asks a question again has a reason to. */
  function noteAnswer(
    { kind, instanceId, keepAfterTurn }: PermissionRequest,
    action: string,
    { allow, message, closedReason }: PermissionAnswer,
  ): void {
    if (closedReason || keepAfterTurn) return;
    if (message || (allow && kind === 'question')) declined.delete(instanceId);
    else if (!allow && kind !== 'question')
      declined.set(instanceId, (declined.get(instanceId) ?? new Set()).add(action));
  }

  function publish(open: OpenCard, card: RemoteCard): void {
    try {
      const result = phone.publishRemoteCard?.(card);
      if (!result?.ok) return;
      open.fingerprint = result.card.fingerprint;
      open.phone = 'published';
    } catch {
      open.phone = 'in-doubt';
    }
  }

  /** The one way a card ends; the first of an answer, the timer and a close wins. */
  function settle(open: OpenCard, answer: PermissionAnswer): void {
    const { permId, instanceId } = open.card;
    if (!cards.delete(permId)) return;
    if (open.phone !== 'none') closeOnPhone(permId, answer.closedReason ?? 'answered');
    attempt('[permissions] the call stays', () => phone.endCall?.(permId));
    const ownReason = answer.allow && open.isOutdated?.() && 'outdated';
    const reason = answer.closedReason ?? (answer.remote ? 'remote-answered' : ownReason);
    attempt('[permissions] the window was not told', () => {
      if (!reason || open.page.isDestroyed()) return;
      open.page.send(permissionsBridge.onPermClosed.channel, {
        permId,
        instanceId,
        reason,
      } satisfies CardClosed);
    });
    open.end(answer);
  }

  function closeOnPhone(permId: string, reason: CloseReason | 'answered'): void {
    attempt('[permissions] remote card close failed', () => {
      const result = phone.closeRemoteCard?.(permId, reason) ?? true;
      if (result === true || recordOf(result).ok === true) return;
      const why = redactSecrets(textOf(recordOf(result).reason)) || 'no-ok';
      warn(`[permissions] remote card close refused: ${permId} ${why}`);
    });
  }

  function closeWhere(matches: (open: OpenCard) => boolean, reason: CloseReason): PermissionCard[] {
    const found = [...cards.values()].filter(matches);
    for (const open of found) settle(open, closed(reason));
    return found.map(({ card }) => card);
  }

  return {
    /** Always settles, and once. */
    request: (asked: PermissionRequest): Promise<PermissionAnswer> =>
      new Promise<PermissionAnswer>((resolve) => {
        const refusal = refusalOf(asked);
        if (refusal || !asked.wc) resolve(closed(refusal ?? 'window-gone'));
        else raise(asked, asked.wc, resolve);
      }).catch(() => closed('window-gone')),

    /** The agent of this window takes up a message of the person. */
    hearPerson: (instanceId: string): void => void declined.delete(instanceId),

    /** What the person has said beside a yes in this window, for its agent to read at once. */
    takeBeside(instanceId: string): string | undefined {
      const words = besides.get(instanceId);
      besides.delete(instanceId);
      return words && `On the card the user also said: ${words}`;
    },

    /** A message of the person joins the running turn of this window. */
    overtakeFor: (instanceId: string): void =>
      void closeWhere((open) => open.restsOnTask && open.card.instanceId === instanceId, 'overtaken'),

    /** The turn of this window is over. */
    cancelFor(instanceId: string, reason: CloseReason): void {
      declined.delete(instanceId);
      besides.delete(instanceId);
      closeWhere(
        (open) => open.card.instanceId === instanceId && !(reason === 'turn-end' && open.keepAfterTurn),
        reason,
      );
    },

    /** Answers the cards that this closed. */
    cancelForWc: (page: unknown, reason: CloseReason): PermissionCard[] =>
      closeWhere((open) => open.page === page, reason),

    replyFromRemote(reply: {
      permId: string;
      decision: string;
      fingerprint: string;
      message?: unknown;
    }): RemoteResult {
      const open = cards.get(reply.permId);
      if (!open) return { ok: false, reason: 'unknown-perm' };
      if (open.card.kind === 'question') return { ok: false, reason: 'question-local-only' };
      if (open.phone !== 'published') return { ok: false, reason: 'not-published' };
      if (open.fingerprint !== reply.fingerprint) return { ok: false, reason: 'fingerprint-mismatch' };
      settle(open, {
        ...(reply.decision === 'allow' ? { allow: true } : refusalWith(reply.message)),
        remote: true,
      });
      return { ok: true };
    },

    closeFromRemote({ permId, reason }: { permId: string; reason?: string }): RemoteResult {
      const open = cards.get(permId);
      if (!open) return { ok: false, reason: 'unknown-perm' };
      if (open.phone === 'none') return { ok: false, reason: 'not-published' };
      settle(open, closed(reason === 'remote-expired' ? reason : 'remote-closed'));
      return { ok: true };
    },

    register<Event extends { readonly sender: unknown }>(registry: Registry<Event>, deps: PhonePorts): void {
      phone = deps;
      serve(registry, permissionsBridge, {
        async permChange(event, permId, place) {
          const open = cards.get(textOf(permId));
          const change = open && open.page === event.sender ? open.changes[Number(place)] : undefined;
          return change ? changePreview([await asOpened(change)]).text : '';
        },
        sayBeside(event, permId, said) {
          const open = cards.get(textOf(permId));
          const { message } = refusalWith(said);
          if (!open || !message || open.page !== event.sender) return;
          const { instanceId } = open.card;
          besides.set(instanceId, [besides.get(instanceId), message].filter(Boolean).join('\n'));
          phone.keepAnswer?.(instanceId, message, 'words');
        },
        sendPermReply(event, sent: unknown) {
          const reply = recordOf(sent);
          const open = cards.get(textOf(reply.permId));
          // The id can be guessed, so only the page that got the card may answer it.
          if (open && open.page === event.sender) settle(open, answerOf(open, reply));
        },
      });
    },
  };
}

export const {
  request,
  hearPerson,
  takeBeside,
  overtakeFor,
  cancelFor,
  cancelForWc,
  replyFromRemote,
  closeFromRemote,
  register,
} = createPermissions();

/** The two options of a question that the workspace itself asks; the answer names one by its id. */
export const acceptOrReject = (said: Answer = 'accept', accept = t('ep.accept')) => [
  { id: 'accept', label: accept, said },
  { id: 'reject', label: t('ep.reject'), said: 'reject' } as const,
];

/** What the agent hears of a card that nobody answered, so that it never says that the person refused. */
export function unansweredWord(answer: { readonly closedReason?: string } | null | undefined): string | null {
  if (!answer?.closedReason) return null;
  return agent(
    answer.closedReason === 'review-unavailable' ? 'main.perm.neverShown' : 'main.perm.unanswered',
  );
}
