// A paid result that its project doesn't take yet lies in the data folder meanwhile. Whatever ends the workspace,
// the next start brings it home.
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { placeAfterMove, writeDenyReason, writeFileAtomic } from '../files/index.ts';
import { followMarks, markWhatIsOwed } from './job-marks.ts';
import { keepTrying } from './keep-trying.ts';
import { dropKept, keptFolder, writeKept } from './kept-room.ts';
import { listFiles, saveFile } from './media-files.ts';
import { isProjectThere, studioOf } from './media-home.ts';
import { changeIndex, entryOf } from './media-index.ts';
import { addResult, ordersUnderWay } from './media-job-files.ts';

export interface PaidFile {
  /** Where it belongs in the library. */
  readonly file: string;
  /** None for a file that is there already, and lacks only its entry. */
  readonly bytes?: Uint8Array | string;
  readonly index: string;
  /** What that index says then, of this file or of another. */
  readonly entry: object;
  readonly entryName?: string;
  /** The addresses of the tasks that gave it, when the order is for several. */
  readonly tasks?: readonly string[];
}

const listPaid = () => listFiles(keptFolder(), /\.paid$/);

/** One file: a line that says where the result belongs, and behind it the result. Answers its path, if there is room. */
export const storePaid = ({ bytes = '', ...paid }: PaidFile, job: string): string =>
  writeKept(`${randomUUID()}.paid`, inOneFile({ ...paid, job }, bytes));

const inOneFile = (head: object, bytes: Uint8Array | string): Buffer =>
  Buffer.concat([Buffer.from(`${JSON.stringify(head)}\n`), Buffer.from(bytes)]);

function read(path: string) {
  const stored = readFileSync(path);
  const headEnd = stored.indexOf('\n');
  const head = recordOf(parseRecord(stored.toString('utf8', 0, headEnd)));
  return { head, bytes: stored.subarray(headEnd + 1) };
}

function bringHome(path: string, head: Readonly<Record<string, unknown>>): boolean {
  const { index, entry, entryName, job, tasks } = head;
  const file = textOf(head.file);
  const name = basename(file);
  const { bytes } = read(path);
  if (bytes.length > 0 && !saveFile(file, bytes)) return false;
  const isDescribed = changeIndex<object>(textOf(index), (known) => {
    const described = textOf(entryName) || name;
    known.items[described] = { ...entryOf(known, described), ...recordOf(entry) };
  });
  if (!isDescribed) return false;
  if (job) addResult(textOf(job), name, tasks);
  dropKept(path);
  return true;
}

/** Brings each paid file into its project as soon as that is on and has room. */
export function bringPaidHome(): void {
  markWhatIsOwed();
  for (const { path } of listPaid()) {
    const { head } = read(path);
    ordersUnderWay.add(head);
    // A project may stay off for weeks.
    const bring = async () => {
      const file = textOf(head.file);
      // The disk of a project that is off is looked at by nobody else.
      await lookAtFolder(dirname(file));
      const isHome = !writeDenyReason(file) && isProjectThere(studioOf(file));
      return isHome && orElse(() => bringHome(path, head), false);
    };
    void keepTrying(bring, undefined, () => Object.assign(head, { isReady: true })).then(() =>
      ordersUnderWay.delete(head),
    );
  }
}

/** The person has found the project's folder in another place: what is made for it, or waits for it, goes there. */
export function followProject(from: string, to: string): void {
  followMarks(from, to);
  const placeOf = placeAfterMove(from, to);
  function follow(record: object): void {
    for (const [key, value] of Object.entries(record))
      if (typeof value === 'string') Reflect.set(record, key, placeOf(value));
      else if (typeof value === 'object' && value !== null) follow(value);
  }
  for (const order of ordersUnderWay) follow(order);
  function followFile(path: string): void {
    const { head, bytes } = read(path);
    const file = textOf(head.file);
    if (placeOf(file) === file) return;
    follow(head);
    writeFileAtomic(path, inOneFile(head, bytes));
  }
  for (const { path } of listPaid()) attempt('[media] a paid result', () => followFile(path));
}
