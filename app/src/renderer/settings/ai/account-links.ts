/*
 * Turns an engine's entry in a fixed table into a row of outside links to its account pages. The
 * kind of each link serves as the end of its translation key, so a new kind in `Links` also needs
 * its text under `settings.link`.
 */
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { outsideLink } from '../connections/conn-kit.ts';

type Links = Readonly<Partial<Record<'usage' | 'billing' | 'plan', string>>>;

/** By engine: `gpt` is GPT by key. */
const AGENT_ACCOUNT_LINKS: Readonly<Record<string, Links>> = {
  claude: { usage: 'https://claude.ai/settings/usage', billing: 'https://claude.ai/settings/billing' },
  codex: { usage: 'https://chatgpt.com/codex/settings/usage', plan: 'https://chatgpt.com/#pricing' },
  gpt: {
    usage: 'https://platform.openai.com/usage',
    billing: 'https://platform.openai.com/settings/organization/billing/overview',
  },
  deepseek: { usage: 'https://platform.deepseek.com/usage', billing: 'https://platform.deepseek.com/top_up' },
  gemini: { usage: 'https://aistudio.google.com/usage', billing: 'https://console.cloud.google.com/billing' },
  perplexity: { billing: 'https://www.perplexity.ai/account/api/billing' },
  grok: { billing: 'https://console.x.ai/' },
  elevenlabs: { usage: 'https://elevenlabs.io/app/usage', plan: 'https://elevenlabs.io/app/subscription' },
  fal: { billing: 'https://fal.ai/dashboard/billing' },
};

/**
 * The buttons follow the order in the table: `codex` gives usage, then plan. An engine that is not
 * listed gives `undefined` and not an empty row, so the caller has to allow for that.
 */
export function buildAgentAccountLinks(engine: string): HTMLElement | undefined {
  const links = Object.entries(AGENT_ACCOUNT_LINKS[engine] ?? {}).map(([kind, address]) =>
    outsideLink('btn small', `${t(`settings.link.${kind}`)} ↗`, address),
  );
  return links.length > 0 ? el('div', 'set-acts account-links', ...links) : undefined;
}
