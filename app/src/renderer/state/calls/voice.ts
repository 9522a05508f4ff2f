export interface VoiceCalls {
  /** The text with the person's own terms spelt right. */
  fixTerms(text: string): string;
  /** Reads an answer aloud; any other reading ends first. */
  speakAnswer(markdown: string, hooks: { onStart(): void; onEnd(): void }): void;
  stopReading(): void;
  /** Dictation that still runs takes the send over. */
  micSendWhenDone(col: HTMLElement): boolean;
}
