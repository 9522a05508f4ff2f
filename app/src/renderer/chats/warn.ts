/** For the developer tools: the person is told by a toast, if at all. */
export function warn(text: string, reason: unknown): void {
  // biome-ignore lint/suspicious/noConsole: the one place of this room that writes to the console
  console.warn(text, reason instanceof Error ? reason.message : reason);
}
