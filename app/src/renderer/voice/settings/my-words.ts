/*
 * Builds two settings sections: the person's own words with their variants, and the term
 * dictionary as one editable text. The data lives in term-dictionary.ts. The word list is drawn
 * anew from there after each addition or removal, so no copy has to be kept in step, while the
 * dictionary text is stored only on a press of the save button.
 */
import { DICT_DEFAULT_TEXT } from '../../../shared/voice/default-terms.ts';
import { MYWORD_MAX_LEN } from '../../../shared/voice/my-words.ts';
import { button, firstPress, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { messageLine, setCard, setHint, setSection, textArea, textField } from '../../base/setting-row.ts';
import { markSaved } from '../../base/toast.ts';
import * as words from '../term-dictionary.ts';

export function myWordsSection(): HTMLElement {
  const list = el('div', 'my-words');
  const message = messageLine();
  const word = textField(t('voice.mywords.wordPh'), t('voice.mywords.wordPh'), add);
  const heard = textField(t('voice.mywords.heardPh'), t('voice.mywords.heardPh'), add);
  word.input.maxLength = MYWORD_MAX_LEN;

  // Makes the small button that removes a word or a variant; `name` says in words what the bare
  // sign does.
  function remover(sign: string, name: string, remove: () => void): HTMLElement {
    const press = () => {
      remove();
      renderMyWords();
      // The pressed button is gone.
      word.input.focus({ preventScroll: true });
    };
    return named(button('t-x', firstPress(press), sign), name);
  }

  function renderMyWords(): void {
    // Each word gets a row with its variants as chips. A chip's button removes that variant alone,
    // the row's button the word.
    const cards = words.getMyWordsList().map(({ to, from }) => {
      const chips = from.map((variant) => {
        const remove = () => words.removeMyVariant(to, variant);
        return el(
          'span',
          'my-variant',
          variant,
          remover('×', t('voice.mywords.delVariant', { variant }), remove),
        );
      });
      const remove = remover('✕', t('voice.mywords.delTitle'), () => words.removeMyWord(to));
      return el(
        'div',
        'set-row my-word',
        el('div', 'set-info set-name', to),
        remove,
        el('div', 'my-variants', ...chips),
      );
    });
    list.replaceChildren(...(cards.length > 0 ? cards : [setHint(t('voice.mywords.empty'))]));
  }

  function add(): void {
    // The second field is cut at commas and nothing else: "a, b" is passed on as "a" and " b", and
    // an empty field as one empty string.
    const isAdded = words.addMyWord(word.input.value, heard.input.value.split(','));
    message.fail(isAdded ? '' : t('voice.mywords.refused', { max: MYWORD_MAX_LEN }));
    // After a refusal both fields keep their text, so it can be corrected. After a success they
    // are emptied and the focus returns for the next word.
    if (!isAdded) return;
    [word.input.value, heard.input.value] = ['', ''];
    word.input.focus();
    renderMyWords();
  }

  renderMyWords();
  const fields = el(
    'div',
    'set-key',
    word.field,
    heard.field,
    button('btn small', add, t('voice.mywords.add')),
  );
  const form = el('div', 'set-row', fields, message.line);
  return setSection(t('voice.mywords.title'), setHint(t('voice.mywords.hint')), setCard(form, list));
}

export function termDictionarySection(): HTMLElement {
  const { field, input } = textArea(t('voice.dict.title'), '', 8);
  Object.assign(input, { value: words.getDictText(), spellcheck: false });
  // Refers to `save`, declared further down; that is fine, as it runs only on a press.
  const store = () => {
    words.setDictText(input.value);
    markSaved(save);
  };
  // Only fills the field. The default text takes effect once it is saved, and leaving without
  // saving keeps the stored one.
  const restore = () => {
    input.value = DICT_DEFAULT_TEXT;
  };
  const save = button('btn small', store, t('common.save'));
  const acts = el('div', 'set-acts', save, button('btn small quiet', restore, t('voice.dict.restore')));
  return setSection(t('voice.dict.title'), setHint(t('voice.dict.hint')), field, acts);
}
