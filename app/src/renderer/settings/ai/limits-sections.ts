/*
 * Shows how much of a subscription's limits is used, for Claude and for Codex. `limitsSection`
 * returns at once with a loading hint, and the `fill` callback replaces the card's content when
 * the answer comes. Without a usage panel the card holds a hint instead.
 */
import type { LoginStatus } from '../../../shared/channels/connections.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, setCard, setHint, setSection } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { buildClaudeUsagePanel, buildCodexUsagePanel } from '../../limits/usage-panel.ts';
import { buildClaudeReloginHint } from '../connections/agent-login-rows.ts';
import { connStatusOnce } from '../connections/conn-kit.ts';

function limitsSection(
  titleKey: string,
  fill: (card: HTMLElement, title: Element | null) => Promise<void>,
): HTMLElement {
  const card = setCard(setHint(t('limits.loading')));
  card.classList.add('padded');
  const section = setSection(t(titleKey), card);
  void fill(card, section.firstElementChild);
  return section;
}

/**
 * The order decides which reason is told: a needed login comes before missing data, and the login
 * method matters only when the status is ok.
 */
function whyNoLimits(status?: LoginStatus): string {
  if (status?.needsRelogin) return 'settings.limits.reloginHint';
  if (!status?.ok) return 'settings.limits.noData';
  return status.method === 'token' ? 'settings.limits.tokenLogin' : 'settings.limits.offline';
}

export const buildClaudeLimitsSection = (): HTMLElement =>
  limitsSection('claudeLimits.title', async (card, title) => {
    // The status is asked for before the usage is awaited, so both requests run side by side. It
    // is used only when there is no panel.
    const asked = connStatusOnce();
    const panel = buildClaudeUsagePanel(await answerOf(() => sundrel().claudeUsage()));
    if (panel) {
      title?.replaceChildren(panel.title);
      return card.replaceChildren(panel.node);
    }
    const status = (await asked)?.claude;
    card.replaceChildren(
      setHint(t(whyNoLimits(status))),
      status?.needsRelogin ? buildClaudeReloginHint() : '',
    );
  });

export const buildCodexLimitsSection = (): HTMLElement =>
  limitsSection('codexLimits.title', async (card) => {
    const panel = buildCodexUsagePanel(await answerOf(() => sundrel().codexLimits()));
    card.replaceChildren(panel?.node ?? setHint(t('codexLimits.noData')));
  });
