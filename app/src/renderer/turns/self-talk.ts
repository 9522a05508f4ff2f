// In a Russian interface an engine's English mutterings between its actions are shown small and grey.
import { uiLang } from '../base/i18n.ts';

const EN_STOP_WORDS = new Set(
  `a an the this that these those it its i i'm i'll i've we we'll my our you your they them am is are was were be been
  being does did have has had will would shall should can could may might must going let let's lets and or but if then
  else so because while when where which who what why how than though although of in on at to for with without from
  into onto over under between across through before after during about above below by again still yet already now next
  first last here there not any some more most less few both each every other another same such very too also just
  only`.split(/\s+/),
);
/**
 * The last choice takes a blank, one or two dashes and a Latin letter, so a line with an option
 * such as ` --watch` counts as a command and is not taken for self-talk.
 */
const SHELL_MARKS = /&&|\|\||\s\|\s|;\s|\$\(|`|\s--?[a-z]/i;
const CODE_OR_TABLE = /```|^[ \t]*\|.*\|/m;

interface ProseRun {
  text: string;
  readonly service: boolean;
}

/**
 * Each word is cut from its first to its last Latin letter or apostrophe, so `(the` counts as
 * `the`. The set counts distinct words: `the index the styles the script` gives 1.
 */
function enStopWordHits(words: readonly string[]): number {
  const bare = words.map((word) => /[a-z'](?:.*[a-z'])?/.exec(word.toLowerCase())?.[0] ?? '');
  return new Set(bare.filter((word) => EN_STOP_WORDS.has(word))).size;
}

function isEnglishSelfTalk(line: string): boolean {
  if (uiLang() !== 'ru' || CODE_OR_TABLE.test(line) || SHELL_MARKS.test(line)) return false;
  const latin = line.match(/[a-z]/gi)?.length ?? 0;
  const cyrillic = line.match(/[а-яё]/gi)?.length ?? 0;
  const words = line.trim().split(/\s+/);
  // In `Проверил now the file and the folder` 8 of 30 letters are Cyrillic: 800 is not below 450,
  // so the line stays part of the answer.
  return (
    latin >= 12 && words.length >= 4 && cyrillic * 100 < 15 * (latin + cyrillic) && enStopWordHits(words) >= 2
  );
}

/** Code or a table stays in one piece with the words that explain it. */
export function modelProseRuns(text: string): ProseRun[] {
  if (CODE_OR_TABLE.test(text)) return [{ text: text.trim(), service: false }];
  const runs: ProseRun[] = [];
  for (const line of text.split('\n')) {
    const last = runs.at(-1);
    // A blank line takes the kind of the run before it, so it never splits one. Blank lines at the
    // start have no run to join and are dropped.
    const service = line.trim() ? isEnglishSelfTalk(line) : last?.service;
    if (last && last.service === service) last.text += `\n${line}`;
    else if (service !== undefined) runs.push({ text: line, service });
  }
  return runs.map((run) => ({ ...run, text: run.text.trim() }));
}
