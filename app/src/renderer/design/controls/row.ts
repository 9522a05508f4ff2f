// One row of a section: its name, which can be changed in place, its cells, and a comment and a bin in its corner.
import { textOf } from '../../../shared/values.ts';
import { button, named } from '../../base/buttons.ts';
import { commentField } from '../../base/comment-field.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import { type PageContext, saving } from '../page-context.ts';
import { lineField } from './fields.ts';
import { binButton, note } from './parts.ts';

interface RowOf {
  readonly name: string;
  readonly usage?: unknown;
}

interface RowActions {
  /** Takes the item out of the system. */
  drop?(): void;
  /** False when the name is refused. */
  rename?(to: string): boolean;
}

function renamable(ctx: PageContext, name: string, rename: (to: string) => boolean): HTMLElement {
  const label: HTMLElement = button('ds-label', edit, name);
  label.title = t('ds.rename');
  function edit(): void {
    let isOver = false;
    const giveUp = () => {
      isOver = true;
      const hadFocus = box.matches(':focus-within');
      box.replaceWith(label);
      if (hadFocus) label.focus();
    };
    const accept = () => {
      const to = input.value.trim();
      if (isOver) return;
      if (!to || to === name) return giveUp();
      isOver = rename(to);
      input.ariaInvalid = String(!isOver);
      if (!isOver) return input.focus();
      ctx.save?.();
      ctx.rebuild();
    };
    const { input, box } = lineField(name, '', accept);
    input.addEventListener('blur', accept);
    input.addEventListener('keydown', (event) => {
      if (event.key === 'Enter' || event.key === 'Escape') event.preventDefault();
      if (event.key === 'Escape') giveUp();
    });
    label.replaceWith(box);
    named(input, t('ds.rename')).focus();
    input.select();
  }
  return label;
}

/** Opens a field at the end of `place`, or closes the one that it opened. Nothing when the page has no agent. */
export function commentButton({ onComment }: PageContext, label: string, place: () => HTMLElement) {
  if (!onComment) return '';
  let field: HTMLElement | undefined;
  const toggle = () => {
    const wasOpen = field?.isConnected;
    place().querySelector(':scope > .ds-comment')?.remove();
    if (wasOpen) return;
    field = commentField('ds-comment', t('ds.notePh'), (text) => onComment(label, text));
    place().append(field);
    field.focus();
  };
  return named(button('row-btn ds-note', toggle, svgIcon(STUDIO_ICON.note)), t('ds.comment'));
}

/** The bin of an item: the page is not rebuilt, only the item's element goes. */
export function dropButton(ctx: PageContext, drop: (() => void) | undefined, shown: () => HTMLElement) {
  const remove =
    drop &&
    saving(ctx, () => {
      drop();
      shown().remove();
    });
  return remove ? binButton(remove) : '';
}

export function dsRow(
  ctx: PageContext,
  { name, usage }: RowOf,
  cells: readonly Node[],
  actions: RowActions = {},
) {
  const { drop, rename } = actions;
  const label = ctx.save && rename ? renamable(ctx, name, rename) : el('span', 'ds-label', name);
  const acts = el(
    'span',
    'ds-acts',
    commentButton(ctx, name, () => row),
    dropButton(ctx, drop, () => row),
  );
  const head = el('div', 'ds-name', label, acts, textOf(usage) && note(textOf(usage)));
  const row: HTMLElement = el('div', 'ds-row', head, ...cells.map((cell) => el('div', 'ds-cell', cell)));
  row.dataset.name = name;
  for (const field of row.querySelectorAll('input, select, textarea')) field.ariaLabel ||= name;
  return row;
}
