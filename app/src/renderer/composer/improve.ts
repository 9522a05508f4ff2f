/*
 * Adds a button to the composer that opens a menu of rewriting modes. A picked mode sends the
 * field's text to cleanText, and the answer replaces it, with a chip that offers the old text
 * back. The button's ariaBusy serves as the lock between calls.
 */
import { messageOf } from '../../shared/errors.ts';
import { iconButton } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { inputOf } from '../send/send-button.ts';
import { clearMicNote, micNote, showRevertChip } from '../voice/mic-note.ts';
import { fixTerms } from '../voice/term-dictionary.ts';
import { getAiEditorAllowed } from '../voice/voice-settings.ts';
import { offerFocus, writeInto } from '../windows/lookups.ts';
import { choiceRow, menuTitle } from './menu-rows.ts';
import { closePopover, togglePopover } from './popover.ts';

type Mode = 'clean' | 'prompt';

/** The button that has a model rewrite what stands in the field. */
export function setupImprove(col: HTMLElement): void {
  const rowOf = (mode: Mode) => {
    const row = choiceRow({ name: t(`improve.${mode}.name`), sub: t(`improve.${mode}.desc`) }, false, () => {
      closePopover();
      void improve(col, trigger, mode);
    });
    // choiceRow marks a row as pressed or not; these rows start an action, so the attribute is
    // removed.
    row.ariaPressed = null;
    return row;
  };
  const draw = () => {
    const modes: Mode[] = getAiEditorAllowed() ? ['clean', 'prompt'] : ['prompt'];
    return el('div', 'planpop', menuTitle(t('improve.title')), ...modes.map(rowOf));
  };
  const trigger = iconButton(
    'improve',
    t('improve.title'),
    () => togglePopover(trigger, draw),
    'cbtn improve',
  );
  col.querySelector('.composer-actions')?.append(trigger);
}

async function improve(col: HTMLElement, trigger: HTMLElement, mode: Mode): Promise<void> {
  const input = inputOf(col);
  // Kept untrimmed, for the comparison after the wait and for the way back.
  const before = input?.value ?? '';
  // Each call is paid for: one at a time.
  if (!input || !before.trim() || trigger.ariaBusy === 'true') return;
  micNote(col, `${t(`improve.${mode}.doing`)}…`, true);
  trigger.ariaBusy = 'true';
  // A rejected call becomes an ordinary failed answer, so the lines below still run and release
  // the button.
  const answer = await sundrel()
    .cleanText(before.trim(), mode)
    .catch((error) => ({ ok: false as const, error: messageOf(error) }));
  trigger.ariaBusy = 'false';
  clearMicNote(col);
  // What the person typed meanwhile wins.
  if (input.value !== before) return;
  // A blank answer counts as a failure too, so it cannot empty the field.
  const text = answer.ok ? answer.text.trim() : '';
  if (!text) {
    micNote(col, t('improve.failed') + (!answer.ok && answer.error ? `: ${answer.error}` : '.'));
    return;
  }
  // The term dictionary is applied only to cleaned text, not to a rewritten prompt.
  writeInto(col, mode === 'clean' ? fixTerms(text) : text);
  offerFocus(input);
  showRevertChip(col, input, before);
}
