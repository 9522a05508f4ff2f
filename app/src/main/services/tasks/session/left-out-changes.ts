// What a command was to make or change and the project still lacks, noted for the lines under the answer.
import { basename, extname, join, resolve } from 'node:path';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { isThere, isWithin } from '../../../core/safe/index.ts';
import type { ControlledActionResult } from '../../actions/controlled-executor.ts';
import { isCacheName } from '../../commands/copies/ignored-files.ts';
import { LIBRARIES } from '../../commands/copies/libraries.ts';
import { DELETED } from '../../evidence/runs/native-run-check.ts';
import { partsOf } from '../../evidence/turn/line-parts.ts';
import type { runKindOf } from '../../task-policy/run-kind.ts';
import { filesToChange } from '../../task-policy/untasked-run.ts';
import type { SessionCore } from './session-core.ts';
import type { SessionFiles } from './session-files.ts';
import { asksToTell } from './task-autonomy.ts';
import { type Deed, isAlike, ORDERS_DELETION } from './tried-files.ts';

/** Some are told with the reason: "data/till.csv (too large)". */
export const namesIn = (files: unknown): string[] =>
  listOf(files).map((name) => textOf(name).replace(/ \([^()]*\)$/, ''));

const deedsIn = (files: unknown): { name: string; deed: Deed }[] =>
  namesIn(files).map((name, at) => ({
    name,
    deed: textOf(listOf(files)[at]).endsWith(DELETED) ? 'deleted' : 'created',
  }));

/** The files that a line was to make or change in this folder. Others that it names there may only have been read. */
function madeIn(folder: string, line: string, cwd: string): string[] {
  const named = line.match(/[^\s'"();|&<>=]+\.\w+/g) ?? [];
  const missing = named.map((name) => resolve(cwd, name)).filter((path) => !isThere(path));
  return [...new Set([...filesToChange(line, cwd), ...missing])].filter((path) => isWithin(path, folder));
}

/** What an `rm` of the line names. */
const removedBy = (line: string, folder: string): string[] =>
  partsOf({ line, folder }).flatMap((part) =>
    part.calls
      .filter(({ program }) => /^(?:rm|rmdir)$/.test(program))
      .flatMap(({ rest }) => rest.map((name) => resolve(part.folder, name))),
  );

interface Run {
  readonly line: string;
  readonly cwd: string;
  /** The project's folder. */
  readonly root: string;
  readonly kind: ReturnType<typeof runKindOf>;
  /** Whether the person only wants an answer. */
  onlyAnswers(): boolean;
}

export function leftOutChanges(
  { source }: SessionCore,
  { tried, noteCommandChange }: SessionFiles,
  { line, cwd, root, kind, onlyAnswers }: Run,
) {
  const inProject = (name: string) => join(root, name);
  const noteWritten = (path: string) => tried.note(isThere(path) ? 'changed' : 'created', path);

  /** Whoever asked for figures misses no report that a script writes beside. */
  const isBeside = (path: string) =>
    onlyAnswers() || (asksToTell(source) && !isThere(path) && !line.includes(basename(path)));

  const isOrdered = (path: string) => !isBeside(path) && !(asksToTell(source) && isThere(path));

  /** "Gisela pays 60. And who hasn't paid yet?": the agent has taken that for an order, and says "She pays 60 now". */
  const isMeant = (path: string) => isThere(path) && line.includes(basename(path));

  /** A build clears its folder, and a script its own helpers. */
  const isCleaning = (deed: Deed) => deed === 'deleted' && !ORDERS_DELETION.test(`${source.text}\n${line}`);

  function noteUnmade(path: string, deed: Deed = 'created'): void {
    const isMissed = isMeant(path) || !(isCleaning(deed) || isBeside(path));
    noteCommandChange(path, isMissed ? 'ORDERED' : 'BESIDE');
    if (!isMissed) tried.noteBeside(path, 'CLAIMED');
    else tried.note(deed, path, true);
  }

  return {
    /** The command did not even run, since only a plan or an order could bring about what it is there for. */
    noteNotRun(): void {
      for (const path of filesToChange(line, cwd)) noteUnmade(path);
    },

    /** What a try-out made was to stay in its own copy. */
    noteRun({ code, value }: ControlledActionResult, isTryOut: boolean, triesOwn = false): void {
      const told = recordOf(value);
      // "The chart is ready: `weekdays.png`", after the line that drew it had failed at its end.
      if (code === 'TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED') {
        const lost = namesIn(told.files).map(inProject);
        for (const { name, deed } of deedsIn(told.files)) {
          const path = inProject(name);
          // "The plasters are in the list", after the line that had entered them broke off at its last look.
          const isWork = kind !== 'TEST' && kind !== 'BUILD' && !isTryOut && extname(path) !== '.log';
          const isMissed = isWork && isThere(path) && isOrdered(path) && !isCleaning(deed);
          noteCommandChange(path, isMissed ? 'ORDERED' : 'BESIDE');
          if (isMissed) tried.note(deed === 'deleted' ? deed : 'changed', path);
          else if (!isCleaning(deed)) tried.noteBeside(path, 'NAMED', lost.filter(isAlike(path)));
        }
      }
      if (isTryOut) {
        const left = namesIn(told.unkeptFiles).map(inProject);
        // Whoever has ordered a script for releases has not ordered a release.
        const ordered = triesOwn ? [] : left.filter(isOrdered);
        for (const path of left) {
          noteCommandChange(path, ordered.includes(path) ? 'ORDERED' : 'BESIDE');
          // "I created `weekdays.png`": nobody will find it there. To name what was tried out is no such claim.
          tried.noteBeside(path, 'CLAIMED', ordered);
        }
        return;
      }
      // The command did what none can do, such as a deletion: neither that nor what it changed beside was published.
      const isTaking = code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
      if (isTaking || code === 'TASK_WORKCOPY_UNSUPPORTED_CHANGE') {
        const [files, others] = [namesIn(told.files).map(inProject), deedsIn(told.otherFiles)];
        const removed = removedBy(line, cwd).filter((path) => files.some((file) => isWithin(file, path)));
        const taken = /\bmv\b/.test(line) ? 'moved' : 'deleted';
        // Tests clear away their own.
        const isMeant = (file: string) => kind !== 'TEST' || removed.some((path) => isWithin(file, path));
        for (const file of files.filter(isMeant)) tried.note(isTaking ? taken : 'created', file);
        for (const path of removed) noteCommandChange(path);
        if (kind !== 'TEST') for (const { name, deed } of others) tried.note(deed, inProject(name));
        if (isTaking) tried.noteHeld([...files, ...others.map(({ name }) => inProject(name))]);
      }
      const isRun = kind === 'TEST' || kind === 'BUILD';
      // A command without a task publishes nothing.
      for (const { name, deed } of isRun ? [] : deedsIn(told.unkeptFiles)) noteUnmade(inProject(name), deed);
      const dropped = listOf(told.droppedFiles).map(textOf);
      // "It works again", but for the link that only the command's own copy has.
      for (const name of dropped.filter((each) => LIBRARIES.test(each)))
        tried.note('created', inProject(name));
      if (isRun) {
        // The line may have written more than its tests leave.
        const written = [told.files, told.otherFiles, told.unkeptFiles].flatMap(namesIn).map(inProject);
        for (const path of written) if (!isThere(path)) tried.noteBeside(path, 'NAMED');
        // Else they would copy the old build to their server. Who asks whether it works wants none.
        for (const name of dropped)
          tried.noteBeside(
            inProject(name.replace(/\/$/, '')),
            kind === 'BUILD' && !onlyAnswers() && !isCacheName(name) ? 'BUILD' : 'NAMED',
          );
        return;
      }
      // Data that git ignores stays away, and the next chart would be drawn from the old.
      for (const name of dropped) {
        const place = inProject(name);
        if (name.endsWith('/')) madeIn(place, line, cwd).forEach(noteWritten);
        else if (line.includes(basename(name))) noteWritten(place);
      }
      // A script that copies its figures to a synced folder says that it has.
      listOf(told.homeFiles).map(textOf).forEach(noteWritten);
    },
  };
}
