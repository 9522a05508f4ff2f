/** An object of the agent server: every field is checked where it is read. */
export type Frame = Readonly<Record<string, unknown>>;

const NOTHING: Frame = Object.freeze({});

export const isFrame = (value: unknown): value is Frame =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const frameOf = (value: unknown): Frame => (isFrame(value) ? value : NOTHING);
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
export const countOf = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0;
/** The server writes one word in camel case, the model in snake case. */
export const codexNorm = (value: unknown): string =>
  String(value ?? '')
    .toLowerCase()
    .replace(/[_-]/g, '');

/** The turn that a notification names: `turn/started` and `turn/completed` carry it as an object. */
export const eventTurnId = (params: Frame): string =>
  textOf(params.turnId) || textOf(frameOf(params.turn).id);
