export interface VoiceCalls {
  /** The text with the person's own terms spelt right. */
  fixTerms(text: string): string;
  /** Dictation that still runs takes the send over. */
  micSendWhenDone(col: HTMLElement): boolean;
}
