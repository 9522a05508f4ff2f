/*
 * Lays out the connections tab in five sections: subscription logins, keys, the local program,
 * code and the person's own server. The rows fetch and redraw their own state; this code only
 * places them and passes on the overlay, whose presence in the page keeps the refreshers alive.
 * Last, it scrolls to the agent that the place names.
 */
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { setCard, setSection } from '../../base/setting-row.ts';
import { AGENT_PROVIDER } from '../../state/agents.ts';
import { calls } from '../../state/calls/index.ts';
import { type SettingsPlace, settingsRows } from '../../state/settings.ts';
import { slot } from '../slot.ts';
import { buildAgentLoginRows } from './agent-login-rows.ts';
import { buildGithubRow } from './github-row.ts';
import { buildHybridProviderRow } from './gpt-card.ts';
import { buildOllamaRow, keyRowOf } from './key-rows.ts';
import { buildOwnServerRow } from './own-server-panel.ts';

const KEYED = ['deepseek', 'gemini', 'perplexity', 'grok', 'elevenlabs'];

export function buildConnectionsTab(place: SettingsPlace): HTMLElement {
  const keys = el(
    'div',
    'set-grid',
    buildHybridProviderRow(place.overlay),
    ...KEYED.map((id) => setCard(keyRowOf(id))),
    slot(() => settingsRows.get('mediaKeys')?.(place)),
  );
  const tab = el(
    'div',
    'set-slot',
    setSection(t('conn.group.subscription'), setCard(...buildAgentLoginRows(place.overlay))),
    setSection(t('conn.group.keys'), keys),
    setSection(t('conn.group.local'), setCard(buildOllamaRow())),
    setSection(t('conn.group.code'), setCard(buildGithubRow()), calls.buildGithubJournalStrip()),
    setSection(t('own.group'), setCard(buildOwnServerRow())),
  );
  // On a small screen the row of the agent that lacks its key may stand far below.
  const agent = place.takeAgent() ?? '';
  // An agent without an entry in AGENT_PROVIDER is sought by its own id in data-conn, which
  // connRow sets. The scroll waits for a frame because the tab joins the page only after it is
  // returned. With no match nothing moves.
  const row = tab.querySelector(`[data-conn="${AGENT_PROVIDER[agent] ?? agent}"]`);
  requestAnimationFrame(() => row?.scrollIntoView({ block: 'center' }));
  return tab;
}
