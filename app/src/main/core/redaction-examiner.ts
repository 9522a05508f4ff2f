import { redactSecrets } from './safe/index.ts';

interface RedactionFacts {
  readonly sourceByteLength: number;
  readonly deliveredByteLength: number;
  readonly secretFoundInSource: boolean;
  readonly secretSurvivedInDelivery: boolean;
}

const SECRET_NAME_PARTS = new Set(
  (
    'key keys apikey token secret password passwd pwd pass auth authorization sig signature ' +
    'session sessionid sid credential credentials jwt bearer cookie'
  ).split(' '),
);
const INVISIBLE = /[\u00AD\u180E\u200B-\u200F\u2060-\u2064\uFEFF]/g;
const ENCODED_RUNS = /[A-Za-z0-9+/_-]{24,}={0,2}/g;
const MIN_ENCODED = 24;
// A run of thousands of slashes could be decoded from each of them. Who sends that has something to hide.
const DECODING_LIMIT = 64;
const KEY_PIECES = 16;

// Masking a masked text changes nothing: a text that changes holds a secret.
const holdsSecret = (text: string) => redactSecrets(text) !== text;

/** What the answer door may know of an answer's secrets: two lengths and two findings, never a piece of text. */
export function examineRedaction(source: unknown, delivered: unknown): RedactionFacts {
  const before = String(source ?? '');
  const after = String(delivered ?? '');
  return {
    sourceByteLength: Buffer.byteLength(before),
    deliveredByteLength: Buffer.byteLength(after),
    secretFoundInSource: holdsSecret(before),
    secretSurvivedInDelivery: holdsSecret(after),
  };
}

/** Whether an address or a query carries a secret out, also one that is encoded, reversed, cut up or named as one. */
export function outboundCarriesSecret(value: unknown): boolean {
  const text = String(value ?? '');
  const views = readableViews(text);
  if (views.some(holdsSecret)) return true;
  let budget = DECODING_LIMIT * (text.length + 1_000);
  for (const view of views) {
    for (const run of encodedRuns(view)) {
      budget -= run.length;
      if (budget < 0 || decodings(run).some(holdsSecret)) return true;
    }
  }
  const address = parseAddress(text);
  return address !== undefined && namesSecret(address);
}

const parseAddress = (text: string): URL | undefined => (URL.canParse(text) ? new URL(text) : undefined);

/** The text as a person could read it: percent signs decoded, invisible signs gone, reversed, an address put together. */
function readableViews(text: string): string[] {
  const chain = [text];
  for (let step = 0; step < 3; step += 1) {
    const decoded = percentDecoded(chain.at(-1) ?? '');
    if (decoded === chain.at(-1)) break;
    chain.push(decoded);
  }
  return chain.flatMap((form) => {
    const bare = form.replace(INVISIBLE, '');
    const address = parseAddress(bare);
    const joined = address && [
      rejoined([...address.searchParams.values()]),
      rejoined(address.pathname.split('/')),
      rejoined(address.hostname.split('.')),
    ];
    return [form, bare, [...bare].reverse().join(''), ...(joined ?? [])];
  });
}

/** The parts as one word, begun at each of them: a key is known by the start of its word. */
const rejoined = (parts: readonly string[]): string =>
  [parts.join(''), ...parts.map((_, at) => parts.slice(at, at + KEY_PIECES).join(''))].join('\n');

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Runs that may be base64 or hexadecimal; the encoded part may also begin behind any slash. */
function* encodedRuns(view: string): Generator<string> {
  for (const [run] of view.matchAll(ENCODED_RUNS)) {
    yield run;
    for (let at = run.indexOf('/'); at >= 0 && run.length - at > MIN_ENCODED; at = run.indexOf('/', at + 1))
      yield run.slice(at + 1);
  }
}

function decodings(run: string): string[] {
  const base64 = Buffer.from(run, 'base64').toString('utf8');
  const isHex = run.length % 2 === 0 && /^[0-9a-f]+$/i.test(run);
  return isHex ? [base64, Buffer.from(run, 'hex').toString('utf8')] : [base64];
}

/** Credentials before the host, or a filled parameter whose name says that it is secret. */
function namesSecret(address: URL): boolean {
  if (address.username || address.password) return true;
  const inPath = address.pathname
    .split(';')
    .slice(1)
    .map((part) => part.split('='));
  return [...address.searchParams, ...inPath].some(
    ([name = '', value = '']) => value !== '' && nameParts(name).some((part) => SECRET_NAME_PARTS.has(part)),
  );
}

const nameParts = (name: string): string[] =>
  name
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .split(/[^a-z0-9]+/);
