/** How much of the model's memory a chat takes. A window of 0 keeps the size that is known. */
interface RingUsage {
  readonly used: number;
  readonly window: number;
  readonly model?: string;
  readonly estimate?: boolean;
}

/** The ring of each window of any agent but Claude, by instance id; the composer fills it. */
export const ctxRingUpdaters = new Map<string, (usage: RingUsage) => void>();
