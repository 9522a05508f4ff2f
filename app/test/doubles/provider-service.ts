// A strict double of every chat provider, each on a loopback port of its own. Its answers: provider-answers.ts.
import type { IncomingMessage, ServerResponse } from 'node:http';
import listed from '../../data/provider-models.json' with { type: 'json' };
import { parseRecord } from '../../src/shared/values.ts';
import { addServices, serve } from '../loopback-service.ts';
import type { Seat } from './mind.ts';
import {
  groundedAnswer,
  numberAfter,
  questionOf,
  responsesAnswer,
  streamChat,
  wholeChat,
} from './provider-answers.ts';
import { faultOfChat, faultOfResponses } from './provider-rules.ts';

/** The only key that the double takes. No masking knows its form, so a test sees it wherever it leaks. */
export const DOUBLE_KEY = 'double0key0for0the0loopback';
const OLLAMA_WINDOW = 32_768;
const BROKE = 'insufficient_quota';

/**
 * `setting` becomes the key of the provider's address in `hosts`; `chat` is compared with the
 * whole request path, so a query string after it already leads to 404.
 */
const PROVIDERS = {
  deepseek: { setting: 'deepseekHost', chat: '/chat/completions' },
  openai: { setting: 'openaiHost', chat: '/v1/chat/completions' },
  gemini: { setting: 'geminiHost', chat: '/v1beta/openai/chat/completions' },
  grok: { setting: 'xaiHost', chat: '/v1/chat/completions' },
  perplexity: { setting: 'perplexityHost', chat: '/chat/completions' },
  ollama: { setting: 'ollamaHost', chat: '/v1/chat/completions' },
} as const;
type Provider = keyof typeof PROVIDERS;

export interface ProviderRequest {
  readonly provider: Provider;
  readonly path: string;
  readonly body: Readonly<Record<string, unknown>>;
}

export const json = (response: ServerResponse, value: object, status = 200): void =>
  void response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value));

/**
 * Starts one server for each provider, all of them sharing the state below: a recorded request, a
 * put-off question or a call number counts across providers. `answer` goes through its checks in a
 * fixed order, and the first that applies decides the reply.
 */
export async function startProviderService(usual = 'Hello from the double.') {
  const requests: ProviderRequest[] = [];
  /** The models of Ollama; one whose name begins with "gemma" takes no tools. */
  const installed = ['qwen3:8b', 'gemma3:4b'];
  // Filled only by a chat that passed every check, and read back through `/api/ps`.
  const loaded = new Set<string>();
  /** A mind answers the streamed chats. */
  const seat: Seat = {};
  /** The questions that were put off once. */
  const waited = new Set<string>();
  let calls = 0;
  // One counter serves all providers, so the ids run call_1, call_2 and never repeat within a
  // double.
  const newId = () => `call_${++calls}`;

  function knows(provider: Provider, model: string): boolean {
    if (provider === 'ollama') return installed.includes(model);
    // Two names accepted on top of the listed models. For any other provider this is undefined,
    // which equals no model text.
    const special = { openai: 'gpt-5-search-api', perplexity: 'perplexity/sonar' }[provider as string];
    return model === special || listed[provider].models.some(({ id }) => id === model);
  }

  /** A name with "missing" in it is unknown; one with "cut" never ends its download. */
  function pull(model: string, response: ServerResponse): void {
    // Progress goes out as one JSON object per line over a response that stays open, so a client
    // has to read it line by line.
    const line = (value: object) => response.write(`${JSON.stringify(value)}\n`);
    line({ status: 'pulling manifest' });
    if (model.includes('missing')) line({ error: 'pull model manifest: file does not exist' });
    else for (const completed of [0, 500, 1000]) line({ status: 'pulling layer', total: 1000, completed });
    // Leaves the response open after the last progress line. The model is not installed either, as
    // that happens below.
    if (model.includes('hang')) return;
    // `push` returns the new length, which is never 0 here, so the condition installs the model
    // and lets the success line follow. With "missing" or "cut" in the name neither happens, and
    // the response just ends.
    if (!/missing|cut/.test(model) && installed.push(model)) line({ status: 'success' });
    response.end();
  }

  async function answer(
    provider: Provider,
    request: IncomingMessage,
    response: ServerResponse,
    sent: string,
  ) {
    const path = request.url ?? '';
    // A body that can't be read as a record counts as empty. On the chat route its model then
    // becomes the text "undefined", which ends in a 404.
    const body = parseRecord(sent) ?? {};
    const refuse = (status: number, message: string) => json(response, { error: { message } }, status);
    if (provider === 'ollama' && path === '/api/tags')
      return json(response, { models: installed.map((name) => ({ name })) });
    if (provider === 'ollama' && path === '/api/ps')
      return json(response, { models: [...loaded].map((name) => ({ name, context_length: OLLAMA_WINDOW })) });
    // Compares the key itself, because this route returns before the common key check further
    // down.
    if (provider === 'deepseek' && path === '/user/balance')
      return request.headers.authorization === `Bearer ${DOUBLE_KEY}`
        ? json(response, {
            balance_infos: [
              { currency: 'USD', total_balance: '4.2' },
              { currency: 'CNY', total_balance: '10' },
            ],
          })
        : refuse(401, 'Authentication fails');
    // Recorded before the route, key and model are checked, so refused requests appear in
    // `requests` too. The status routes above have returned by now and leave no trace there.
    requests.push({ provider, path, body });
    if (provider === 'ollama' && path === '/api/pull') return pull(String(body.model), response);

    // Here the model stands in the path, not in the body: `/v1beta/models/abc:generateContent`
    // gives `abc`. For every other request this is undefined, and the later steps use it as the
    // sign of a grounded one.
    const grounded =
      provider === 'gemini' ? /^\/v1beta\/models\/([^:?]+):generateContent$/.exec(path)?.[1] : undefined;
    const isResponses = path === '/v1/responses' && (provider === 'grok' || provider === 'perplexity');
    if (!grounded && !isResponses && path !== PROVIDERS[provider].chat)
      return refuse(404, `No route ${path}`);
    const key = grounded
      ? request.headers['x-goog-api-key']
      : request.headers.authorization?.replace('Bearer ', '');
    if (provider !== 'ollama' && key !== DOUBLE_KEY) return refuse(401, `Incorrect API key provided: ${key}`);
    const model = grounded ?? String(body.model);
    if (!knows(provider, model)) return refuse(404, `The model ${model} does not exist`);
    // Marks in the question steer the reply from here on. They come after the key and model
    // checks, so a request with a wrong key gets its 401 whatever it asks.
    const { text } = questionOf(body);
    // As real services do, the refusal quotes the key.
    if (numberAfter('fail', text))
      return refuse(numberAfter('fail', text), `The request with ${key} was refused`);
    if (text.includes('@@broke'))
      return json(
        response,
        { error: { message: 'You exceeded your current quota.', type: BROKE, code: BROKE } },
        429,
      );
    // A question is put off once: the first time it gets 429 with this number as `retry-after`,
    // and the same text sent again goes through. As `waited` is keyed by text alone, a second test
    // needs another wording to be put off.
    const wait = numberAfter('busy', text);
    if (wait && !waited.has(text)) {
      waited.add(text);
      response.setHeader('retry-after', wait);
      return refuse(429, 'Rate limit reached for this model.');
    }
    // Responses requests are exempt, so the same question can still be answered at
    // `/v1/responses`.
    if (text.includes('@@retired') && !isResponses) return refuse(410, 'This endpoint was retired');
    const fault = isResponses ? faultOfResponses(provider, body) : faultOfChat(provider, body);
    if (fault) return refuse(400, fault);

    // Has to follow the fault check; otherwise a refused request would show its model as loaded.
    if (provider === 'ollama') loaded.add(model);
    if (body.stream === true) return streamChat(provider, body, response, usual, newId, seat);
    // Nothing is written or ended, so the client waits until it gives up or the connection closes.
    // Streamed requests have already left one line above.
    if (text.includes('@@hang')) return undefined;
    if (grounded) return json(response, groundedAnswer(body, usual));
    return json(
      response,
      isResponses
        ? responsesAnswer(provider, body, usual, newId)
        : wholeChat(body, seat.errand?.(text) ?? usual),
    );
  }

  const names = Object.keys(PROVIDERS) as Provider[];
  // `Promise.all` keeps the order of `names`, which lets the next line pair each name with its
  // service by index.
  const services = await Promise.all(names.map((name) => serve((...heard) => answer(name, ...heard))));
  const hosts = Object.fromEntries(names.map((name, at) => [PROVIDERS[name].setting, services[at]?.url]));
  return {
    requests,
    installed,
    seat,
    /** The settings of `services.json` that lead here. */
    hosts,
    /** Adds them to a data folder's `services.json`. */
    pointAt: (data: string): void => addServices(data, hosts),
    /** What the model was told of each call of its last question. */
    results: (): string[] =>
      questionOf(requests.findLast(({ body }) => questionOf(body).results.length > 0)?.body ?? {}).results,
    close(): void {
      for (const service of services) service.close();
    },
  };
}

export type ProviderService = Awaited<ReturnType<typeof startProviderService>>;
