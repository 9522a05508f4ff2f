// One request to the account service.
import { recordOf } from '../../../shared/values.ts';
import { fetchWithTimeout, readJsonCapped } from '../../core/net.ts';
import { outsideAddress } from '../../core/outside-services.ts';

const TIMEOUT_MS = 12_000;
const ANSWER_MAX_BYTES = 64 * 1024;
/** The owner's lists are long, and the account page holds a photo. */
export const OWNER_MAX_BYTES = 2 * 1024 * 1024;

export type Route = readonly [method: 'GET' | 'PUT' | 'POST', path: string];

interface Sent {
  readonly body?: unknown;
  readonly token?: string;
  readonly max?: number;
}

/** Status 0 stands for no answer. What isn't JSON is none: a hotel's login page answers 200 too. */
interface Reply {
  readonly status: number;
  readonly body: Readonly<Record<string, unknown>>;
}

/** The empty text in a copy without an account service. */
export const accountAddress = (path: string): string => outsideAddress('accountHost', path);

async function callOnce(
  [method, path]: Route,
  { body, token, max = ANSWER_MAX_BYTES }: Sent,
): Promise<Reply> {
  try {
    const headers = {
      'Content-Type': 'application/json',
      ...(token && { Authorization: `Bearer ${token}` }),
    };
    const options = { method, headers, ...(method !== 'GET' && { body: JSON.stringify(body ?? {}) }) };
    const response = await fetchWithTimeout(accountAddress(path), options, TIMEOUT_MS);
    return { status: response.status, body: recordOf(await readJsonCapped(response, max)) };
  } catch {
    return { status: 0, body: {} };
  }
}

/** A read without an answer is tried once more. A write never is: it may have arrived. */
export async function call(route: Route, sent: Sent): Promise<Reply> {
  const reply = await callOnce(route, sent);
  return reply.status === 0 && route[0] === 'GET' ? callOnce(route, sent) : reply;
}
