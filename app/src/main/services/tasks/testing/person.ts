import type { PermissionCard } from '../../../../shared/channels/permissions.ts';
import { register } from '../../permissions/permissions.ts';

/** What the person does with a card: picks the option at that place, writes words, or skips it. */
export type Reaction = { option: number; unmark?: readonly string[] } | { words: string } | 'skip';

/** A window in front of the real permission centre. It answers its cards with `reactions`, in order. */
export function personAt() {
  let reply: (event: { sender: unknown }, sent: never) => void = () => undefined;
  const on = (_channel: string, listen: typeof reply) => {
    reply = listen;
  };
  register({ handle() {}, on, validateSender: () => true }, {});
  const cards: PermissionCard[] = [];
  const reactions: Reaction[] = [];

  function react(
    reaction: Reaction,
    { permId, qOptions, checklist = [] } = cards.at(-1) as PermissionCard,
  ): void {
    const {
      option = -1,
      unmark = [],
      words,
    } = reaction as { option?: number; unmark?: string[]; words?: string };
    const marks = Object.fromEntries(checklist.map(({ id }) => [id, !unmark.includes(id)]));
    const isNo = reaction === 'skip' || (!qOptions && option > 0);
    const answer = {
      decision: isNo ? 'deny' : 'allow',
      message: words,
      choice: qOptions?.[option]?.qid,
      marks,
    };
    reply({ sender: wc }, { permId, reviewShown: true, ...answer } as never);
  }

  const wc = {
    isDestroyed: () => false,
    send(channel: string, card: unknown): void {
      if (channel !== 'perm:request') return;
      cards.push(card as PermissionCard);
      const reaction = reactions.shift();
      if (reaction) queueMicrotask(() => react(reaction, card as PermissionCard));
    },
  };
  return { wc, cards, reactions, react };
}
