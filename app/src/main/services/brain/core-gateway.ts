// The only place where the mandatory rules enter a prompt. A window sends choices, never a text.
import { assemblePrompt, CORE_SECTION_TITLE } from '../../../brain/assemble.ts';
import type { Brain } from '../../../brain/brain-types.ts';
import { normalizeDisabled } from '../../../brain/core-identity.ts';
import { agentIds as agentIdsOf, loadAndValidate } from '../../../brain/loader.ts';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { deepFreezeExactJson } from '../../../control-core/records/inert-record.ts';
import type { BrainState } from '../../../shared/brain-state.ts';
import { messageOf } from '../../../shared/errors.ts';
import { listOf, recordOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { readJournalSync } from '../chats/chat-store/index.ts';
import { journalUserSourceOf } from '../outbox/intake/message-source.ts';
import { userSource as checkedSource } from '../tasks/contract/task-contract.ts';
import type { UserSource } from '../tasks/contract/task-source.ts';

const REASON_CHARS = 500;
const MAX_IDS = 512;

class CoreGatewayError extends Error {
  override readonly name = 'CoreGatewayError';
}

interface GatewayDeps {
  /** Nothing while the person's memory is switched off. */
  memory?(): { readonly seed: string; readonly instruction: string } | undefined;
}

interface TurnPayload {
  readonly id: string;
  readonly chatId?: unknown;
  readonly opts: {
    readonly chatId?: unknown;
    readonly instanceId?: unknown;
    readonly brainState?: unknown;
    readonly userSource?: unknown;
    readonly skills?: string | undefined;
  };
}

let deps: GatewayDeps = {};
let loaded: { readonly brain: Brain; readonly digest: string } | undefined;

export function configure(given: GatewayDeps): void {
  deps = given;
}

/** The digest of a core that holds what every prompt relies on. */
function inspectCore({ core }: Brain): string {
  if (core.schemaVersion !== '2') throw new CoreGatewayError('Unsupported Core schema version.');
  if (core.items.length === 0) throw new CoreGatewayError('Core registry is empty.');
  if (!core.items.some(({ metadata }) => metadata?.type === 'protected'))
    throw new CoreGatewayError('Core registry has no protected rules.');
  for (const { id, metadata = {} } of core.items) {
    if (metadata.source !== 'CORE-REGISTRY')
      throw new CoreGatewayError(`Core rule has a non-canonical source: ${id}`);
    if (metadata.type === 'protected' && !(metadata.lock && metadata.enabledByDefault))
      throw new CoreGatewayError(`Protected Core rule is not locked: ${id}`);
  }
  return sha256Hex(JSON.stringify(core));
}

/** Read once and frozen; a load that failed is tried again. */
export function getBrain(): Brain {
  if (!loaded) {
    const brain = loadAndValidate();
    loaded = { digest: inspectCore(brain), brain: deepFreezeExactJson(brain) };
  }
  if (inspectCore(loaded.brain) !== loaded.digest)
    throw new CoreGatewayError('Core registry integrity check failed.');
  return loaded.brain;
}

export const agentIds = (): string[] => agentIdsOf(getBrain());

export function sanitizeState(state: unknown): BrainState {
  const given = recordOf(state);
  const agents = agentIds();
  const ids = (list: unknown) =>
    listOf(list)
      .filter((id) => typeof id === 'string')
      .slice(0, MAX_IDS);
  const texts = (map: unknown): Record<string, string> =>
    Object.fromEntries(
      agents.map((id) => [id, recordOf(map)[id]]).filter(([, text]) => typeof text === 'string'),
    );
  return {
    coreDisabled: ids(given.coreDisabled),
    enabledProfiles: ids(given.enabledProfiles),
    disabledSkills: ids(given.disabledSkills),
    personal: texts(given.personal),
    baseRules: texts(given.baseRules),
  };
}

/** Builds the core section a second time, apart from the assembly, and demands that the prompt opens with it. */
export function assertDelivery(prompt: string, { core }: Brain, state: BrainState): void {
  const off = new Set(normalizeDisabled(core.items, state.coreDisabled));
  let section = CORE_SECTION_TITLE;
  for (const rule of core.items)
    if (rule.metadata?.type === 'protected' || !off.has(rule.id)) section += `\n- [${rule.id}] ${rule.body}`;
  if (prompt !== section && !prompt.startsWith(`${section}\n\n`))
    throw new CoreGatewayError('Mandatory Core layer is missing, incomplete or out of order.');
}

export function assemble(agent: string, selections: unknown, withMemory = true): string {
  const brain = getBrain();
  if (!agentIdsOf(brain).includes(agent)) throw new CoreGatewayError(`Unknown brain agent: ${agent}`);
  const state = sanitizeState(selections);
  const prompt = assemblePrompt(agent, brain, state);
  assertDelivery(prompt, brain, state);
  const { seed, instruction } = (withMemory && deps.memory?.()) || {};
  return [prompt, instruction, seed && `# User memory\n${seed}`].filter(Boolean).join('\n\n');
}

/** The stored question that a window names, when it stands in that chat once and in exactly these words. */
function storedSource(agent: string, claimed: UserSource): UserSource | undefined {
  const { messageRef, conversationRef, text } = claimed;
  const journal = orElse(() => readJournalSync(agent, conversationRef), undefined);
  const [message, second] = journal?.messages.filter(({ cid }) => cid === messageRef) ?? [];
  if (second || message?.role !== 'user' || message.text !== text) return undefined;
  return journalUserSourceOf(conversationRef, { ...message, cid: messageRef, text });
}

function assertOneConversation({ chatId, opts }: TurnPayload): void {
  const named = [chatId, opts.chatId, recordOf(opts.userSource).conversationRef].filter(Boolean);
  if (new Set(named).size > 1) throw new CoreGatewayError('User source belongs to another conversation.');
}

/**
 * A copy of the payload with the rules in its options; without them no turn starts and the window is told.
 * A source of the person's words is believed only when the queue or the chat's journal vouches for it.
 */
export function sealPayload<Payload extends TurnPayload>(
  agent: string,
  event: { readonly sender: PageHandle; readonly __outbox?: true },
  payload: Payload,
  channel: string,
  { withMemory = true } = {},
): (Payload & { readonly opts: { readonly skills: string } }) | undefined {
  try {
    const { opts } = payload;
    const claimed = opts.userSource == null ? undefined : checkedSource(opts.userSource);
    const skills = assemble(agent, opts.brainState, withMemory);
    assertOneConversation(payload);
    const stored = claimed && !event.__outbox ? storedSource(agent, claimed) : undefined;
    const userSource = event.__outbox ? claimed : stored && checkedSource(stored);
    return { ...payload, opts: { ...opts, userSource, skills } };
  } catch (error) {
    const reason = redactSecrets(messageOf(error)).slice(0, REASON_CHARS);
    if (!event.sender.isDestroyed()) {
      event.sender.send(channel, {
        id: payload.id,
        type: 'error',
        text: t('main.brain.requiredUnavailable', { reason }),
        // A queued message has no bubble yet that the reason could stand in.
        instanceId: payload.opts.instanceId,
      });
      event.sender.send(channel, { id: payload.id, type: 'done' });
    }
    return undefined;
  }
}
