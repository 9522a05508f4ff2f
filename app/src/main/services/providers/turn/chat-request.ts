// One streamed request of a turn, and what its chunks add up to.
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { postJson } from '../chat-messages.ts';
import {
  errorDetail,
  forEachSseChunk,
  isKeyRefused,
  mergeToolCallDelta,
  providerFetchWithRetry,
  providerHttpError,
  readTextCapped,
  retryNotes,
  type ToolCallSlot,
} from '../provider-net.ts';
import { cutNote } from './cut-note.ts';
import { KeyFailure, type ProviderStreamEvent, type ProviderTurn, TurnFailure } from './provider-turn.ts';

type Chunk = Readonly<Record<string, unknown>>;

/** The window calls a turn quiet when it hears nothing for nine seconds. */
const LIFE_SIGN_MS = 1000;

export interface Reply {
  text: string;
  reasoning: string;
  readonly calls: ToolCallSlot[];
  usage?: unknown;
  /** Why the answer is not whole, in the person's words. */
  cutNote: string | undefined;
}

interface Listener {
  onChunk?(chunk: Chunk, text: string): void;
  /** All chunks that arrived together have been read. */
  onPause?(): void;
}

/** Answers only a successful response; a refusal is thrown in the person's words. */
export async function post(turn: ProviderTurn, url: string, body: object): Promise<Response> {
  const { cfg, idle, signal } = turn;
  idle.reset();
  const hooks = retryNotes(cfg, turn.send, idle.reset, turn.retryDelays);
  const response = await providerFetchWithRetry(fetch, url, { ...postJson(turn.key, body), signal }, hooks);
  if (response.ok) return response;
  const said = await readTextCapped(response).catch(() => '');
  const { status } = response;
  const Failure = isKeyRefused(cfg.name, status) ? KeyFailure : TurnFailure;
  throw new Failure(providerHttpError(cfg.name, status, response, said), status, said);
}

/** A provider may report a failure inside a successful response. */
export function throwIfFailed({ cfg: { name } }: ProviderTurn, { error }: Chunk): void {
  if (!error) return;
  const detail = errorDetail(JSON.stringify({ error })) || t('main.prov.noReason');
  throw new TurnFailure(t('main.prov.failed', { name, detail }));
}

/** Sends the turn's messages. A stream that just stops is a broken connection, never a finished answer. */
export async function requestReply(
  turn: ProviderTurn,
  extra: object = {},
  listener: Listener = {},
): Promise<Reply> {
  const { model, messages } = turn;
  const body = { model, messages, stream: true, stream_options: { include_usage: true }, ...extra };
  const response = await post(turn, turn.apiUrl, body);
  const reply: Reply = { text: '', reasoning: '', calls: [], cutNote: undefined };
  let isFinished = false;
  let signedAt = Date.now();

  /** What the person doesn't read as it comes must not look like silence. */
  function signOfLife(sign: ProviderStreamEvent): void {
    if (Date.now() - signedAt < LIFE_SIGN_MS) return;
    signedAt = Date.now();
    turn.send(sign);
  }

  function read(chunk: Chunk): void {
    throwIfFailed(turn, chunk);
    const choice = recordOf(listOf(chunk.choices)[0]);
    const { content, reasoning_content, reasoning, tool_calls } = recordOf(choice.delta);
    isFinished ||= Boolean(choice.finish_reason);
    reply.cutNote ??= cutNote(turn.cfg.name, choice.finish_reason);
    // Ollama has its own name for it.
    const thought = textOf(reasoning_content) || textOf(reasoning);
    if (thought && !reply.reasoning) turn.send({ type: 'think' });
    if (content && !listener.onChunk) signOfLife({ type: 'phase', phase: 'writing' });
    else if (thought || tool_calls) signOfLife({ type: 'think' });
    reply.reasoning += thought;
    reply.text += textOf(content);
    if (tool_calls) for (const piece of listOf(tool_calls)) mergeToolCallDelta(reply.calls, piece);
    if (chunk.usage) reply.usage = turn.lastUsage = chunk.usage;
    listener.onChunk?.(chunk, textOf(content));
  }

  async function* bytes() {
    for await (const piece of response.body ?? []) {
      yield piece;
      listener.onPause?.();
    }
  }

  const sawEnd = await forEachSseChunk(bytes(), turn.idle.reset, read);
  if (!sawEnd && !isFinished) throw new TurnFailure(t('main.prov.streamBroken', { name: turn.cfg.name }));
  if (reply.cutNote && !reply.text.trim() && reply.calls.length === 0) throw new TurnFailure(reply.cutNote);
  return reply;
}
