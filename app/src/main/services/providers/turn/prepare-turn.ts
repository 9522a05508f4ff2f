// From a sealed request to a turn that can go: key, model, pictures, file mode, conversation. A refusal is thrown.
import { OLLAMA_CHAT_PATH, OLLAMA_SERVER_DEFAULT, ollamaBaseUrl } from '../../../../shared/ollama-url.ts';
import { providerAgent } from '../../../../shared/provider-agent.ts';
import { textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { migrateLevel, providerAccessFor } from '../../access/access-levels.ts';
import { getPolicy } from '../../access/perm-policy.ts';
import { chatProject } from '../../chats/chat-project.ts';
import { answerChat } from '../../engines/answer-evidence.ts';
import { outsideReadable } from '../../engines/claude-cage.ts';
import { withTakenBack } from '../../evidence/reads/taken-back.ts';
import { carryInto } from '../../evidence/steps/answer-advice.ts';
import { enabledRoots, settleProjects } from '../../files/index.ts';
import { contentWith, joinNeighbours, type Message } from '../chat-messages.ts';
import type { Capabilities, FileMode, ProviderRecord } from '../contract.ts';
import { ollamaAddress } from '../ollama-service.ts';
import { loadProviderKey } from '../provider-keys.ts';
import { resolveProviderModel } from '../provider-model-choice.ts';
import { newBill } from '../provider-net.ts';
import type { ProviderPorts, SealedAsk } from '../provider-ports.ts';
import { askIid } from '../stream-registry.ts';
import { KeyFailure, type ProviderTurn, TurnFailure } from './provider-turn.ts';
import { checkImageAttachments, readAttachedImages, restoreImageHistory } from './provider-turn-prep.ts';
import { buildSystem } from './system-text.ts';

/** The key of a request to this provider, or the words for why none can be made. */
export function requireKey(providerId: string, { name, local, apiUrl }: ProviderRecord): string {
  // A local provider returns before the address and key checks: it needs neither, and '' stands
  // for no key.
  if (local) return '';
  const isAssistant = providerId === 'varnolt';
  // The address is checked before the key, so a provider with neither is told about its address
  // first.
  if (!apiUrl) throw new TurnFailure(t(isAssistant ? 'main.varnolt.unset' : 'main.prov.badHost', { name }));
  const key = loadProviderKey(providerId);
  // The assistant asks for a sign-in with a plain TurnFailure; for the others a KeyFailure makes
  // runProviderChat add `connect` to the error event.
  if (!key && isAssistant) throw new TurnFailure(t('main.varnolt.signIn'));
  if (!key) throw new KeyFailure(t('main.prov.noKey', { name }));
  // No header could carry it, and the platform's own complaint would quote it.
  if (/[^\x20-\x7e]/.test(key)) throw new KeyFailure(t('main.prov.badKeyText', { name }));
  return key;
}

/**
 * Narrows what the turn may do with files, strictest test first. Reading switched off, no enabled
 * root or a model without tools gives 'none', whatever the level says. A 'fallback' model never
 * reaches the write test. Writing needs the provider, the `writeFs` option and the access level to
 * agree; if one of them says no, the mode is 'read'.
 */
function fileModeOf({ write }: ProviderRecord, { tools }: Capabilities, opts: SealedAsk['opts']): FileMode {
  if (opts.readFs === false || enabledRoots().length === 0 || !tools) return 'none';
  if (tools === 'fallback') return 'fallback';
  return write && opts.writeFs !== false && providerAccessFor(migrateLevel(opts.level)).write
    ? 'write'
    : 'read';
}

export async function prepareTurn(
  ports: ProviderPorts,
  ask: SealedAsk,
  begun: Pick<ProviderTurn, 'cfg' | 'key' | 'page' | 'signal' | 'idle' | 'send'>,
): Promise<ProviderTurn> {
  const { id, providerId, opts } = ask;
  const { cfg } = begun;
  const choice = await resolveProviderModel(cfg, fetch, opts);
  await settleProjects();
  // Both awaits above can outlast a Stop, so the signal is checked here, before pictures are read.
  // Nothing below awaits, so one check is enough.
  begun.signal.throwIfAborted();
  if (!choice.ok) throw new TurnFailure(choice.error);

  const { model, capabilities } = choice;
  const chat = { agent: providerAgent(providerId), chatId: textOf(ask.chatId) };
  const mode = fileModeOf(cfg, capabilities, opts);
  // What the picture helpers need to know about the receiving model. Unknown vision counts as
  // none, and commands need both write mode and a user source.
  const seer = {
    ...cfg,
    vision: capabilities.vision ?? false,
    hasCommands: mode === 'write' && Boolean(opts.userSource),
  };
  const images = readAttachedImages(checkImageAttachments(seer, ask.attachments), chat, seer);
  const history = restoreImageHistory(ask.history, seer, chat, images);

  // False for a hosted provider, which makes `apiUrl` come from the record and leaves
  // `loopbackDefault` undefined. For a local one that flag tells whether the server is the default
  // one.
  const server = cfg.local && ollamaAddress(ollamaBaseUrl(opts.serverUrl), '');
  const isFullAccess = migrateLevel(opts.level) === 'full';
  const turn: ProviderTurn = {
    ...{ ...begun, ...chat, id, providerId, model, capabilities, isFullAccess },
    apiUrl: server ? server + OLLAMA_CHAT_PATH : textOf(cfg.apiUrl),
    loopbackDefault: server ? server === OLLAMA_SERVER_DEFAULT : undefined,
    instanceId: askIid(ask) ?? '',
    prompt: textOf(ask.prompt),
    userSource: opts.userSource as ProviderTurn['userSource'],
    project: chatProject(chat.agent, chat.chatId),
    mode,
    readAnywhere: isFullAccess && getPolicy(chat.agent) === 'auto' ? outsideReadable : undefined,
    retryDelays: ports.retryDelays,
    messages: [],
    bill: newBill(),
  };
  // Only the text sent to the model gets these additions; `turn.prompt` keeps the person's words
  // as they came.
  const told = withTakenBack(chat.chatId, carryInto(answerChat(chat.agent, chat.chatId).chat, turn.prompt));
  const question = contentWith(told, images);
  const said: Message[] = [...history, { role: 'user', content: question }];
  // Filled after the turn exists, because buildSystem reads the turn. The system text must stay at
  // index 0: provider-chat.ts replaces that entry when a turn loses its file tools.
  turn.messages.push(
    { role: 'system', content: buildSystem(ports, turn, opts, turn.mode) },
    // Perplexity refuses a question that follows one without an answer.
    ...(providerId === 'perplexity' ? joinNeighbours(said) : said),
  );
  return turn;
}
