// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import {
  addMyWord,
  fixTerms,
  getMyWordsList,
  removeMyVariant,
  removeMyWord,
  voiceTerms,
} from './term-dictionary.ts';

// Each row holds what was heard, what must come out, and optionally what is stored beforehand.
// Rows with the same text twice guard against correcting too much: a legal code, a person called
// Клод or the stone обсидиан must stay. Latin `close` turns into Claude in some Russian sentences,
// but stays in a text without Cyrillic. The last rows show that the person's own words win over
// the dictionary, that an emptied dictionary corrects nothing, and that the switch turns it all
// off.
test.each<[string, string, Record<string, string>?]>([
  ['клод,  код и ГИТХАБ, вс код', 'Claude Code и GitHub, VS Code'],
  ['клодовый гитхаб', 'клодовый GitHub'],
  ['Спроси у Клода Сонет', 'Спроси у Claude Сонет'],
  ['спроси close про dipsik и githb', 'спроси Claude про DeepSeek и GitHub'],
  ['сделай git clone в Figma', 'сделай git clone в Figma'],
  ['из GitLab и iCloud в Discord', 'из GitLab и iCloud в Discord'],
  [
    'codebase, codecov, closure и closest: entropy, cortex, openapi, git blame',
    'codebase, codecov, closure и closest: entropy, cortex, openapi, git blame',
  ],
  [
    'гитхаб-токен для cloud-native и gitlab-ci, а close',
    'GitHub-токен для cloud-native и gitlab-ci, а Claude',
  ],
  [
    'Спроси Кодекс про Трудовой кодекс и кодекс чести, а Клода — про Клода Моне',
    'Спроси Codex про Трудовой кодекс и кодекс чести, а Claude — про Клода Моне',
  ],
  ['Кодекс нашёл ошибку в главе про кодекс нашей школы', 'Codex нашёл ошибку в главе про кодекс нашей школы'],
  [
    'Кодекс, проверь тесты. Пусть кодекс подождёт, у кодекса лимит. Скажи кодексу и Клоду',
    'Codex, проверь тесты. Пусть Codex подождёт, у Codex лимит. Скажи Codex и Claude',
  ],
  ...[
    'Соборное уложение, Кодекс Наполеона и моральный кодекс строителя коммунизма.',
    'Законы царя Хаммурапи это первый кодекс в истории, а кодекс чести придумали рыцари.',
    'Приём ведёт доктор Клод Дюбуа. Больного Клода Мартена перевели. Синдром Клода Бернара слева. Доктор Клод ушёл.',
    'Сделай страницу про кодекс Юстиниана. Этот кодекс запрещал месть, и в кодексе много статей.',
  ].map((said): [string, string] => [said, said]),
  ['Из обсидиана делали ножи. Куски обсидиана блестят', 'Из обсидиана делали ножи. Куски обсидиана блестят'],
  [
    'Брошь из обсидиана носил сосед, которого звали Клод, на пароходе Веспер',
    'Брошь из обсидиана носил сосед, которого звали Клод, на пароходе Веспер',
  ],
  ['Стамеска с ручкой из обсидиана', 'Стамеска с ручкой из обсидиана'],
  ['Возьми из обсидиана список гостей', 'Возьми из Obsidian список гостей'],
  [
    'Хай Рулин здесь. Позвони Марату Хай Рулину, он у Хай Рулина. Спроси Аню Марк Ову',
    'Хайруллин здесь. Позвони Марату Хайруллину, он у Хайруллина. Спроси Аню Маркову',
    { 'voice:mywords': 'Хайруллин: Хай Рулин\nМаркова: марк ова' },
  ],
  [
    'Нурафен помогает, дозу нурафена считают. Эфералган удобен, а эфералгана мало. Век живи',
    'Нурофен помогает, дозу нурофена считают. Эффералган удобен, а эффералгана мало. Век живи',
    { 'voice:mywords': 'нурофен: нурафен\nэффералганом: эфералганом\nвика: века' },
  ],
  ['Найди в обсидиане заметку про породы пчёл', 'Найди в Obsidian заметку про породы пчёл'],
  ['Выложи в Google Cloud и нажми кнопку Close', 'Выложи в Google Cloud и нажми кнопку Close'],
  ['close the cloud codes, open ai broke', 'close the cloud codes, OpenAI broke'],
  ['клод и си++ (икс', 'Клод и C++ X', { 'voice:mywords': 'Клод: клод\nC++: си++\nX: (икс, --' }],
  ['клод', 'клод', { 'voice:dictionary': '' }],
  ['клод', 'клод', { 'voice:fixwords': '0' }],
])('«%s» becomes «%s»', (heard, fixed, stored = {}) => {
  // The cases share one storage, so a dictionary or switch left by the row before would change the
  // result. The fixer kept inside the module needs no reset: it is rebuilt when either stored text
  // differs.
  localStorage.clear();
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(fixTerms(heard)).toBe(fixed);
});

test('my words are kept clean, merged without regard to case, and go first among the hints', () => {
  localStorage.clear();
  const long = 'x'.repeat(41);
  // Refused in turn: a word of 41 characters, a word whose variants are all unusable (one too
  // long, one mere punctuation), and a word that is only punctuation. None of them may turn up in
  // the list below.
  expect([addMyWord(long, ['a']), addMyWord('Word', [long, '…']), addMyWord('!', ['a'])]).toEqual([
    false,
    false,
    false,
  ]);
  // The underscore and the colon are cleaned away, which leaves `Foo Bar`. Both variants come down
  // to `фу бар` and count as one.
  addMyWord(' Foo_Bar: ', ['«фу бар».', 'ФУ БАР']);
  // This joins the entry above, which keeps its first spelling. The comma and the line break
  // become one space, so the second variant is `фуб ар`.
  addMyWord('foo bar', ['фуб,\nар']);
  // Of these 25 variants 20 are kept.
  addMyWord(
    'Git',
    Array.from({ length: 25 }, (_, at) => `г${at}`),
  );
  expect(getMyWordsList().map(({ to, from }) => [to, from.length])).toEqual([
    ['Foo Bar', 2],
    ['Git', 20],
  ]);
  // The 25 hints are the two own words and 23 more from the default dictionary, still under the
  // cap of 40. Adding a term to the defaults changes this number.
  expect([fixTerms('фуб ар'), voiceTerms().slice(0, 3), voiceTerms().length]).toEqual([
    'Foo Bar',
    ['Foo Bar', 'Git', 'AI'],
    25,
  ]);
  removeMyWord('Git');
  // Removal compares exactly, so the variant is given in its cleaned form and not as it was typed.
  removeMyVariant('Foo Bar', 'фуб ар');
  expect(localStorage.getItem('voice:mywords')).toBe('Foo Bar: фу бар');
  // Removing only empties the variants of the entry; the word itself drops out on its way through
  // the stored text.
  removeMyVariant('Foo Bar', 'фу бар');
  expect(getMyWordsList()).toEqual([]);
  // The switch silences the hints as well, though the default dictionary is still there.
  localStorage.setItem('voice:fixwords', '0');
  expect(voiceTerms()).toEqual([]);
});
