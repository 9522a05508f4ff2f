export interface VoiceCalls {
  /** Reads an answer aloud; any other reading ends first. */
  speakAnswer(markdown: string, hooks: { onStart(): void; onEnd(): void }): void;
  stopReading(): void;
  /** Gives a new window its microphone button. */
  setupMic(col: HTMLElement): void;
  /** The window closes: its dictation is cancelled, and the microphone is free. */
  endDictation(col: HTMLElement): void;
  /** Dictation that still runs takes the send over. */
  micSendWhenDone(col: HTMLElement): boolean;
}
