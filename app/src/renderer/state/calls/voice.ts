export interface VoiceCalls {
  /** Reads an answer aloud; any other reading ends first. */
  speakAnswer(markdown: string, hooks: { onStart(): void; onEnd(): void }): void;
  stopReading(): void;
  /** Dictation that still runs takes the send over. */
  micSendWhenDone(col: HTMLElement): boolean;
}
