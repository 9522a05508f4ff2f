// What the agent hears when the changes of its command are held: which files, why, and what to do next.
import { countOf, recordOf, textOf } from '../../../shared/values.ts';
import { disk } from '../../core/safe/index.ts';
import { doorWordForAll } from '../control/control-door-word.ts';
import { PENDING_MAX } from '../edits/provider-edits.ts';
import { isTooLong, MADE_MAX_BYTES } from '../files/index.ts';
import type { Hold } from './file-change.ts';
import type { FileTurn } from './file-turn.ts';
import type { CopyChange } from './manifest.ts';
import { isOwnWriting, isWorkedIn } from './own-output.ts';

/**
 * Stands in the middle of sentences, so it has no capital and no full stop. It holds because
 * publish returns the words built with it before it calls writeAll; after a write it would be
 * untrue.
 */
const NOTHING_APPLIED = 'nothing that the command changed was applied';
/**
 * Only for a No without words: declinedWord takes it when `said` is null, while an empty text
 * would stay empty.
 */
const SAID_NO =
  'The user said no. Do not try the same in another way: finish the rest, or ask them what they want.';

/** What is too much for one publication; nothing when the size is right. */
export function sizeWord(changes: readonly unknown[]): string | undefined {
  // Counted first, before the disk is asked for any size. Exactly PENDING_MAX changes still pass.
  if (changes.length > PENDING_MAX)
    return `The command changed ${changes.length} files and folders, and at most ${PENDING_MAX} reach the project at once, so ${NOTHING_APPLIED}. Repeat it for fewer of them at a time, or give the user the command for their terminal, with a cd to its folder.`;
  // publish asks this before checkedManifest has looked at the list, so the fields are read
  // through helpers and not taken on trust from a type.
  const given = changes.map(recordOf);
  // The larger of the new file and the one it replaces counts: 2 MB written over 30 MB count as
  // 30. Where nothing stands yet, the old size is 0, and changes without `made` add nothing.
  const made = given.flatMap(({ path, made: file }) =>
    file ? Math.max(countOf(recordOf(file).size), disk().stat(textOf(path))?.size ?? 0) : [],
  );
  if (made.reduce((sum, size) => sum + size, 0) > MADE_MAX_BYTES)
    return `What the command wrote, or the old files in whose place it comes, has more than ${MADE_MAX_BYTES / 2 ** 20} MB together, so ${NOTHING_APPLIED}. Do it for fewer files at a time, or give the user the command for their terminal, with a cd to its folder.`;
  // Judged file by file, not as a sum, and all that are too long are named at once.
  const long = given
    .filter(({ path, content }) => isTooLong(textOf(path), textOf(content)))
    .map(({ path }) => path);
  return long.length > 0
    ? `The command wrote more than 1 MB of text into ${long.join(', ')}, which no tool can do, so ${NOTHING_APPLIED}. Divide the text among several files or leave that file out, or give the user the command.`
    : undefined;
}

/**
 * Limits the names, not the count: of 34 such files 30 are named, followed by "and 4 more".
 */
const THEIRS_MAX = 30;
/** "Leave mine as they are": the card marks those of the person. */
export function filesInWords(changes: readonly CopyChange[]): string {
  const theirs = changes.filter(isWorkedIn).map(({ path }) => path);
  // Marked only when it tells some files from the rest. With 2 of 5 worked in, the two are named;
  // with none or all 5, the words are just "5 files".
  const isTold = theirs.length > 0 && theirs.length < changes.length;
  const more = theirs.length > THEIRS_MAX ? ` and ${theirs.length - THEIRS_MAX} more` : '';
  const marked = isTold
    ? `, of which the user has worked in ${theirs.slice(0, THEIRS_MAX).join(', ')}${more}`
    : '';
  return `${changes.length} files${marked}`;
}

/** `said`: the words that came with the No, or that nobody answered. */
export const declinedWord = (path: string, said: string | null): string =>
  `${said ?? SAID_NO}\nThis is about the change of ${path}; ${NOTHING_APPLIED}.`;

/**
 * `why` replaces the advice to look and run again, so it has to say by itself what to do next.
 */
export const refusedWord = (path: string, why: string | undefined): string =>
  `${path} could not be changed, so ${NOTHING_APPLIED}. ${why ?? 'It is no longer what the command found: look at it, then run the command again.'}`;

export const changedWord = (paths: readonly string[]): string =>
  `Somebody else has changed this since you looked into it, so ${NOTHING_APPLIED}: ${paths.join(', ')}. Its rows may stand in other places now: look again, then run the command for what stands there.`;

/**
 * Unlike changedWord, this leaves repeating the same command as a way to insist.
 */
export const newerWord = (paths: readonly string[]): string =>
  `Somebody else has written into this since an agent last changed it, and the old copy lacks that, so ${NOTHING_APPLIED}: ${paths.join(', ')}. Compare the copy with what stands there now, and take back only the change that the user wants undone: what has come since must stay. Only if they want the whole file as it was then, run the very same command again.`;

/** What the agent hears first, since nobody orders that, as a rule. Empty where no table has got such values. */
export function wordForForms(turn: FileTurn, changes: readonly CopyChange[]): string {
  // Of these files, one without `forms` is passed over even if it has `cells`. A form that already
  // occurs within a cell's text is left out, so that it isn't told twice.
  const own = changes.filter((change) => isOwnWriting(turn, change));
  const tables = own.flatMap(({ path, forms, cells = [] }) => {
    const others = forms?.filter((form) => !cells.some((cell) => cell.includes(form)));
    return others ? `${path} (${[...others, ...cells].join('; ')})` : [];
  });
  // publish returns this once for each command line and remembers the line in `toldForms`. The
  // very same line then gets past this check, while an altered one is told again.
  return tables.length === 0
    ? ''
    : `The command would write old values of a table, or words, in another form, as happens where a program takes them for numbers or days, so ${NOTHING_APPLIED}: ${tables.join(', ')}. Read each file in its own encoding and every cell as text (in pandas by dtype=str and keep_default_na=False), give new values the form of the old ones, and write the table with the signs, the encoding and the line ends that it had (lineterminator in pandas and csv); change a workbook by openpyxl, which keeps the rest of it. Only if the user wants these new forms, run the very same command again.`;
}

/** One word for all files, so that the agent settles everything before its next try. The empty text when nothing is held. */
export function wordForHolds(holds: readonly Hold[], outsidePlan: string): string {
  const judged = holds.flatMap(({ verdict }) => (verdict.outcome === 'HELD' ? verdict : []));
  const unjudged = holds.filter(({ verdict }) => verdict.outcome !== 'HELD').map(({ word }) => word);
  // The door's word is asked for even when only the plan objects, then with an empty list. The set
  // says a word once that several files share: three holds with the same `unseen` give one line.
  const parts = [
    judged.length > 0 || outsidePlan ? doorWordForAll(judged) : '',
    outsidePlan,
    ...new Set([...unjudged, ...holds.map(({ unseen }) => unseen.trim())]),
  ];
  // Blank parts would leave empty lines. They would also make the result non-empty, and publish
  // takes any text here as a reason to stop the whole batch before the first card.
  return parts.filter(Boolean).join('\n');
}
