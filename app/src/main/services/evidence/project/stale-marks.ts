// A mark ends with what it speaks of, whoever changes the file: agents can't delete, so often it is the person.
import { sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { TreeMark } from '../../../../shared/channels/tree-marks.ts';
import { attempt } from '../../../core/attempt.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { documentEditFacts } from '../changes/document-home-facts.ts';
import { readText, walked } from './project-snapshot.ts';
import { allMarks, publishMarks } from './tree-marks.ts';
import { renewFactMarks } from './turn-duplicates.ts';

/** An editor may take a file away for an instant while it saves. */
const SETTLE_MS = 600;

const changed = new Set<string>();

const placesOf = ({ path, otherPath }: TreeMark) => (otherPath ? [path, otherPath] : [path]);
const speakOf = (marks: readonly TreeMark[], real: string) =>
  marks.flatMap(placesOf).some((place) => place === real || place.startsWith(real + sep));

/** A file or a folder has changed on disk. */
export function noteChangeUnderMarks(real: string): void {
  if (!allMarks().some(({ marks }) => speakOf(marks, real))) return;
  if (changed.size === 0) void renewSoon();
  changed.add(real);
}

async function renewSoon(): Promise<void> {
  await wait(SETTLE_MS, undefined, { ref: false });
  await walked(...changed);
  const reals = [...changed];
  changed.clear();
  for (const { owner, target, marks } of allMarks()) {
    if (reals.some((real) => speakOf(marks, real)))
      attempt('[tree marks]', () => renew(owner, target, marks));
  }
}

function renew(owner: string, target: string, marks: readonly TreeMark[]): void {
  const standing = marks.filter((mark) => placesOf(mark).every(isExistingFile));
  if (standing.length < marks.length) publishMarks(owner, target, standing);
  // An opinion is not asked for again; a fact is.
  const fact = standing.find(({ path }) => path === target);
  if (fact?.kind === 'SPLIT') documentEditFacts(target, null, readText(target), true);
  else if (fact) renewFactMarks(target);
}
