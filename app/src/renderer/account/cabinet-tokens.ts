// For the owner: how heavy the rules are that each open window's agent gets with every message.
import { formatTokens } from '../../shared/utils-text.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { makeSettingRow, setCard, setHint, setSection, setSub } from '../base/setting-row.ts';
import { brainWeightTokens } from '../brain/brain-catalog.ts';
import { addAgentLogo } from '../settings/connections/conn-kit.ts';
import { agentLabel } from '../windows/agents.ts';
import { winsInGroup } from '../windows/lookups.ts';
import { tabTitleFor } from '../windows/tabs.ts';

/** The block that was built last. Only its newest paint may write into the list. */
let mount: { readonly list: HTMLElement; paints: number } | undefined;

export function buildAgentTokensBlock(): HTMLElement {
  // Each block has its own list and count, so a paint that is still waiting for an earlier block
  // can't write into this one.
  mount = { list: setCard(), paints: 0 };
  const block = setSection(t('cab.tokens.title'), setHint(t('cab.tokens.hint')), mount.list);
  block.dataset.block = 'agent-tokens';
  // The block is not in the page yet, so `refreshAgentTokens` would skip it: the first paint is
  // started directly.
  void paintAgentTokens(mount);
  return block;
}

/**
 * Does nothing before a block has been built, or once its list has left the page.
 */
export function refreshAgentTokens(): void {
  if (mount?.list.isConnected) void paintAgentTokens(mount);
}

/** The titles of the open windows, by agent. */
function groupOpenWindows(): Map<string, string[]> {
  // Agents keep the order of their first window: claude, fal, claude gives claude with two titles,
  // then fal with one.
  const groups = new Map<string, string[]>();
  for (const col of winsInGroup(document.body)) {
    const agent = col.dataset.agent ?? '';
    groups.set(agent, [...(groups.get(agent) ?? []), tabTitleFor(col)]);
  }
  return groups;
}

const tokenLineText = (title: string, tokens?: number): string =>
  `${title} · ${tokens === undefined ? '—' : `~${formatTokens(tokens)} ${t('route.unit.tok')}`}`;

/**
 * Asks for the weight once and repeats it on the line of each of the agent's windows. Without a
 * weight the lines show a dash and the title tells of the failure.
 */
async function agentRow([agent, titles]: [string, string[]]): Promise<HTMLElement> {
  const weight = await brainWeightTokens(agent);
  const { row, info, name } = makeSettingRow(agentLabel(agent));
  addAgentLogo(name, agent);
  const title = weight ? t('brainWeight.title', weight) : t('brainWeight.failTitle');
  info.append(...titles.map((each) => Object.assign(setSub(tokenLineText(each, weight?.tokens)), { title })));
  return row;
}

async function paintAgentTokens(block: NonNullable<typeof mount>): Promise<void> {
  // If paint 2 starts while paint 1 waits, `paints` is 2 and paint 1 drops its rows when it
  // resumes. The old rows stay visible until the new ones are ready.
  const own = ++block.paints;
  const rows = await Promise.all([...groupOpenWindows()].map(agentRow));
  if (own !== block.paints) return;
  block.list.replaceChildren(
    ...(rows.length > 0 ? rows : [el('div', 'set-row', setSub(t('cab.tokens.none')))]),
  );
}
