export interface PermissionsCalls {
  /** Takes the text as the answer to the window's open question; false when there is none. */
  answerOpenQuestion(col: HTMLElement, text: string, input: HTMLTextAreaElement): boolean;
  /** The window shows another chat now: a card that waits there says which chat asks. */
  nameAskingChat(instanceId: string): void;
}
