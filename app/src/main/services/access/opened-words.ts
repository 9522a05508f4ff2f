// What a line may open. `jq .key`, `ls .env` and `tar tf a.tar | grep '\.pem'` name something like a secret and open none.
import { readStepEffectSignals, scanSubCommands } from '../../../control-core/commands/step-effect-report.ts';
import { searchPatterns } from './search-patterns.ts';

/** They say their words, ask this machine for an address, or show names. `git check-ignore` can take names from a file. */
const OPENS_NO_FILE =
  /^(?:if |! )*(?:echo|printf|curl|ls|stat|realpath|readlink|basename|dirname|test|\[|find(?!.* -exec)|git (?:ls-files|check-ignore)) [^<]*$/s;
/** These open what they are told by the command before: `xargs cat`, `git cat-file --batch`, `git show --stdin`. */
const TAKES_NAMES = /^(?:.*\/)?xargs$|^--(?:batch|stdin)/;
const FORM_OF_WORDS = /^--(?:exclude|grep)=/;
/** `git log -S credentials` */
const SEARCHES_LOG = /^git log (?:--grep|-[SG])$/;
/**
 * With these flags alone they tell of a file, not what stands in it. `git log -p` prints that, `-S` could guess it, and
 * `wc --files0-from` shows it in its complaints.
 */
const TELLS_OF_FILES = new Map([
  [
    'git log',
    /^-(?:\d+|n\d*|-(?:oneline|stat|name-only|name-status|follow|all|full-history|reverse|no-merges|(?:format|pretty|date|since|until|author|max-count|diff-filter)=.*))$/,
  ],
  ['git status', /^-(?:[bs]+|-(?:short|branch|porcelain|ignored))$/],
  ['rg --files', /^-(?:[gu]+|-(?:hidden|no-ignore))$/],
  ['fd', /^-[HIaegptu]+$/],
  ['wc', /^-[Lclmw]+$/],
  ['du', /^-[abchks]+$/],
  ['file', /^-[bi]+$/],
]);
/** The shell may put a flag in its place. */
const MAY_BE_FLAG = /^[-*?[]/;

function tellsOfFiles([program = '', first = '', ...rest]: readonly string[]): boolean {
  const flags = TELLS_OF_FILES.get(`${program} ${first}`);
  const flag = flags ?? TELLS_OF_FILES.get(program);
  const words = flags ? rest : [first, ...rest];
  const end = words.indexOf('--');
  const before = end < 0 ? words : words.slice(0, end);
  return flag !== undefined && before.every((word) => !MAY_BE_FLAG.test(word) || flag.test(word));
}

export function provenRead(line: string): boolean {
  try {
    return readStepEffectSignals(line).effectState === 'READ_ONLY';
  } catch {
    return false;
  }
}

/**
 * A proven read less the words that open no file. Any other line could hand them on, and so stays whole, but for the
 * names that `tar` leaves out of an archive.
 */
export function openedText(line: string): string {
  const commands = scanSubCommands(line);
  if (!commands || commands.flat().some((word) => TAKES_NAMES.test(word))) return line;
  if (provenRead(line)) return commands.flatMap(openedWords).join(' ');
  const isPacker = ([program]: readonly string[]) => program === 'tar';
  if (!commands.some(isPacker)) return line;
  return commands
    .flatMap((words) => (isPacker(words) ? words.filter((word) => !FORM_OF_WORDS.test(word)) : words))
    .join(' ');
}

export function openedWords(words: readonly string[]): string[] {
  if (OPENS_NO_FILE.test(words.join(' ')) || tellsOfFiles(words)) return [];
  const patterns = searchPatterns(words);
  return words.filter((word, index) => {
    const at = patterns.indexOf(word);
    // Each stands for one word alone: `grep .env .env` searches in the second.
    if (at >= 0) patterns.splice(at, 1);
    return (
      at < 0 && !FORM_OF_WORDS.test(word) && !SEARCHES_LOG.test(`${words[0]} ${words[1]} ${words[index - 1]}`)
    );
  });
}
