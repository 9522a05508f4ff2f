// What the workspace asks of the account service. The service alone decides who may do what.
import type { AccountAnswer } from '../../../shared/channels/account.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { call, OWNER_MAX_BYTES, type Route } from './account-call.ts';
import {
  dropSession,
  isUnset,
  mediaMarkup,
  remember,
  rememberProfile,
  sessionToken,
} from './account-store.ts';

type Routes = ReadonlyMap<unknown, Route>;

const OWNER: Routes = new Map([
  ['all', ['GET', '/v1/owner/all']],
  ['settings', ['PUT', '/v1/owner/settings']],
  ['key', ['PUT', '/v1/owner/key']],
  ['providers', ['GET', '/v1/owner/providers']],
  ['feedback', ['GET', '/v1/owner/feedback']],
]);
const CABINET: Routes = new Map([
  ['get', ['GET', '/v1/cabinet']],
  ['profile', ['PUT', '/v1/cabinet/profile']],
]);

const signedOut = (): AccountAnswer => ({ state: 'out', ...(isUnset() && { unset: true }) });

export async function state(): Promise<AccountAnswer> {
  const token = sessionToken();
  if (!token) return signedOut();
  const { status, body } = await call(['GET', '/v1/me'], { token });
  // A late answer about a former session must neither end the present one nor lend it its rights.
  if (token !== sessionToken()) return state();
  if (status === 200) {
    remember(textOf(body.email), body.owner === true, body.media);
    return { state: 'in', me: body };
  }
  if (status !== 401) return { state: 'offline' };
  dropSession();
  return signedOut();
}

/** On this computer the session ends at once, even if the service hangs. The service is told after the paid work. */
export function logout(paidWorkEnds: () => Promise<unknown>): AccountAnswer {
  const token = sessionToken();
  dropSession();
  if (token) void paidWorkEnds().then(() => call(['POST', '/v1/logout'], { token }));
  return signedOut();
}

async function listed(routes: Routes, request: unknown): Promise<AccountAnswer> {
  const route = routes.get(recordOf(request).do);
  if (!route) return { error: 'denied' };
  const token = sessionToken();
  if (!token) return { error: isUnset() ? 'unset' : 'out' };
  const { status, body } = await call(route, { body: recordOf(request).body, token, max: OWNER_MAX_BYTES });
  if (status === 200) return body;
  const error = { 0: 'offline', 401: 'out' }[status] ?? (textOf(body.error) || 'server');
  return { error, ...(body.field !== undefined && { field: body.field }) };
}

export const owner = (request: unknown): Promise<AccountAnswer> => listed(OWNER, request);

export async function cabinet(request: unknown): Promise<AccountAnswer> {
  const token = sessionToken();
  const answer = await listed(CABINET, request);
  if (recordOf(request).do === 'get' && answer.profile && token === sessionToken())
    rememberProfile(answer.profile);
  return answer;
}

export interface FeedbackEntry {
  readonly kind: string;
  readonly text: string;
  readonly version: string;
  /** Only their number: the pictures stay on this computer. */
  readonly shots: number;
}

export async function sendFeedback({ kind, text, version, shots }: FeedbackEntry) {
  const token = sessionToken();
  if (!token) return { sent: false, why: 'out' };
  const { status } = await call(['POST', '/v1/feedback'], { body: { kind, text, version, shots }, token });
  return status === 200 ? { sent: true } : { sent: false, why: status === 0 ? 'offline' : 'server' };
}

/** The empty text once the saved settings are the remembered ones; else the refusal's word. */
async function saveSettings(body: object): Promise<string> {
  const answer = await owner({ do: 'settings', body });
  if (answer.ok !== true) return textOf(answer.error) || 'server';
  await state();
  return '';
}

export const saveMediaMarkup = async (markup: Readonly<Record<string, number>>): Promise<boolean> =>
  (await saveSettings({ media: { factor: Math.max(...Object.values(markup)), ...markup } })) === '';

export const saveProviders = (patch: object): Promise<string> =>
  saveSettings({ providers: { ...recordOf(mediaMarkup().providers), ...patch } });

export const ownerProviders = (): Promise<AccountAnswer> => owner({ do: 'providers' });
