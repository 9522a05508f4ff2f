type ReadingHooks = Readonly<Record<'onStart' | 'onEnd', () => void>>;

export interface VoiceCalls {
  /** Reads an answer of a window aloud; any other reading ends first. */
  speakAnswer(markdown: string, hooks: ReadingHooks, col: HTMLElement | null): void;
  /** The same for an answer that is drawn anew: its button learns whether it is being read. */
  followReading(markdown: string, hooks: ReadingHooks): void;
  stopReading(): void;
  /** The window closes, and with it the button that would stop its reading. */
  endReading(col: HTMLElement): void;
  /** Gives a new window its microphone button. */
  setupMic(col: HTMLElement): void;
  /** The window closes: its dictation is cancelled, and the microphone is free. */
  endDictation(col: HTMLElement): void;
  /** A dictation whose words are not all in the field yet takes the send over. */
  micSendWhenDone(col: HTMLElement): boolean;
  /** What was said in this window is still being recognised, and is sent then. */
  micWillSend(col: HTMLElement): boolean;
}
