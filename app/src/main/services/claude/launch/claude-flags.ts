/** Flags that an older program may not know; the turn does without them. */
const OPTIONAL = ['--replay-user-messages', '--system-prompt-snapshot'] as const;
const refused = new Set<string>();

export const flagWorks = (flag: (typeof OPTIONAL)[number]): boolean => !refused.has(flag);

/** True when the program refused one of these flags for the first time: the turn is worth another start without it. */
export function noteRefusedFlag(stderr: string): boolean {
  const flag = OPTIONAL.find((name) => stderr.includes(`unknown option '${name}'`));
  if (!flag || refused.has(flag)) return false;
  refused.add(flag);
  return true;
}
