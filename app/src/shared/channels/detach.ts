import { event, send } from './contract.ts';

export const detachBridge = {
  /** Sends the window of that frame name to the dock. */
  detachDock: send<[name: string]>('detach:dock'),
  onDetachRestored: event<[name: string]>('detach:restored'),
};
