// "+ Add": a popup that offers what can be added.
import { asSearched } from '../../../shared/as-searched.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { focusableIn } from '../../base/focus-order.ts';
import { t } from '../../base/i18n.ts';
import { stepFocus } from '../../base/menu-pop.ts';
import type { PageContext } from '../page-context.ts';
import { lineField } from './fields.ts';
import { closeFloat, openFloat } from './float.ts';
import { note, plusButton } from './parts.ts';

/**
 * With eight items the list stands alone; from nine on it gets a search field.
 */
const SEARCH_FROM = 9;

interface AddItem {
  readonly label: string;
  readonly sample?: Node;
  /** Stands at the row's end. */
  readonly hint?: string;
  /** Found by the search, beside the label. */
  readonly words?: string;
  pick(): unknown;
}

/**
 * The anchor may have left the page while the content was awaited. The popup is then returned
 * unopened, as there is nothing to place it by. Otherwise the arrow keys step through it and its
 * first control gets the focus.
 */
export function dsAddPop(anchor: HTMLElement, ...content: Node[]): HTMLElement {
  closeFloat('add');
  closeFloat('picker');
  const pop = el('div', 'ds-pop', ...content);
  if (!anchor.isConnected) return pop;
  pop.addEventListener('keydown', (event) => stepFocus(focusableIn(pop), event));
  openFloat('add', pop, anchor);
  focusableIn(pop)[0]?.focus();
  return pop;
}

/**
 * The popup closes first, because the action may rebuild the page under it or open something of
 * its own.
 */
export const afterClosing = (action: () => unknown) => (): void => {
  closeFloat('add');
  action();
};

/** Enter takes what is written there. The anchor gets the focus back, and the same key would press it. */
function takingField(placeholder: string, take: () => void) {
  const field = lineField('', placeholder, take);
  field.input.addEventListener('keydown', (event) => event.key === 'Enter' && event.preventDefault());
  return field;
}

/** Lists under their titles, with a search over them all. */
export function dsAddGroups(
  groups: readonly (readonly [title: string, items: readonly AddItem[]])[],
  search = true,
) {
  // Label and extra words are brought into searchable form once, here; the query goes through the
  // same function, so the two can be compared.
  const lists = groups.map(([title, items]) => {
    const rows = items.map(({ label, sample, hint, words = '', pick }) => ({
      words: asSearched(`${label} ${words}`),
      row: button(
        'menu-row',
        afterClosing(pick),
        sample ?? '',
        el('span', 'cut', label),
        hint ? el('small', '', hint) : '',
      ),
    }));
    return {
      rows,
      box: el('div', '', title && el('div', 'list-title', title), ...rows.map(({ row }) => row)),
    };
  });
  // Enter picks the first row still visible, in the order of the groups. With an empty field it
  // picks nothing, or a stray Enter would add the first item.
  const takeFirst = () => {
    const found = lists.flatMap(({ rows }) => rows).find(({ row }) => !row.hidden);
    if (input.value.trim()) found?.row.click();
  };
  const { input, box: field } = takingField(t('ds.addFind'), takeFirst);
  const filter = () => {
    const query = asSearched(input.value.trim());
    for (const { rows, box } of lists) {
      for (const { row, words } of rows) row.hidden = !words.includes(query);
      // A group goes with its last visible row, title included. One without items counts as fully
      // hidden, so the first run of the filter already removes its title, even where no search
      // field is shown.
      box.hidden = rows.every(({ row }) => row.hidden);
    }
  };
  input.addEventListener('input', filter);
  filter();
  return [...(search ? [field] : []), el('div', 'ds-pop-list', ...lists.map(({ box }) => box))];
}

/**
 * An empty list means that nothing is left to add, and a note says so in place of the rows.
 */
export const dsAddList = (items: readonly AddItem[]): HTMLElement[] =>
  items.length > 0 ? dsAddGroups([['', items]], items.length >= SEARCH_FROM) : [note(t('ds.addAllIn'))];

/**
 * The trimmed text is checked before anything closes: a refused one marks the field as invalid and
 * returns the focus to it, with the popup and the text still there.
 */
export function dsAddOwn(check: (text: string) => boolean, onPick: (text: string) => void): HTMLElement {
  const take = () => {
    const text = input.value.trim();
    if (check(text)) return afterClosing(() => onPick(text))();
    input.ariaInvalid = 'true';
    input.focus();
  };
  const { input, box } = takingField(t('ds.addOwn'), take);
  return el('div', 'ds-line', box, button('btn small', take, t('ds.add')));
}

/** Wraps a change of the system, so that it is saved and drawn. */
export type Adding = (make: () => unknown) => () => void;

/** Nothing on a read-only page. `offer` gives the popup's content. */
export function dsAddBtn(
  ctx: PageContext,
  offer: (add: Adding) => Node[] | Promise<Node[]>,
): HTMLElement | '' {
  const { save } = ctx;
  if (!save) return '';
  // The change has to be complete when make returns, because a promise from it is not awaited:
  // saving and redrawing follow at once. If make throws, neither happens.
  const add: Adding = (make) => () => {
    make();
    save();
    ctx.rebuild();
  };
  // The content is asked for at each press, so it reflects what the system holds by then. The
  // button serves as the anchor of its own popup, which works because the handler runs only after
  // it is made.
  const made: HTMLElement = plusButton('ds.add', async () => dsAddPop(made, ...(await offer(add))));
  return made;
}
