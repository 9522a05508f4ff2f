// The form for a server that the catalogue lacks. Its warnings only inform: they never stop an entry.
import type { McpServerEntry } from '../../shared/channels/mcp.ts';
import { isLoopbackUrl } from '../../shared/loopback-host.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { answerOf, messageLine, setSection, setSub, textField } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { enabledPaths } from '../state/projects.ts';
import { newEntry } from './mcp-list.ts';

type ServerType = McpServerEntry['type'];
/**
 * The order of the choices in the form; the first is the one selected at the start.
 */
export const MCP_TYPES: readonly ServerType[] = ['folder', 'command', 'url'];

/**
 * Warns of plain `http` to another machine, in upper or lower case. A half-typed address without
 * the slashes stays quiet.
 */
export function mcpInsecureUrlWarning(text: string): string {
  const address = text.trim();
  return /^http:\/\//i.test(address) && !isLoopbackUrl(address) ? t('mcp.insecureUrl') : '';
}

/**
 * Drops slashes of both kinds at the end: `/foo/bar/` becomes `/foo/bar`, and `/` becomes empty.
 */
const mcpNormPath = (path: string) => path.trim().replace(/[/\\]+$/, '');

export function mcpFolderOutsideWarning(folder: string, roots: readonly string[]): string {
  const path = mcpNormPath(folder);
  // The separator belongs to the comparison: `/foo/bar/deep` lies in `/foo/bar`, `/foo/bar-baz`
  // does not. Empty roots are filtered out below, since one would hold any path that starts with a
  // slash.
  const holds = (root: string) =>
    path === root || path.startsWith(`${root}/`) || path.startsWith(`${root}\\`);
  // The root of the disk loses its one slash here, and is the folder that most needs the warning.
  return !folder.trim() || roots.map(mcpNormPath).filter(Boolean).some(holds) ? '' : t('mcp.folderOutside');
}

/**
 * The texts live in their inputs, and the picked folder in `path`, as it has no input.
 * `drawFields` swaps the controls for the chosen type, and `drawState` refreshes the folder and
 * the single warning line.
 */
export function ownServerForm(onAdd: (entry: McpServerEntry) => void) {
  const field = (key: string) => textField(t(key), t(key), add);
  const name = field('mcp.namePlaceholder');
  const command = field('mcp.cmdPlaceholder');
  const args = field('mcp.argsPlaceholder');
  const url = field('mcp.urlPlaceholder');
  const type = el(
    'select',
    '',
    ...MCP_TYPES.map((value) => Object.assign(el('option', '', t(`mcp.type.${value}`)), { value })),
  );
  const pick = button('btn small', () => void pickFolder(), t('mcp.pickFolder'));
  const shownFolder = setSub();
  const fields = el('div', 'mcp-fields');
  const warning = messageLine();
  let path = '';

  function drawState(): void {
    shownFolder.textContent = path || t('mcp.noFolder');
    if (type.value === 'folder') warning.say(mcpFolderOutsideWarning(path, enabledPaths()));
    else warning.say(type.value === 'url' ? mcpInsecureUrlWarning(url.input.value) : '');
  }

  function drawFields(): void {
    // The inputs are swapped and not rebuilt, so text typed for one type is still there after
    // switching to another and back.
    const ofType = { folder: [pick, shownFolder], command: [command.field, args.field], url: [url.field] };
    fields.replaceChildren(...ofType[type.value as ServerType]);
    drawState();
  }

  async function pickFolder(): Promise<void> {
    // An empty answer keeps the folder picked before.
    path = (await answerOf(() => sundrel().pickFolder())) || path;
    drawState();
  }

  function add(): void {
    const textOf = ({ input }: typeof name) => input.value.trim();
    // For each type: the value it cannot do without, the control to focus when that is missing,
    // and the server to add.
    const kinds = {
      folder: [path, pick, { type: 'folder', path }],
      command: [
        textOf(command),
        command.input,
        { type: 'command', command: textOf(command), args: textOf(args) },
      ],
      url: [textOf(url), url.input, { type: 'url', url: textOf(url) }],
    } as const;
    const [needed, control, server] = kinds[type.value as ServerType];
    // The name is checked first, then the value the type needs. Arguments may stay empty. The
    // result is false when nothing is missing.
    const missing = textOf(name) ? !needed && control : name.input;
    if (missing) {
      missing.focus();
      return;
    }
    onAdd(newEntry(textOf(name), server));
    // Clears the fields of the other types too, while the chosen type stays for the next entry.
    for (const { input } of [name, command, args, url]) input.value = '';
    path = '';
    // Emptying the inputs from a script fires no `input` event, so an old warning would stay
    // without this.
    drawState();
  }

  type.ariaLabel = t('mcp.typeAria');
  type.addEventListener('change', drawFields);
  url.input.addEventListener('input', drawState);
  drawFields();
  const head = el('div', 'mcp-fields', name.field, el('label', 'field small select', type));
  const submit = el('div', '', button('btn small', add, t('mcp.addBtn')));
  const node = setSection(
    t('mcp.formTitle'),
    el('div', 'set-card mcp-form', head, fields, warning.line, submit),
  );

  return {
    node,
    focus: (): void => name.input.focus(),
    /** For the catalogue's folder entry. */
    askForFolder(): void {
      type.value = 'folder';
      // Setting the type from a script fires no `change` event, so the fields are drawn by hand.
      drawFields();
      node.scrollIntoView({ block: 'nearest' });
      void pickFolder();
    },
  };
}
