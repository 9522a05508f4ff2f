// What provider keys look like. One match takes the whole run of letters, digits, "_" and "-", so that no rest is left behind.
const FORMS = [
  'sk-(?:ant|proj|svcacct|admin|or)-[\\w-]{20}',
  'sk-[A-Za-z0-9]{20}',
  // A long hyphenated name ("sk-learn-...") is no key: an unknown kind must show a digit and a capital.
  'sk-(?=[\\w-]{0,60}\\d)(?=[\\w-]{0,60}[A-Z])[\\w-]{20}',
  'pplx-[A-Za-z0-9]{20}',
  'AIza[\\w-]{35}',
  'xai-[A-Za-z0-9]{20}',
  'gsk_[A-Za-z0-9]{20}',
  'hf_[A-Za-z0-9]{30}',
  'r8_[A-Za-z0-9]{30}',
  'sk_[0-9a-f]{40}',
  'gh[oprsu]_[A-Za-z0-9]{30}',
  'github_pat_\\w{30}',
  'glpat-[\\w-]{20}',
  'npm_[A-Za-z0-9]{36}',
  'pypi-[\\w-]{50}',
  'xox[abeoprs]-[\\w-]{10}',
  'A(?:KIA|SIA)[A-Z0-9]{16}(?![A-Za-z0-9])',
  '[rs]k_(?:live|test)_[A-Za-z0-9]{16}',
  'whsec_[A-Za-z0-9]{20}',
  'SG\\.[\\w-]{16,}\\.[\\w-]{16}',
  'ya29\\.[\\w-]{20}',
  '1//0[\\w-]{30}',
  'GOCSPX-[\\w-]{20}',
  'dop_v1_[0-9a-f]{40}',
  '(?<![\\w-])eyJ[\\w-]{10,}\\.eyJ[\\w-]{10,}\\.',
];

// "task-runner" holds "sk-": a key begins a word, also behind an escaped sign or a terminal colour.
const WORD_START =
  '(?:(?<![A-Za-z0-9])|(?<=\\\\[nrt]|%[0-9A-Fa-f]{2}|\\\\u[0-9A-Fa-f]{4}|\\x1b\\[[\\d;]{0,12}m))';
// Only speed: the costly look behind is left out where no key can begin.
const FIRST_LETTER = '(?=[1AGSdeghnprswxy])';

export const PROVIDER_KEYS = new RegExp(`${FIRST_LETTER}${WORD_START}(?:${FORMS.join('|')})[\\w-]*`, 'g');
