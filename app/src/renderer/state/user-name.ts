import { headOf } from '../../shared/utils-text.ts';
import { readStored, writeStored } from '../base/stored.ts';

export const USER_NAME_MAX = 40;

const tidied = (name: string) => headOf(name.trim(), USER_NAME_MAX);

/** What the person wants to be called; empty when they haven't said. */
export const welcomeUserName = (): string => tidied(readStored('user:name') ?? '');
export const setWelcomeUserName = (name: string): void => writeStored('user:name', tidied(name) || null);
