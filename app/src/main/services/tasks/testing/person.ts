/*
 * Plays the person at the permission centre: it registers the centre's handlers on a plain map and
 * offers a `wc` that collects the cards sent to it. A card takes the next entry of `reactions`,
 * which is turned into a reply and handed to the `perm:reply` listener. With no entry left the
 * card stays open, until a test calls `react` itself, by default for the latest card.
 */
import type { PermissionCard } from '../../../../shared/channels/permissions.ts';
import { register } from '../../permissions/permissions.ts';

/** What the person does with a card: picks the option at that place, writes words, or skips it. */
export type Reaction =
  { option: number; unmark?: readonly string[]; beside?: string } | { words: string } | 'skip';

/** A window in front of the real permission centre. It answers its cards with `reactions`, in order. */
export function personAt() {
  const listeners = new Map<string, (event: { sender: unknown }, ...sent: never[]) => void>();
  const on = listeners.set.bind(listeners);
  register({ handle() {}, on, validateSender: () => true }, {});
  const cards: PermissionCard[] = [];
  const reactions: Reaction[] = [];

  function react(
    reaction: Reaction,
    { permId, qOptions, checklist = [] } = cards.at(-1) as PermissionCard,
  ): void {
    // The string 'skip' has none of these fields, so it falls back to the defaults.
    const {
      option = -1,
      unmark = [],
      words,
      beside,
    } = reaction as { option?: number; unmark?: string[]; words?: string; beside?: string };
    const marks = Object.fromEntries(checklist.map(({ id }) => [id, !unmark.includes(id)]));
    // Without `qOptions`, option 0 allows and option 1 denies. With them, any option allows and
    // its `qid` tells which. Words alone leave `option` at -1, which allows and sends them as the
    // message.
    const isNo = reaction === 'skip' || (!qOptions && option > 0);
    const answer = {
      decision: isNo ? 'deny' : 'allow',
      message: words,
      choice: qOptions?.[option]?.qid,
      marks,
    };
    if (beside) listeners.get('perm:beside')?.({ sender: wc }, permId as never, beside as never);
    listeners.get('perm:reply')?.({ sender: wc }, { permId, reviewShown: true, ...answer } as never);
  }

  const wc = {
    isDestroyed: () => false,
    send(channel: string, card: unknown): void {
      if (channel !== 'perm:request') return;
      cards.push(card as PermissionCard);
      const reaction = reactions.shift();
      // The answer waits for a microtask, so the code that sends the card finishes its own step
      // first.
      if (reaction) queueMicrotask(() => react(reaction, card as PermissionCard));
    },
  };
  return { wc, cards, reactions, react };
}
