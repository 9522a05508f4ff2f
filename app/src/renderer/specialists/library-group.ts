/*
 * Builds the foldable list of library specialists with a switch for the check setting. The block
 * is returned at once with an empty count, and the main process's answer fills in the count, the
 * switch and the cards later. A failed answer leaves a hint in their place.
 */
import type { LibraryEntry } from '../../shared/channels/brain.ts';
import { STRINGS } from '../../shared/strings-dict.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { answerOf, makeSetRow, setCard, setHint } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { countOf, foldCard, specLine } from './fold-card.ts';
import { specSvg } from './icons.ts';

export function buildSpecialistsGroup(): HTMLElement {
  const count = countOf('');
  const group = foldCard(
    'spec-library',
    specLine(specSvg('docs'), t('appset.specLib.title'), '', count),
    [],
    true,
  );
  void answerOf(() => sundrel().adminSpecialists('list')).then((screen) => {
    if (!screen?.ok) return group.append(setHint(t('appset.specLib.fail')));
    count.textContent = String(screen.specialists.length);
    group.append(checkRow(screen.check), ...screen.specialists.map(specialistCard));
  });
  return group;
}

function checkRow(check: boolean): HTMLElement {
  // The switch has already moved when this runs, so a missing or refused answer puts the box back
  // to `!on` and shows a message.
  const toggle = makeSwitch(check, async (on) => {
    if ((await answerOf(() => sundrel().adminSpecialists('check', on)))?.ok) return;
    (toggle.firstElementChild as HTMLInputElement).checked = !on;
    flashStatus(t('appset.specLib.fail'));
  });
  return setCard(makeSetRow(t('appset.specLib.check'), t('appset.specLib.checkSub'), toggle));
}

function specialistCard(entry: LibraryEntry): HTMLElement {
  const textOf = (field: 'name' | 'about') => {
    const key = `appset.specLib.${field}.${entry.id}`;
    // Translated text wins when the dictionary has a key for this id; other entries show the text
    // they came with.
    return key in STRINGS ? t(key) : entry[field];
  };
  const count = countOf(t('appset.specLib.skills', { n: entry.skills.length }));
  const rows = entry.skills.map((id) => el('div', 'spec-skill', id));
  return foldCard('set-card', specLine(specSvg('docs'), textOf('name'), textOf('about'), count), rows);
}
