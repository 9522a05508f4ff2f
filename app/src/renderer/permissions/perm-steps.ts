// A command in plain words, step by step. The line may name fewer details than the command has, never fewer actions.
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { capitalized } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';

const PERM_STEPS_MAX = 5;
const ARROW = ' → ';
/**
 * Signs that a command runs others which the split doesn't show: substitutions, eval, or a shell
 * given its script by an option, as in "bash -lc ls".
 */
const PERM_STEP_NESTED = /\$\(|`|[<>]\(|\b(?:sh|bash|zsh)(?:\s+-[\w-]+){0,4}\s+-[a-z]*c[a-z]*\b|\beval\b/;
/**
 * Words that may stand before the program of a link. They are skipped, so "do sudo rm -r a" is
 * still told as rm.
 */
const PERM_SHELL_LEAD = new Set(['do', 'then', 'else', 'elif', 'if', 'while', 'until', '!', '{', '(']);
const PERM_SHELL_END = new Set(['done', 'fi', 'esac', '}', ')']);
const INSTALLS = new Set(['install', 'add', 'i']);
const LISTS = new Set(['list', 'ls', 'info', 'search', '--version', '-v']);

/** From each name of a row to the row's word. */
const byName = (rows: Readonly<Record<string, string>>): ReadonlyMap<string, string> =>
  new Map(
    Object.entries(rows).flatMap(([word, names]) => names.split(' ').map((name) => [name, word] as const)),
  );

const PERM_STEP_KEY = byName({
  ls: 'ls',
  cat: 'cat',
  part: 'head tail',
  grep: 'grep rg',
  find: 'find',
  rm: 'rm rmdir',
  mkdir: 'mkdir',
  cp: 'cp',
  mv: 'mv',
  echo: 'echo printf',
  sed: 'sed awk',
  net: 'curl wget',
  git: 'git',
  gh: 'gh',
  node: 'npm npx node pnpm yarn',
  python: 'python python3 pip pip3',
  open: 'open',
  chmod: 'chmod',
  touch: 'touch',
  wc: 'wc',
  sort: 'sort',
  diff: 'diff',
  archive: 'tar zip unzip',
  kill: 'kill pkill',
  sleep: 'sleep',
});

const PERM_INSTALLER = byName({
  Homebrew: 'brew',
  Python: 'pip pip3',
  'Node.js': 'npm pnpm yarn',
  Ruby: 'gem',
  Rust: 'cargo',
  MacPorts: 'port',
});

const PERM_PROGRAM_ABOUT = byName({
  aspell: 'aspell',
  aspellRu: 'aspell-ru',
  hunspell: 'hunspell',
  ffmpeg: 'ffmpeg',
  imagemagick: 'imagemagick',
  pandoc: 'pandoc',
  tesseract: 'tesseract',
  tesseractLang: 'tesseract-lang',
  poppler: 'poppler',
  ghostscript: 'ghostscript',
  graphviz: 'graphviz',
  jq: 'jq',
  wget: 'wget',
  ytdlp: 'yt-dlp',
  sox: 'sox',
  git: 'git',
  node: 'node',
  python: 'python python@3',
});

/**
 * Empty parts are passed over: "src/" gives "src", and "/" has no other part, so it comes back as
 * it is.
 */
export const permBaseName = (path: string): string => path.split('/').findLast(Boolean) ?? path;

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean);
const unquoted = (word: string) => word.replace(/^["']|["']$/g, '');
/**
 * Leaves out options and words with a redirection sign, then takes the quotes off the rest.
 */
const packagesIn = (words: string[]) => words.filter((word) => !/^-|[<>]/.test(word)).map(unquoted);
const commandText = (card: PermissionCard) =>
  Array.isArray(card.argv) ? card.argv.join(' ') : card.detail || card.label || '';

/** The links of a chain, as the shell parts them. */
export function permStepSplit(text: string): string[] {
  const links: string[] = [];
  let start = 0;
  let quote = '';
  // Walks once over the text with the open quote as its state. In "a && b" the first "&" ends the
  // link "a ", the second is skipped, and " b" remains for the end. In "make 2>&1" the "&" is
  // jumped over with its arrow, so there is one link.
  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    // A backslash takes the next sign with it, so an escaped quote or semicolon parts nothing.
    // Inside single quotes the shell reads it as a plain character.
    if (char === '\\' && quote !== "'") at++;
    else if (quote) quote = char === quote ? '' : quote;
    else if (char === '"' || char === "'") quote = char;
    // An "&" beside an arrow belongs to the redirection.
    else if ('<>'.includes(char) && text[at + 1] === '&') at++;
    else if (';\n|'.includes(char) || (char === '&' && text[at + 1] !== '>')) {
      links.push(text.slice(start, at));
      if (text[at + 1] === char) at++;
      start = at + 1;
    }
  }
  // The rest after the last operator is a link as well. With an unclosed quote it runs to the end
  // of the text.
  return [...links, text.slice(start)];
}

const isLead = (word: string) =>
  /^[A-Za-z_]\w*=/.test(word) || word === 'sudo' || word === 'env' || PERM_SHELL_LEAD.has(word);

/** The step word of one link; empty when it does nothing by itself. */
export function permStepOf(link: string): string {
  const words = wordsOf(link);
  if (words[0] === 'for') return t('perm.step.loop');
  // Nothing but leading words, as in "A=1", gives -1 and so an empty step.
  const at = words.findIndex((word) => !isLead(word));
  const [first, second = '', ...rest] = at < 0 ? [] : words.slice(at);
  if (!first || PERM_SHELL_END.has(first)) return '';
  const prog = permBaseName(first);
  // "which" with no operand is no lookup and falls through to its bare name.
  const looksUp = prog === 'command' ? /^-[vV]$/.test(second) : /^(which|whereis|type)$/.test(prog) && second;
  if (looksUp) return t('perm.step.which');
  const by = PERM_INSTALLER.get(prog);
  if (by && LISTS.has(second)) return t('perm.step.installed', { by });
  // Without names an install isn't told as one: "npm install" goes on to the step table and gets
  // the word for node.
  const names = packagesIn(rest).join(', ');
  if (by && INSTALLS.has(second) && names) return t('perm.step.install', { names, by });
  if (prog === 'cd') {
    // The words were split at blanks, so a quoted folder is joined again: cd "My files/Old tax" is
    // named "Old tax". A bare cd means the home folder.
    const folder = /^["']/.test(second) ? [second, ...rest].join(' ') : second || '~';
    return t('perm.step.cd', { name: permBaseName(unquoted(folder)) });
  }
  const key = PERM_STEP_KEY.get(prog);
  // An unknown program is named as it is, so its action still shows.
  return key ? t(`perm.step.${key}`, { prog }) : prog;
}

/** What the command installs, when it does nothing else. */
function installationOf(card: PermissionCard): { names: string[]; by: string } | undefined {
  // A command that was cut may do more than its visible part, so it is never called a mere
  // installation.
  if (card.kind !== 'command' || card.detailCut === true) return undefined;
  const text = commandText(card)
    .trim()
    .replace(/\s2>&1$/, '');
  // After a trailing "2>&1" is taken off, any sign that could chain, redirect, substitute or
  // escape rules the headline out.
  if (/[;&|<>`$\n\r\\]/.test(text)) return undefined;
  const [first = '', verb = '', ...rest] = wordsOf(text);
  const by = PERM_INSTALLER.get(permBaseName(first));
  const names = packagesIn(rest);
  return by && INSTALLS.has(verb) && names.length > 0 ? { names, by } : undefined;
}

export function permInstallWhat(card: PermissionCard): string {
  const found = installationOf(card);
  return found ? t('perm.what.install', { names: found.names.join(', '), by: found.by }) : '';
}

/**
 * Programs missing from the table are passed over: "brew install jq foo" explains jq alone. Empty
 * when the command isn't a plain installation.
 */
export const permInstallAbout = (card: PermissionCard): string =>
  (installationOf(card)?.names ?? [])
    .filter((name) => PERM_PROGRAM_ABOUT.has(name))
    .map((name) => `${name} — ${t(`perm.prog.${PERM_PROGRAM_ABOUT.get(name)}`)}`)
    .join('; ');

export function permStepsText(card: PermissionCard, phrase: string): string {
  if (card.kind !== 'command') return '';
  const text = commandText(card);
  // Neighbours with the same words become one step, so "cat a; cat b; ls" gives two. The
  // comparison uses the list before filtering, so an empty step between two equal ones keeps both.
  const steps = permStepSplit(text)
    .map(permStepOf)
    .filter((step, at, all) => step && step !== all[at - 1]);
  // A single step would repeat a headline that already names the action; it is shown only under
  // the general one.
  if (steps.length === 0 || (steps.length === 1 && phrase !== t('perm.what.command'))) return '';
  // With seven steps, five are written out and the remainder is told as 2 more.
  const left = steps.length - PERM_STEPS_MAX;
  return [
    steps.slice(0, PERM_STEPS_MAX).join(ARROW),
    ...(left > 0 ? [t('perm.what.more', { n: left })] : []),
    ...(card.detailCut === true || PERM_STEP_NESTED.test(text) ? [t('perm.step.nested')] : []),
  ].join(' ');
}

/** What stands under the headline: the programs that get installed, or the steps. */
export function permStepsLine(card: PermissionCard, phrase: string): string {
  // An explanation of the programs takes the place of the steps; they are worked out only when it
  // is empty.
  const about = permInstallAbout(card);
  if (about) return capitalized(about);
  const line = permStepsText(card, phrase);
  return line.includes(ARROW) ? `${t('perm.card.steps')} ${line}` : capitalized(line);
}
