// What a line may open. `jq .key`, `ls .env` and `tar tf a.tar | grep '\.pem'` name something like a secret and open none.
import { readStepEffectSignals, scanSubCommands } from '../../../control-core/commands/step-effect-report.ts';
import { searchPatterns } from './search-patterns.ts';

/** They say their words, ask this machine for an address, or show names. `git check-ignore` can take names from a file. */
const OPENS_NO_FILE =
  /^(?:if |! )*(?:echo|printf|curl|ls|stat|test|\[|find(?!.* -exec)|git (?:ls-files|check-ignore)) [^<]*$/s;
/** These open what they are told by the command before: `xargs cat`, `git cat-file --batch`, `git show --stdin`. */
const TAKES_NAMES = /^(?:.*\/)?xargs$|^--(?:batch|stdin)/;
const FORM_OF_WORDS = /^--(?:exclude|grep)=/;
/** `git log -S credentials` */
const SEARCHES_LOG = /^git log (?:--grep|-[SG])$/;

export function provenRead(line: string): boolean {
  try {
    return readStepEffectSignals(line).effectState === 'READ_ONLY';
  } catch {
    return false;
  }
}

/** A proven read less the words that open no file. Any other line stays whole: it could hand them on. */
export function openedText(line: string): string {
  const commands = provenRead(line) ? scanSubCommands(line) : null;
  if (!commands || commands.flat().some((word) => TAKES_NAMES.test(word))) return line;
  return commands.flatMap(openedWords).join(' ');
}

export function openedWords(words: readonly string[]): string[] {
  if (OPENS_NO_FILE.test(words.join(' '))) return [];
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
