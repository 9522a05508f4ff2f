export interface VoiceCalls {
  /** Dictation that still runs takes the send over. */
  micSendWhenDone(col: HTMLElement): boolean;
}
