// The settings' door to the remote. It can't complete a pairing: the key goes to the phone alone.
import { phoneBridge, type RemoteRefusal } from '../../../shared/channels/phone.ts';
import { attempt } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { maskedMessage } from './masked.ts';
import type { OvrelRemote } from './ovrel-remote.ts';
import { refuse } from './ovrel-remote-protocol.ts';

type Desktop = OvrelRemote['desktop'];

interface PairingDeps {
  remote(): Desktop | undefined;
  /** The main window's page, while there is one. */
  getPage(): PageHandle | undefined;
}

/**
 * These change nothing and so aren't announced. A window that reads again on each announcement
 * would otherwise never stop asking.
 */
const READS = ['ovrelDevices', 'ovrelSwitches'];

/**
 * Gives `announce` back to the caller, so that changes made outside these handlers can reach the
 * window too.
 */
export function register(registry: Registry, { remote, getPage }: PairingDeps) {
  const announce = (): void =>
    attempt('[ovrel-pairing] window refused ovrel:changed', () =>
      getPage()?.send(phoneBridge.onOvrelChanged.channel, undefined),
    );

  // Wraps each piece of work alike: no remote and a thrown error both become refusals, so the page
  // gets an answer in either case.
  const handler =
    <Answer extends { ok: boolean; changed?: boolean }>(
      name: keyof typeof phoneBridge,
      work: (desktop: Desktop, given: unknown) => Answer,
    ) =>
    (_event: unknown, given?: unknown): Answer | RemoteRefusal => {
      // Looked up at every call, so handlers registered before the remote exists begin to work
      // once it does.
      const desktop = remote();
      if (!desktop) return refuse('remote-not-ready');
      try {
        // The work answers at once, as its type demands; a promise would get past this catch. A
        // refusal that carries `changed` is announced as well, because something did change in
        // spite of it.
        const answer = work(desktop, given);
        // The screen shows what is in force, not what was written.
        if (!READS.includes(name) && (answer.ok || answer.changed)) announce();
        return answer;
      } catch (error) {
        // Names the channel and the masked error, but not what the page had sent.
        warn(`[ovrel-pairing] ${phoneBridge[name].channel}: ${maskedMessage(error)}`);
        return refuse('call-failed');
      }
    };

  serve(registry, phoneBridge, {
    ovrelPairBegin: handler('ovrelPairBegin', ({ devices }) => devices.beginPairing()),
    ovrelDevices: handler('ovrelDevices', ({ devices }) => ({
      ok: true as const,
      devices: devices.listDevices(),
      hasCode: devices.hasCode(),
    })),
    ovrelSwitches: handler('ovrelSwitches', ({ devices }) => ({
      ok: true as const,
      switches: devices.getSwitches(),
    })),
    ovrelRevoke: handler('ovrelRevoke', (desktop, deviceId) => desktop.revokeDevice(deviceId)),
    ovrelUnlock: handler('ovrelUnlock', (desktop, deviceId) => desktop.unlockDevice(deviceId)),
    ovrelSwitchesSet: handler('ovrelSwitchesSet', (desktop, patch) => desktop.setSwitches(patch)),
  });
  return { announce };
}
