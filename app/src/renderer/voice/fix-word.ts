// A misheard word is corrected in the field, and later dictations spell it so.
import { MYWORD_MAX_LEN } from '../../shared/voice/my-words.ts';
import { button } from '../base/buttons.ts';
import { openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { textField } from '../base/setting-row.ts';
import { flashStatus } from '../base/toast.ts';
import { refreshSendState } from '../send/send-button.ts';
import { addMyWord } from './term-dictionary.ts';
import './fix-word.css';

/**
 * Counted by splitting at white space, once the ends are trimmed: "New York City" passes, a fourth
 * word makes placeOf answer undefined.
 */
const WORDS_MAX = 3;

/**
 * `start` and `end` are offsets in the field's value, with `end` exclusive. They enclose the
 * trimmed text, not the raw selection.
 */
interface Selected {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

/** The first place of a text from `from` on, if the text is short enough to be a word of the list. */
function placeOf(input: HTMLTextAreaElement, selected: string, from: number): Selected | undefined {
  const text = selected.trim();
  if (!text || text.length > MYWORD_MAX_LEN || text.split(/\s+/).length > WORDS_MAX) return undefined;
  // Searching from the selection's start skips the blanks that trim took off: " foo" selected at 4
  // gives start 5 and end 8.
  const start = input.value.indexOf(text, from);
  return start < 0 ? undefined : { text, start, end: start + text.length };
}

const selectionOf = ({ value, selectionStart, selectionEnd }: HTMLTextAreaElement): string =>
  value.slice(selectionStart, selectionEnd);

export function openFixFromMenu(payload?: { readonly text: string }): void {
  const open = document.querySelector<HTMLElement>('.fix-word .fix-correct');
  if (open) {
    open.focus();
    return;
  }
  const fields = [...document.querySelectorAll<HTMLTextAreaElement>('.agent-col .composer .input')].filter(
    (field) => !field.closest('.composer-ghost'),
  );
  const focused = fields.find((field) => field === document.activeElement);
  // A field keeps its selection for ever: another window's old one must not win over the one just made.
  const input =
    [focused, ...fields].find((field) => field && selectionOf(field)) ??
    focused ??
    fields.find((field) => field.checkVisibility()) ??
    fields[0];
  // The field's own selection wins. An empty or too long one falls through to the menu's text,
  // which is taken at its first place in the field.
  const selected =
    input &&
    (placeOf(input, selectionOf(input), input.selectionStart) ?? placeOf(input, payload?.text ?? '', 0));
  if (input && selected) openFixSelectionPopup(input, selected);
  else flashStatus(t(input ? 'voicefix.tooLong' : 'voicefix.needSelection'));
}

/**
 * `start` and `end` are used as they are when saving, so they hold only for the text that the
 * field had when the dialog opened.
 */
function openFixSelectionPopup(input: HTMLTextAreaElement, { text, start, end }: Selected): void {
  const heard = textField(t('voicefix.heardPh'), t('voicefix.heardPh'));
  // `save` is hoisted, so it can be passed here. It reads `dialog` only when it runs, after
  // openDialog has answered.
  const correct = textField(t('voicefix.correctPh'), t('voicefix.correctPh'), save);
  Object.assign(heard.input, { maxLength: MYWORD_MAX_LEN, value: text });
  Object.assign(correct.input, { maxLength: MYWORD_MAX_LEN, className: 'fix-correct' });
  const remember = Object.assign(el('input', ''), { type: 'checkbox', checked: true });

  function save(): void {
    const [wrong, right] = [heard.input.value.trim(), correct.input.value.trim()];
    // Without a correction nothing is changed and the dialog stays open.
    if (!right) {
      correct.input.focus();
      return;
    }
    // In "meet jon today" with start 5, end 8 and "John", the field becomes "meet John today" and
    // the cursor lands at 9, behind the new word.
    input.value = input.value.slice(0, start) + right + input.value.slice(end);
    input.setSelectionRange(start + right.length, start + right.length);
    const col = input.closest<HTMLElement>('.agent-col');
    // A value set by code fires no input event, so the send button has to be told.
    if (col) refreshSendState(col);
    // A change of case alone, "anna" to "Anna", corrects the field but is not remembered.
    const isNew = remember.checked && wrong.toLowerCase() !== right.toLowerCase();
    flashStatus(t(isNew && addMyWord(right, [wrong]) ? 'voicefix.savedRemembered' : 'voicefix.saved'));
    dialog.close();
  }

  const dialog = openDialog({
    title: t('voicefix.title'),
    className: 'confirm',
    hasCross: true,
    body: [
      el('p', '', t('voicefix.hint')),
      heard.field,
      correct.field,
      el('label', 'fix-remember', remember, t('voicefix.remember')),
    ],
    foot: [button('btn primary', save, t('voicefix.save'))],
    initialFocus: correct.input,
    trigger: input,
  });
  // openFixFromMenu finds a dialog that is already open by this class, and focuses it instead of
  // opening a second one.
  dialog.panel.parentElement?.classList.add('fix-word');
}
