// The owner's view of the brain: the library, the specialists with their switches, and the core rules.
import type { BrainCatalog, CatalogRule } from '../../shared/channels/brain.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t, tp, uiLang } from '../base/i18n.ts';
import { lockIcon, makeSetRow, setCard, setHint, setSection } from '../base/setting-row.ts';
import { ensureBrainCatalog } from '../brain/brain-catalog.ts';
import { brainLabel } from '../brain/brain-labels.ts';
import * as choices from '../brain/brain-selections.ts';
import { countOf, foldCard, specLine } from './fold-card.ts';
import { specSvg } from './icons.ts';
import { buildSpecialistsGroup } from './library-group.ts';

/**
 * The order here is the order of the rows in the base card. `coreRules` leaves these ids out, so a
 * rule isn't shown twice.
 */
const BASE_RULE_IDS = ['CORE-SCOPE-AND-ACCEPTANCE', 'CORE-ROOT-CAUSE', 'CORE-CLEAN-WORK'];

/**
 * `||` rather than `??`, so an empty translation also falls back to the rule's own text.
 */
const coreText = (rule: CatalogRule, field: 'title' | 'summary') =>
  rule.i18n[uiLang()]?.[field] || rule[field];
const alwaysOn = () => el('span', 'spec-count', lockIcon(), t('appset.alwaysOn'));
const skillCount = (n: number) => countOf(`${n} ${tp('appset.skillN', n)}`);
const skillsLabel = () => setHint(t('appset.skillsLabel'));

export function buildOwnerPane(): HTMLElement {
  const loading = setHint(t('common.loading'));
  // The pane is returned before this settles, so the callback finds `loading` already inside its
  // parent, which `replaceWith` needs.
  ensureBrainCatalog()
    .then((catalog) => {
      // Must come before the cards are built, because `coreRules` reads the stored choices through
      // `isCoreOn` while it makes the switches.
      choices.migrateCoreDisabledIds(catalog.core);
      // All the arguments are built before the swap. If one of them throws, the hint is still in
      // the pane and the catch below can turn it into the failure text.
      loading.replaceWith(
        baseRulesCard(catalog),
        ...catalog.categories.map((category) => categoryBlock(catalog, category)),
        setHint(t('appset.specialists.foot')),
        coreRules(catalog, 'protected', t('appset.protLabel')),
        coreRules(catalog, 'preference', t('appset.prefLabel')),
      );
    })
    .catch(() => loading.replaceChildren(t('appset.brainReadFail')));
  // The library block loads by itself, so a failure there doesn't keep the catalog from showing,
  // nor the other way round.
  return el('div', 'spec-pane', buildSpecialistsGroup(), loading);
}

/**
 * The visible name stands outside the switch, so the box gets it as its accessible label. The box
 * is handed back for callers that change its state later.
 */
function namedSwitch(name: string, ...options: Parameters<typeof makeSwitch>) {
  const toggle = makeSwitch(...options);
  const box = toggle.firstElementChild as HTMLInputElement;
  box.ariaLabel = name;
  return { toggle, box };
}

function skillRow(name: string, ...options: Parameters<typeof makeSwitch>) {
  const { toggle, box } = namedSwitch(name, ...options);
  return { row: el('div', 'spec-skill', el('i', 'spec-dot'), el('span', 'set-info', name), toggle), box };
}

function coreRules({ core }: BrainCatalog, type: string, label: string): HTMLElement {
  // Base rules are dropped whatever their type, since they have a card of their own.
  const rows = core
    .filter((rule) => rule.type === type && !BASE_RULE_IDS.includes(rule.id))
    .map((rule) => {
      // A protected rule gets a fixed label instead of a switch, so nothing here can turn it off.
      const end =
        type === 'protected'
          ? alwaysOn()
          : makeSwitch(choices.isCoreOn(rule), (on) => choices.setCoreItem(rule.id, on));
      const row = makeSetRow(coreText(rule, 'title'), coreText(rule, 'summary'), end);
      row.dataset.rule = rule.id;
      return row;
    });
  return setSection(label, setCard(...rows));
}

/**
 * With none of the base rules in the catalog this returns an empty string, which `replaceWith`
 * accepts as an empty text node, so no empty card appears.
 */
function baseRulesCard({ core }: BrainCatalog): HTMLElement | string {
  // An id that the catalog lacks becomes `[]`, which `flatMap` drops. With two of the three ids
  // found, the card shows two rows and counts 2.
  const rules = BASE_RULE_IDS.flatMap((id) => core.find((rule) => rule.id === id) ?? []);
  if (rules.length === 0) return '';
  const [name, about] = [t('appset.baseRules.name'), t('appset.baseRules.desc')];
  const head = specLine(specSvg('security'), name, about, skillCount(rules.length), alwaysOn());
  // The rows look like those of a specialist's skills, but their switches are on, locked and tied
  // to a handler that does nothing.
  const rows = rules.map((rule) => skillRow(coreText(rule, 'title'), true, () => undefined, true).row);
  return foldCard('set-card spec-base', head, [skillsLabel(), ...rows], true);
}

function categoryBlock(
  catalog: BrainCatalog,
  { id, title }: BrainCatalog['categories'][number],
): HTMLElement {
  // `filter` returns a new array, so the in-place sort leaves the catalog's own order alone.
  const members = catalog.specialists
    .filter(({ category }) => category === id)
    .sort((a, b) => a.order - b.order);
  const count = countOf(`${members.length} ${tp('appset.specN', members.length)}`);
  const head = specLine(specSvg(id), brainLabel(`category:${id}`, 'title', uiLang(), title), '', count);
  return foldCard(
    'spec-category',
    head,
    members.map((member) => specialistCard(catalog, member)),
    true,
  );
}

function specialistCard(
  catalog: BrainCatalog,
  { id, title, description }: BrainCatalog['specialists'][number],
) {
  // Both choices are read once, when the card is built. After that, the handler of the
  // specialist's switch keeps the boxes in step.
  const isOn = choices.getEnabledProfiles().includes(id);
  const exceptions = choices.getDisabledSkills();
  const skills = catalog.skills
    .filter(({ profileId }) => profileId === id)
    .map((skill) => {
      const name = brainLabel(skill.id, 'title', uiLang(), skill.title);
      const set = (on: boolean) => choices.setSkillDisabled(skill.id, on);
      // A skill shows as on only when its specialist is on and it isn't an exception. With the
      // specialist on, an excepted skill is unchecked but can be switched; with the specialist
      // off, every skill is unchecked and locked.
      return { set, ...skillRow(name, isOn && !exceptions.includes(skill.id), set, !isOn) };
    });
  const name = brainLabel(id, 'title', uiLang(), title);
  const { toggle } = namedSwitch(name, isOn, (on) => {
    choices.setProfileEnabled(id, on);
    for (const { set, box } of skills) {
      // No exception is left behind: it would empty the specialist when a chip connects it later.
      set(true);
      // Setting these properties fires no change event, so the skill handlers don't run again.
      // Switching on checks and unlocks each box, and switching off clears and locks it, as a
      // freshly built card would show.
      Object.assign(box, { checked: on, disabled: !on });
    }
  });
  const about = brainLabel(id, 'description', uiLang(), description);
  const head = specLine(specSvg(id), name, about, skillCount(skills.length));
  const fold = foldCard('', head, [skillsLabel(), ...skills.map(({ row }) => row)]);
  // The switch stands beside the fold, not in its summary, so a click on it doesn't open or close
  // the card.
  const card = el('div', 'set-card spec-switched', fold, toggle);
  card.dataset.specialist = id;
  return card;
}
