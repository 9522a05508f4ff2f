// Whether a model by key may read the enabled folders, and whether it may change them. Both are on until switched off.
import { readStored, writeStored } from '../base/stored.ts';

type FileSwitch = 'read' | 'write';

export const fileSwitchOn = (agent: string, name: FileSwitch): boolean =>
  readStored(`${agent}:${name}Fs`) !== '0';

export const setFileSwitch = (agent: string, name: FileSwitch, on: boolean): void =>
  void writeStored(`${agent}:${name}Fs`, on ? '1' : '0');
