// What a start of the workspace may bring along.

export const MAX_LINK_LENGTH = 4_096;

/** The workspace's own link among the words of a start. */
export const ownLink = (words: readonly string[]): string | undefined =>
  words.find((word) => word.length <= MAX_LINK_LENGTH && /^varnolt:\S+$/i.test(word));

/** Switches for the browser engine, as a JSON list. Only a workspace that is driven from outside takes them. */
export const testSwitches = (env: NodeJS.ProcessEnv): string[] =>
  env.VARNOLT_DEVTOOLS === '1' ? JSON.parse(env.VARNOLT_SWITCHES ?? '[]') : [];
