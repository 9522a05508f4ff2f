/*
 * Builds the part of an agent's page that lists the enabled connections, with a switch for each.
 * The switches change the entries of the shared `mcpServers` list in place and save it; the panel
 * opened from here edits the same list, so its closing draws this section again.
 */
import type { McpServerEntry } from '../../shared/channels/mcp.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { makeSetRow, setCard, setHint, setSection } from '../base/setting-row.ts';
import { mcpServers, persistMcp } from './mcp-list.ts';
import { openMcpPanel } from './mcp-panel.ts';

const nameOf = ({ name }: McpServerEntry) => name || t('mcp.noName');

function serverRow(server: McpServerEntry, agent: string): HTMLElement {
  // `off` names the agents that are left out, so a server without that list is on for everybody.
  const control = makeSwitch(!server.off?.includes(agent), (on) => {
    // Taking the agent out first keeps it from being listed twice when it is added back.
    const others = (server.off ?? []).filter((id) => id !== agent);
    server.off = on ? others : [...others, agent];
    persistMcp();
  });
  control.title = t('mcp.forThis');
  return makeSetRow(nameOf(server), undefined, control);
}

/** On an agent's page: which of the person's connections this agent gets. */
export function buildAgentMcpSection(agent: string): HTMLElement {
  const status = el('p', 'set-message');
  const rows = setCard();
  const configure = button('btn small', () => openMcpPanel(configure, draw), t('mcp.configure'));

  function draw(): void {
    const enabled = mcpServers.filter((server) => server.enabled);
    status.textContent =
      enabled.length > 0 ? t('mcp.connected', { list: enabled.map(nameOf).join(', ') }) : t('mcp.none');
    rows.replaceChildren(...enabled.map((server) => serverRow(server, agent)));
  }

  draw();
  const acts = el('div', 'set-acts', configure);
  return setSection(t('mcp.title'), setHint(t('mcp.hint')), status, rows, acts, setHint(t('mcp.shared')));
}
