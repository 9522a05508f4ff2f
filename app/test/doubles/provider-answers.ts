// What the providers' double says. Marks in the person's last message choose the answer:
//   @@think  @@slow  @@long N (thousand signs)  @@say "JSON text"  @@tokens N (of the request)  @@length
//   @@tools [...] (one call a round; with @@together all in one; an input that is a text goes as it is)
//   @@broke (no credit left)  @@busy SECONDS (refuses once, and names that wait)  @@filter
//   @@fail STATUS  @@cut  @@error  @@endless  @@hang  @@retired (Perplexity's chat address answers 410)
import type { ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import { listOf, recordOf, textOf } from '../../src/shared/values.ts';
import { type Seat, think } from './mind.ts';
import { reasoningOf, signatureOf } from './provider-rules.ts';
import { nextCallOf, scriptOf } from './tool-script.ts';

type Body = Readonly<Record<string, unknown>>;

export const SOURCES = [
  { title: 'First [page]', url: 'https://one.example/a (1)' },
  { title: 'Second page', url: 'https://two.example/b' },
];
/** How an answer ends before its time. */
const ENDS = [
  ['length', 'length'],
  ['filter', 'content_filter'],
] as const;
const PIECE_CHARS = 7;
const SLOW_MS = 150;
/** Of the output's tokens. Gemini counts them apart. */
const THOUGHTS = 4;

const textIn = (content: unknown): string =>
  textOf(content) ||
  listOf(content)
    .map((part) => textOf(recordOf(part).text))
    .join('');

/** The question that is being answered, and what its calls have returned so far, in any of the three protocols. */
export function questionOf(body: Body) {
  // Chat requests carry messages, the Responses protocol input, and Gemini's own protocol
  // contents.
  const entries = listOf(body.messages ?? body.input ?? body.contents).map(recordOf);
  const said = (entry: Body) => (entry.role === 'user' ? textIn(entry.content ?? entry.parts) : '');
  const isResult = ({ role, type }: Body) => role === 'tool' || type === 'function_call_output';
  // A tool's picture comes as a user message, too.
  const at = entries.findLastIndex(
    (entry, n) => said(entry) && !(Array.isArray(entry.content) && isResult(entries[n - 1] ?? {})),
  );
  // In a question, a call, its result and then the result's picture as a user message, the picture
  // is passed over as a question, so the result still counts for the question before it.
  const results = entries.slice(at).filter(isResult);
  return {
    text: said(entries[at] ?? {}),
    results: results.map(({ content, output }) => textOf(content ?? output)),
  };
}

/**
 * Gives 0 when the mark is missing, which lets callers fall back with ||.
 */
export const numberAfter = (mark: string, text: string): number =>
  Number(new RegExp(`@@${mark} (\\d+)`).exec(text)?.[1] ?? 0);

/** What the model does next. After a compaction it makes no more calls: it has lost count of them. */
function nextMove(body: Body, usual: string, newId: () => string, seat: Seat = {}) {
  const { text, results } = questionOf(body);
  // Scripted calls need a function among the tools; a provider's built-in tools do not count.
  const offered = listOf(body.tools).some((tool) => recordOf(tool).type === 'function');
  const isSummarized = JSON.stringify(body.messages ?? '').includes('@@summary');
  // The seated mind goes first. When it has no opinion, the script in the person's text decides,
  // from the results so far.
  const thought = think(seat, body) ?? (offered && !isSummarized ? nextCallOf(text, results) : undefined);
  const next = typeof thought === 'string' ? undefined : thought;
  const scripted = !next ? [] : text.includes('@@together') ? scriptOf(text) : [next, ...(next.also ?? [])];
  // An input that is a text is passed on unchanged, so a test can send arguments that are not
  // valid JSON. Other inputs are turned into JSON.
  const calls = scripted.map(({ name, input }) => ({
    id: newId(),
    name,
    args: textOf(input) || JSON.stringify(input),
  }));
  // Takes a whole JSON string, escaped quotes included, and the parsing below turns its escapes
  // into the real characters.
  const chosen = /@@say ("(?:[^"\\]|\\.)*")/.exec(text)?.[1];
  const long = 'A line of a long answer, word by word.\n'.repeat((numberAfter('long', text) * 1000) / 39);
  const words = next
    ? (next.say ?? '')
    : chosen
      ? String(JSON.parse(chosen))
      : textOf(thought) || long || usual;
  // Without the mark, a token is reckoned for every four characters of the request, rounded up:
  // 401 characters make 101.
  const input = numberAfter('tokens', text) || Math.ceil(JSON.stringify(body).length / 4);
  return { text, calls, words, input, output: 10 };
}

export async function streamChat(
  provider: string,
  body: Body,
  response: ServerResponse,
  usual: string,
  newId: () => string,
  seat?: Seat,
) {
  const isSummary = recordOf(body.thinking).type === 'disabled';
  const move = isSummary
    ? nextMove({}, '@@summary The files were read.', newId)
    : nextMove(body, usual, newId, seat);
  const { text, calls, input, output } = move;
  const cites = provider === 'perplexity' && {
    citations: SOURCES.map(({ url }) => url),
    search_results: SOURCES,
  };
  // The marks count from 1 and point at the citations in their order.
  const words = cites ? `${move.words} [1][2]` : move.words;
  const write = (chunk: object) =>
    response.write(`data: ${JSON.stringify({ object: 'chat.completion.chunk', ...chunk })}\n\n`);
  // Each of these chunks repeats the citations where the provider has them, and says usage: null,
  // because the figures come in a chunk of their own at the end.
  const delta = (delta: object, finish_reason: string | null = null) =>
    write({ choices: [{ index: 0, delta, finish_reason }], usage: null, ...cites });

  response.writeHead(200, { 'content-type': 'text/event-stream' });
  delta({ role: 'assistant', content: calls[0] ? null : '', refusal: null });
  if (text.includes('@@think') && !calls[0]) delta({ reasoning_content: 'Let me think.' });
  if (provider === 'deepseek' && calls[0]) delta({ reasoning_content: reasoningOf(calls[0].id) });
  // Stops once the client has hung up, so a long slow answer does not go on for nobody.
  for (let at = 0; at < words.length && !response.destroyed; at += PIECE_CHARS) {
    delta({ content: words.slice(at, at + PIECE_CHARS) });
    if (text.includes('@@slow')) await sleep(SLOW_MS);
  }
  for (const [index, { id, name, args }] of calls.entries()) {
    const call = { id, type: 'function', function: { name, arguments: args } };
    if (provider === 'gemini') {
      // Gemini sends a call whole, each of them as the first one, and signs only the first of a step.
      const signed = index === 0 && { extra_content: { google: { thought_signature: signatureOf(id) } } };
      delta({ tool_calls: [{ index: 0, ...call, ...signed }] });
      continue;
    }
    // The id and name come first with empty arguments, which then follow in two pieces: {"a":1}
    // arrives as {"a": and 1}. A client has to join them by index before it parses.
    delta({ tool_calls: [{ index, ...call, function: { name, arguments: '' } }] });
    for (const piece of [args.slice(0, 5), args.slice(5)])
      delta({ tool_calls: [{ index, function: { arguments: piece } }] });
  }
  // These marks wait until no call is left to make, so a script of tools runs first and its final
  // answer fails.
  const has = (mark: string) => calls.length === 0 && text.includes(`@@${mark}`);
  // Leaves the response open without a finish reason, so the client has to give up by itself. A
  // cut, below, closes it without a finish reason or [DONE].
  if (has('hang')) return;
  if (has('cut')) return void response.end();
  // Five megabytes without a line break, and the response stays open: a client that buffers until
  // the line ends needs a limit.
  if (has('endless')) return void response.write(`data: ${'x'.repeat(5 * 1024 * 1024)}`);
  // The error comes inside a stream that began with status 200, and [DONE] still follows it.
  if (has('error')) write({ error: { message: 'The model is overloaded', type: 'server_error' } });
  else delta({}, calls.length > 0 ? 'tool_calls' : (ENDS.find(([mark]) => has(mark))?.[1] ?? 'stop'));
  const cached =
    provider === 'deepseek'
      ? { prompt_cache_hit_tokens: 5 }
      : { prompt_tokens_details: { cached_tokens: 5 } };
  // For Gemini 10 tokens of output become 6 here, while the total still counts all 10. The
  // difference is the thoughts.
  const completion_tokens = provider === 'gemini' ? output - THOUGHTS : output;
  if (recordOf(body.stream_options).include_usage)
    write({
      choices: [],
      usage: { prompt_tokens: input, completion_tokens, total_tokens: input + output, ...cached },
    });
  response.end('data: [DONE]\n\n');
}

export function wholeChat(body: Body, usual: string): object {
  const { words, input, output } = nextMove(body, usual, String);
  const annotations = body.web_search_options
    ? SOURCES.map((url_citation) => ({ type: 'url_citation', url_citation }))
    : [];
  const { text } = questionOf(body);
  const finish_reason = ENDS.find(([mark]) => text.includes(`@@${mark}`))?.[1] ?? 'stop';
  return {
    choices: [{ index: 0, finish_reason, message: { role: 'assistant', content: words, annotations } }],
    usage: { prompt_tokens: input, completion_tokens: output },
  };
}

export function responsesAnswer(provider: string, body: Body, usual: string, newId: () => string): object {
  const { words, calls, input, output } = nextMove(body, usual, newId);
  const annotations =
    provider === 'grok'
      ? SOURCES.map(({ url }, n) => ({ type: 'url_citation', url, title: `${n + 1}` }))
      : [];
  // The search results come as an item of their own before the message, and only in an answer
  // without calls.
  const found =
    provider === 'perplexity' && calls.length === 0 ? [{ type: 'search_results', results: SOURCES }] : [];
  return {
    status: 'completed',
    error: null,
    output: [
      ...found,
      ...(words
        ? [
            {
              type: 'message',
              role: 'assistant',
              content: [{ type: 'output_text', text: words, annotations }],
            },
          ]
        : []),
      ...calls.map(({ id, name, args }) => ({
        type: 'function_call',
        id: `fc_${id}`,
        call_id: id,
        name,
        arguments: args,
        status: 'completed',
      })),
    ],
    usage: { input_tokens: input, output_tokens: output, input_tokens_details: { cached_tokens: 5 } },
  };
}

export function groundedAnswer(body: Body, usual: string): object {
  // Calls are left out here; only the words and the token counts go into the answer.
  const { words, input, output } = nextMove(body, usual, String);
  const groundingChunks = SOURCES.map(({ title, url }) => ({ web: { title, uri: url } }));
  return {
    candidates: [
      { content: { role: 'model', parts: [{ text: words }] }, groundingMetadata: { groundingChunks } },
    ],
    usageMetadata: {
      promptTokenCount: input,
      candidatesTokenCount: output - THOUGHTS,
      thoughtsTokenCount: THOUGHTS,
    },
  };
}
