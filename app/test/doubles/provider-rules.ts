// What the real providers refuse with 400, and a careless client would get wrong.
import { listOf, recordOf } from '../../src/shared/values.ts';
import { faultOfTools } from './provider-schemas.ts';

type Body = Readonly<Record<string, unknown>>;

export const reasoningOf = (callId: string): string => `I think before ${callId}.`;
export const signatureOf = (callId: string): string => `signature-of-${callId}`;

/** In a text of the conversation, or in the bytes of a picture, it gets every request refused. */
export const REFUSED_MARK = '@@refused';

/**
 * Goes through values at any depth but not through the names of fields. Numbers, booleans and null
 * give nothing.
 */
function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value ? Object.values(value).flatMap(textsIn) : [];
}

/**
 * The text must be a data address from its start to its end; one quoted inside a sentence does not
 * count as a picture.
 */
const pictureIn = (text: string) => /^data:([^;,]+);base64,(.*)$/s.exec(text);

/** What no service takes, whatever its protocol. */
function faultOfContent(provider: string, body: Body): string | undefined {
  for (const text of textsIn(body)) {
    // With the u flag a proper pair is one character and does not match, so an emoji passes and
    // only half of one is refused.
    if (/[\uD800-\uDFFF]/u.test(text)) return 'The body is not valid JSON: unpaired surrogate.';
    const [, type = '', bytes = ''] = pictureIn(text) ?? [];
    if (provider === 'grok' && type && !/^image\/(png|jpeg)$/.test(type))
      return `Unsupported image: ${type}.`;
    // The mark is hidden by base64, so the bytes are decoded first. A text that is no picture
    // leaves them empty and passes.
    if (Buffer.from(bytes, 'base64').includes(REFUSED_MARK)) return 'You uploaded an unsupported image.';
  }
  // Outside pictures the mark counts only in what the user role says; in a tool's result it passes
  // here.
  const said = listOf(body.messages ?? body.input ?? body.contents).map(recordOf);
  return said.some(
    ({ role, content, parts }) =>
      role === 'user' &&
      textsIn(content ?? parts)
        .join()
        .includes(REFUSED_MARK),
  )
    ? 'Invalid prompt: it was flagged by our usage policy.'
    : undefined;
}

/** Why a chat request is refused; nothing when it is in order. */
export function faultOfChat(provider: string, body: Body): string | undefined {
  const hasTools = listOf(body.tools).length > 0;
  const general = faultOfContent(provider, body) ?? faultOfTools(provider, listOf(body.tools));
  if (general) return general;
  // With tools the effort must be given as none; leaving it out is refused, too. The named model
  // is refused with tools at any effort.
  if (provider === 'openai' && hasTools && (body.reasoning_effort !== 'none' || body.model === 'gpt-6-astra'))
    return `Function tools with reasoning_effort are not supported for ${body.model} in /v1/chat/completions.`;
  if (provider !== 'openai' && 'reasoning_effort' in body) return 'Unknown parameter: reasoning_effort.';
  const roles = listOf(body.messages).map((message) => recordOf(message).role);
  if (provider === 'perplexity' && roles.some((role, at) => role === roles[at - 1]))
    return 'After the system message, user messages must alternate with assistant messages.';
  if (provider === 'perplexity' && hasTools) return 'Tool calling is not supported for this model.';
  if (provider === 'ollama' && hasTools && String(body.model).startsWith('gemma'))
    return `registry.ollama.ai/library/${body.model} does not support tools`;

  // The ids of calls still waiting for a result. Results must come in the order of the calls:
  // after calls a and b, a result for b first is refused, and so is a result when nothing waits.
  let open: unknown[] = [];
  // The added end is no tool message, so calls left open by the last real message are noticed as
  // well.
  for (const message of [...listOf(body.messages).map(recordOf), { role: 'end' } as Body]) {
    if (message.role === 'tool') {
      if (open.shift() !== message.tool_call_id) return 'A tool message must answer a preceding tool call.';
      if (!message.content) return 'A tool message must not be empty.';
      continue;
    }
    if (open.length > 0) return `The tool call ${open[0]} has no result.`;
    const calls = listOf(message.tool_calls).map(recordOf);
    open = calls.map(({ id }) => id);
    // Steps without calls skip these checks, so a missing signature or reasoning matters only
    // where a tool was called.
    const fault = calls[0] && faultOfStep(provider, message, calls);
    if (fault) return fault;
    // An array of parts is an object to typeof, and so is null; a text or a missing content
    // passes.
    if (provider === 'deepseek' && typeof message.content === 'object')
      return 'unknown variant `image_url`, expected `text`';
  }
  return undefined;
}

function faultOfStep(provider: string, step: Body, calls: readonly Body[]): string | undefined {
  // What must come back is computed from the first call's id, just as streamChat made it, so
  // nothing has to be remembered between requests.
  const first = String(calls[0]?.id);
  const signature = recordOf(recordOf(calls[0]?.extra_content).google).thought_signature;
  if (provider === 'deepseek' && step.reasoning_content !== reasoningOf(first))
    return 'The `reasoning_content` in the thinking mode must be passed back to the API.';
  if (provider !== 'deepseek' && 'reasoning_content' in step) return 'Unknown parameter: reasoning_content.';
  if (provider === 'gemini' && signature !== signatureOf(first))
    return 'Function call is missing a thought_signature.';
  try {
    for (const call of calls) JSON.parse(String(recordOf(call.function).arguments));
  } catch {
    return 'The arguments of a tool call are not valid JSON.';
  }
  return undefined;
}

/** Why a request in the Responses protocol is refused. */
export function faultOfResponses(provider: string, body: Body): string | undefined {
  const input = listOf(body.input).map(recordOf);
  // Only functions have their schemas checked; a provider's built-in tools pass by.
  const functions = listOf(body.tools).filter((tool) => recordOf(tool).type === 'function');
  const general = faultOfContent(provider, body) ?? faultOfTools(provider, functions);
  if (general) return general;
  if (provider === 'perplexity' && input.some(({ type }) => !type)) return 'An input item must have a type.';
  // Compares the two lists of ids as text. Calls a,b need outputs a,b: a missing, surplus or
  // swapped one makes them differ. Where the items stand among the others is not compared.
  const idsOf = (kind: string) =>
    input.flatMap(({ type, call_id }) => (type === kind ? [call_id] : [])).join();
  if (idsOf('function_call') !== idsOf('function_call_output')) return 'A function call has no output.';
  // This protocol has a tool's name beside its type, while the chat protocol wraps it in function.
  if (listOf(body.tools).some((tool) => 'function' in recordOf(tool))) return 'A function tool must be flat.';
  return 'reasoning_effort' in body ? 'Unknown parameter: reasoning_effort.' : undefined;
}
