// What a command has changed in a table or a text letter. Of values that only have another form, such as phone numbers without
// their zeros, and of letters with broken accents the agent hears before anything is written, since hardly anybody orders that.
// Of all else that is new in old rows it hears with the result.
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { breathe } from '../../core/breathe.ts';
import { disk } from '../../core/safe/index.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import { copiesOf } from '../edits/kept-copies.ts';
import { replacedDir } from '../edits/provider-edits.ts';
import { haveSameBytes } from '../evidence/runs/native-run-check.ts';
import {
  changedInLongTable,
  changedTable,
  hasColumns,
  isTable,
  misread,
  otherWords,
  readableText,
  typedText,
  unfitCellsAtEnd,
  unfitRows,
} from '../files/index.ts';
import { leftAs } from './agents-left.ts';
import type { FileTurn } from './file-turn.ts';
import { keptState } from './kept-states.ts';
import type { CopyChange } from './manifest.ts';
import { isNewInAnswer } from './own-files.ts';
import { isOwnWriting } from './own-output.ts';

/** The form of its values shows in the first rows of a table. */
const READ_BYTES = 1_000_000;
/** To look through a longer one takes much memory. */
const COMPARED_MAX_BYTES = 64 * 1024 * 1024;

/** A script may write thousands. */
const TABLES_MAX = 100;

const LETTER = /\.(?:txt|md|eml|rtf)$/i;

function headOf(path: string): Buffer {
  const head = disk().head(path, READ_BYTES);
  return head.length < READ_BYTES ? head : head.subarray(0, head.lastIndexOf('\n') + 1);
}

/** An old state that was kept comes back as it was: the command has written nothing of it. */
async function isBroughtBack({ path, content, made }: CopyChange): Promise<boolean> {
  const text = Buffer.from(content ?? '');
  for (const copy of copiesOf(path)) {
    if (disk().stat(copy)?.size !== (made?.size ?? text.length)) continue;
    if (made ? await haveSameBytes(copy, made.at) : readFileSync(copy).equals(text)) return true;
  }
  return false;
}

/** By a line that names their folder. No word of the agent is in such a text, so it need not know the one that goes. */
export const isCopiedBack = async (line: string, change: CopyChange): Promise<boolean> =>
  line.includes(replacedDir()) && (await isBroughtBack(change));

/** Somebody else has written there since an agent last did: no old state holds that. */
export const hasNewer = ({ path, operation, beforeRevision, isLonger }: CopyChange): boolean =>
  operation === 'edit_file' && !isLonger && leftAs(path, beforeRevision) === 'CHANGED';

/** Where the state lies in which this answer has found the file: what it has broken before, it may mend now. */
function asFound({ first, found }: FileTurn, path: string): string {
  const isFound = (copy: string) => sha256Hex(readFileSync(copy)) === found.get(path);
  const copy = () => (found.has(path) ? copiesOf(path).findLast(isFound) : undefined);
  const { state = '', found: withOthers = state } = first.get(path) ?? {};
  return keptState(withOthers) ?? copy() ?? path;
}

interface Spoiled {
  readonly forms?: readonly string[];
  readonly cells?: readonly string[];
}

/** `before`: as the answer has found it. Missing where a program of the person has written the text. */
function spoiledInLetter(path: string, old: Buffer, now: Buffer, before?: string): Spoiled {
  const linesOf = (letter: Buffer) => typedText(path, readableText(letter)).split('\n');
  const words = before && LETTER.test(path) ? otherWords(linesOf(headOf(before)), linesOf(now)) : [];
  return { forms: misread(old, now), ...(words.length > 0 && { cells: words }) };
}

/** Only of an agent's own writing all cells are compared. */
async function spoiledInTable(
  { path, made }: CopyChange,
  old: Buffer,
  now: Buffer,
  before?: string,
): Promise<Spoiled> {
  const { forms, cells } = changedTable(old, now);
  if (!before) return { forms };
  const size = Math.max(disk().stat(before)?.size ?? 0, made?.size ?? 0);
  if (!made || size <= READ_BYTES)
    return { forms, cells: before === path ? cells : changedTable(headOf(before), now).cells };
  const inLong = size > COMPARED_MAX_BYTES ? undefined : await changedInLongTable(before, made.at);
  return { forms, ...(inLong && { cells: inLong }) };
}

async function spoiledIn(turn: FileTurn, change: CopyChange): Promise<Spoiled> {
  const { path, content, made, isLonger } = change;
  const text = Buffer.from(content ?? '');
  const isOwn = isOwnWriting(turn, change);
  if (isLonger && !isOwn) return {};
  if (isLonger) {
    const states = [readFileSync(path), made ? readFileSync(made.at) : text] as const;
    return { forms: unfitRows(...states), ...(isTable(path) && { cells: unfitCellsAtEnd(...states) }) };
  }
  const [old, now] = [headOf(path), made ? headOf(made.at) : text];
  const before = isOwn ? asFound(turn, path) : undefined;
  // Excel's "Unicode text" is a table, too.
  const isOfRows = isTable(path) || (/\.txt$/i.test(path) && hasColumns(old));
  return isOfRows ? spoiledInTable(change, old, now, before) : spoiledInLetter(path, old, now, before);
}

export async function withTablesRead(turn: FileTurn, changes: readonly CopyChange[]): Promise<CopyChange[]> {
  const read: CopyChange[] = [];
  let looked = 0;
  for (const { cells: inSheets, ...change } of changes) {
    const { path, operation, made } = change;
    const isText = !made || (made.lines !== undefined && !made.isGone);
    const mayBeSpoiled = operation === 'edit_file' && isText && !isNewInAnswer(turn, path);
    let spoiled: Spoiled = inSheets ? { cells: inSheets } : {};
    if (mayBeSpoiled && looked++ < TABLES_MAX) {
      await breathe();
      spoiled = await spoiledIn(turn, change);
    }
    const { forms = [], cells } = spoiled;
    const isNew = forms.length + (cells ?? []).length > 0 && !(await isBroughtBack(change));
    read.push({
      ...change,
      ...(isNew && forms.length > 0 && { forms }),
      ...(cells && { cells: isNew || hasNewer(change) ? cells : [] }),
    });
  }
  return read;
}
