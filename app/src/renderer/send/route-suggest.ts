// Before a message leaves a free window, the specialists that fit it are offered, or go along by themselves.
import type { BrainSuggestion, ClarifyAnswer, SuggestAnswer } from '../../shared/channels/brain.ts';
import { el } from '../base/el.ts';
import { t, uiLang } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { isBrainAgent } from '../brain/brain-catalog.ts';
import { brainLabel } from '../brain/brain-labels.ts';
import {
  getEnabledProfiles,
  isAutoConnectOn,
  isSpecHintsOn,
  setProfileEnabled,
} from '../brain/brain-selections.ts';
import { calls } from '../state/calls/index.ts';
import { chatIdOfWindow } from '../state/windows.ts';
import { isSendBusy } from './busy.ts';
import { sendInColumn } from './composer.ts';
import {
  bundleWeight,
  type Choice,
  removeRouteSuggest,
  showAutoConnectBadge,
  showChip,
} from './route-chip.ts';
import { isInfoQuestion } from './route-intent.ts';
import { inputOf } from './send-button.ts';

/**
 * Columns whose question to the router is still open. Another send from such a column is ignored,
 * so one message can't leave twice.
 */
const asking = new WeakSet<HTMLElement>();

const textIn = (col: HTMLElement) => inputOf(col)?.value.trim() ?? '';
const domainName = ({ domain, title }: { domain: string; title: string }) =>
  brainLabel(`domain:${domain}`, 'title', uiLang(), title || domain);

/**
 * Sends directly when neither setting is on, the agent isn't a brain agent, the field is empty,
 * the text is a studio command, or a chip was already shown for this very text. Escape closes a
 * chip but leaves that mark, so sending again goes straight out.
 */
export function maybeSuggestThenSend(col: HTMLElement): void {
  if (asking.has(col)) return;
  const text = textIn(col);
  const isWanted = (isSpecHintsOn() || isAutoConnectOn()) && isBrainAgent(col.dataset.agent ?? '');
  if (!isWanted || !text || col.dataset.suggestedFor === text || calls.studioCommand(text)) send(col);
  else void askBrain(col, text);
}

async function askBrain(col: HTMLElement, text: string): Promise<void> {
  asking.add(col);
  // Read before the wait, as the window may show another chat by the time the answer comes.
  const chatId = chatIdOfWindow(col);
  // A failed request counts as "no suggestion", so the message still goes out and the column
  // leaves `asking`.
  const answer = await sundrel()
    .brainSuggest(text)
    .catch((): SuggestAnswer => ({ status: 'none' }));
  // Comes before the checks below, since an early return would otherwise leave the column blocked
  // for good.
  asking.delete(col);
  // What the person has changed since then is not yet meant to be sent, and nothing is meant for another chat.
  if (!col.isConnected || textIn(col) !== text || chatIdOfWindow(col) !== chatId) return;
  if (answer.status === 'classified') decide(col, answer, text);
  else if (answer.status === 'clarify' && answer.candidates.length > 0 && isSpecHintsOn())
    showClarifySuggest(col, answer);
  else send(col);
}

/**
 * The single way out to the composer. It clears the mark and the chip first, so the same text
 * typed later is offered specialists again.
 */
function send(col: HTMLElement, extraProfiles: readonly string[] = []): void {
  delete col.dataset.suggestedFor;
  removeRouteSuggest(col);
  sendInColumn(col, { extraProfiles });
}

/** The main domain's team first, then what the other domains add, in the words of the interface. */
function mergeMixedSuggest(main: BrainSuggestion) {
  const bundles = [main, ...(main.secondary ?? [])];
  // Keyed by title, so a profile that several domains name under one title appears once, at its
  // first place.
  const profiles = new Map(
    bundles.flatMap(({ enableProfiles }) => enableProfiles.map(({ id, title }) => [title, id])),
  );
  const nameOf = (title: string) => brainLabel(profiles.get(title) ?? '', 'title', uiLang(), title);
  const enabled = getEnabledProfiles();
  const toEnable = [...profiles].filter(([, id]) => !enabled.includes(id));
  // `allOn` needs at least one profile. A suggestion without any has empty `ids` but isn't
  // `allOn`, which is how `showRouteSuggest` tells "nothing to connect" from "everything is on
  // already".
  return {
    mixed: bundles.length > 1,
    title: bundles.map(domainName).join(' + '),
    roles: [...new Set(bundles.flatMap(({ roleTitles }) => roleTitles))].map(nameOf).join(', '),
    allOn: profiles.size > 0 && toEnable.length === 0,
    ids: toEnable.map(([, id]) => id),
    names: toEnable.map(([title]) => nameOf(title)),
  };
}

function decide(col: HTMLElement, suggestion: BrainSuggestion, text: string): void {
  const { ids, names } = mergeMixedSuggest(suggestion);
  // A stopped turn may look ended while it still holds the window: the badge would land on its message.
  if (isAutoConnectOn() && ids.length > 0 && !isInfoQuestion(text) && !isSendBusy(col)) {
    const cost = bundleWeight(col, ids, 'auto-badge-cost');
    // Sending need not draw a row at once. Comparing the last row before and after keeps the badge
    // off an older message.
    const before = lastRow(col);
    send(col, ids);
    if (lastRow(col) !== before) showAutoConnectBadge(lastRow(col), names, cost);
  } else if (isSpecHintsOn()) showRouteSuggest(col, suggestion);
  else send(col);
}

const lastRow = (col: HTMLElement) => [...col.querySelectorAll('.bubble-row.user')].at(-1);

/**
 * Offers the team, or sends plainly if there is no suggestion or its profiles are all on. A
 * candidate chosen in `showClarifySuggest` also ends up here.
 */
function showRouteSuggest(col: HTMLElement, suggestion: BrainSuggestion | undefined): void {
  const offer = suggestion && mergeMixedSuggest(suggestion);
  if (!offer || offer.allOn) {
    send(col);
    return;
  }
  const { mixed, title, roles, ids } = offer;
  const words = t(`route.suggest.${mixed ? 'mixed' : roles ? 'withRoles' : 'noRoles'}`, { title, roles });
  const plainly = () => send(col);
  // No profile to switch on, though a domain was recognised: the chip just informs, and sending is
  // its one choice.
  if (ids.length === 0) {
    ask(
      col,
      [words, el('span', 'route-note', t('route.suggest.laterNote'))],
      [[t('composer.send'), plainly, 'primary']],
    );
    return;
  }
  // Switches the profiles on in the settings before the send, so none are passed along as extras.
  // The "once" choice passes the ids and leaves the settings alone.
  const forGood = () => {
    for (const id of ids) setProfileEnabled(id, true);
    send(col);
  };
  ask(
    col,
    [words, bundleWeight(col, ids, 'route-weight')],
    [
      [t('route.btn.once'), () => send(col, ids), 'primary'],
      [t('route.btn.always'), forGood],
      [t('route.btn.plain'), plainly, 'quiet'],
    ],
  );
}

/**
 * Offers at most three domains. Picking one closes this chip and may open the next with that
 * domain's team.
 */
function showClarifySuggest(col: HTMLElement, { question, candidates }: ClarifyAnswer): void {
  const domains = candidates
    .slice(0, 3)
    .map((candidate): Choice => [domainName(candidate), () => showRouteSuggest(col, candidate.suggest)]);
  // The router asks in Russian only.
  const words = (uiLang() === 'ru' && question) || t('route.clarify.fallback');
  ask(col, [words], [...domains, [t('route.btn.asIs'), () => send(col), 'quiet']]);
}

/** While the mark holds the field's text, the next send of it goes out without another chip. */
function ask(col: HTMLElement, words: readonly (Node | string)[], choices: readonly Choice[]): void {
  // The mark is set just when a chip is really shown. Without a composer row there is nothing to
  // choose from, so the message goes out at once. Editing the text afterwards breaks the match,
  // and the router is asked anew.
  if (showChip(col, words, choices)) col.dataset.suggestedFor = textIn(col);
  else send(col);
}
