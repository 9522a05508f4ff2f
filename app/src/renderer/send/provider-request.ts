/*
 * Turns a prepared turn into one request to the main process, by the subscription or by key as the
 * turn itself says. The question is read from the chat at its index, so it must be recorded there
 * before `askModel` is called. Both roads send the earlier conversation along, but shape it
 * differently: by key an unanswered last question moves out of the history into the prompt, while
 * the subscription gets its thread and the history side by side. Nothing is returned or awaited.
 */
import type { SentEntry } from '../../shared/channels/providers.ts';
import { normalizeOllamaServer } from '../../shared/ollama-url.ts';
import { readStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { contentOf } from '../chats/provider-history.ts';
import { codexCfg } from '../composer/defaults.ts';
import { getAgentLevel } from '../composer/provider-settings.ts';
import { AGENT_PROVIDER } from '../state/agents.ts';
import { fileSwitchOn } from '../state/file-switches.ts';
import type { PendingClaude } from '../state/turns.ts';
import { type Attachment, type Chat, xInst } from '../state/windows.ts';

/**
 * `earlier` must not hold the question at `index`: both roads send that one as the prompt, and the
 * model would read it twice.
 */
interface OutgoingTurn {
  readonly id: string;
  readonly agent: string;
  readonly turn: PendingClaude;
  readonly chat: Chat;
  /** The question's place in the chat. */
  readonly index: number;
  /** What the model already knows of the chat. */
  readonly earlier: readonly SentEntry[];
  /**
   * An empty string means that no model was chosen; the option is then left out of the request.
   */
  readonly model: string;
}

/** The request leaves; its answer comes as events. */
export function askModel(out: OutgoingTurn): void {
  // The road was fixed when the turn was made. A switch of the login during the preparation does
  // not change it.
  if (out.turn.viaCodexEngine) askSubscription(out);
  else askByKey(out);
}

function askByKey({ id, agent, turn, chat, index, earlier, model }: OutgoingTurn): void {
  const { instanceId, brainState, userSource } = turn;
  const question = chat.messages[index];
  // Looks at the last entry alone. With a history ending in the user's 'one' and the new question
  // 'two', the prompt becomes 'one', an empty line, 'two', and the history loses that last entry.
  const unanswered = earlier.at(-1)?.role === 'user' ? earlier.at(-1) : undefined;
  // The history entry has no files, so the message is looked up by its id. The check of `cid`
  // keeps a message without an id from matching when nothing is unanswered and both sides are
  // undefined.
  const before = chat.messages.find(({ cid }) => cid && cid === unanswered?.messageRef);
  // The pictures of the unanswered question go with its words, before those of the new one.
  const files = [...(before?.attachments ?? []), ...(question?.attachments ?? [])] as readonly Attachment[];
  sundrel().providerAsk({
    id,
    providerId: AGENT_PROVIDER[agent] ?? agent,
    // Some services refuse two questions in a row.
    prompt: [unanswered?.content, question && contentOf(question)].filter(Boolean).join('\n\n'),
    instanceId,
    chatId: chat.id,
    history: unanswered ? earlier.slice(0, -1) : earlier,
    attachments: files.filter(({ kind }) => kind === 'image'),
    opts: {
      ...(model && { model }),
      webSearch: Boolean(xInst(instanceId).cfg?.webSearch),
      level: getAgentLevel(agent),
      readFs: fileSwitchOn(agent, 'read'),
      writeFs: fileSwitchOn(agent, 'write'),
      ...(agent === 'ollama' && { serverUrl: normalizeOllamaServer(readStored('ollama:server')) }),
      userSource,
      brainState,
    },
  });
}

/** GPT by subscription runs on the Codex engine, which keeps the conversation in its thread. */
function askSubscription({ id, turn, chat, index, earlier, model }: OutgoingTurn): void {
  const { instanceId, brainState, userSource } = turn;
  // The defaults let a message without text, quotes or files, or an index without a message, still
  // give a valid prompt.
  const { text = '', quotes = [], attachments = [] } = chat.messages[index] ?? {};
  // The attachments go in full in the options, while the prompt leaves out those of kind 'text'.
  // Without that filter their content would reach the model twice.
  sundrel().askSub({
    id,
    agent: 'gpt',
    // The engine adds attached texts itself.
    prompt: contentOf({
      role: 'user',
      text,
      quotes,
      attachments: attachments.filter(({ kind }) => kind !== 'text'),
    }),
    opts: {
      threadId: chat.threadId ?? null,
      ...(model && { model }),
      // Its windows have no access level of their own.
      sandbox: codexCfg.sandbox,
      instanceId,
      chatId: chat.id,
      attachments,
      history: earlier.map(({ role, content }) => ({
        role: role === 'user' ? 'user' : 'bot',
        text: content,
      })),
      userSource,
      brainState,
    },
  });
}
