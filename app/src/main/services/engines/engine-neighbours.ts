/** How a turn ended; `native` are the engine's own ids, from which the chat goes on. */
export interface TurnEndReport<Native> {
  readonly clean: boolean;
  readonly stopped: boolean;
  readonly answer: string;
  readonly answeredAttempts: readonly string[];
  /** Why it failed, as the person reads it. */
  readonly failure?: string | undefined;
  readonly native: Native;
}

/** What every engine asks of its neighbours, handed in where the workspace is wired together. */
export interface EngineNeighbours<Agent extends string, Native> {
  /** The queue: what a turn proved, what became of second messages, how the turn ended, and that it is over. */
  readonly outbox: {
    turnConfirmed(agent: Agent, turnId: string, native: Native): unknown;
    turnEnded(agent: Agent, turnId: string, report: TurnEndReport<Native>): unknown;
    turnClosed(agent: Agent, turnId: string): unknown;
    /** The agent has proved that it got a second message. */
    injectAck(agent: Agent, turnId: string, attemptId: string): unknown;
    /** Nobody will answer that message any more. */
    injectRecall(agent: Agent, turnId: string, attemptId: string, reason: string): unknown;
  };
  /** The registry of running turns. */
  readonly liveTurns: {
    begin(agent: Agent, turnId: string, turn: { chatId: string; instanceId: string }): unknown;
    discard(agent: Agent, turnId: string): unknown;
  };
  /** Keeps the shown part of an answer on disk while it types. */
  readonly draft: {
    update(
      agent: Agent,
      chatId: string,
      turnId: string,
      text: string,
      extra: { qid?: string; native: Partial<Native>; earlier?: readonly string[] },
    ): unknown;
  };
  readonly permissions: { cancelFor(instanceId: string, reason: 'stop' | 'turn-end' | 'restart'): unknown };
  readonly power: { setBusy(source: Agent, count: number, names?: readonly string[]): void };
}
