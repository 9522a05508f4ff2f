// The engine takes its prompt for what was said before, and goes on in its manner. It keeps only the last 223 tokens.

const TERM_MAX_CHARS = 40;
/** Leaves room for the sentences, even when every term is Cyrillic. */
const TERMS_MAX_CHARS = 260;

const SENTENCES: Readonly<Record<string, string>> = {
  ru: 'Открой, пожалуйста, проект и проверь тесты: все ли проходят? Если нет, исправь ошибку, а потом сохрани версию.',
  en: 'Please open the project and run the tests: do they all pass? If not, fix the error, then save a version.',
};

const NAMES = ['API', 'JSON', 'TypeScript', 'npm'];
const GLOSSARY: Readonly<Record<string, readonly string[]>> = {
  ru: ['коммит', 'репозиторий', 'промпт', 'деплой', ...NAMES],
  en: ['commit', 'repository', 'pull request', 'refactor', ...NAMES],
};

const cleanTerm = (term: unknown): string =>
  typeof term === 'string' && term.length <= TERM_MAX_CHARS
    ? term.replace(/[^\p{L}\p{N}.+#'-]+/gu, ' ').trim()
    : '';

/** The terms come with the most wanted first; here those stand last, where no cut reaches them. */
export function voicePrompt(code: string, terms: readonly unknown[] = []): string {
  let room = TERMS_MAX_CHARS;
  const own = [...new Set(terms.map(cleanTerm).filter(Boolean))].filter((term) => {
    room -= term.length + 2;
    return room >= 0;
  });
  const glossary = (GLOSSARY[code] ?? NAMES).filter((word) => !own.includes(word));
  // With "auto" there are no sentences: they would pull the engine into their language.
  return `${SENTENCES[code] ?? ''} ${[...glossary, ...own.reverse()].join(', ')}.`.trim();
}
