// A double of the account service, with an owner and a tester. Its sign-in page returns by the link.
import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { parseRecord, recordOf, textOf } from '../../src/shared/values.ts';
import { addServices, serve } from '../loopback-service.ts';
import { RELAY_TOKEN } from './media-service.ts';
import { streamChat } from './provider-answers.ts';
import { json } from './provider-service.ts';

/**
 * A request's parsed JSON. Its values are unknown, so the routes read them through `textOf` or
 * check them.
 */
type Body = Readonly<Record<string, unknown>>;
/**
 * The routes only return such a pair. Writing it to the response is left to `reply` in `answer`.
 */
type Answer = readonly [status: number, body: object];
export type PersonName = 'owner' | 'tester';
/** What becomes of one request: a status, a line that is `cut`, or an `endless` answer; or it waits for a promise. */
type Fault = number | 'cut' | 'endless' | Promise<unknown>;

const KEY_NAMES = 'deepseek wavespeed apimart googleId googleSecret yandexId yandexSecret bot'.split(' ');
/**
 * Months count from zero, so the 2 means March. A fixed moment keeps the dates shown the same on
 * every run.
 */
const SINCE = Date.UTC(2026, 2, 14, 12);
const DAY = 86_400_000;
const newId = () => randomBytes(16).toString('hex');

/**
 * Builds new objects on each call, so a changed profile of one person doesn't reach the other. The
 * ledger has the newest row first and agrees with the balance: 5 − 0.5 = 4.5.
 */
const newPerson = (email: string, owner: boolean) => ({
  email,
  owner,
  profile: { name: '', avatar: '', since: SINCE },
  balance: 4.5,
  ledger: [
    { at: SINCE + 2 * DAY, kind: 'spend', amount: -0.5, note: 'Video, 5 s' },
    { at: SINCE + DAY, kind: 'topup', amount: 5, note: '' },
  ],
});
type Person = ReturnType<typeof newPerson>;

/** `mediaUrl`: the double of the media providers, to which the relays lead. */
export async function startAccountService(mediaUrl?: string) {
  const people = {
    owner: newPerson('anna@glina.example', true),
    tester: newPerson('boris@glina.example', false),
  };
  const codes = new Map<string, { readonly person: Person; readonly device: string }>();
  const sessions = new Map<string, Person>();
  // Only these two are set at the start. The other names are reported as not set until the owner
  // stores a value.
  const keys = new Map([
    ['wavespeed', 'service-key-91fa'],
    ['apimart', 'service-key-c04e'],
  ]);
  const settings = {
    assistant: { order: ['deepseek-flash', 'claude-haiku-5-5', 'spare-model'] },
    media: { factor: 1, photo: 1, video: 1, sound: 1 },
    providers: {},
  };
  const feedback: Body[] = [];
  const requests: { readonly route: string; readonly body: Body }[] = [];
  // Taken from the front, one per request, whatever its route. A request that the test didn't
  // expect uses one up too.
  const faults: Fault[] = [];

  /** What the sign-in page at this address leads to when that person signs in. */
  function linkFor(address: string, name: PersonName): string {
    // The address may be a whole one or just the path of a request, for which the service's own
    // address is the base. `service` is assigned further down, which is fine because nobody calls
    // this before the service runs.
    const query = new URL(address, service.url).searchParams;
    const code = newId();
    codes.set(code, { person: people[name], device: query.get('device') ?? '' });
    return `varnolt://login?${new URLSearchParams({ code, state: query.get('state') ?? '' })}`;
  }

  function signInPage(address: string): string {
    // Both links are made whenever the page is drawn, so each view issues two codes, one for each
    // person.
    const link = (name: PersonName) =>
      `<p><a id="${name}" href="${linkFor(address, name)}">${name}: ${people[name].email}</a>`;
    return `<!doctype html><meta charset="utf-8"><title>Sign in</title><h1>Sign in as</h1>${link('owner')}${link('tester')}`;
  }

  // A code works once: it is deleted before the checks, so a try with the wrong device uses it up
  // as well. The device has to be the one named in the sign-in address.
  function exchange({ code, device }: Body): Answer {
    const issued = codes.get(textOf(code));
    codes.delete(textOf(code));
    if (!issued || issued.device !== device) return [400, { error: 'code' }];
    const token = `session${newId()}`;
    sessions.set(token, issued.person);
    return [200, { token }];
  }

  // Relies on `personRoute` having checked for the owner. An undefined result means an unknown
  // route and becomes a 404.
  function ownerRoute(route: string, body: Body): Answer | undefined {
    if (route === 'GET /v1/owner/feedback') return [200, { feedback }];
    if (route === 'GET /v1/owner/providers') return [200, { wavespeed: 41.5, apimart: 12 }];
    // The merge is shallow: a body with `media` replaces that whole group, while groups that it
    // doesn't name stay.
    if (route === 'PUT /v1/owner/settings') return [200, { ok: Boolean(Object.assign(settings, body)) }];
    if (route === 'GET /v1/owner/all') {
      // The stored values don't leave the service, only whether one is set and its last four
      // characters.
      const held = KEY_NAMES.map((name) => [
        name,
        { set: keys.has(name), tail: keys.get(name)?.slice(-4) ?? '' },
      ]);
      return [200, { keys: Object.fromEntries(held), settings }];
    }
    if (route !== 'PUT /v1/owner/key') return undefined;
    const [name, value] = [textOf(body.name), textOf(body.value)];
    if (!KEY_NAMES.includes(name) || /\s/.test(value)) return [400, { error: 'value', field: 'value' }];
    // An empty value passes the check above and means removal, after which the name counts as not
    // set.
    if (value) keys.set(name, value);
    else keys.delete(name);
    return [200, { ok: true }];
  }

  function personRoute(route: string, body: Body, person: Person): Answer | undefined {
    const { email, owner } = person;
    // The prefix is checked before the single routes, so a tester gets 403 for any owner address,
    // even an unknown one.
    if (route.includes(' /v1/owner/')) return owner ? ownerRoute(route, body) : [403, { error: 'owner' }];
    if (route === 'GET /v1/cabinet') return [200, person];
    if (route === 'GET /v1/me') {
      // Worked out from the keys on each request, so a provider disappears as soon as the owner
      // removes its key.
      const served = ['wavespeed', 'apimart'].filter((name) => keys.has(name));
      return [200, { email, owner, media: { ...settings.media, providers: settings.providers, served } }];
    }
    if (route === 'POST /v1/feedback')
      return [200, { ok: feedback.unshift({ ...body, email, at: Date.now() }) > 0 }];
    if (route !== 'PUT /v1/cabinet/profile') return undefined;
    // A field that wasn't sent keeps its present value. An avatar is either empty or a JPEG as a
    // data address, and a refused one leaves the name unchanged too.
    const { name = person.profile.name, avatar = person.profile.avatar } = recordOf(body);
    if (!/^$|^data:image\/jpeg;base64,/.test(textOf(avatar)))
      return [400, { error: 'avatar', field: 'avatar' }];
    Object.assign(person.profile, { name, avatar });
    return [200, { ok: true }];
  }

  async function relay(
    { url, method = 'GET', headers }: IncomingMessage,
    response: ServerResponse,
    sent: string,
  ) {
    const section = textOf(headers['x-varnolt-section']);
    // The person's session token stops here, and the relay's own token goes on in its place.
    const passed = { authorization: `Bearer ${RELAY_TOKEN}`, 'x-varnolt-section': section };
    // `fetch` refuses a GET with a body, even an empty one, hence the null.
    const reply = await fetch(`${mediaUrl}${url}`, { method, headers: passed, body: sent || null });
    response.writeHead(reply.status, { 'content-type': 'application/json' }).end(await reply.text());
  }

  async function answer(request: IncomingMessage, response: ServerResponse, sent: string): Promise<unknown> {
    const route = `${request.method} ${request.url?.replace(/\?.*/, '')}`;
    const body = parseRecord(sent) ?? {};
    // Noted before the fault is applied, so that tests also see the requests that failed.
    requests.push({ route, body });
    const fault = faults.shift();
    if (typeof fault === 'number') return json(response, {}, fault);
    if (fault === 'cut') return response.destroy();
    // Sends 3 MiB of spaces and never ends the response, so a reader needs a limit of its own.
    if (fault === 'endless') return response.writeHead(200).write(' '.repeat(3 * 2 ** 20));
    // A promise delays the request, which is then answered as usual. Without a fault this waits
    // for nothing.
    await fault;
    // The default stands in for an undefined answer, so each route that nobody knows ends as a
    // 404.
    const reply = ([status, value]: Answer = [404, { error: 'unknown' }]) => json(response, value, status);
    if (route === 'GET /login')
      return response.writeHead(200, { 'content-type': 'text/html' }).end(signInPage(request.url ?? ''));
    if (route === 'POST /v1/login/exchange') return reply(exchange(body));
    const token = request.headers.authorization?.replace('Bearer ', '') ?? '';
    const person = sessions.get(token);
    // Everything below needs a session. Signing in and exchanging a code come before it, since
    // they are how one is made.
    if (!person) return reply([401, { error: 'auth' }]);
    if (route === 'POST /v1/logout') return reply([200, { ok: sessions.delete(token) }]);
    if (route === 'POST /v1/assistant/chat/completions')
      return streamChat('varnolt', body, response, 'Hello from the assistant.', newId);
    // Without a `mediaUrl` these routes fall through to the 404. If the relay fails, the
    // connection is cut instead of an answer being made up.
    if (mediaUrl && route.includes(' /v1/media/'))
      return relay(request, response, sent).catch(() => response.destroy());
    return reply(personRoute(route, body, person));
  }

  const service = await serve(answer);
  return {
    ...service,
    people,
    keys,
    settings,
    feedback,
    requests,
    /** Clear it, and every session is answered with 401. */
    sessions,
    linkFor,
    /** What becomes of the next requests, one each. */
    script: (...next: Fault[]): void => void faults.push(...next),
    pointAt: (data: string): void => addServices(data, { accountHost: service.url }),
  };
}

export type AccountService = Awaited<ReturnType<typeof startAccountService>>;
