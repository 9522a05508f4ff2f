// The card that says what a section is for: by itself at the first visit, later by the "?" beside the tabs.
import { demoFilm } from '../base/demo-film.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { readStoredList, writeStored } from '../base/stored.ts';
import { focusKey } from '../media-kit/keep-focus.ts';
import { cardOnSheet, headedLine, placeSheetCard, showSheetCard } from '../media-kit/sheet-card.ts';
import { planIconBtn } from '../plan/plan-elements.ts';
import type { StudioState } from '../studio/studio-state.ts';
import type { SectionName } from './media-state.ts';
import { loadMediaSection } from './section-table.ts';

const SEEN_KEY = 'varnolt.intro.seen3';

/** The section whose tabs were drawn last, and its card until the person closes it. */
interface Visit {
  readonly section: SectionName;
  card?: HTMLElement | undefined;
  isClosed?: boolean;
}
const visits = new WeakMap<StudioState, Visit>();

function introShow(studio: StudioState, visit: Visit): void {
  const { section } = visit;
  const [lead = '', ...points] = t(`intro.${section}.text`).split('\n');
  const list = el('ul', '', ...points.map((point) => el('li', '', ...headedLine(point))));
  const film = section === 'dev' ? [] : [demoFilm('intro-film', `intro/${section}`)];
  const openGuide = async () => (await loadMediaSection('video'))?.guide?.(studio);
  visit.card = showSheetCard(studio.sheet, {
    look: 'intro-card',
    title: t(`intro.${section}.title`),
    body: [...film, el('div', '', el('p', '', lead), list)],
    more: section === 'video' ? { label: t('mvideo.g.open'), run: openGuide } : undefined,
    onClose() {
      Object.assign(visit, { card: undefined, isClosed: true });
      writeStored(SEEN_KEY, JSON.stringify([...new Set([...readStoredList(SEEN_KEY), section])]));
    },
  });
}

/** A head is drawn many times in one visit: the card neither starts anew nor comes back once it is closed. */
function greet(studio: StudioState, visit: Visit): void {
  if (visits.get(studio) !== visit || cardOnSheet(studio.sheet)) return;
  if (visit.card) placeSheetCard(studio.sheet, visit.card);
  else if (!visit.isClosed && !readStoredList(SEEN_KEY).includes(visit.section)) introShow(studio, visit);
}

export function introButton(studio: StudioState, section: SectionName): HTMLElement {
  const before = visits.get(studio);
  const visit = before?.section === section ? before : { section };
  if (visit !== before) before?.card?.remove();
  visits.set(studio, visit);
  // By then the head stands on the sheet.
  window.setTimeout(() => greet(studio, visit));
  return focusKey(
    planIconBtn('intro-btn', icon('help'), t('intro.again'), () => introShow(studio, visit)),
    'intro',
  );
}
