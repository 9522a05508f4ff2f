import { readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { DOUBLE_KEY } from '../../../../../test/doubles/provider-service.ts';
import { PROVIDER_IMG_MAX_BYTES } from '../../../../shared/channels/providers.ts';
import { setCrashHold } from '../../../core/crash-hold.ts';
import { t } from '../../../core/i18n.ts';
import { appendMessage } from '../../chats/chat-store/index.ts';
import { readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import { readControlShadowSummary } from '../../control/control-shadow-runtime.ts';
import { ensureUploadsDir } from '../../files/index.ts';
import type { Message } from '../chat-messages.ts';
import { deepseekOnce } from '../deepseek/deepseek-once.ts';
import { saveProviderKey } from '../provider-keys.ts';
import { runDeepseekOnce } from '../providers.ts';
import { openProviderWindow } from '../testing/provider-window.ts';
import { STOP_MARK } from './provider-turn.ts';

/**
 * The 'sk-' prefix and 40 characters, long enough to be split over several pieces of a stream.
 */
const SECRET = `sk-${'a1B2'.repeat(10)}`;
/**
 * JSON quoting keeps spaces, and even an empty text, whole inside the prompt.
 */
const say = (text: string) => `@@say ${JSON.stringify(text)}`;
/**
 * With no recorded request this gives an empty list, so a test fails on its own expectation and
 * not on a property of undefined.
 */
const messagesOf = (request: { body: object } | undefined) =>
  (request?.body as { messages: Message[] } | undefined)?.messages ?? [];

// The model column is the one that must be used in place of the unlisted 'no-such', and the window
// column is the context size reported with the usage.
test.each([
  ['deepseek', 'deepseek-flash', 1_000_000],
  ['openai', 'gpt-6-luna', 1_050_000],
  ['gemini', 'gemini-3.5-flash', 1_048_576],
  ['grok', 'grok-4.3', 1_000_000],
  ['ollama', 'qwen3:8b', 4096],
])(
  '%s streams its answer; a model that it does not list gives way to %s',
  async (provider, model, window) => {
    const { ask, service, power } = await openProviderWindow();
    const { kinds, answer, events } = await ask(provider, 'Hi @@think @@tokens 100', {
      opts: { model: 'no-such' },
    });
    expect([kinds, answer]).toEqual([['think', 'answer', 'done'], 'Hello from the double.']);
    expect(events.at(-1)).toMatchObject({ usage: { used: 100, output: 10, cached: 5, window } });
    expect(service.requests).toMatchObject([{ provider, body: { model } }]);
    // The busy count goes to 1 once for the turn and back to 0 at its end; a turn that left it at
    // 1 would fail here.
    expect(power.setBusy.mock.calls.map(([, count]) => count)).toEqual([1, 0]);
    // The control records need not be there yet when `ask` resolves, so they are polled.
    await vi.waitFor(() => {
      expect(readControlDeliverySummary().records.at(-1)).toMatchObject({
        providerId: provider,
        journalReason: 'OBSERVED_AFTER_DELIVERY',
      });
      expect(readControlShadowSummary().records.at(-1)).toMatchObject({
        deliveryOutcome: 'DELIVERED',
        errorCode: null,
      });
    });
  },
);

test('the rules come first, then the file mode, then what is known of the person', async () => {
  const { ask, service, providers, at } = await openProviderWindow({ tree: { 'src/a.ts': '' } });
  providers.connect({ memory: () => ({ seed: 'Likes tea.', instruction: 'Mark new facts.' }) });
  const brainState = {
    coreDisabled: [],
    enabledProfiles: [],
    disabledSkills: [],
    baseRules: {},
    personal: { gpt: 'Call me Ann.' },
  };
  // The blank assistant message must be dropped, which leaves two user messages in a row. For
  // OpenAI they stay separate, as the last expectation shows; only Perplexity gets them joined.
  const history = [
    { role: 'user', content: 'Before' },
    { role: 'assistant', content: ' ' },
  ] as const;
  await ask('openai', 'Hi', { history, opts: { model: 'gpt-6-astra', brainState } });
  const [system, ...rest] = messagesOf(service.requests[0]);
  // The `s` flag lets `.*` run over line breaks, and without `m` the anchors mean the start and
  // end of the whole text. The pattern thus fixes the order of the parts, with the memory
  // instruction last.
  expect(system?.content).toMatch(
    /^Your mandatory rules:\n.*CORE-NO-SECRETS.*You are GPT.*paths only.*Likes tea\.\n\nMark new facts\.$/s,
  );
  for (const part of [at('src/a.ts'), 'Call me Ann.']) expect(system?.content).toContain(part);
  expect(rest.map(({ content }) => content)).toEqual(['Before', 'Hi']);
});

test('every message tells the day anew, also to a model without tools', async () => {
  const { ask, service } = await openProviderWindow();
  const toldOn = async (provider: string, ...day: [number, number, number, number]) => {
    // Months count from zero, so 11 is December and 0 is January.
    vi.setSystemTime(new Date(...day));
    await ask(provider, 'Hi');
    return /Today is (.+?) \(time zone \S+\)/.exec(
      String(messagesOf(service.requests.at(-1))[0]?.content),
    )?.[1];
  };
  // Only Date is faked; the timers stay real, so waits and timeouts within a turn still run.
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    // The two moments are one hour apart, 23:00 on December 31 and 0:00 on January 1. A date
    // worked out once and kept would fail the second check.
    expect(await toldOn('deepseek', 2026, 11, 31, 23)).toBe('Thursday, December 31, 2026');
    expect(await toldOn('ollama', 2027, 0, 1, 0)).toBe('Friday, January 1, 2027');
  } finally {
    // Restored even when an expectation fails, so that later tests do not run on a false date.
    vi.useRealTimers();
  }
});

test('a model that only reads because the person has chosen so is told where they change it', async () => {
  const { ask, service } = await openProviderWindow({ tree: { 'a.txt': '' } });
  const isTold = async (provider: string, opts: object) => {
    await ask(provider, 'Hi', { opts });
    return /only read them\..*press "Planning".*choose "Ask"/s.test(
      String(messagesOf(service.requests.at(-1))[0]?.content),
    );
  };
  // The hint is due only when the level alone prevents writing. With 'folder' the model may write,
  // and with `writeFs: false` a change of level would not help.
  expect(await isTold('deepseek', { level: 'plan' })).toBe(true);
  expect(await isTold('deepseek', { level: 'folder' })).toBe(false);
  // Another setting keeps it from writing.
  expect(await isTold('deepseek', { level: 'plan', writeFs: false })).toBe(false);
});

// The last column counts the requests: only the failing server is asked again, twice, which makes
// three. The text for the bad request must show `[key]` where the key was quoted.
test.each([
  ['a refused key', '@@fail 401', /code 401.*check it in Settings/, 1],
  ['a bad request', '@@fail 400', /code 400: The request with \[key\]/, 1],
  ['a failing server', '@@fail 503', /service is overloaded or out of order/, 3],
  ['a stream that just stops', '@@cut', /broke before the answer was complete/, 1],
  ['an error chunk before the end mark', '@@error', /The model is overloaded/, 1],
  ['an endless line', '@@endless', /more than is allowed/, 1],
  ['an answer without text', say(' '), /gave no answer/, 1],
])('%s is an error, then one done', async (_, marks, words, requests) => {
  const { ask, service } = await openProviderWindow();
  const { events, error, notes } = await ask('deepseek', marks);
  expect(error).toMatch(words);
  // Only a key failure carries `connect`, so of these rows just the 401 may have it.
  expect(events.some((event) => 'connect' in event)).toBe(marks.includes('401'));
  // Answer and note events are left out because some text may arrive before the break. What
  // remains must be exactly one error followed by one done.
  expect(events.map(({ type }) => type).filter((type) => !['answer', 'note'].includes(type))).toEqual([
    'error',
    'done',
  ]);
  // Two retries still give a single note, and a turn without a retry gives none.
  expect([service.requests.length, notes.length]).toEqual([requests, requests > 1 ? 1 : 0]);
  expect(JSON.stringify(events)).not.toContain(DOUBLE_KEY);
});

test('no turn begins while an error waits for the person', async () => {
  const { ask, service } = await openProviderWindow();
  setCrashHold(true);
  const turns = await Promise.all(['deepseek', 'fal', 'elevenlabs'].map((provider) => ask(provider, 'Hi')));
  // Lifted before the expectations, so that a failing one does not leave the hold on for the tests
  // that follow. The three providers cover both the chat and the media services.
  setCrashHold(false);
  for (const { kinds, error } of turns)
    expect([kinds, error]).toEqual([['error', 'done'], t('main.errnet.hold')]);
  expect(service.requests).toEqual([]);
});

test('what stands in the way of a request is named with the next step', async () => {
  const { ask, service, data } = await openProviderWindow();
  // An empty key counts as no key, while the next one is present but holds letters and a line
  // break that no header can carry. The two must be told apart in words.
  saveProviderKey('grok', '');
  saveProviderKey('gemini', 'ключ\nкончик');
  const errorOf = async (provider: string) => (await ask(provider, 'Hi')).error;
  expect(await errorOf('grok')).toMatch(/no key for Grok. Paste it in Settings/);
  expect(await errorOf('gemini')).toMatch(/stray characters/);
  expect(await errorOf('varnolt')).toMatch(/no account service/);
  // 'constructor' is a name that every plain object inherits, so a careless lookup of the provider
  // would find something under it.
  for (const unknown of ['constructor', 'kie'])
    expect(await errorOf(unknown)).toMatch(/doesn't know this service/);
  service.installed.length = 0;
  expect(await errorOf('ollama')).toMatch(/has no model/);
  // Checked before the service closes: none of the refusals above led to a chat request. Ollama
  // was asked for its models there, but that listing is not among the recorded requests.
  expect(service.requests).toEqual([]);
  // With the service gone, the same question to Ollama must now say that it is not running instead
  // of that it has no model, and a hosted provider must be called unreachable.
  service.close();
  expect(await errorOf('ollama')).toMatch(/Ollama is not running/);
  expect(await errorOf('deepseek')).toMatch(/could not be reached/);
  writeFileSync(join(data, 'services.json'), '{"deepseekHost":"http://plain.example"}');
  expect(await errorOf('deepseek')).toMatch(/must be https/);
});

test('a secret is never shown, however the stream cuts it; a cut answer says so', async () => {
  const { ask } = await openProviderWindow();
  const { answer, notes } = await ask(
    'deepseek',
    `@@length @@slow ${say(`Use ${SECRET} or ${DOUBLE_KEY} here`)}`,
  );
  expect(answer).toMatch(/^Use .* here$/);
  // Pieces of 12 characters are searched for, not whole secrets, since a mask that missed one part
  // of a split secret would still pass a search for the whole.
  for (const hidden of [SECRET.slice(8, 20), DOUBLE_KEY.slice(0, 12)]) expect(answer).not.toContain(hidden);
  expect(notes).toEqual([expect.stringMatching('length limit')]);
});

// An empty failure means that the turn succeeds and only the notes matter. A wait of 1 s is sat
// out and told as 2 s; one of 90 s ends the turn with an error that says 2 min.
test.each([
  ['a filtered answer', '@@filter', '', [/content filter/]],
  ['nothing but a filter', `@@filter ${say('')}`, /content filter/, []],
  ['an account without credit', '@@broke', /balance has run out/, []],
  ['a limit with a short wait', '@@busy 1', '', [/waiting 2 s/]],
  ['a limit with a long wait', '@@busy 90', /again in 2 min/, []],
])('%s is told as what it is', async (_, prompt, failure, told) => {
  const { ask } = await openProviderWindow();
  const { error, notes } = await ask('openai', prompt);
  expect([error, notes]).toEqual([
    failure && expect.stringMatching(failure),
    told.map((words) => expect.stringMatching(words)),
  ]);
});

// Silence aborts the same controller as a Stop does, and only the idle watch's `hasFired` tells
// them apart. The limit is cut to 200 ms to keep the test short.
test('a silent provider ends the turn as a timeout, not as a Stop', async () => {
  const { ask } = await openProviderWindow({ idleMs: 200 });
  expect((await ask('deepseek', '@@hang')).error).toMatch(/silent for too long/);
});

test.each(['request', 'window', 'page', 'crash'])('a turn is stopped by its %s', async (by) => {
  const { ask, call, providers, page, service } = await openProviderWindow();
  const turn = ask('deepseek', '@@hang', { id: 'p1' });
  // The stop must hit a turn whose request is already out, so the test waits for that.
  await vi.waitFor(() => expect(service.requests).toHaveLength(1));
  // Another window's id, an empty one and none at all must leave the turn running; the next line
  // checks that it is still busy, and only for its own page.
  for (const other of ['deepseek-2', '', undefined]) call('provider:stopWin', { instanceId: other });
  expect([providers.busyForWc(page), providers.busyForWc({})]).toEqual([true, false]);
  if (by === 'request') call('provider:stop', 'p1');
  if (by === 'window') call('provider:stopWin', { instanceId: 'deepseek-1' });
  if (by === 'page') providers.stopTurnsForWc(page);
  if (by === 'crash') providers.abortAll();
  const { kinds, answer } = await turn;
  // All four ways must end alike: the stop mark closes the answer, one done follows, and the page
  // is no longer busy.
  expect([kinds, answer.endsWith(STOP_MARK), providers.busyForWc(page)]).toEqual([
    ['answer', 'done'],
    true,
    false,
  ]);
});

test('at a quit the window hears of no end, so the work can go on after the next start', async () => {
  const { ask, providers, eventsOf } = await openProviderWindow({ isQuitting: true });
  const turn = ask('deepseek', '@@hang', { id: 'p1' });
  // Quitting before the first event would prove nothing, so the turn must have shown something
  // first.
  await expect.poll(() => eventsOf('p1')).not.toEqual([]);
  providers.abortAll();
  // Neither the stop mark nor a done may arrive: a done would let the page count the work as over.
  expect((await turn).kinds).toEqual(['answer']);
});

test('a Stop while Ollama lists its models is not lost', async () => {
  const { call, service, eventsOf } = await openProviderWindow();
  // Not awaited, so the Stop on the next line arrives while the turn is still preparing. It works
  // only because runProviderChat registers its controller before its first await.
  const turn = call('provider:ask', { id: 'p1', providerId: 'ollama', prompt: 'Hi' });
  call('provider:stop', 'p1');
  await turn;
  expect([eventsOf('p1').map(({ type }) => type), service.requests]).toEqual([['answer', 'done'], []]);
});

test('speech, music and pictures go to the media services', async () => {
  const { call, providers } = await openProviderWindow();
  const media = { speech: vi.fn(), music: vi.fn(), fal: vi.fn() };
  providers.connect({ media });
  // Only the boolean `true` selects music. The string 'true' must go to speech, and 'fal' goes to
  // its own service whatever the option says. The expected lists follow the order of `media`:
  // speech, music, fal.
  for (const [providerId, music] of [
    ['elevenlabs', true],
    ['elevenlabs', 'true'],
    ['fal', true],
  ])
    await call('provider:ask', { id: `${music}`, providerId, opts: { music } });
  expect(Object.values(media).map(({ mock }) => mock.calls.map(([, ask]) => ask.opts.music))).toEqual([
    ['true'],
    [true],
    [true],
  ]);
});

/**
 * Writes the three bytes 'png', whatever the extension says. Later tests rely on this content: its
 * base64 form is `cG5n` and its size is 3.
 */
function picture(name: string, folder = ensureUploadsDir()) {
  writeFileSync(join(folder, name), 'png');
  return { kind: 'image', name, path: join(folder, name) } as const;
}

test('pictures go with their question, the earlier ones from the chat itself', async () => {
  const { ask, service } = await openProviderWindow();
  await appendMessage('gemini', 'pictures', {
    role: 'user',
    cid: 'q1',
    text: 'Before',
    attachments: [picture('old.jpg')],
  });
  // The history carries no picture, only a `messageRef` equal to the `cid` of the stored message.
  // The picture has to be fetched from the chat through that link.
  const history = [
    { role: 'user', content: 'Before', messageRef: 'q1' },
    { role: 'assistant', content: 'Yes' },
  ] as const;
  // The upper-case extension must still give image/png.
  await ask('gemini', 'Now', { chatId: 'pictures', history, attachments: [picture('new.PNG')] });
  const shown = (text: string, mime: string) => [
    { type: 'text', text },
    { type: 'image_url', image_url: { url: `data:${mime};base64,cG5n` } },
  ];
  expect(
    messagesOf(service.requests[0])
      .slice(1)
      .map(({ content }) => content),
  ).toEqual([shown('Before', 'image/jpeg'), 'Yes', shown('Now', 'image/png')]);
  // The same reference in a chat that does not hold the message refuses the turn, rather than
  // sending the question without its picture.
  expect((await ask('gemini', 'Now', { chatId: 'another', history })).error).toMatch(
    /could not be prepared \(history\)/,
  );
});

test.each([
  ['folder', ['png']],
  ['plan', []],
])('with access “%s” a model that sees a picture is told where its file lies: %j', async (level, found) => {
  const { ask, service } = await openProviderWindow({ tree: {} });
  await ask('gemini', 'Put it on the page', { attachments: [picture('logo.png')], opts: { level } });
  // Collects the paths that the last message names. Reading each file afterwards proves that the
  // path leads to the picture: 'folder' gives one, 'plan' none.
  const places = JSON.stringify(messagesOf(service.requests[0]).at(-1)).match(/\/[^\s"]+logo\.png/g) ?? [];
  expect(places.map((path) => readFileSync(path, 'utf8'))).toEqual(found);
});

test('a window learns how big attached pictures are, and nothing of other files', async () => {
  const { call, root } = await openProviderWindow();
  const attached = picture('a.png').path;
  const foreign = picture('a.png', root).path;
  const gone = '/gone.png';
  // A picture outside the uploads folder and a path that does not exist are both left out of the
  // result, without an error.
  expect(call('provider:pictureSizes', [attached, foreign, gone])).toEqual({ [attached]: 3 });
});

test('a picture that may not go refuses the whole message', async () => {
  const { ask, service, root } = await openProviderWindow();
  const big = picture('big.png');
  // Grows the file to one byte over the limit, the smallest size that must be refused.
  truncateSync(big.path, PROVIDER_IMG_MAX_BYTES + 1);
  const link = { ...big, path: join(ensureUploadsDir(), 'link.png') };
  // The link has a picture's name but points to a `.env` file, so a check of the name alone would
  // let it through.
  symlinkSync(picture('.env').path, link.path);
  // The accepted formats depend on the provider: the refusal for Grok's GIF lists just PNG and
  // JPEG, while the one for Gemini's BMP also names WEBP. Nine pictures are one more than a
  // message may hold.
  const cases = [
    ['deepseek', [picture('a.png')], /can't see pictures/],
    ['gemini', [picture('a.png', root)], /not among the attachments/],
    ['gemini', [link], /file of secrets/],
    ['gemini', [picture('a.bmp')], /format of "a.bmp".* WEBP/],
    ['grok', [picture('a.gif')], /: PNG, JPEG\./],
    ['gemini', [big], /over 10 MB/],
    ['gemini', Array(9).fill(picture('a.png')), /at most 8/],
  ] as const;
  for (const [provider, attachments, words] of cases)
    expect((await ask(provider, 'Look', { attachments })).error).toMatch(words);
  expect(service.requests).toEqual([]);
});

// The Grok row expects the address itself as the title of its first source.
test.each([
  ['openai', '/v1/chat/completions', 'First page'],
  ['gemini', '/v1beta/models/gemini-3.5-flash:generateContent', 'First page'],
  ['grok', '/v1/responses', 'https://one.example/a%20%281%29'],
])('a search of %s lists its sources as safe links', async (provider, path, title) => {
  const { ask, service } = await openProviderWindow({ tree: {} });
  const { events, answer } = await ask(provider, 'News  today', { opts: { webSearch: true } });
  // Spaces and parentheses in the address stay percent-encoded, since a bare ")" would end the
  // Markdown link too early.
  expect(answer).toContain(`double.\n\n**Sources:**\n1. [${title}](https://one.example/a%20%281%29)\n2. [`);
  expect(events.filter(({ type }) => type !== 'note' && type !== 'answer')).toMatchObject([
    { type: 'tool', actKind: 'web', label: 'Searches the web: News today' },
    { type: 'tool_done', ok: true },
    { type: 'done', usage: { output: 10 } },
  ]);
  expect(service.requests).toMatchObject([{ path }]);
  // A project folder is open here, yet a search request must not mention the file tools.
  expect(JSON.stringify(service.requests)).not.toContain('read_file');
});

test('a search that is refused or stopped closes its step', async () => {
  const { ask, call, service } = await openProviderWindow();
  const opts = { webSearch: true };
  const refused = await ask('gemini', '@@fail 401', { opts });
  // The tool step is closed before the error, so the window does not show a search still running
  // beside a failure.
  expect([refused.kinds, refused.error]).toEqual([
    ['tool', 'tool_done', 'error', 'done'],
    expect.stringMatching(/401.* Check the key/),
  ]);
  const turn = ask('grok', '@@hang', { id: 'p1', opts });
  // The refused search above already counts as the first request.
  await vi.waitFor(() => expect(service.requests).toHaveLength(2));
  call('provider:stop', 'p1');
  // A search road shows the stop mark as text, unlike the tool and agent roads, which report
  // `interrupted` instead.
  expect(await turn).toMatchObject({ kinds: ['tool', 'answer', 'done'], answer: STOP_MARK });
});

test('Perplexity gives a source for each footnote, and goes by its agent address once the chat address is gone', async () => {
  const { ask, service } = await openProviderWindow();
  // The second source has no address and must still be listed, or the footnote numbers would
  // shift.
  const list = [{ title: 'First [page]', url: 'https://one.example/a%20%281%29' }, { title: 'Second page' }];
  const sourcesOf = async (prompt: string) =>
    (await ask('perplexity', prompt)).events.findLast(({ type }) => type === 'sources');
  expect(await sourcesOf('News')).toMatchObject({ list });
  // With the chat address retired, the turn moves to the agent address and must give the same
  // list.
  expect(await sourcesOf('News @@retired')).toMatchObject({ list });
  expect(service.requests.at(-1)).toMatchObject({
    path: '/v1/responses',
    body: { model: 'perplexity/sonar', tools: [{ type: 'web_search' }] },
  });
});

// The last column is the model named in the usage. It is undefined when the model asked for also
// answered; after the change of address, 'sonar-pro' gives way to 'sonar'.
test.each([
  ['openai', 'News', { model: 'gpt-6-sol', webSearch: true }, 'gpt-5-search-api'],
  ['perplexity', 'News', { model: 'sonar-pro' }, undefined],
  ['perplexity', 'News @@retired', { model: 'sonar-pro' }, 'sonar'],
])(
  'a search of %s ("%s") is billed with its fee, to the model that answered',
  async (provider, prompt, opts, model) => {
    const { ask } = await openProviderWindow();
    const done = (await ask(provider, prompt, { opts })).events.at(-1);
    const usage = done?.type === 'done' ? done.usage : undefined;
    expect([usage?.model, usage?.bill]).toMatchObject([model, { output: 10, searches: 1 }]);
  },
);

test('Perplexity takes a question after one that got no answer', async () => {
  const { ask, service } = await openProviderWindow();
  // Two earlier questions without answers and the new one must reach Perplexity as one user
  // message, joined by blank lines.
  const history = ['Who?', 'Where?'].map((content) => ({ role: 'user', content }) as const);
  const { error } = await ask('perplexity', 'When?', { history, opts: { readFs: false } });
  expect([error, JSON.stringify(service.requests)]).toEqual([
    '',
    expect.stringContaining('Who?\\n\\nWhere?\\n\\nWhen?'),
  ]);
});

test('one question for the text buttons', async () => {
  // Opened for the service and the saved key alone; runDeepseekOnce uses no window.
  await openProviderWindow();
  expect(await runDeepseekOnce(say(` Better ${DOUBLE_KEY} `))).toEqual({ ok: true, text: 'Better [key]***' });
  // Else the half would take the place of a long dictation.
  for (const end of ['length', 'filter'])
    expect(await runDeepseekOnce(`@@${end} ${say('The first half')}`)).toEqual({
      ok: false,
      error: expect.stringMatching('only part'),
    });
  expect(await runDeepseekOnce('@@fail 401')).toEqual({
    ok: false,
    error: expect.stringMatching('code 401'),
  });
  // As in a network that wants a login first.
  const loginPage = async () => new Response('<!DOCTYPE html><title>Wi-Fi</title>');
  // The reply has status 200 but is HTML, so it cannot be read as JSON; the person gets the
  // general words and not a parser's complaint.
  expect(await deepseekOnce('key', 'Hi', loginPage)).toEqual({
    ok: false,
    error: t('main.prov.deepseekGeneric'),
  });
  saveProviderKey('deepseek', '');
  expect(await runDeepseekOnce('Hi')).toEqual({
    ok: false,
    error: expect.stringMatching('no key for DeepSeek'),
  });
});
