import { orElse } from '../../src/main/core/attempt.ts';

export interface ScriptedCall {
  readonly name: string;
  readonly input: unknown;
  readonly namespace?: string;
  /** What the model says before the call. */
  readonly say?: string;
  /** More calls in the same answer, as models make them. */
  readonly also?: readonly ScriptedCall[];
  /** It says that piece by piece, with this pause, until the double is told to hurry. */
  readonly pauseMs?: number;
  /** The model's final answer, when this is the last call. */
  readonly thenSay?: string;
}

/**
 * The calls of the last mark `@@tools [...]`, which a double makes one after the other within a turn. After a restart a long
 * message of an earlier turn comes cut short, and its mark is no script of this one.
 */
export const scriptOf = (text: string): ScriptedCall[] =>
  orElse(() => JSON.parse([...text.matchAll(/@@tools (\[[^\n]*)/g)].at(-1)?.[1] ?? '[]'), []);

/** The call that follows `results`. A text `{{name}}` in it is the first member of that name in the latest result with one. */
export function nextCallOf(text: string, results: readonly unknown[]): ScriptedCall | undefined {
  const call = scriptOf(text)[results.length];
  const told = results
    .map((result) => JSON.stringify(result).replaceAll('\\', ''))
    .reverse()
    .join();
  const memberOf = (_all: string, name: string) =>
    new RegExp(`"${name}":("[^"]*"|\\d+)`).exec(told)?.[1] ?? 'null';
  return call && JSON.parse(JSON.stringify(call).replace(/"\{\{(\w+)\}\}"/g, memberOf));
}

/** The final answer of the newest script among these texts. */
export const finalAnswerOf = (texts: readonly string[]): string | undefined =>
  scriptOf(texts.findLast((text) => text.includes('@@')) ?? '').at(-1)?.thenSay;

/** A turn's endpoint has a random name: a script says `task` in its place. */
export const withEndpoint = (name: string, tools: unknown): string =>
  name.replace(
    /^mcp__task/,
    /mcp__varnolt_task_[0-9a-f]{16}/.exec(JSON.stringify(tools ?? []))?.[0] ?? 'mcp__none',
  );

export const toolScript = (...calls: ScriptedCall[]): string => `@@tools ${JSON.stringify(calls)}`;
