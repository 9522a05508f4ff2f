// A command in plain words, step by step. The line may name fewer details than the command has, never fewer actions.
import type { PermissionCard } from './channels/permissions.ts';
import { t } from './t.ts';
import { withoutStamp } from './telling-name.ts';
import { capitalized } from './utils-text.ts';

const PERM_STEPS_MAX = 5;
const ARROW = ' → ';
const PERM_STEP_NESTED = /\$\(|`|[<>]\(|\b(?:sh|bash|zsh)(?:\s+-[\w-]+){0,4}\s+-[a-z]*c[a-z]*\b|\beval\b/;
// Programs that run the command among their own arguments.
const PERM_STEP_RUNNER =
  /(?<![-\w.])(?:(?:xargs|nohup|timeout)\s|(?:sudo|env)\s+-|fd(?:find)?\s(?:.*\s)?(?:-\w*[xX]|--exec))|\s-(?:exec|ok)(?:dir)?\s|\s--pre[\s=]/;
// What the shell reads as one: a here-document's opener, an escaped letter, a quoted part, the "&" of a redirection.
const PERM_STEP_PIECE =
  /<<<|<<(?<dash>-?)[ \t]*\\?(?<quote>["']?)(?<endWord>[\w.-]+)\k<quote>|\\.|\$\$|\$'(?:\\.|[^\\'])*'?|'[^']*'?|"(?:\\.|[^\\"])*"?|[<>]&|&>|[^\\$'"<>&;|()#\s]+|./sy;
const RUNS_ITS_INPUT = /(?<![.\w])[a-z]*sh\b/;
const PERM_SHELL_LEAD = new Set(['do', 'then', 'else', 'elif', 'if', 'while', 'until', '!', '{', '(']);
/** These do nothing by themselves. */
const PERM_SHELL_END = new Set(['done', 'fi', 'esac', '}', ')', 'set']);
/** The blanks in `P='my site/a.html'` and `n=$(( n + 1 ))` part no words. */
const ASSIGNED = /(?<=(?:^|\s)[A-Za-z_]\w*=)(?:'[^']*'|"(?:\\.|[^\\"$`])*"|\$\(\([-+*/%$\w\s]*\)\))/g;
/** What `film=$(ls -S *.mp4)` runs is its step. */
const RUN_FOR_VALUE = /(?<=(?:^|\s)[A-Za-z_]\w*=)"?(?:\$\(|`)/g;
const THIS_COMPUTER =
  /^(?<quote>["']?)(?:https?:\/\/)?(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:[/?][^"']*)?\k<quote>$/;
/** Not `-xPROXY` and `-KFILE`, which may lead elsewhere. */
const PLAIN_FLAG = /^-(?:-[\w-]+|[A-JL-Za-wyz]+-?)$/;
/** What belongs to an option and is no address: `curl -o /dev/null -w '%{http_code}' -H 'Accept: text/html'`, `wget -qO- …` */
const OPTION_WITH_VALUE: Readonly<Record<string, RegExp>> = {
  curl: /\s(?:-[sSfikLvgG]*[owXHdm]|--(?:output|write-out|request|header|data|json|max-time|retry))[ =](?:'[^']*'|"(?:\\.|[^\\"])*"|[^\s'"]+)(?!\S)/g,
  wget: /\s(?:-\w*[OP] ?|--(?:output-document|directory-prefix)[ =])(?:'[^']*'|"[^"]*"|[^\s'"]+)(?!\S)/g,
};
/** An output that goes into a file: `> a.md`, not `2>&1` or `>/dev/null`. */
const WRITES_FILE = /(?<![<=-])>{1,2}\|?[ \t]*(?![\s&>(]|\/dev\/(?:null|std|tty|fd))/;
/** `sort -o a.md`, `tree -o a.md`, `uniq a.md b.md` */
const WRITES_NAMED = /^(?:sort|tree) (?:.* )?(?:-\w*o|--o)|^uniq(?: -\S+)* [^-\s]\S* [^\s\d<>&]/;
/** `curl -so a.md localhost`, `curl -O localhost/a.md`, `wget localhost/a.md`; not `curl -o /dev/null` or `wget -qO-` */
const SAVES_ANSWER =
  /^curl (?:.* )?(?:-[sSfikLvgGJR]*[oO]|--(?:output|remote-name))(?! ?["']?(?:-(?!\S)|\/dev\/(?:null|std|tty|fd)))|^wget (?!(?:.* )?(?:--spider|(?:-\w*O ?|--output-document[ =])(?:-|\/dev\/null)(?!\S)))/;
const QUOTED = /'[^']*'|"(?:\\.|[^\\"])*"/g;
const INSTALLS = new Set(['install', 'add', 'i']);
const LISTS = new Set(['list', 'ls', 'info', 'search', '--version', '-v']);

interface HereDocument {
  readonly endWord: string;
  readonly isIndented: boolean;
}

/** From each name of a row to the row's word. */
const byName = (rows: Readonly<Record<string, string>>): ReadonlyMap<string, string> =>
  new Map(
    Object.entries(rows).flatMap(([word, names]) => names.split(' ').map((name) => [name, word] as const)),
  );

const PERM_STEP_KEY = byName({
  pwd: 'pwd',
  ls: 'ls tree',
  cat: 'cat tac nl less more',
  part: 'head tail cut',
  grep: 'grep egrep fgrep zgrep rg',
  find: 'find fd fdfind',
  facts: 'stat file du',
  room: 'df',
  json: 'jq',
  rm: 'rm rmdir',
  mkdir: 'mkdir',
  cp: 'cp',
  mv: 'mv',
  echo: 'echo printf',
  sed: 'sed awk tr iconv',
  net: 'curl wget',
  git: 'git',
  gh: 'gh',
  node: 'npm npx node pnpm yarn',
  python: 'python python3 pip pip3 pytest jupyter',
  open: 'open',
  chmod: 'chmod',
  touch: 'touch',
  wc: 'wc',
  sort: 'sort',
  uniq: 'uniq',
  diff: 'diff cmp comm',
  archive: 'tar zip unzip gzip gunzip 7z',
  running: 'ps pgrep lsof',
  kill: 'kill pkill killall',
  sleep: 'sleep',
});

/** Of these the person only has to know when they write. */
const PERM_READING = new Set(
  'pwd ls cat part grep find facts room json wc sort uniq diff running'.split(' '),
);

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

/** An attached file goes by the name that the person gave it. */
export const permBaseName = (path: string): string => withoutStamp(path.split('/').findLast(Boolean) ?? path);

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean);
const unquoted = (word: string) => word.replace(/^["']|["']$/g, '');
const packagesIn = (words: string[]) => words.filter((word) => !/^-|[<>]/.test(word)).map(unquoted);
/** The line as the card shows it; its words alone would begin with the shell that runs it. */
const commandText = ({ typed, argv, detail, label }: PermissionCard) =>
  typed?.line ?? (argv ? argv.join(' ') : detail || label || '');

/** The links of a chain, as the shell parts them. A quote in a comment or a here-document hides no link after it. */
export function permStepSplit(text: string): string[] {
  const links: string[] = [];
  let link = '';
  let lineStart = 0;
  let mayBeginWord = true;
  let documents: HereDocument[] = [];
  for (let at = 0; at < text.length; ) {
    PERM_STEP_PIECE.lastIndex = at;
    const found = PERM_STEP_PIECE.exec(text);
    const piece = found?.[0] ?? text.charAt(at);
    at += piece.length;
    // The line goes on in the next one.
    if (piece === '\\\n') continue;
    if (piece === '#' && mayBeginWord) {
      at = lineEnd(text, at);
      continue;
    }
    mayBeginWord = ' \t\n;&|()<>'.includes(piece);
    const { endWord, dash } = found?.groups ?? {};
    if (endWord) documents.push({ endWord, isIndented: dash === '-' });
    if (!';\n|&'.includes(piece)) {
      link += piece;
      continue;
    }
    links.push(link);
    link = '';
    if (piece === '\n') {
      const runsText = RUNS_ITS_INPUT.test(text.slice(lineStart, at));
      for (const document of documents) {
        const { body, next } = readDocument(text, at, document);
        if (runsText) links.push(...permStepSplit(body));
        at = next;
      }
      documents = [];
      lineStart = at;
    }
    if (text[at] === piece) at++;
  }
  return [...links, link];
}

const lineEnd = (text: string, from: number) => {
  const end = text.indexOf('\n', from);
  return end < 0 ? text.length : end;
};

/** One that never ends hides nothing: it may be no document at all, as in `$((1<<2))`. */
function readDocument(text: string, start: number, { endWord, isIndented }: HereDocument) {
  for (let at = start; at < text.length; ) {
    const end = lineEnd(text, at);
    const line = text.slice(at, end);
    if ((isIndented ? line.replace(/^\t+/, '') : line) === endWord)
      return { body: text.slice(start, at), next: end + 1 };
    at = end + 1;
  }
  return { body: '', next: start };
}

/** The shell itself sends it there: `cat a.md > /dev/tcp/example.com/80`. */
const SENT_BY_SHELL = /[<>]\s*["']?\/dev\/(?:tcp|udp)\/(?!(?:localhost|127\.0\.0\.1)\/)/;
/** Where the answer goes: `>/dev/null 2>&1`. */
const TO_FILE = /\s(?:\d?>{1,2}|&>)\s*(?:&\d|[\w./-]+)(?!\S)/g;

const isLead = (word: string) =>
  /^[A-Za-z_]\w*(?:=|\(\)$)/.test(word) ||
  ['sudo', 'env', 'time'].includes(word) ||
  PERM_SHELL_LEAD.has(word);

/** `curl -s localhost:8080/health`. Any other word may be a second address. */
function asksThisComputer(link: string, prog: string): boolean {
  const request = link.replace(TO_FILE, '');
  const words = wordsOf(request.replace(OPTION_WITH_VALUE[prog] ?? '', ''));
  const asked = words.slice(words.findIndex((word) => permBaseName(word) === prog) + 1);
  return (
    asked.some((word) => THIS_COMPUTER.test(word)) &&
    asked.every((word) => THIS_COMPUTER.test(word) || PLAIN_FLAG.test(word))
  );
}

/** What a group prints may go into a file: `(head -1 a; sort) > b`. */
const ungrouped = (link: string) => link.replace(/^[\s(]+|[\s)]+$|\)(?=\s*>)/g, '');

/** The step word of one link; empty when it does nothing by itself. */
function permStepOf(grouped: string): string {
  const link = ungrouped(grouped);
  const words = wordsOf(ungrouped(grouped.replace(ASSIGNED, 'x')).replace(RUN_FOR_VALUE, ' '));
  if (words[0] === 'for') return t('perm.step.loop');
  const at = words.findIndex((word) => !isLead(word));
  const [opened = '', second = '', ...rest] = at < 0 ? [] : words.slice(at);
  // A group may open after a shell's word: `do (cd web && npm test)`.
  const first = opened.replace(/^\(+/, '');
  if (!first || PERM_SHELL_END.has(first)) return '';
  const prog = permBaseName(first);
  const looksUp = prog === 'command' ? /^-[vV]$/.test(second) : /^(which|whereis|type)$/.test(prog) && second;
  if (looksUp) return t('perm.step.which');
  const by = PERM_INSTALLER.get(prog);
  if (by && LISTS.has(second)) return t('perm.step.installed', { by });
  const names = packagesIn(rest).join(', ');
  if (by && INSTALLS.has(second) && names) return t('perm.step.install', { names, by });
  if (prog === 'cd') {
    const folder = /^["']/.test(second) ? [second, ...rest].join(' ') : second || '~';
    return t('perm.step.cd', { name: permBaseName(unquoted(folder)) });
  }
  if (prog === 'find' && words.includes('-delete')) return t('perm.step.rm', { prog });
  if (SENT_BY_SHELL.test(link)) return t('perm.step.net');
  const key = PERM_STEP_KEY.get(prog);
  const isLocal = key === 'net' && asksThisComputer(link, prog);
  if (key && (isLocal || PERM_READING.has(key))) {
    const named = [prog, second, ...rest].join(' ');
    const writes = WRITES_FILE.test(link.replace(QUOTED, 'x'));
    if (writes || WRITES_NAMED.test(named) || SAVES_ANSWER.test(named)) return t('perm.step.write');
  }
  if (isLocal) return t('perm.step.local');
  if (key) return t(`perm.step.${key}`, { prog });
  // Alone the name may say nothing, or be read as a word: "go".
  return /^\w.* [a-z][a-z-]+$/.test(`${prog} ${second}`) ? `${prog} ${second}` : prog;
}

/** What the command installs, when it does nothing else. */
function installationOf(card: PermissionCard): { names: string[]; by: string } | undefined {
  if (card.kind !== 'command' || card.detailCut === true) return undefined;
  const text = commandText(card)
    .trim()
    .replace(/\s2>&1$/, '');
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

const permInstallAbout = (card: PermissionCard): string =>
  (installationOf(card)?.names ?? [])
    .filter((name) => PERM_PROGRAM_ABOUT.has(name))
    .map((name) => `${name} — ${t(`perm.prog.${PERM_PROGRAM_ABOUT.get(name)}`)}`)
    .join('; ');

/** `deed` is the headline's phrase for the command, if it has one: then a single step would only repeat it. */
function permStepsText(card: PermissionCard, deed: string): string {
  if (card.kind !== 'command') return '';
  const text = commandText(card);
  const steps = permStepSplit(text)
    .map(permStepOf)
    .filter((step, at, all) => step && step !== all[at - 1]);
  const left = steps.length - PERM_STEPS_MAX;
  const isNested = card.detailCut === true || PERM_STEP_NESTED.test(text) || PERM_STEP_RUNNER.test(text);
  // A program's own name says nothing that the command itself doesn't begin with.
  const isKnown = deed || (!isNested && steps[0]?.split(' ')[0] === permBaseName(wordsOf(text)[0] ?? ''));
  if (steps.length === 0 || (steps.length === 1 && isKnown)) return '';
  return [
    steps.slice(0, PERM_STEPS_MAX).join(ARROW),
    ...(left > 0 ? [t('perm.what.more', { n: left })] : []),
    ...(isNested ? [t('perm.step.nested')] : []),
  ].join(' ');
}

/** What stands under the headline: the programs that get installed, or the steps. */
export function permStepsLine(card: PermissionCard, deed: string): string {
  const about = permInstallAbout(card);
  if (about) return capitalized(about);
  const line = permStepsText(card, deed);
  return line.includes(ARROW) ? `${t('perm.card.steps')} ${line}` : capitalized(line);
}
