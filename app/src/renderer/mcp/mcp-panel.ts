// The window of the person's connections. Every change is saved at once, so closing it loses nothing.
import '../look/studio-kit.css';
import './mcp.css';
import type { McpServerEntry } from '../../shared/channels/mcp.ts';
import { firstPress, iconButton } from '../base/buttons.ts';
import { openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { makeSetRow, setCard, setHint, setSection, setSub } from '../base/setting-row.ts';
import { buildMcpCatalog } from './catalog-view.ts';
import { mcpCatalogServer } from './mcp-catalog.ts';
import { mcpServers, persistMcp } from './mcp-list.ts';
import { MCP_TYPES, ownServerForm } from './own-server-form.ts';

function mcpServerSummary({ type, path, url, command, args }: McpServerEntry): string {
  if (type === 'folder') return path || t('mcp.noFolderParen');
  // Missing arguments are dropped before joining, so a bare command has no trailing space.
  return type === 'url' ? (url ?? '') : [command, args].filter(Boolean).join(' ');
}

/**
 * The switch changes the entry in place and saves, without a redraw: the catalogue looks at
 * whether an entry is in the list, not at whether it is enabled.
 */
function serverRow(entry: McpServerEntry, remove: () => void): HTMLElement {
  const control = makeSwitch(entry.enabled, (on) => {
    entry.enabled = on;
    persistMcp();
  });
  control.title = t('mcp.toggleTitle');
  const cross = iconButton(
    'close',
    t('mcp.deleteServerAria', { name: entry.name || t('mcp.noNamePlain') }),
    firstPress(remove),
  );
  cross.title = t('common.delete');
  // The type comes from storage and may be unknown; it then stays blank instead of being looked up
  // as a missing word.
  const kind = MCP_TYPES.includes(entry.type) ? t(`mcp.type.${entry.type}`) : '';
  return makeSetRow(entry.name || t('mcp.noName'), `${kind} · ${mcpServerSummary(entry)}`, control, cross);
}

/**
 * Adding and removing follow one path: change the shared list, save it, then draw the rows and the
 * catalogue's buttons from it.
 */
export function openMcpPanel(trigger: HTMLElement, onClose: () => void): void {
  const list = setCard();
  const form = ownServerForm((entry) => {
    add(entry);
    // The whole catalogue stands between the form and the list.
    list.lastElementChild?.scrollIntoView({ block: 'center' });
  });
  // Comes after the form, whose `askForFolder` it takes, and before the first `draw`, which calls
  // its `redraw`.
  const catalog = buildMcpCatalog(
    (entry, keyValue) => add(mcpCatalogServer(entry, keyValue)),
    form.askForFolder,
  );

  function draw(): void {
    const rows = mcpServers.map((entry) => serverRow(entry, () => remove(entry)));
    list.replaceChildren(...(rows.length > 0 ? rows : [el('div', 'set-row', setSub(t('mcp.listEmpty')))]));
    catalog.redraw();
  }

  function add(entry: McpServerEntry): void {
    mcpServers.push(entry);
    persistMcp();
    draw();
  }

  function remove(entry: McpServerEntry): void {
    const place = mcpServers.indexOf(entry);
    // Without the check, a place of -1 would make `splice` remove the last server.
    if (place >= 0) mcpServers.splice(place, 1);
    persistMcp();
    draw();
    const crosses = [...list.querySelectorAll('button')];
    // The old rows are gone, and the focus with them. After removing the second of three, the
    // cross now at that place takes it; after removing the last, the new last one does; an empty
    // list sends it to the form's name.
    (crosses[place] ?? crosses.at(-1) ?? form).focus();
  }

  draw();
  const body = [
    setHint(t('mcp.panelHint')),
    setSection(t('mcp.sec.mine'), list),
    setSection(t('mcp.sec.catalog'), catalog),
    form.node,
  ];
  const { panel } = openDialog({ title: t('mcp.title'), className: 'mcp-panel', body, trigger, onClose });
  panel.querySelector<HTMLElement>('.modal-x')?.focus();
}
