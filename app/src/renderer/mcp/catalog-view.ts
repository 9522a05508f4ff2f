/*
 * Shows the known servers as cards that can be searched and narrowed by category, and passes a
 * chosen entry, with its key if it needs one, to the caller. The cards are built once; `redraw`
 * goes through them, compares each with the person's list and the filter, and shows a hint when
 * none is left. The cards do not watch the list, so the caller has to call `redraw` after adding
 * or removing a server.
 */
import { asSearched } from '../../shared/as-searched.ts';
import { button } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { buildLookPick } from '../base/look-picks.ts';
import { setHint, setSub, textField } from '../base/setting-row.ts';
import { outsideLink } from '../settings/connections/conn-kit.ts';
import {
  MCP_CATALOG,
  MCP_CATALOG_CATS,
  type McpCatalogEntry,
  mcpCatalogAdded,
  mcpCatalogBadges,
  mcpCatalogName,
} from './mcp-catalog.ts';

type OnAdd = (entry: McpCatalogEntry, keyValue: string) => void;

function keyRow({ site }: McpCatalogEntry, name: string, connect: (keyValue: string) => void) {
  // An empty or blank key connects nothing and puts the cursor back in the field.
  const submit = () => (input.value.trim() ? connect(input.value.trim()) : input.focus());
  const { field, input } = textField(t('mcp.keyFor', { name }), t('mcp.keyFor', { name }), submit);
  input.type = 'password';
  const link = site ? outsideLink('linkbtn', t('mcp.where'), site) : '';
  const row = el('div', 'mcp-key', field, button('btn small primary', submit, t('mcp.add')), link);
  return { row, input };
}

function catalogCard(entry: McpCatalogEntry, onAdd: OnAdd, onFolder: () => void) {
  const name = mcpCatalogName(entry);
  const description = t(`mcp.d.${entry.id}`);
  let key: ReturnType<typeof keyRow> | undefined;

  function connect(keyValue: string): void {
    // The row goes together with the typed key, so a later connection of the same entry starts
    // with an empty field.
    key?.row.remove();
    key = undefined;
    // Its button goes off, and the keyboard must not lose its place.
    node.focus({ preventScroll: true });
    onAdd(entry, keyValue);
  }

  const action = button('btn small', () => {
    if (entry.kind === 'folder') return onFolder();
    // An entry without a key connects at the first press. The empty string makes
    // `mcpCatalogServer` leave out the key's variable.
    if (!entry.key) return connect('');
    // A second press finds the open row again and keeps what was typed in it.
    key ??= keyRow(entry, name, connect);
    if (!key.row.isConnected) node.append(key.row);
    key.input.focus();
  });
  const badges = mcpCatalogBadges(entry).map((word) => el('span', 'set-pill', t(`mcp.badge.${word}`)));
  const head = el('div', 'set-name', el('span', 'skill-tile', name.slice(0, 1).toUpperCase()), name);
  const node = el('div', 'skill-card', head, setSub(description), el('div', 'set-acts', action, ...badges));
  // With -1 the card can take the focus from `connect` without becoming a stop of the Tab key.
  Object.assign(node, { role: 'group', ariaLabel: name, tabIndex: -1 });
  if (entry.kind === 'login') node.title = t('mcp.loginNote', { name });

  /** Answers whether the card is shown. */
  function draw(category: string, search: string): boolean {
    const isAdded = mcpCatalogAdded(entry);
    // `search` must have gone through `asSearched` already, like the text it is looked for in. An
    // empty search matches every card.
    const isShown =
      ['all', entry.cat].includes(category) && asSearched(`${name} ${description}`).includes(search);
    Object.assign(action, { disabled: isAdded, textContent: t(isAdded ? 'mcp.added' : 'mcp.add') });
    action.classList.toggle('on', isAdded);
    node.hidden = !isShown;
    return isShown;
  }

  return { node, draw };
}

/** The cards stay while the filter changes, so that a half-typed key stays too. */
export function buildMcpCatalog(onAdd: OnAdd, onFolder: () => void): HTMLElement & { redraw(): void } {
  const cards = MCP_CATALOG.map((entry) => catalogCard(entry, onAdd, onFolder));
  const nothing = setHint(t('mcp.nothing'));
  const search = textField(t('mcp.search'), t('mcp.search'));
  let category = 'all';

  function redraw(): void {
    const words = asSearched(search.input.value.trim());
    // `filter` and not `some`: drawing a card is a side effect, and `some` would stop at the first
    // shown card and leave the rest with their old state.
    nothing.hidden = cards.filter(({ draw }) => draw(category, words)).length > 0;
  }

  const choices = ['all', ...MCP_CATALOG_CATS].map((value) => ({ value, name: t(`mcp.cat.${value}`) }));
  const categories = buildLookPick(choices, category, (chosen) => {
    category = chosen;
    redraw();
  });
  categories.ariaLabel = t('mcp.sec.catalog');
  search.field.prepend(icon('search'));
  search.input.addEventListener('input', redraw);
  redraw();
  const grid = el('div', 'skill-grid', ...cards.map(({ node }) => node));
  return Object.assign(el('div', 'mcp-catalog', search.field, categories, grid, nothing), { redraw });
}
