/*
 * Puts one line of markers, as the readers of documents write them, through the translation and
 * compares the whole string, so names, dates and a plain "(me)" must come out untouched.
 */
import { expect, onTestFinished, test } from 'vitest';
import { setUiLang } from '../../core/i18n.ts';
import { inPersonsWords } from './made-in-words.ts';

test('what a document shows beside its words is named in the language of the person', () => {
  setUiLang('ru');
  onTestFinished(() => void setUiLang('en'));
  const shown =
    '(Comment on B2 by Ott:) Call (me)\n(Text box:) Peg\nby (Deleted by B. Keller: 15 June)(Added: 25) (Picture, 61.8 KB)';
  expect(inPersonsWords(shown)).toBe(
    '(Комментарий, B2, Ott:) Call (me)\n(Надпись:) Peg\nby (Удалено, B. Keller: 15 June)(Добавлено: 25) (Картинка, 61,8 КБ)',
  );
});
