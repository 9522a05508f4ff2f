// A turn with web search: one request, the whole answer, and its sources listed under it.
import type { ProviderUsage } from '../../../../shared/turn-events.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { awakeSignal } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import type { ProviderRecord } from '../contract.ts';
import {
  providerFetchWithRetry,
  providerHttpError,
  readJsonCapped,
  readTextCapped,
  retryNotes,
} from '../provider-net.ts';
import { throwIfFailed } from '../turn/chat-request.ts';
import { cutNote } from '../turn/cut-note.ts';
import { deliverFinal } from '../turn/final-answer.ts';
import {
  billSearch,
  KeyFailure,
  masked,
  type ProviderTurn,
  TurnFailure,
  usageOf,
} from '../turn/provider-turn.ts';
import { SEARCH_PROTOCOLS, type SearchMode } from './search-protocols.ts';
import { sourcesBlock } from './sources.ts';

/** For the request with all its retries: the provider searches before it answers. */
const PROVIDER_SEARCH_TIMEOUT_MS = 120_000;
const QUERY_CHARS = 90;

/** Nothing for a provider that can't search, and for one that always does. */
export const resolveSearchMode = ({ search }: ProviderRecord, isWanted: unknown): SearchMode | undefined =>
  isWanted === true && search && search !== 'always' ? search : undefined;

/**
 * Opens a tool row, waits for the whole answer, closes the row and hands the text with its sources
 * to `deliverFinal`. A failure goes on to the caller after the row is closed. Gives undefined when
 * the answer has no token counts.
 */
export async function providerSearchTurn(
  turn: ProviderTurn,
  mode: SearchMode,
): Promise<ProviderUsage | undefined> {
  const { send, cfg } = turn;
  // Derived from the turn's id, so that `tool` and `tool_done` name the same row.
  const toolId = `web-${turn.id}`;
  // Masked before it is cut: half a key is no longer known as one.
  const query = masked(turn.prompt, turn.key).replace(/\s+/g, ' ').trim().slice(0, QUERY_CHARS);
  send({ type: 'tool', toolId, label: t('main.tool.websearch') + query, actKind: 'web', actName: '' });
  // In this mode another model answers than the one chosen, so the window is told which.
  if (mode === 'search-model')
    send({ type: 'note', text: t('main.prov.searchNote', { model: cfg.searchModel }) });
  const answer = await search(turn, mode).catch((error) => {
    // A stopped turn gets no failed row. A timeout aborts the deadline and not the turn's own
    // signal, so it does get one.
    if (!turn.signal.aborted) send({ type: 'tool_done', toolId, ok: false });
    throw error;
  });
  send({ type: 'tool_done', toolId, ok: true });
  const { text, end, sources, counts } = SEARCH_PROTOCOLS[mode].read(answer);
  const cut = cutNote(cfg.name, end);
  // With no text the cut note itself becomes the answer; that is why it is sent as a note below
  // only when there is text, or it would appear twice.
  const shown = text || (cut ?? t('main.prov.emptyAnswer'));
  deliverFinal(turn, shown + sourcesBlock(sources), { phase: 'SEARCH_FINAL' });
  if (cut && text) send({ type: 'note', text: cut });
  // Zero counts as no usage too: two of the protocols give a record of zeros when the answer holds
  // no counts.
  if (!counts?.used) return undefined;
  if (mode !== 'search-model') return { ...counts, window: turn.capabilities.contextWindow };
  // The search model has prices of its own, and a fee for each request.
  turn.lastUsage = answer.usage;
  turn.paidModel = textOf(cfg.searchModel);
  // Both calls get nothing but the turn, so the usage and the paid model have to be on it by now.
  billSearch(turn);
  return usageOf(turn);
}

async function search(turn: ProviderTurn, mode: SearchMode): Promise<Readonly<Record<string, unknown>>> {
  const { name } = turn.cfg;
  const [url, init] = SEARCH_PROTOCOLS[mode].request(turn);
  const deadline = awakeSignal(PROVIDER_SEARCH_TIMEOUT_MS);
  // Either a stop or the deadline ends the request; the catch below tells them apart by looking at
  // `deadline`.
  const signal = AbortSignal.any([turn.signal, deadline]);
  try {
    const hooks = retryNotes(turn.cfg, turn.send, () => undefined, turn.retryDelays);
    const response = await providerFetchWithRetry(fetch, url, { ...init, signal }, hooks);
    const { status } = response;
    if (!response.ok) {
      // A body that can't be read becomes an empty text, so the status still decides the error.
      const said = await readTextCapped(response).catch(() => '');
      if (status === 402 || status === 429)
        throw new TurnFailure(providerHttpError(name, status, response, said), status, said);
      const text = t('main.prov.searchCode', { name, status });
      // A refused key has an error class of its own, apart from other failures.
      if (status === 401 || status === 403)
        throw new KeyFailure(text + t('main.prov.searchCheckKey'), status, said);
      throw new TurnFailure(text, status, said);
    }
    const answer = recordOf(await readJsonCapped(response));
    throwIfFailed(turn, answer);
    return answer;
  } catch (error) {
    // Checked first, because a deadline surfaces as some abort error from the request or the
    // reading. A stop by the person passes through unchanged, and so do the failures thrown above.
    if (deadline.aborted) throw new TurnFailure(t('main.prov.searchTimeout', { name }));
    // A syntax error means that the body was no JSON.
    throw error instanceof SyntaxError ? new TurnFailure(t('main.prov.searchGeneric', { name })) : error;
  }
}
