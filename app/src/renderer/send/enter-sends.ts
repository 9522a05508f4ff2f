import { readStored, writeStored } from '../base/stored.ts';

const ENTER_SENDS = 'ui:enterSends';

export const enterSends = (): boolean => (readStored(ENTER_SENDS) ?? '1') === '1';

/** Stored in both cases, so that a later default never overrides a choice. */
export const setEnterSends = (on: boolean): void => writeStored(ENTER_SENDS, on ? '1' : '0');

/** Shift always does the opposite of plain Enter. */
export const enterShouldSend = (shiftKey: boolean): boolean => enterSends() !== shiftKey;
