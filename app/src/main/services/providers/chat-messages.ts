// A conversation in the form of OpenAI's chat protocol, which all these providers speak.
import { wholeCharacters } from '../../core/text.ts';
import type { ToolCallSlot } from './provider-net.ts';

export type ContentPart =
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'image_url'; readonly image_url: { readonly url: string } };

interface ToolCall {
  readonly id: string;
  readonly type: 'function';
  readonly function: { readonly name: string; readonly arguments: string };
  readonly extra_content?: { readonly google: { readonly thought_signature: string } };
}

export interface Message {
  readonly role: 'system' | 'user' | 'assistant' | 'tool';
  readonly content: string | readonly ContentPart[];
  readonly tool_calls?: readonly ToolCall[];
  readonly tool_call_id?: string;
  readonly reasoning_content?: string;
}

export interface ReadImage {
  readonly mime: string;
  readonly dataBase64: string;
  /** Where its file lies, for a model that has commands. */
  readonly note?: string;
}

/** What a picture weighs, in characters of text: its bytes are not what a model counts. */
const IMAGE_CHARS = 2000;
/** Cautious: Cyrillic and Armenian texts take far more tokens than English ones. */
const CHARS_PER_TOKEN = 1.4;

export function contentWith(text: string, images: readonly ReadImage[]): Message['content'] {
  const parts = images.map(
    ({ mime, dataBase64 }): ContentPart => ({
      type: 'image_url',
      image_url: { url: `data:${mime};base64,${dataBase64}` },
    }),
  );
  const told = [...images.flatMap(({ note }) => note ?? []), text].join('\n\n');
  return parts.length > 0 ? [{ type: 'text', text: told }, ...parts] : text;
}

const partsOf = (content: Message['content']): readonly ContentPart[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : content;

/** What somebody said in several messages without an answer between them, as one. */
export function joinNeighbours(messages: readonly Message[]): Message[] {
  const joined: Message[] = [];
  for (const message of messages) {
    const before = joined.at(-1)?.role === message.role ? joined.pop() : undefined;
    const [first, second] = [before?.content, message.content];
    if (first === undefined) joined.push(message);
    else if (typeof first === 'string' && typeof second === 'string')
      joined.push({ ...message, content: `${first}\n\n${second}` });
    else joined.push({ ...message, content: [...partsOf(first), ...partsOf(second)] });
  }
  return joined;
}

export const toolCallOf = ({ id, name, args, thoughtSignature }: ToolCallSlot): ToolCall => ({
  id,
  type: 'function',
  function: { name, arguments: args },
  ...(thoughtSignature !== null && { extra_content: { google: { thought_signature: thoughtSignature } } }),
});

const sum = (sizes: readonly number[]): number => sizes.reduce((total, size) => total + size, 0);

function charsOf({ content, reasoning_content = '', tool_calls = [] }: Message): number {
  const said =
    typeof content === 'string'
      ? content.length
      : sum(content.map((part) => (part.type === 'text' ? part.text.length : IMAGE_CHARS)));
  return (
    said + reasoning_content.length + sum(tool_calls.map((call) => JSON.stringify(call.function).length))
  );
}

export const messageChars = (messages: readonly Message[]): number => sum(messages.map(charsOf));

export const estimateUsedTokens = (messages: readonly Message[], charsPerToken?: number): number =>
  Math.ceil(messageChars(messages) / (charsPerToken || CHARS_PER_TOKEN));

/** A message's content as the Responses protocol takes it. */
export const responsesContent = (content: Message['content']) =>
  typeof content === 'string'
    ? content
    : content.flatMap((part): object[] => {
        if (part.type === 'text') return [{ type: 'input_text', text: part.text }];
        return part.image_url.url ? [{ type: 'input_image', image_url: part.image_url.url }] : [];
      });

/** A request that carries a key follows no redirect. */
export const postJson = (key: string, body: object, keyHeader?: string): RequestInit => ({
  method: 'POST',
  headers: {
    'Content-Type': 'application/json',
    ...(key && (keyHeader ? { [keyHeader]: key } : { Authorization: `Bearer ${key}` })),
  },
  body: JSON.stringify(body, (_key, value) => (typeof value === 'string' ? wholeCharacters(value) : value)),
  redirect: 'manual',
});
