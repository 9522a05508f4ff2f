// A design system in the floating window of an agent window: its head, its menu and its page.
import { DS_SUFFIX, parseDesignSystem } from '../../shared/design/document.ts';
import { textOf } from '../../shared/values.ts';
import { iconButton } from '../base/buttons.ts';
import { copyToClipboard } from '../base/clipboard.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { menuRow, openMenuPop } from '../base/menu-pop.ts';
import { answerOf } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus, flashUnsaved } from '../base/toast.ts';
import { planIconBtn, planIconText } from '../plan/plan-elements.ts';
import { STUDIO_ICON } from '../studio/studio-icons.ts';
import { showDesignPage } from './design-page.ts';

interface SheetFile {
  readonly path: string;
  readonly name: string;
  readonly text: string;
  /** Only the file's beginning was read. */
  readonly truncated?: boolean;
}

interface SheetHost {
  readonly sheet: HTMLElement;
  readonly file: SheetFile;
  onChange(text: string): void;
  /** Tells the agent what the person says about a row. */
  remark(text: string, quote: string): void;
  /** What a studio adds before the name, before the menu, and into the menu. */
  readonly lead?: readonly (Node | string)[];
  readonly tools?: Node;
  menuItems?(): readonly HTMLElement[];
}

const titleOf = ({ text, name }: SheetFile) => textOf(parseDesignSystem(text)?.name) || name;

async function download({ sheet, file }: SheetHost): Promise<void> {
  if (file.truncated) return flashStatus(t('studio.cut'), sheet);
  const title = file.name.replace(DS_SUFFIX, '');
  const answer = await answerOf(() => sundrel().exportChat({ title, doc: file.text, ext: 'design.json' }));
  flashUnsaved(answer, t('chat.planDownloadFail'), sheet);
}

/** The tick follows the main process, never the press. */
async function openMenu({ sheet, file: { path }, menuItems }: SheetHost, anchor: HTMLElement): Promise<void> {
  const copy = async () =>
    flashStatus(t((await copyToClipboard(path)) ? 'ds.pathCopied' : 'copy.failed'), sheet);
  const asked = answerOf(() => sundrel().designDefaultGet()).then(
    (answer) => answer?.ok === true && answer.path === path,
  );
  const toggle = async () => {
    const wanted = (await asked) ? null : path;
    await answerOf(() => sundrel().designDefaultSet(wanted));
  };
  const row = menuRow(null, t('ds.default'), toggle, { checked: false });
  row.role = 'menuitemcheckbox';
  openMenuPop(anchor, [menuRow(null, t('ds.copyPath'), copy), row, ...(menuItems?.() ?? [])]);
  row.setAttribute('aria-checked', String(await asked));
}

function headOf(host: SheetHost): HTMLElement {
  const menu: HTMLElement = iconButton(
    'more',
    t('chat.planMore'),
    () => openMenu(host, menu),
    'plan-tool ds-menu',
  );
  return el(
    'div',
    'plan-sheet-head',
    ...(host.lead ?? []),
    planIconText('plan-doc-name', svgIcon(STUDIO_ICON.design), titleOf(host.file)),
    el('span', 'spacer'),
    planIconBtn('ds-download', svgIcon(STUDIO_ICON.download), t('chat.planDownload'), () => download(host)),
    host.tools ?? '',
    menu,
  );
}

/** While the page shows the file's text, only the head is drawn anew. */
export function renderDesignSheet(host: SheetHost): void {
  const { sheet, file } = host;
  const body = sheet.querySelector<HTMLElement>(':scope > .ds-sheet') ?? el('div', 'ds-sheet');
  if (body.parentNode !== sheet) sheet.replaceChildren(body);
  sheet.prepend(headOf(host));
  const onComment = (item: string, text: string) =>
    host.remark(text, t('ds.noteQuote', { name: titleOf(file), item }));
  if (!showDesignPage(body, file.text, { path: file.path, onChange: host.onChange, onComment }))
    body.replaceChildren(el('p', 'empty-state', t('ds.broken')));
}
