// A local model's opinion on what no fact can see: one job done twice, or more done than was asked. Never red.
import { setTimeout as wait } from 'node:timers/promises';
import { changedPart } from './changed-part.ts';
import { ask, chosenJudge, type QuestionKind } from './judge-questions.ts';
import {
  duplicateFacts,
  namesakes,
  publishMarks,
  readText,
  type TreeMark,
  titleTwins,
  walked,
} from './project-snapshot.ts';
import { DUPLICATES_GUARD } from './turn-duplicates.ts';
import type { TurnChangeRecord } from './turn-record.ts';

export { type JudgeJournalEntry, readJudgeJournal } from './judge-questions.ts';

/** The writes of a change settle meanwhile. */
const SETTLE_MS = 600;
const EXCERPT_MAX = 4_000;
const MAX_CANDIDATES = 2;

/** A change of the turn has landed. Each file is judged once in a turn; a judge that fails is a silent judge. */
export function afterChange(turn: TurnChangeRecord, real: string): void {
  const note = turn.files.get(real);
  if (!note || note.judged) return;
  note.judged = true;
  wait(SETTLE_MS, undefined, { ref: false })
    .then(() => judgeFile(turn, real, note.before ?? ''))
    .catch(() => undefined);
}

const excerpt = (text: string): string =>
  text.length > EXCERPT_MAX ? `${text.slice(0, EXCERPT_MAX)}\n…` : text;

async function judgeFile(turn: TurnChangeRecord, real: string, before: string): Promise<void> {
  // This change's opinion replaces every earlier one about the file, also when there is none.
  const publish = (marks: readonly TreeMark[]) => publishMarks(DUPLICATES_GUARD, `${real}\nmeaning`, marks);
  const judge = chosenJudge();
  const after = (judge && readText(real)) ?? '';
  const { head, afterEnd } = changedPart(before, after);
  if (!judge || !after.slice(head, afterEnd).trim()) return publish([]);
  const added = excerpt(after.slice(head, afterEnd));
  const saysYes = async (kind: QuestionKind, text: string) => {
    turn.asked += 1;
    const opinion = await ask(judge, kind, text);
    if (opinion !== undefined) turn.answered += 1;
    return opinion === true;
  };

  await walked(real);
  const rest = after.slice(0, head) + after.slice(afterEnd);
  const places = candidatesOf(real, before, after).map((path) => ({ path, text: readText(path) }));
  if (rest.trim()) places.unshift({ path: real, text: rest });
  const marks: TreeMark[] = [];
  for (const { path, text } of places) {
    if (text === null) continue;
    const question = `Fragment A (just added):\n${added}\n\nFragment B (already in the project):\n${excerpt(text)}`;
    if (!(await saysYes('same', question))) continue;
    turn.opinions.push({ same: true, path: real, otherPath: path });
    marks.push(opinionMark(real, path));
    if (path !== real) marks.push(opinionMark(path, real));
  }
  publish(marks);

  if (!turn.assignment) return;
  const question = `Assignment (confirmed by the user):\n${excerpt(turn.assignment)}\n\nAdded by the change:\n${added}`;
  if (await saysYes('excess', question)) turn.excess.push({ path: real });
}

const opinionMark = (path: string, otherPath: string): TreeMark => ({
  path,
  level: 'yellow',
  line: null,
  otherPath,
  otherLine: null,
});

/** The first of the files that the facts have raised. A look that didn't finish has no paths. */
function candidatesOf(real: string, before: string, after: string): string[] {
  const { symbols = [], overlaps = [] } = duplicateFacts(real, before, after) ?? {};
  const raised = [
    ...symbols,
    ...overlaps.map(({ path }) => path),
    ...namesakes(real).paths,
    ...titleTwins(real, after).paths,
  ];
  return [...new Set(raised)].slice(0, MAX_CANDIDATES);
}
