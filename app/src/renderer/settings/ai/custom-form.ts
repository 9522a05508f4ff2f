/*
 * Builds the form in which a person writes an agent or a skill, or fills it from a text file. A
 * chosen file goes through `readInstructions`, which gives either trimmed text or the key of a
 * refusal, and its name is turned into a proposed item name. Saving checks the fields, hands the
 * item to the main process and reports the saved name through `onDone`. One message line serves
 * both loading and saving.
 */
import type { CustomKind } from '../../../shared/channels/engines.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, messageLine, setHint, textArea, textField, workButton } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';

// The main process decides; these only give the hint at once.
const CUSTOM_NAME_RE = /^[a-z0-9][a-z0-9-]{0,63}$/;
const CUSTOM_TEXT_MAX = 20_000;
/**
 * This gives 80,000 bytes, since a character takes at most four bytes in UTF-8. An oversized file
 * is refused by its size before it is read; the exact limit is then applied to the trimmed text.
 */
const FILE_BYTES_MAX = 4 * CUSTOM_TEXT_MAX;

/** Nothing is shortened or transliterated: a file name that gives no lawful name gives none. */
export function customNameFromFile(fileName = ''): string | undefined {
  // 'My Skill_v2.md' loses its extension, is lowered and becomes 'my-skill-v2'. Runs of separators
  // are joined first, so at most one dash is left to cut at either end. 'Über.md' gives 'über',
  // which fails the pattern, so the result is undefined.
  const name = fileName
    .replace(/\.[a-z0-9]{1,10}$/i, '')
    .toLowerCase()
    .replace(/[\s_-]+/g, '-')
    .replace(/^-|-$/g, '');
  return CUSTOM_NAME_RE.test(name) ? name : undefined;
}

async function readInstructions(file: File): Promise<{ text: string } | { refusal: string }> {
  if (file.size > FILE_BYTES_MAX) return { refusal: 'custom.fileTooBig' };
  const text = (await answerOf(() => file.text()))?.trim();
  // A failed read must be tested before the empty text, because both are falsy and each has its
  // own message.
  if (text === undefined) return { refusal: 'custom.fileReadFail' };
  if (!text) return { refusal: 'custom.fileEmpty' };
  return text.length > CUSTOM_TEXT_MAX ? { refusal: 'custom.fileTooBig' } : { text };
}

/** `onDone` gets the name that was saved, or nothing at Cancel. What was typed stays until it is saved. */
export function customForm(engine: string, kind: CustomKind, onDone: (saved?: string) => void): HTMLElement {
  const ex = t(`custom.${kind}.namePh`);
  const name = textField(t('custom.nameAria'), ex);
  const description = textField(t('custom.descAria'), t(`custom.${kind}.descPh`));
  const text = textArea(t('custom.textAria'), t(`custom.${kind}.textPh`), 6);
  const message = messageLine();
  const accept = '.md,.markdown,.txt,text/plain,text/markdown';
  const picker = Object.assign(el('input', ''), { type: 'file', accept, hidden: true });

  picker.addEventListener('change', async () => {
    const file = picker.files?.[0];
    // So that the same file is noticed when it is chosen again.
    picker.value = '';
    if (!file) return;
    const read = await readInstructions(file);
    const told = { max: CUSTOM_TEXT_MAX, name: file.name, ex };
    // A refused file leaves the fields as they were.
    if ('refusal' in read) return message.fail(t(read.refusal, told));
    text.input.value = read.text;
    // A file name that gives no lawful name empties the name field, so the message asks for one;
    // the description is not touched.
    name.input.value = customNameFromFile(file.name) ?? '';
    message.say(t(name.input.value ? 'custom.fileLoaded' : 'custom.fileBadName', told));
  });

  async function save(): Promise<void> {
    const item = {
      kind,
      name: name.input.value.trim().toLowerCase(),
      description: description.input.value.trim(),
      text: text.input.value.trim(),
    };
    if (!CUSTOM_NAME_RE.test(item.name)) return message.fail(t('custom.nameErr', { ex }));
    if (!item.description) return message.fail(t('custom.descErr'));
    if (!item.text) return message.fail(t('custom.textErr'));
    message.say();
    const answer = await answerOf(() => sundrel().customAdd(engine, item));
    if (!answer?.ok) return message.fail(answer?.error || t('custom.saveFailed', { name: item.name }));
    // The fields are cleared only after a successful answer, so a refused item can be corrected
    // and sent again.
    for (const { input } of [name, description, text]) input.value = '';
    onDone(item.name);
  }

  function cancel(): void {
    message.say();
    onDone();
  }

  const pick = named(
    button('btn small', () => picker.click(), t('custom.fileBtn')),
    t('custom.fileBtnAria'),
  );
  return el(
    'div',
    'set-card padded custom-form',
    el('div', '', pick, picker),
    setHint(t('custom.fileNote')),
    name.field,
    setHint(t('custom.nameHint', { ex })),
    description.field,
    setHint(t('custom.descHint')),
    text.field,
    el(
      'div',
      'set-acts',
      workButton(t('common.save'), save, 'primary'),
      button('btn small quiet', cancel, t('common.cancel')),
    ),
    message.line,
  );
}
