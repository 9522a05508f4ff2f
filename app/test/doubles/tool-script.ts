export interface ScriptedCall {
  readonly name: string;
  readonly input: unknown;
  readonly namespace?: string;
  /** What the model says before the call. */
  readonly say?: string;
}

/** The calls of a mark `@@tools [...]`, which a double makes one after the other within a turn. */
export const scriptOf = (text: string): ScriptedCall[] =>
  JSON.parse(/@@tools (\[[^\n]*)/.exec(text)?.[1] ?? '[]');

export const toolScript = (...calls: ScriptedCall[]): string => `@@tools ${JSON.stringify(calls)}`;
