/*
 * Builds the owner's panes and a segmented control that shows one of them at a time. Some content
 * is built here, and the rest comes from builders that other rooms register in `adminPanes`, each
 * called with the same `place`. `slot` stands in for such content, so a pane can exist before its
 * content does, and a pane that turns out empty loses its button afterwards.
 */
import './admin.css';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { adminPanes, type SettingsPlace } from '../../state/settings.ts';
import { slot } from '../slot.ts';
import { baseRules, brainBlock } from './brain-block.ts';
import { buildGuardsGroup } from './guards-group.ts';
import { feedbackFileSection, usageMeasureSection } from './service-pane.ts';

type Added = Parameters<typeof adminPanes.get>[0];

/** The owner's tools, one pane at a time. A pane that only another room fills has a button only when that room gives one. */
export function buildAdminTab(place: SettingsPlace): HTMLElement {
  const added = (key: Added, onNothing?: () => void) => slot(() => adminPanes.get(key)?.(place), onNothing);
  const pane = (value: string, ...parts: HTMLElement[]) => ({
    value,
    name: t(`appset.admin.pane.${value}`),
    node: el('div', 'admin-pane', ...parts),
  });
  // Called while `panes` is still being put together, this could not read `panes` or `segments`
  // yet. The microtask runs after `buildAdminTab` has returned, when both are set. The button is
  // found by position, so the segments must stand in the order of `panes`.
  const withdraw = (key: string) => () =>
    queueMicrotask(() =>
      segments.children[panes.findIndex(({ value }) => value === key)]?.setAttribute('hidden', ''),
    );
  const foreign = (key: Added) => pane(key, added(key, withdraw(key)));
  const panes = [
    pane(
      'specialists',
      added('specialists'),
      brainBlock(),
      slot(() => baseRules(place)),
    ),
    foreign('design'),
    pane('guards', slot(buildGuardsGroup), added('tokens')),
    pane('service', feedbackFileSection(place), added('peopleFeedback'), usageMeasureSection()),
    foreign('media'),
    foreign('releases'),
  ];
  function show(chosen: string): void {
    for (const { value, node } of panes) node.hidden = value !== chosen;
  }
  const segments: HTMLElement = buildLookPick(panes, 'specialists', show);
  segments.ariaLabel = t('appset.tab.skills');
  show('specialists');
  return el('div', 'set-slot', segments, ...panes.map(({ node }) => node));
}
