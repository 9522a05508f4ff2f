/*
 * Builds the switches that let an agent read and write files, as far as its provider's abilities
 * go, and gives nothing when the provider has no tools.
 */
import { makeSwitch } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { makeSetRow, setCard, setHint, setSection } from '../../base/setting-row.ts';
import { AGENT_PROVIDER } from '../../state/agents.ts';
import { fileSwitchOn, setFileSwitch } from '../../state/file-switches.ts';
import { getProviderCaps } from '../../state/provider-caps.ts';

/** No switch for an ability that the provider lacks. */
export async function buildProviderReadFsSection(agent: string): Promise<HTMLElement | undefined> {
  const caps = (await getProviderCaps())[AGENT_PROVIDER[agent] ?? agent];
  if (!caps?.tools) return undefined;
  // The switch is kept under the agent, though the abilities are looked up by provider. With tools
  // but no write ability, only the read row appears, with the 'fs.toolsNever' hint below.
  const row = (name: 'read' | 'write', hint: string) =>
    makeSetRow(
      t(`fs.${name}Name`),
      t(hint),
      makeSwitch(fileSwitchOn(agent, name), (on) => setFileSwitch(agent, name, on)),
    );
  const read = row('read', caps.tools === 'fallback' ? 'fs.perplexityHint' : 'fs.readHint');
  const card = setCard(read, caps.write ? row('write', 'fs.writeHint') : '');
  return setSection(
    t('fs.title'),
    card,
    caps.tools === 'dynamic' ? setHint(t('fs.dynamicHint')) : '',
    setHint(t(caps.write ? 'fs.toolsNeedWrite' : 'fs.toolsNever')),
  );
}
