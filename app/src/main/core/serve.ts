import type { Method, Table } from '../../shared/channels/contract.ts';
import { t } from './i18n.ts';

/** Where channels are answered, and who may call them. */
export interface Registry<Event = unknown> {
  handle(channel: string, answer: (event: Event, ...args: never[]) => unknown): void;
  on(channel: string, listen: (event: Event, ...args: never[]) => void): void;
  /** Whether the call came from the workspace's own page. */
  validateSender(event: Event): boolean;
}

type Handlers<T extends Table, Event> = {
  readonly [K in keyof T as T[K]['kind'] extends 'event' ? never : K]?: T[K] extends Method<
    Method['kind'],
    infer Args,
    infer Answer
  >
    ? (event: Event, ...args: Args) => Answer | Promise<Answer>
    : never;
};

/**
 * Answers a table's methods: a wrong name, argument or answer does not compile.
 * No handler ever hears of a foreign page: that gets the refusal which the table gives the channel.
 */
export function serve<T extends Table, Event>(
  registry: Registry<Event>,
  table: T,
  handlers: Handlers<T, Event>,
): void {
  for (const [name, handler] of Object.entries(handlers)) {
    const method = table[name] as Method;
    const { kind, channel } = method;
    const answer = (event: Event, ...args: never[]) =>
      registry.validateSender(event)
        ? (handler as (event: Event, ...args: never[]) => unknown)(event, ...args)
        : refusalOf(method);
    if (kind === 'invoke') registry.handle(channel, answer);
    else if (kind === 'now')
      registry.on(channel, (event) => Object.assign(event as object, { returnValue: answer(event) }));
    else registry.on(channel, answer);
  }
}

/** A handler that needs only the call's arguments. */
export const withArguments =
  <Args extends unknown[], Answer>(work: (...args: Args) => Answer) =>
  (_event: unknown, ...args: Args): Answer =>
    work(...args);

function refusalOf(method: Method): unknown {
  if (method.kind === 'send') return undefined;
  if (!('foreign' in method)) return { ok: false, error: t('main.untrustedWindow') };
  return typeof method.foreign === 'function' ? method.foreign(t, method.channel) : method.foreign;
}
