import { isRecord, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { bodyTooBigError } from '../../../core/net.ts';

export const STREAM_LINE_MAX_BYTES = 4 * 1024 * 1024;
/** No round has this many calls: a larger index comes from a broken server. */
const CALLS_MAX = 1024;

export type ByteStream = AsyncIterable<Uint8Array> | Iterable<Uint8Array> | null;

/** Every line of a body, trimmed, the last one also without its line end. An endless line ends the reading. */
export async function forEachLine(
  body: ByteStream,
  onChunk: () => void,
  onLine: (line: string) => void,
): Promise<void> {
  const decoder = new TextDecoder();
  let rest = '';
  for await (const chunk of body ?? []) {
    onChunk();
    const lines = decoder.decode(chunk, { stream: true }).split('\n');
    lines[0] = rest + lines[0];
    rest = lines.pop() ?? '';
    for (const line of lines) if (line) onLine(line.trim());
    if (rest.length > STREAM_LINE_MAX_BYTES) throw bodyTooBigError(STREAM_LINE_MAX_BYTES);
  }
  if (rest) onLine(rest.trim());
}

/** Reads server-sent events; answers whether the end mark came. What the callback throws ends the reading. */
export async function forEachSseChunk(
  body: ByteStream,
  resetIdle: () => void,
  callback: (chunk: Readonly<Record<string, unknown>>) => void,
): Promise<boolean> {
  let sawEnd = false;
  await forEachLine(body, resetIdle, (line) => {
    if (!line.startsWith('data:')) return;
    const data = line.slice('data:'.length).trim();
    if (data === '[DONE]') sawEnd = true;
    else {
      const chunk = parseRecord(data);
      if (chunk) callback(chunk);
    }
  });
  return sawEnd;
}

/** One tool call of a round, as its streamed pieces add up. */
export interface ToolCallSlot {
  /** As the server counts. */
  readonly index?: number | undefined;
  id: string;
  name: string;
  /** The arguments' JSON text. */
  args: string;
  /** Gemini wants it back with the call, unchanged. */
  thoughtSignature: string | null;
}

/** A new id with a name is a new call, also where its index is taken; a piece without one belongs to the latest there. */
export function mergeToolCallDelta(slots: ToolCallSlot[], piece: unknown): void {
  if (!isRecord(piece)) return;
  const call = recordOf(piece.function);
  const [id, name] = [textOf(piece.id), textOf(call.name)];
  // Some servers send no index.
  const next = id || name ? slots.length : slots.at(-1)?.index;
  const index = Number.isInteger(piece.index) ? Number(piece.index) : (next ?? 0);
  let slot = slots.findLast((known) => known.index === index);
  if (!slot || (id && name && slot.id && slot.id !== id)) {
    if (index < 0 || index >= CALLS_MAX || slots.length >= CALLS_MAX) return;
    slot = { index, id: '', name: '', args: '', thoughtSignature: null };
    slots.push(slot);
  }
  slot.id = id || slot.id;
  slot.name = name || slot.name;
  slot.args += textOf(call.arguments);
  const signature = recordOf(recordOf(piece.extra_content).google).thought_signature;
  if (typeof signature === 'string') slot.thoughtSignature = signature;
}
