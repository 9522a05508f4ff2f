import { recordOf, textOf } from '../../../../shared/values.ts';

/** An object of the agent server: every field is checked where it is read. */
export type Frame = Readonly<Record<string, unknown>>;

/** The server writes one word in camel case, the model in snake case. */
export const codexNorm = (value: unknown): string =>
  String(value ?? '')
    .toLowerCase()
    .replace(/[_-]/g, '');

/** The turn that a notification names: `turn/started` and `turn/completed` carry it as an object. */
export const eventTurnId = (params: Frame): string =>
  textOf(params.turnId) || textOf(recordOf(params.turn).id);
