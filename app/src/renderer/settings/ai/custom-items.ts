/*
 * Shows the items of one kind that an engine holds, with a delete button on each row and a form
 * for adding more. The list is asked for anew after each successful save or removal, so the rows
 * follow the engine's answer and no copy is kept here. `listItems` also serves the skills catalog.
 */
import { AGENT_NAMES } from '../../../shared/agent-names.ts';
import type { CustomItem, CustomKind } from '../../../shared/channels/engines.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import {
  answerOf,
  makeSetRow,
  messageLine,
  onEscape,
  setCard,
  setHint,
  setSection,
  workButton,
} from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { customForm } from './custom-form.ts';

/**
 * The engine answers with both kinds together, so they are parted here. A failed call gives an
 * empty list.
 */
export async function listItems(engine: string, kind: CustomKind): Promise<CustomItem[]> {
  const answer = await answerOf(() => sundrel().customList(engine));
  return answer?.ok ? answer.items.filter((item) => item.kind === kind) : [];
}

/** The agents or skills that the person wrote. The engine's home is their only record. */
export function buildCustomItemsSection(engine: string, kind: CustomKind): HTMLElement {
  const list = setCard();
  const status = messageLine();

  function row({ name, description }: CustomItem): HTMLElement {
    async function remove(): Promise<void> {
      const answer = await answerOf(() => sundrel().customRemove(engine, kind, name));
      if (!answer?.ok) return status.fail(answer?.error || t('custom.removeFailed', { name }));
      status.say(t('custom.removed', { name }));
      await refresh();
      // The pressed Delete button went away with its row, so the focus is moved to a button that
      // is still there.
      add.focus();
    }
    return makeSetRow(name, description, workButton(t('common.delete'), remove, 'quiet danger'));
  }

  async function refresh(): Promise<void> {
    // Items from the catalog are left out, because the catalog section shows them on its own
    // cards.
    const own = (await listItems(engine, kind)).filter(({ catalog }) => !catalog);
    list.replaceChildren(
      ...(own.length > 0 ? own.map(row) : [el('div', 'set-row set-sub', t(`custom.${kind}.empty`))]),
    );
  }

  // Keeps the form, the expanded state and the focus in step: opening goes to the first input,
  // closing returns to the add button.
  function setOpen(isOpen: boolean): void {
    form.hidden = !isOpen;
    add.ariaExpanded = String(isOpen);
    (isOpen ? form.querySelector<HTMLElement>('.field input') : add)?.focus();
  }

  // Save and Cancel both close the form; only a saved name leads to a message and a new list.
  const form = customForm(engine, kind, (saved) => {
    setOpen(false);
    if (!saved) return;
    status.say(t('custom.saved', { name: saved }));
    void refresh();
  });
  const add = button('btn small', () => setOpen(form.hidden === true), t(`custom.${kind}.addBtn`));
  form.hidden = true;
  onEscape(form, () => setOpen(false));
  void refresh();
  return setSection(
    t(`custom.${kind}.label`),
    setHint(t(`custom.${kind}.hint`, { agent: AGENT_NAMES[engine] ?? t('custom.engineFallback') })),
    engine === 'codex' && kind === 'agent' ? setHint(t('custom.codexAgentNote')) : '',
    list,
    status.line,
    el('div', 'set-acts', add),
    form,
  );
}
