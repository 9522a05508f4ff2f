interface LiveTurn {
  readonly agent: string;
  readonly turnId: string;
  readonly chatId: string;
  /** The window column the turn was started for; empty for a turn begun without one. */
  readonly instanceId: string;
  readonly orphaned: boolean;
}

// In the order they began. They outlive a reload of the window: the engines keep running their turns.
const turns = new Map<string, LiveTurn>();

const keyOf = (agent: string, turnId: string): string => JSON.stringify([agent, turnId]);

/** The last match: an entry that a missed clean-up left behind never hides the newest turn. */
const findLast = (matches: (turn: LiveTurn) => boolean): LiveTurn | undefined =>
  [...turns.values()].findLast(matches);

export function begin(agent: string, turnId: string, chatId: string, instanceId?: string): void {
  // A turn begun again moves to the end, as the newest.
  turns.delete(keyOf(agent, turnId));
  turns.set(keyOf(agent, turnId), {
    agent,
    turnId,
    chatId,
    instanceId: instanceId || '',
    orphaned: false,
  });
}

export function discard(agent: string, turnId: string): void {
  turns.delete(keyOf(agent, turnId));
}

/** The window's page was loaded anew: what runs now has lost its place on the screen. */
export function orphanAll(): void {
  for (const [key, turn] of turns) turns.set(key, { ...turn, orphaned: true });
}

export const hasLive = (agent: string, chatId: string): boolean => liveAddress(agent, chatId) !== undefined;

export function liveAddress(
  agent: string,
  chatId: string,
): { readonly turnId: string; readonly instanceId: string } | undefined {
  const found = chatId ? findLast((turn) => turn.agent === agent && turn.chatId === chatId) : undefined;
  return found && { turnId: found.turnId, instanceId: found.instanceId };
}

export function chatOfLiveInstance(agent: string, instanceId: string): string {
  if (!instanceId) return '';
  return findLast((turn) => turn.agent === agent && turn.instanceId === instanceId)?.chatId ?? '';
}

export const listOrphans = (): { agent: string; chatId: string }[] =>
  [...turns.values()].filter(({ orphaned }) => orphaned).map(({ agent, chatId }) => ({ agent, chatId }));
