// The phone's board, read afresh from the live state at every call. It never waits.
import { orElse } from '../../core/attempt.ts';
import type { PublicCard } from './ovrel-remote-confirms.ts';
import {
  type Capabilities,
  normalizeCapabilities,
  PROTOCOL_VERSION,
  type Watch,
} from './ovrel-remote-protocol.ts';
import type { RemoteRequest } from './ovrel-remote-requests.ts';

export interface BoardPorts {
  status?(): { readonly limits: readonly object[]; readonly agents: readonly object[] };
  projects?(): readonly object[];
  chats?(watch: Watch | undefined): readonly object[];
}

interface SnapshotDeps extends BoardPorts {
  now(): number;
  readonly bootId: string;
  readonly journal: { cursor(): number };
  readonly presenceState: { readonly status: string };
  readonly devices: { getSwitches(): { remoteEnabled: boolean } };
  readonly confirms: { pending(): PublicCard[] };
  readonly requests: { list(): RemoteRequest[] };
  readonly capabilities: ReadonlyMap<string, Capabilities>;
}

export function createSnapshotBuilder(deps: SnapshotDeps) {
  const { bootId, status, projects, chats } = deps;
  if (!bootId) throw new Error('ovrel-remote-snapshot: bootId is required');
  return {
    build: (deviceId: string, watch?: Watch) => ({
      ok: true,
      protocolVersion: PROTOCOL_VERSION,
      bootId,
      cursor: deps.journal.cursor(),
      now: deps.now(),
      presence: deps.presenceState.status,
      switches: deps.devices.getSwitches(),
      confirms: deps.confirms.pending(),
      requests: deps.requests.list(),
      capabilities: deps.capabilities.get(deviceId) ?? normalizeCapabilities(undefined),
      // A port that fails leaves its field out: the cards matter more, and an invented zero would read as a used-up limit.
      ...(status && orElse<object>(status, {})),
      ...(projects && orElse<object>(() => ({ projects: projects() }), {})),
      ...(chats && orElse<object>(() => ({ chats: chats(watch) }), {})),
    }),

    /** Not even the cursor: the count of events tells how much work runs on the desktop. */
    locked: () => ({ ok: true, locked: true, protocolVersion: PROTOCOL_VERSION, bootId }),
  };
}
