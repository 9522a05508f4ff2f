import { invoke } from './contract.ts';

export const voiceBridge = {
  micAccess: invoke<[], 'granted' | 'denied'>('voice:micAccess', { foreign: 'denied' }),
};
