/*
 * Builds the picker for the icon and the colour of a record. A press on a cell writes the value
 * into the record, tells the caller and then marks the chosen cells anew. Changing the tab or the
 * search redraws the grid alone, from the same record, so the colours stay in place.
 */
import { asSearched } from '../../shared/as-searched.ts';
import { button, named } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { buildLookPick } from '../base/look-picks.ts';
import { iconColor, iconMark, type Marked } from './icon-mark.ts';
import { ICON_COLORS, ICON_EMOJI, ICON_SET } from './icon-set.ts';

const wordsOf = (key: string) => t(`project.iconWords.${key}`);

/** Writes every pick into the record, then tells `onChange`. Its buttons stay as they are, so the focus does too. */
export function buildIconPicker(record: Marked, onChange: () => void): HTMLElement {
  // A record without an icon begins on the icons; an emoji is known by its missing `i:` prefix.
  let tab = record.icon && !record.icon.startsWith('i:') ? 'emoji' : 'icons';
  const query = el('input', '');
  query.placeholder = t('icons.search');
  const search = el('label', 'field', icon('search'), query);
  const grid = el('div', 'icon-grid');

  function choice(field: keyof Marked, value: string, name: string, picture: Node): HTMLElement {
    const pick = () => {
      record[field] = value;
      onChange();
      showChosen();
    };
    const cell = named(button('icon-cell', pick, picture), name);
    cell.dataset[field] = value;
    return cell;
  }

  function showChosen(): void {
    const tint = iconColor(record.color);
    grid.style.setProperty('--mark', tint);
    // This reads `picker`, which is assigned further down, so nothing may call it before that
    // element is built. The first drawGrid therefore comes last.
    for (const cell of picker.querySelectorAll<HTMLElement>('.icon-cell')) {
      const { color, icon: value } = cell.dataset;
      // Colours are compared by what they resolve to, not by key, so a record with an old key
      // still marks the cell of its present colour.
      cell.setAttribute('aria-pressed', String(color ? iconColor(color) === tint : value === record.icon));
    }
  }

  function drawGrid(): void {
    const wanted = asSearched(query.value.trim());
    // An empty search is contained in any text and so finds all icons.
    const found = Object.keys(ICON_SET).filter((key) => asSearched(wordsOf(key)).includes(wanted));
    const cell = (value: string, name = value) => choice('icon', value, name, iconMark({ icon: value }, ''));
    search.hidden = query.hidden = tab === 'emoji';
    grid.replaceChildren(
      ...(tab === 'emoji'
        ? ICON_EMOJI.map((emoji) => cell(emoji))
        : found.map((key) => cell(`i:${key}`, wordsOf(key).split(' ')[0]))),
    );
    showChosen();
  }

  const tabs = [
    { value: 'icons', name: t('icons.tabIcons') },
    { value: 'emoji', name: t('icons.tabEmoji') },
  ];
  const showTab = (chosen: string) => {
    tab = chosen;
    drawGrid();
  };
  const colors = [...ICON_COLORS.keys()].map((color) =>
    choice('color', color, t(`icons.color.${color}`), iconMark({ color }, '')),
  );
  const picker = el(
    'div',
    'icon-picker',
    buildLookPick(tabs, tab, showTab),
    search,
    el('div', 'icon-colors', ...colors),
    grid,
  );
  query.addEventListener('input', drawGrid);
  drawGrid();
  return picker;
}
