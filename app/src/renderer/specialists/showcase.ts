/*
 * Builds a fixed showcase of specialists, grouped by section, from one table of keys. Each section
 * folds and starts closed, with its number of specialists in the head. The keys pick both the
 * icons and the translated texts, so the table alone decides what appears and in which order.
 */
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { setHint, setSection } from '../base/setting-row.ts';
import { countOf, foldCard, specLine } from './fold-card.ts';
import { specSvg } from './icons.ts';

/**
 * A new key or id also needs its strings: `docs` reads `mstudio.sec.docs` and `sp.secd.docs`, and
 * `cfo` reads `sp.n.cfo` and `sp.d.cfo`. The nine ids of `docs` give a count of 9.
 */
export const SPEC_SHOWCASE = {
  docs: ['cfo', 'accountant', 'tax', 'lawRealty', 'lawCorp', 'lawLabor', 'lawIt', 'lawAds', 'advocate'],
  design: ['uiDesigner', 'designer3d'],
  arch: ['architect', 'structural', 'mep', 'estimator', 'finishing', 'interior', 'supply'],
  photo: ['retoucher'],
  video: ['editor', 'scriptwriter'],
  sound: ['soundEngineer'],
  dev: ['programmer', 'frontend', 'backend', 'mobile', 'qa', 'devops', 'security'],
} as const;

/** A display only: it switches nothing on. */
export function buildSpecialistsShowcase(): HTMLElement {
  const sections = Object.entries(SPEC_SHOWCASE).map(([key, ids]) => {
    const count = countOf(t('sp.count', { n: ids.length }));
    const head = specLine(specSvg(key), t(`mstudio.sec.${key}`), t(`sp.secd.${key}`), count);
    const cards = ids.map((id) =>
      el('div', 'spec-line', ...specLine(specSvg(id), t(`sp.n.${id}`), t(`sp.d.${id}`))),
    );
    const section = foldCard('set-card', head, cards);
    // Of the blocks that share a name, only one is open at a time.
    section.setAttribute('name', 'spec-showcase');
    return section;
  });
  return setSection(t('sp.label'), setHint(t('sp.hint')), ...sections);
}
