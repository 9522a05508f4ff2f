import { basename } from 'node:path';
import { t } from '../../core/i18n.ts';
import * as rules from './conduct-rules.ts';

/** The place in this list is the rule's number; other rules and checks name a rule by its id. */
export const CONDUCT_IDS = [
  'CONDUCT-LANGUAGE',
  'CONDUCT-TASK-BOUNDS',
  'CONDUCT-DANGER-EXTRA',
  'CONDUCT-FOLDERS',
  'CONDUCT-INTERNET',
  'CONDUCT-REPORT-EXTRA',
  'CONDUCT-TASK-BOARD',
  'CONDUCT-FINAL-STRUCTURE',
  'CONDUCT-WORKFLOW',
  'CONDUCT-DESTRUCTIVE-TARGET',
  'CONDUCT-VISUALS',
] as const;

type ConductId = (typeof CONDUCT_IDS)[number];

const DELIVERY_IDS: readonly ConductId[] = [
  'CONDUCT-LANGUAGE',
  'CONDUCT-TASK-BOARD',
  'CONDUCT-WORKFLOW',
  'CONDUCT-FINAL-STRUCTURE',
  'CONDUCT-VISUALS',
];

const DESIGN_RE = new RegExp(
  [
    'дизайн|design|интерфейс|interface|макет|mockup|лендинг|landing[- ]?page|сайт|website|страниц|web ?page|экран|кнопк|button',
    'иконк|icon|цвет|colou?r|шрифт|font|палитр|palette|стил[ья]|нарису|рисун|draw|визуализ|visuali|схем|diagram|svg',
    'картинк|picture|логотип|logo|баннер|banner|(?<![a-zа-яё])ui(?![a-zа-яё])',
  ].join('|'),
  'iu',
);

/** Where the person's default design system is kept. */
export interface DesignDefault {
  currentPath(): string | null;
  storeDir(): string | null;
  digest(): string;
}

/** The full code, for agents that work in the person's folders. */
export const agentConduct = (lang: string): string =>
  `[Rules of work] ${CONDUCT_IDS.map((id, number) => `(${number}) ${marked(id, bodyOf(id, lang))}`).join(' ')}`;

/** What is left of it for receivers that never pick a target themselves. Some of them change no files at all. */
export const deliveryRules = (lang: string, changesFiles = true): string =>
  DELIVERY_IDS.map((id) => marked(id, bodyOf(id, lang, changesFiles))).join(' ');

const langRule = (lang: string): string =>
  (Object.hasOwn(rules.LANG_RULES, lang) ? rules.LANG_RULES[lang] : rules.LANG_RULES.ru) ?? '';

function structRule(lang: string): string {
  const answersInRussian = lang !== 'en' && lang !== 'hy';
  return [rules.FINAL_STRUCTURE, rules.MEDIA, ...(answersInRussian ? [rules.PLAIN_RUSSIAN] : [])].join(' ');
}

export const autonomyRule = (): string => marked('CONDUCT-AUTONOMY', rules.AUTONOMY);
export const noProjectRule = (): string => rules.NO_PROJECT;
export const planningRule = (): string =>
  rules.PLANNING.replaceAll('{plan}', t('perm.read.name')).replace('{ask}', t('perm.ask.name'));
export const checkRule = (): string => marked('CONDUCT-CHECK', rules.CHECK);
export const readAnywhereRule = (): string => marked('CONDUCT-READ-ANYWHERE', rules.READ_ANYWHERE);

/** The rule about the person's default design system, or the empty text when there is none. */
function designRule(file: unknown, tokens: string, inApp: boolean): string {
  if (typeof file !== 'string' || !file) return '';
  const name = inApp
    ? `${JSON.stringify(basename(file.replaceAll('\\', '/')))} (kept by the app, closed to you — do not open it, its tokens are here)`
    : JSON.stringify(file);
  const digest = tokens ? ` — its tokens: ${tokens}` : '';
  return ` (3) The default design system is ${name}${digest}. ${rules.DESIGN_DEFAULT}`;
}

/** The design rules for a request that asks for design, else the empty text. */
export function designHint(text: unknown, design?: DesignDefault): string {
  if (!DESIGN_RE.test(String(text ?? ''))) return '';
  try {
    const file = design?.currentPath() ?? null;
    const store = design?.storeDir() ?? null;
    // With its separator, so that a folder "design2" is not taken for the store.
    const inApp = store !== null && /^[/\\]/.test(file?.startsWith(store) ? file.slice(store.length) : '');
    return rules.DESIGN_HEAD + designRule(file, design?.digest() ?? '', inApp);
  } catch {
    return rules.DESIGN_HEAD;
  }
}

const marked = (id: string, body: string) => `[${id}] ${body}`;

function bodyOf(id: ConductId, lang: string, changesFiles = true): string {
  const ifChanging = (rule: string) => (changesFiles ? ` ${rule}` : '');
  const bodies: Record<ConductId, string> = {
    'CONDUCT-LANGUAGE': langRule(lang),
    'CONDUCT-TASK-BOUNDS': rules.TASK_BOUNDS,
    'CONDUCT-DANGER-EXTRA': rules.DANGER,
    'CONDUCT-FOLDERS': rules.FOLDERS,
    'CONDUCT-INTERNET': rules.INTERNET,
    'CONDUCT-REPORT-EXTRA': rules.REPORT,
    'CONDUCT-TASK-BOARD': rules.TASK_BOARD,
    'CONDUCT-FINAL-STRUCTURE': structRule(lang),
    'CONDUCT-WORKFLOW': rules.WORKFLOW + ifChanging(rules.NEW_FILES),
    'CONDUCT-DESTRUCTIVE-TARGET': rules.DESTRUCTIVE_TARGET,
    'CONDUCT-VISUALS': rules.VISUALS + ifChanging(`${rules.FILE_NAMES} ${rules.STUDIO_NEEDED}`),
  };
  return bodies[id];
}
