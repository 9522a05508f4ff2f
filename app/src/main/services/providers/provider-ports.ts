// What a provider's turn asks of the other areas.
import type { ProviderAsk } from '../../../shared/channels/providers.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import type { DesignDefault } from '../access/conduct.ts';
import type { TurnBinding, TurnTools } from '../tasks/tools/turn-tools.ts';
import type { BusyReport, StreamRegistry } from './stream-registry.ts';
import type { OutsideTools } from './tools/tool-types.ts';

export interface PageEvent {
  readonly sender: PageHandle;
}

/** A request with the mandatory rules in it; its `userSource` is the stored message, or is gone. */
export type SealedAsk = ProviderAsk & { readonly opts: { readonly skills: string } };

/** A turn that is no chat. It registers its own stop with `streams` and ends with its own `done`. */
type MediaTurn = (event: PageEvent, ask: ProviderAsk, streams: StreamRegistry) => unknown;

/** What other areas add to a turn. A turn does without what is missing. */
export interface ProviderAdditions {
  media: { readonly speech: MediaTurn; readonly music: MediaTurn; readonly fal: MediaTurn };
  outsideTools: OutsideTools;
  /** Nothing while the person's memory is switched off. */
  memory(): { readonly seed: string; readonly instruction: string } | null | undefined;
  design: DesignDefault;
  /** Whether the rule to check finished work is switched on. */
  checkOn(): boolean;
}

export interface ProviderPorts extends Partial<ProviderAdditions> {
  readonly power: BusyReport;
  /** Nothing when it refuses; it has then told the window itself. */
  seal(agent: string, event: PageEvent, ask: ProviderAsk, channel: string): SealedAsk | null | undefined;
  createTurnTools(binding: TurnBinding): TurnTools;
  isQuitting(): boolean;
  /** Tests wait less. */
  readonly retryDelays?: readonly number[];
  readonly idleMs?: number;
}
