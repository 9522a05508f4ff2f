// Plain console lines with a bracketed area tag: the one place that writes to the console. Callers mask secrets first.
// biome-ignore-all lint/suspicious/noConsole: this is the door to it

export type Log = (line: string, ...details: unknown[]) => void;

export const log: Log = (line, ...details) => console.log(line, ...details);
export const warn: Log = (line, ...details) => console.warn(line, ...details);
