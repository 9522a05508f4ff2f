// The tools at the top of the page: the themes, the try-on panel, the check and the exports.
import { dsCheck, type Finding } from '../../shared/design/check.ts';
import { DS_SUFFIX, dsThemes, hasTokens } from '../../shared/design/document.ts';
import { dsExportCss } from '../../shared/design/export-css.ts';
import { dsExportDocs } from '../../shared/design/export-docs.ts';
import { dsExportJson, dsExportTailwind } from '../../shared/design/export-tokens.ts';
import { dsAddTheme, dsIsDark } from '../../shared/design/roles.ts';
import { ask } from '../base/ask.ts';
import { button, firstPress, iconButton } from '../base/buttons.ts';
import { copyToClipboard } from '../base/clipboard.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashUnsaved } from '../base/toast.ts';
import { reopenStudio } from '../studio/own-chat.ts';
import { openStudios } from '../studio/studio-state.ts';
import { dsAddList, dsAddPop } from './controls/add.ts';
import { pressed } from './controls/parts.ts';
import { type PageContext, rebuilding } from './page-context.ts';

/**
 * How long a found row stays marked and the export button shows its result.
 */
const FEEDBACK_MS = 1600;
/**
 * Each key names a format for exportAs and also the menu text, as in ds.export.css.
 */
const EXPORTS = { css: dsExportCss, tailwind: dsExportTailwind, json: dsExportJson, docs: dsExportDocs };

function dsThemeSwitch(ctx: PageContext): HTMLElement {
  const themes = dsThemes(ctx.ds);
  // The theme with the id 'default' is labelled light or dark by how it looks, the others by their
  // own names.
  const buttons = themes.map(({ id, name }) => {
    const label = id === 'default' ? t(dsIsDark(ctx.ds, id) ? 'ds.themeDark' : 'ds.themeLight') : name;
    return pressed(
      button('', () => Object.assign(ctx, { theme: id }).rebuild(), label),
      id === ctx.theme,
    );
  });
  // The answer of dsAddTheme becomes ctx.theme before the save and the rebuild, so the page comes
  // back in the new theme. On a read-only page this is undefined and no plus is shown.
  const add = rebuilding(ctx, () => Object.assign(ctx, { theme: dsAddTheme(ctx.ds) }));
  // The plus is there only while the system has a single theme and has colours.
  const canAdd = add && themes.length === 1 && hasTokens(ctx.ds, 'color');
  return el(
    'div',
    'ds-themes',
    el('div', 'pick small', ...buttons),
    canAdd ? iconButton('plus', t('ds.addTheme'), add) : '',
  );
}

/**
 * Brings the row that a finding points at into view and marks it for a moment. Nothing happens
 * when no row has that name.
 */
function showRow({ page }: PageContext, name: string | undefined): void {
  const row = [...page.querySelectorAll<HTMLElement>('.ds-row')].find(({ dataset }) => dataset.name === name);
  if (!row) return;
  // Unfolding and the is-whole classes come before the scroll, so that it aims at where the row
  // stands once they apply.
  row.closest('.is-folded')?.querySelector<HTMLElement>('.ds-fold')?.click();
  for (const section of page.querySelectorAll('.ds-sec')) section.classList.add('is-whole');
  row.scrollIntoView({ block: 'center', behavior: 'smooth' });
  row.classList.add('is-found');
  setTimeout(() => row.classList.remove('is-found'), FEEDBACK_MS);
}

function findingRow(ctx: PageContext, { level, code, text, target, fix }: Finding): HTMLElement {
  const apply = fix && rebuilding(ctx, fix);
  // The order matters: applying the fix saves and rebuilds, which takes the list of findings away,
  // and showCheck then checks the changed system and puts up a new list.
  const fixAndCheck = () => {
    apply?.();
    showCheck(ctx);
  };
  const words = button('', () => showRow(ctx, target), el('code', '', code), el('span', '', text));
  return el(
    'div',
    `ds-finding is-${level}`,
    words,
    apply ? button('btn small', fixAndCheck, t('ds.check.fix')) : '',
  );
}

/** A snapshot: the next rebuild takes it away. */
function showCheck(ctx: PageContext): void {
  const findings = dsCheck(ctx.ds);
  // Whatever isn't an 'err' is counted as a warning: 5 findings with 2 errors give errs 2 and
  // warns 3.
  const errs = findings.filter(({ level }) => level === 'err').length;
  const summary =
    findings.length > 0 ? t('ds.check.sum', { errs, warns: findings.length - errs }) : t('ds.check.clean');
  const rows = findings.map((finding) => findingRow(ctx, finding));
  const block = el(
    'div',
    `ds-check${rows.length > 0 ? '' : ' is-clean'}`,
    Object.assign(el('b', '', summary), { role: 'status' }),
    ...rows,
  );
  // The earlier list goes first, so a second press on the check replaces it and doesn't add
  // another.
  ctx.page.querySelector('.ds-check')?.remove();
  ctx.page.querySelector('.ds-intro')?.after(block);
  block.scrollIntoView({ block: 'nearest' });
}

/** Gives what the button says afterwards; nothing when the clipboard refuses. */
async function exportAs(
  { ds, page, path = '' }: PageContext,
  format: string,
  write: typeof dsExportCss,
): Promise<string> {
  // Only the docs of a page whose path ends in the system's suffix are written to a file. Every
  // other export goes to the clipboard.
  if (format !== 'docs' || !DS_SUFFIX.test(path))
    return (await copyToClipboard(write(ds))) ? t('ds.export.done') : '';
  // The docs land beside the system's own file, as only the suffix of the path changes.
  const file = path.replace(DS_SUFFIX, '.docs.md');
  const answer = await ask(() => sundrel().writeFile(file, write(ds), null, true));
  flashUnsaved(answer, t('ds.export.saveFail'), page);
  if (answer.ok) {
    // By itself a studio opens no new document while the person works in another.
    const studio = openStudios().find(({ sheet }) => sheet.contains(page));
    // Only a studio whose sheet holds this very page is turned to the new file.
    if (studio) await reopenStudio(studio, file);
    // The message names the last part of the path, split at either slash: docs/acme.docs.md is
    // shown as acme.docs.md.
    return t('ds.export.saved', { name: file.split(/[/\\]/).at(-1) });
  }
  return t('ds.export.saveFail');
}

function dsExportBtn(ctx: PageContext): HTMLElement {
  const label = el('span', 'cut', t('ds.export'));
  let timer = 0;
  const items = Object.entries(EXPORTS).map(([format, write]) => ({
    label: t(`ds.export.${format}`),
    async pick() {
      // An empty answer puts the usual label back, so a refused clipboard shows no success. The
      // timer starts after the wait, when the result is on the button.
      label.textContent = (await exportAs(ctx, format, write)) || t('ds.export');
      // Without this, the timer of an export made a second ago would wipe the new message after
      // 600 ms.
      window.clearTimeout(timer);
      timer = window.setTimeout(() => label.replaceChildren(t('ds.export')), FEEDBACK_MS);
    },
  }));
  // The handler uses made as the anchor of the menu. It runs on a press, when made has long been
  // set.
  const made: HTMLElement = button('btn small ds-export', () => dsAddPop(made, ...dsAddList(items)), label);
  return made;
}

/**
 * The try-on toggle flips a flag on ctx and rebuilds. The flag lives there because the button
 * itself is made anew each time.
 */
export const dsTopTools = (ctx: PageContext): HTMLElement[] => [
  dsThemeSwitch(ctx),
  el(
    'div',
    'ds-tools',
    pressed(
      button(
        'btn small quiet ds-try-toggle',
        firstPress(() => Object.assign(ctx, { tryOpen: !ctx.tryOpen }).rebuild()),
        t('ds.try'),
      ),
      ctx.tryOpen,
    ),
    button('btn small quiet ds-check-btn', () => showCheck(ctx), t('ds.check')),
    dsExportBtn(ctx),
  ),
];
