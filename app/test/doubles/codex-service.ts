/*
 * Answers model requests over loopback with server-sent events that a scripted plan chooses. Each
 * POST is parsed, kept in `requests`, and turned by `plan` into a list of items or a failure
 * status, which `answer` streams piece by piece. The plan is worked out from the whole input that
 * the request carries, while the seat, the usage record and the id counter live as long as the
 * service and are shared by its answers.
 */
import type { ServerResponse } from 'node:http';
import { type LoopbackService, serve } from '../loopback-service.ts';
import { type Seat, think } from './mind.ts';
import { createPace, type Pace } from './pace.ts';
import { finalAnswerOf, nextCallOf, type ScriptedCall, withEndpoint } from './tool-script.ts';

interface Entry {
  readonly type: string;
  readonly role?: string;
  readonly content?: readonly { readonly text?: string; readonly encrypted_content?: string }[];
  readonly output?: unknown;
}

interface Request {
  readonly model: string;
  readonly input: readonly Entry[];
  readonly tools?: readonly unknown[];
}

type Item = Readonly<Record<string, unknown>> & { readonly type: string; readonly id: string };

export interface CodexService extends LoopbackService, Pace {
  readonly requests: readonly Request[];
  /** What the next answers say they have cost. */
  readonly usage: typeof USAGE;
  readonly seat: Seat;
}

const USAGE = {
  input_tokens: 50,
  input_tokens_details: { cached_tokens: 10 },
  output_tokens: 20,
  output_tokens_details: { reasoning_tokens: 0 },
  total_tokens: 70,
};

/** The last mark in the person's newest message chooses the answer. */
const markOf = (text: string) => [...text.matchAll(/@@(\w+)(?: ([^\n]*))?/g)].at(-1) ?? [];

const wordsOf = (entry: Entry | undefined) =>
  (entry?.content ?? []).map((part) => part.text ?? part.encrypted_content ?? '').join('\n');

/** The person's message, or a sub-agent's task: only the service can read that one. */
const isAsked = ({ role, content = [] }: Entry) =>
  role === 'user' || content.some((part) => part.encrypted_content);

/**
 * The script belongs to the newest asked entry that holds a mark, so a later message without one
 * does not end it. Without such an entry the index is -1, `input[-1]` is undefined and the words
 * are empty.
 */
function nextScriptedCall(input: readonly Entry[]): ScriptedCall | undefined {
  const asked = input.findLastIndex((entry) => isAsked(entry) && wordsOf(entry).includes('@@'));
  const made = input.slice(asked).filter(({ type }) => type.endsWith('call_output'));
  return nextCallOf(wordsOf(input[asked]), made);
}

/**
 * A loopback double of the model service behind the Codex server. Marks: `@@think`, `@@slow WORDS`, `@@fail STATUS`,
 * `@@tool {"name":"exec_command","input":{...}}`, `@@tools [...]` (several in a row), `@@say words`;
 * anything else gets a plain greeting.
 */
export async function startCodexService(greeting = 'Hello from the double.'): Promise<CodexService> {
  const requests: Request[] = [];
  // `pause` stays inside for the stream, while the rest of the pace goes out with the service.
  const { pause, ...pace } = createPace();
  // The copy is shallow: a top-level count can be changed for this service alone, but the nested
  // details are still shared with `USAGE`. The same object is sent in each completed answer, so a
  // change shows from the next one on.
  const usage = { ...USAGE };
  const seat: Seat = {};
  // A chat may outlive this process, and the program drops a call whose id it has heard before.
  let count = Date.now();
  // One counter serves every kind, so a number is not used twice: after `msg_1001` comes
  // `fc_1002`, then `call_1003`.
  const id = (kind: string) => {
    count += 1;
    return `${kind}_${count}`;
  };
  const message = (text: string): Item => ({
    type: 'message',
    role: 'assistant',
    id: id('msg'),
    content: [{ type: 'output_text', text }],
  });

  // One answer can hold several calls: the call itself first, then those in `also`. An empty `say`
  // leaves out the message before them, while a missing one gets the default words.
  function calling(call: ScriptedCall) {
    const { say = 'I will use a tool.', pauseMs = 0, also = [] } = call;
    const calls = [call, ...also].map(({ name, input, namespace }): Item => {
      // `exec` gets its input as it stands; other tools get it as JSON text under `arguments`.
      const form =
        name === 'exec'
          ? { type: 'custom_tool_call', input }
          : { type: 'function_call', arguments: JSON.stringify(input) };
      // An empty namespace spreads to nothing, so the field is then absent and not blank.
      return { id: id('fc'), call_id: id('call'), name, ...(namespace && { namespace }), ...form };
    });
    return { items: [...(say ? [message(say)] : []), ...calls], pauseMs };
  }

  // The first source with something to say wins: the seat, the script, a final answer, an echo of
  // the last tool result, the mark, and at last the greeting.
  function plan({ input, tools }: Request): { items: Item[]; pauseMs?: number; failure?: number } {
    const next = think(seat, { input, tools }) ?? nextScriptedCall(input);
    if (typeof next === 'string') return { items: [{ ...message(next), phase: 'final_answer' }] };
    if (next) return calling({ ...next, namespace: withEndpoint(next.namespace ?? '', [tools, input]) });
    const asked = input.findLastIndex(isAsked);
    const result = input.slice(asked + 1).findLast(({ type }) => type.endsWith('call_output'));
    const final = result && finalAnswerOf([wordsOf(input[asked])]);
    if (final) return { items: [{ ...message(final), phase: 'final_answer' }] };
    if (result) return { items: [message(`The tool said: ${JSON.stringify(result.output).slice(0, 200)}`)] };
    const text = wordsOf(input[asked]);
    const [, mark, rest = ''] = markOf(text);
    if (mark === 'think') {
      const summary = [{ type: 'summary_text', text: '**Looking around**' }];
      return { items: [{ type: 'reasoning', id: id('rs'), summary }, message('Thought and answered.')] };
    }
    if (mark === 'slow')
      return {
        items: [message('word word word word word end. '.repeat((Number(rest) || 200) / 5))],
        pauseMs: 50,
      };
    if (mark === 'fail') return { items: [], failure: Number(rest) || 500 };
    if (mark === 'say') return { items: [message(rest)] };
    if (mark === 'tool') return calling(JSON.parse(rest));
    return { items: [message(greeting)] };
  }

  const service = await serve(async (request, response, text) => {
    if (request.method !== 'POST' || !request.url?.endsWith('/responses'))
      return void response.writeHead(404).end('{}');
    const body = JSON.parse(text) as Request;
    // Noted before the plan is made, so requests that are made to fail are found in the list too.
    requests.push(body);
    const { items, pauseMs = 0, failure } = plan(body);
    if (failure) {
      const error = { message: 'made to fail', type: 'server_error' };
      return void response
        .writeHead(failure, { 'content-type': 'application/json' })
        .end(JSON.stringify({ error }));
    }
    await answer(response, { id: id('resp'), usage }, items, () => pause(pauseMs));
  });

  return { ...service, requests, usage, seat, ...pace };
}

/**
 * A message is announced empty, filled by deltas and closed with the whole item. Tool calls have
 * no deltas here and come only as a done event.
 */
async function answer(
  response: ServerResponse,
  { id, usage }: { id: string; usage: typeof USAGE },
  items: Item[],
  pause: () => Promise<void>,
): Promise<void> {
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  const send = (type: string, data: object) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
  send('response.created', { response: { id } });
  for (const [index, item] of items.entries()) {
    const place = { output_index: index, item_id: item.id };
    if (item.type === 'message') {
      send('response.output_item.added', { output_index: index, item: { ...item, content: [] } });
      const [{ text }] = item.content as [{ text: string }];
      // The `u` flag keeps a surrogate pair in one piece and `s` lets line breaks through. An
      // empty text matches nothing and sends no delta.
      for (const delta of text.match(/.{1,10}/gsu) ?? []) {
        // The client may hang up during a pause; nothing further is written then, not even the
        // completed event.
        if (response.destroyed) return;
        send('response.output_text.delta', { ...place, content_index: 0, delta });
        await pause();
      }
    } else if (item.type === 'reasoning') {
      const [{ text }] = item.summary as [{ text: string }];
      send('response.output_item.added', { output_index: index, item: { ...item, summary: [] } });
      send('response.reasoning_summary_part.added', { ...place, summary_index: 0 });
      send('response.reasoning_summary_text.delta', { ...place, summary_index: 0, delta: text });
    }
    send('response.output_item.done', { output_index: index, item });
  }
  send('response.completed', { response: { id, usage } });
  response.end();
}
