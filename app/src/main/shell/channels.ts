/*
 * Routes calls from pages by channel name. `ask` returns the answer of the channel's one handler,
 * while `tell` calls its listeners in the order they were added and drops what they return.
 */
import type { ChannelRegistry, PageCall } from '../core/shell-types.ts';

type Listener = (event: PageCall, ...args: never[]) => unknown;

/** The channels that pages may call. */
export class Channels implements ChannelRegistry {
  readonly #answers = new Map<string, Listener>();
  readonly #listeners = new Map<string, Set<Listener>>();

  handle(channel: string, answer: Listener): void {
    if (this.#answers.has(channel)) throw new Error(`A second handler for ${channel}`);
    this.#answers.set(channel, answer);
  }

  on(channel: string, listener: Listener): void {
    // A set, so a listener added twice to a channel is called once.
    const listeners = this.#listeners.get(channel) ?? new Set();
    this.#listeners.set(channel, listeners.add(listener));
  }

  /** Every channel that somebody serves. */
  names(): string[] {
    return [...this.#answers.keys(), ...this.#listeners.keys()];
  }

  /**
   * Being async, it turns a missing handler or one that throws into a rejected promise.
   */
  async ask(event: PageCall, channel: string, args: unknown[]): Promise<unknown> {
    const answer = this.#answers.get(channel);
    if (!answer) throw new Error(`Nobody answers ${channel}`);
    return answer(event, ...(args as never[]));
  }

  /**
   * Without listeners nothing happens, unlike in `ask`.
   */
  tell(event: PageCall, channel: string, args: unknown[]): void {
    for (const listener of this.#listeners.get(channel) ?? []) listener(event, ...(args as never[]));
  }
}
