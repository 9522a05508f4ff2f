// The money side of a model by key: what is left on the key, what its answers have cost, and its prices.

import type { AiBalance } from '../../../shared/channels/ai-money.ts';
import type { ProviderCaps } from '../../../shared/channels/providers.ts';
import { numberText } from '../../../shared/ui-lang.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, makeSetRow, setCard, setSection, setSub } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { AGENT_PROVIDER, runsOnCodex } from '../../state/agents.ts';
import { getProviderCaps } from '../../state/provider-caps.ts';

/**
 * For an agent outside this list the section is null.
 */
const MONEY_AGENTS = ['deepseek', 'gpt', 'gemini', 'perplexity', 'grok'];

/** They don't tell what a search costs. */
const SEARCHES_APART = ['gemini', 'grok'];

/**
 * Smaller sums keep more decimals, so that a cheap answer does not round to zero: 0.0123 gives
 * 0.012 and 0.00456 gives 0.0046. `Number` drops trailing zeros, so 2.50 becomes 2.5 before
 * `numberText` formats it.
 */
const fmtUsd = (usd: number): string =>
  `$${numberText(Number(usd.toFixed(usd >= 1 ? 2 : usd >= 0.01 ? 3 : 4)))}`;

/**
 * Several currencies are joined in one line. A missing answer, or a good one with no items, has no
 * reason and so ends at the 'aimoney.balanceFail' text.
 */
function balanceText(answer: AiBalance | undefined): string {
  if (answer?.ok && answer.items.length > 0) {
    const sum = answer.items
      .map(({ total, currency }) => `${numberText(total.toFixed(2))} ${currency}`)
      .join(' · ');
    return t('aimoney.balance', { sum });
  }
  const reason = answer?.ok ? undefined : answer?.reason;
  return t(
    reason === 'noKey' ? 'aimoney.noKey' : reason === 'site' ? 'aimoney.balanceSite' : 'aimoney.balanceFail',
  );
}

/**
 * A model without a price pair returns an empty array, which `flatMap` drops, so unpriced models
 * get no line.
 */
const priceLines = (caps: ProviderCaps | undefined): string[] =>
  (caps?.models ?? []).flatMap(({ id, name }) => {
    const pair = caps?.prices[id];
    return pair ? t('aimoney.priceRow', { name, in: pair[0], out: pair[1] }) : [];
  });

/** A subscription is measured in limits, not in money. The three parts fill in as their answers come. */
export function buildAgentMoneySection(agent: string): HTMLElement | null {
  if (!MONEY_AGENTS.includes(agent) || runsOnCodex(agent)) return null;
  // The balance and the prices belong to the provider, but the spending is asked for by agent.
  const provider = AGENT_PROVIDER[agent] ?? agent;
  const balance = setSub(t('aimoney.loading'));
  const spent = setSub();
  const card = setCard(makeSetRow(t('aimoney.account'), el('div', '', balance, spent)));

  void answerOf(() => sundrel().aiBalance(provider)).then((answer) => {
    balance.textContent = balanceText(answer);
  });
  void answerOf(() => sundrel().aiSpend(agent)).then((answer) => {
    // Without an answer the line simply stays empty, while the balance always ends in some text
    // once its call settles with an answer or undefined.
    if (!answer?.ok) return;
    const { today, month, since } = answer;
    const sum = t('aimoney.spent', { today: fmtUsd(today), month: fmtUsd(month), since });
    spent.textContent = SEARCHES_APART.includes(agent) ? `${sum} ${t('aimoney.searchesApart')}` : sum;
  });
  // The price row is added only when there is a price to show, so the card never has a heading
  // with nothing under it.
  void getProviderCaps().then((caps) => {
    const lines = priceLines(caps[provider]).map((line) => setSub(line));
    if (lines.length > 0) card.append(makeSetRow(t('aimoney.pricesHead'), el('div', '', ...lines)));
  });
  return setSection(t('aimoney.title'), card);
}
