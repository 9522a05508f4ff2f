/** Any of these forms, in whatever language, where no other letter or figure adjoins it. */
export const phrase = (...forms: readonly string[]): RegExp =>
  new RegExp(`(?<![\\p{L}\\d])(?:${forms.join('|')})(?![\\p{L}\\d])`, 'iu');
