/*
 * Answers the model's HTTP requests on loopback without a model. Each request first passes the
 * login double; a message request is then parsed, recorded and turned into a plan, which `answer`
 * writes as one JSON body or as a stream of events. The conversation comes with each request, so a
 * script's progress is read from the tool results in it and not stored here. Requests, usage,
 * cues, seat and logins are shared with the test, which can change them between requests.
 */
import type { ServerResponse } from 'node:http';
import { type LoopbackService, serve } from '../loopback-service.ts';
import { createClaudeLogins } from './claude-login.ts';
import { type Seat, think } from './mind.ts';
import { createPace, type Pace } from './pace.ts';
import { finalAnswerOf, nextCallOf, type ScriptedCall, withEndpoint } from './tool-script.ts';

/** One piece of an answer of the service. */
type Block =
  | { type: 'text'; text: string }
  | { type: 'thinking'; thinking: string; signature: string }
  | { type: 'tool_use'; id: string; name: string; input: unknown };

interface Content {
  readonly type: string;
  readonly text?: string;
  readonly content?: unknown;
}

interface Request {
  readonly model: string;
  readonly stream?: boolean;
  readonly system?: unknown;
  readonly tools?: readonly unknown[];
  readonly messages: readonly { role: string; content: string | readonly Content[] }[];
}

/**
 * `failure` outranks `blocks`. `pauseMs` is the wait after each piece of text, or the one wait
 * before a failure.
 */
interface Plan {
  readonly blocks: readonly Block[];
  readonly pauseMs: number;
  readonly failure?: number;
  readonly cut?: boolean;
}

export interface ClaudeService extends LoopbackService, Pace {
  readonly requests: readonly Request[];
  /** What the next answers say they have cost. */
  readonly usage: typeof USAGE;
  /** Words of a message, and the mark that they stand for: for a message in which no mark may be seen. */
  readonly cues: Map<string, string>;
  readonly seat: Seat;
  /** Whoever comes with a login instead of a key needs one that is good. */
  readonly logins: ReturnType<typeof createClaudeLogins>;
}

const USAGE = {
  input_tokens: 50,
  cache_creation_input_tokens: 0,
  cache_read_input_tokens: 0,
  output_tokens: 20,
};

const userParts = (messages: Request['messages']) =>
  messages
    .filter(({ role }) => role === 'user')
    .flatMap(({ content }): readonly Content[] =>
      typeof content === 'string' ? [{ type: 'text', text: content }] : content,
    );

/**
 * A part without text gives an empty string and is not dropped: `nextScriptedCall` uses one index
 * for the parts and for these texts.
 */
const scriptTexts = (parts: readonly Content[]): string[] => parts.map(({ text = '' }) => text);

/**
 * The tool results behind the newest marked part tell how far its script has come: with the mark
 * at index 0 and two results after it, `made` holds two. Without a mark `asked` is -1 and an empty
 * text is handed on.
 */
function nextScriptedCall(messages: Request['messages']): ScriptedCall | undefined {
  // A message sent in mid-turn comes inside the next result.
  const parts = userParts(messages).flatMap((part): Content[] => {
    // The words become a part of their own behind the result that carried them. So a new script in
    // them starts with no results made, as `slice` begins after that one.
    const text = /sent a new message while you were working:\n(.*)/s.exec(String(part.content))?.[1];
    return text ? [part, { type: 'text', text }] : [part];
  });
  const asked = parts.findLastIndex(
    ({ text }) => text?.includes('@@') && !text.startsWith('<system-reminder>'),
  );
  const made = parts.slice(asked).filter(({ type }) => type === 'tool_result');
  return nextCallOf(scriptTexts(parts)[asked] ?? '', made);
}

/**
 * A loopback double of the model service behind Claude Code. A mark in the newest message chooses the answer:
 * `@@say WORDS`, `@@think`, `@@slow WORDS`, `@@long KB`, `@@cut` (connection lost in mid-answer, each time), `@@fail STATUS`
 * (with `held` behind it, all but the first try wait until the double hurries), `@@tool {"name":"Bash","input":{...}}`,
 * `@@tools [...]` (several in a row); anything else gets a plain greeting.
 */
export async function startClaudeService(greeting = 'Hello from the double.'): Promise<ClaudeService> {
  const requests: Request[] = [];
  const { pause, ...pace } = createPace();
  const usage = { ...USAGE };
  const cues = new Map<string, string>();
  const seat: Seat = {};
  const logins = createClaudeLogins();
  // A chat may outlive this process, and the program drops a call whose id it has heard before.
  let count = Date.now();

  const withCues = (_key: string, value: unknown) => {
    const mark = typeof value === 'string' && [...cues].findLast(([words]) => value.includes(words))?.[1];
    return mark ? `${value}\n${mark}` : value;
  };

  // An empty `say` leaves out the text before the calls. Each call takes a new number, as results
  // are matched to calls by id.
  function calling(call: ScriptedCall, tools: Request['tools']): Plan {
    const { say = 'I will use a tool.', pauseMs = 0, also = [] } = call;
    const calls = [call, ...also].map(({ name, input }): Block => {
      count += 1;
      return { type: 'tool_use', id: `toolu_${count}`, name: withEndpoint(name, tools), input };
    });
    return { blocks: [...(say ? [{ type: 'text' as const, text: say }] : []), ...calls], pauseMs };
  }

  // The order decides: the seat, then a scripted call, then the closing words of a script, then a
  // plain tool result, and only then a mark in the newest message.
  function plan({ messages, tools }: Request): Plan {
    const next = think(seat, { messages, tools }) ?? nextScriptedCall(messages);
    if (typeof next === 'string') return { blocks: [{ type: 'text', text: next }], pauseMs: 0 };
    if (next) return calling(next, tools);
    const last = messages.findLast(({ role }) => role === 'user')?.content ?? '';
    const parts = typeof last === 'string' ? [{ type: 'text', text: last }] : last;
    const result = parts.find(({ type }) => type === 'tool_result') as Content | undefined;
    const say = (text: string): Block => ({ type: 'text', text });
    const final = result && finalAnswerOf(scriptTexts(userParts(messages)));
    if (final) return { blocks: [say(final)], pauseMs: 0 };
    if (result)
      return { blocks: [say(`The tool said: ${JSON.stringify(result.content).slice(0, 200)}`)], pauseMs: 0 };

    // After a broken answer the question and the words that follow it come as one message.
    const texts = parts.flatMap(({ text = '' }) => (text.startsWith('<system-reminder>') ? [] : [text]));
    const text = texts.at(-1) ?? '';
    const [, mark, rest = ''] = /@@(\w+)(?: ([^\n]*))?/.exec(text) ?? [];
    if (mark === 'think') {
      const thinking: Block = { type: 'thinking', thinking: 'Let me think about it.', signature: 'c2ln' };
      return { blocks: [thinking, say('Thought and answered.')], pauseMs: 0 };
    }
    if (mark === 'say') return { blocks: [say(rest)], pauseMs: 0 };
    if (mark === 'slow')
      return {
        blocks: [say('word word word word word end. '.repeat((Number(rest) || 200) / 5))],
        pauseMs: 100,
      };
    if (mark === 'long')
      return { blocks: [say('A line of a long answer.\n'.repeat(Number(rest) * 40))], pauseMs: 0 };
    if (mark === 'cut') return { blocks: [say('An answer that breaks off here.')], pauseMs: 20, cut: true };
    if (mark === 'fail') {
      // This request is already in the list, so a length of 1 means the first one of the service's
      // life.
      const isHeld = rest.endsWith(' held') && requests.length > 1;
      return { blocks: [], pauseMs: isHeld ? 600_000 : 0, failure: Number.parseInt(rest, 10) || 500 };
    }
    if (mark === 'tool') return calling(JSON.parse(rest), tools);
    return { blocks: [say(greeting)], pauseMs: 0 };
  }

  const service = await serve(async (request, response, text) => {
    // Must come first: a request with a refused token is answered here and is not recorded in
    // `requests`.
    if (logins.answer(request, response, text)) return undefined;
    // Has to stand before the general check, which its address passes too.
    if (request.url?.startsWith('/v1/messages/count_tokens'))
      return json(response, 200, { input_tokens: Math.ceil(text.length / 4) });
    if (!request.url?.startsWith('/v1/messages')) {
      return json(response, 404, { type: 'error', error: { type: 'not_found_error', message: 'not here' } });
    }
    const body = JSON.parse(text, withCues) as Request;
    requests.push(body);
    count += 1;
    // Set before any `writeHead`, so failures carry the limits as well.
    for (const [name, value] of Object.entries(logins.limitHeaders(request))) response.setHeader(name, value);
    // A used-up account skips `plan`, so neither seat nor script is asked.
    const next = logins.isUsedUp(request) ? { blocks: [], pauseMs: 0, failure: 429 } : plan(body);
    await answer(response, body, { ...next, usage }, `msg_${count}`, pause);
  });

  return { ...service, requests, usage, cues, seat, logins, ...pace };
}

function json(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}

async function answer(
  response: ServerResponse,
  body: Request,
  plan: Plan & Pick<ClaudeService, 'usage'>,
  id: string,
  pause: (ms: number) => Promise<void>,
): Promise<void> {
  const { blocks, pauseMs, failure, cut, usage } = plan;
  if (failure) {
    await pause(pauseMs);
    return json(response, failure, { type: 'error', error: { type: 'api_error', message: 'made to fail' } });
  }
  const stop = blocks.at(-1)?.type === 'tool_use' ? 'tool_use' : 'end_turn';
  const message = { id, type: 'message', role: 'assistant', model: body.model, stop_sequence: null, usage };
  // Without a stream there is no half answer to send, so the connection closes with nothing
  // written.
  if (!body.stream && cut) return void response.destroy();
  if (!body.stream) return json(response, 200, { ...message, content: blocks, stop_reason: stop });

  response.writeHead(200, { 'content-type': 'text/event-stream', 'request-id': `req_${id}` });
  const send = (type: string, data: object) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
  // The stream opens with an empty message; the blocks fill it, and the stop reason follows in
  // `message_delta`.
  send('message_start', { message: { ...message, content: [], stop_reason: null } });
  for (const [index, block] of blocks.entries()) {
    const delta = (fields: object) => send('content_block_delta', { index, delta: fields });
    if (block.type === 'text') {
      send('content_block_start', { index, content_block: { type: 'text', text: '' } });
      // Line breaks count as characters, and the `u` flag keeps surrogate pairs whole. An empty
      // text matches nothing and gives no piece.
      const pieces = block.text.match(/.{1,24}/gsu) ?? [];
      for (const [at, text] of pieces.entries()) {
        if (response.destroyed) return;
        if (cut && at >= pieces.length / 2) return void response.destroy();
        delta({ type: 'text_delta', text });
        await pause(pauseMs);
      }
    } else if (block.type === 'thinking') {
      send('content_block_start', { index, content_block: { ...block, thinking: '', signature: '' } });
      delta({ type: 'thinking_delta', thinking: block.thinking });
      delta({ type: 'signature_delta', signature: block.signature });
    } else {
      send('content_block_start', { index, content_block: { ...block, input: {} } });
      delta({ type: 'input_json_delta', partial_json: JSON.stringify(block.input) });
    }
    send('content_block_stop', { index });
  }
  send('message_delta', { delta: { stop_reason: stop, stop_sequence: null }, usage });
  send('message_stop', {});
  response.end();
}
