// Whether a turn may write at all, and whether a change passes in silence or needs the person's card.

import { basename } from 'node:path';
import { permissionsBridge } from '../../../shared/channels/permissions.ts';
import { t } from '../../core/i18n.ts';
import { fail, text } from '../../core/task-values.ts';
import { alwaysAsk } from '../access/access-levels.ts';
import { editsAllowed, getPolicy } from '../access/perm-policy.ts';
import { type IntentReader, isProtectedTarget } from '../doors/control-action-throat.ts';
import { filmEditProblem } from '../edits/film-edit.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import type { MadeFile } from '../evidence/runs/native-run-check.ts';
import { isWritablePath } from '../files/index.ts';
import { asOpened } from '../permissions/change-preview.ts';
import { acceptOrReject, type CardPage, request, type TextChange } from '../permissions/permissions.ts';
import { refusalWord } from '../permissions/step-card-answer.ts';
import { currentChangePermission, readIntent } from '../task-policy/task-intent-facts.ts';
import type { FirstState } from './agents-left.ts';
import { type Looks, noLooks } from './chat-looks.ts';
import type { ConsentRequest } from './controlled-executor.ts';

const PRINCIPAL_MAX = 256;
const CREATES: Readonly<Record<string, 'file' | 'folder'>> = {
  create_file: 'file',
  create_directory: 'folder',
};

export interface FileConsentRequest
  extends ConsentRequest<{ readonly path: string; readonly restoreCreated?: boolean }> {
  /** Asks whether an interrupted change may be undone. */
  readonly recovery?: boolean;
  /** The yes to a move's new file also takes this one away. */
  readonly movedFrom?: string | undefined;
  readonly deletes?: boolean | undefined;
  readonly changes?: readonly TextChange[] | undefined;
  /** The yes counts for all of these. */
  readonly together?: readonly string[];
  /** None of them exists yet. */
  readonly areNew?: boolean;
  readonly inEveryMode?: boolean;
  /** A picture, a document or a long table of the person, which nobody can judge. Only who works by itself may replace it unasked. */
  readonly replacesPicture?: boolean;
  /** The change is an order, and this is the last question before it costs money. */
  readonly isPaidAtOnce?: boolean | undefined;
}

/** By real path, the digest of what the agent has left there. */
export type OwnFiles = Map<string, string>;

/** A file that was written anew though somebody had worked in it, or that is there again though the person had deleted it. */
export interface Anew {
  readonly word: 'anew' | 'isBack';
  /** The state that is compared. */
  readonly state: string;
  /** What the new file lacks of the work, in short. Missing where the agent knows it. */
  readonly missing: string | undefined;
  /** An earlier state of the same answer was not wholly put back either. */
  readonly isLasting: boolean;
  /** Where the old file is kept. */
  readonly copy: string | undefined;
}

/** What an agent's own line has taken out of a document by the way. */
export interface Lost {
  readonly gone: string;
  /** Of that, which kinds of things it has fewer of: pictures, charts, comments. */
  readonly things: string;
}

/** A file before the answer first changed it. */
export interface FoundFile {
  readonly before: MadeFile['before'];
  /** Where that state is kept. */
  readonly copy?: string | undefined;
}

/** Built by an engine's adapter, never from a tool's arguments. */
export interface FileAccess {
  canWrite(): boolean;
  readonly readMap: ReadMap;
  readonly instanceId: string;
  authorize(request: FileConsentRequest): Promise<boolean>;
  /** Whether the person sees cards for documents that change. */
  isWatched(): boolean;
  /** Tells the person how far a change of many files is. */
  tellWritten(done: number, total: number): void;
  /** Tells the person what a long command has printed last. */
  tellPrinted(line: string): void;
  /** Edits that the person allowed, but somebody changed the file meanwhile. The same edit needs no second card. */
  readonly unspent: Set<string>;
  /** The person's pictures, documents and long tables that commands have replaced: the old ones are kept. */
  readonly replaced: Set<string>;
  /** By path, its entry in `replaced`: a later run of the same answer writes that anew. */
  readonly replacedWords: Map<
    string,
    { words: string; isPersons: boolean; before: MadeFile['before']; old?: string | undefined }
  >;
  /** By path, the copy that holds what stood there before the turn. */
  readonly copies: Map<string, string>;
  /** By path, how long a file was before the answer first changed it. */
  readonly starts: Map<string, FoundFile>;
  /** By path, how a file stood there before the answer first changed it. */
  readonly first: Map<string, FirstState>;
  /** By path, what has gone since then. */
  readonly lost: Map<string, Lost>;
  /** By path, which cells of a table are others in more than one of its old rows. */
  readonly cells: Map<string, string>;
  /** By path. The agent may still put back what is missing. */
  readonly anew: Map<string, Anew>;
  /** Where the earlier versions of documents lie that agents had made, in case the person wants one back. */
  readonly earlier: Set<string>;
  /** In which tables a program of the person has written old values in another form. */
  readonly newForms: Set<string>;
  /** Formulas of workbooks that commands have left as they were, though the rows that they count are others now. */
  readonly staleFormulas: Set<string>;
  /** Documents that the last command has saved again with nothing changed. */
  readonly unchanged: Set<string>;
  readonly looks: Looks;
  /** Command lines whose agent has heard that they change the form of old values in a table. Then it may want that. */
  readonly toldForms: Set<string>;
  /** What may do the job of the last changes already, and was never read: told with the answer to them. */
  readonly alike: Set<string>;
  /** What this turn has changed while another program of the person had it open. */
  readonly openElsewhere: Set<string>;
  /** By path, the digest of what this turn's commands have left. */
  readonly written: Map<string, string>;
  /** By path, the digest of what stood there before the turn's first command. */
  readonly found: Map<string, string>;
  /** What the agent has made since the person's last words, and may delete again. */
  readonly made: OwnFiles;
  /** What it had made before those: that it may still make a program. */
  readonly madeBefore: OwnFiles;
  /** The person's files that their scripts have deleted where git ignores them: copies are kept. */
  readonly removed: Set<string>;
  /** What the turn's edits of houses broke. */
  readonly houseFaults: Set<string>;
}

interface FileAccessFields {
  /** The engine whose window carries the cards. */
  readonly permissionAgent: string;
  /** The engine whose mode applies. */
  readonly principal?: string | undefined;
  canWrite(): boolean;
  readonly readMap: ReadMap;
  readonly wc: CardPage | null | undefined;
  readonly instanceId: string;
  readonly readTaskIntent?: IntentReader | null | undefined;
  readonly looks?: Looks;
}

export function fileAccessForTurn(fields: FileAccessFields): FileAccess {
  const {
    permissionAgent,
    principal = permissionAgent,
    canWrite,
    readMap,
    wc,
    instanceId,
    readTaskIntent,
    looks = noLooks(),
  } = fields;
  text(principal, PRINCIPAL_MAX);

  async function authorize({
    operation,
    input,
    identity,
    signal,
    recovery,
    movedFrom,
    deletes,
    changes,
    together,
    areNew,
    inEveryMode,
    replacesPicture,
    isPaidAtOnce = false,
    onRefusal,
  }: FileConsentRequest): Promise<boolean> {
    if (signal.aborted || canWrite() !== true) return false;
    const { path } = input;
    const isRoutine =
      !recovery &&
      !inEveryMode &&
      !(replacesPicture && getPolicy(principal) !== 'auto') &&
      !alwaysAsk('edit', { path }, { isSafePath: isWritablePath });
    const isProtected = isProtectedTarget(path);
    const isGranted = () =>
      currentChangePermission(
        { providerId: principal, readTaskIntent },
        path,
        identity.kind === 'COMMAND' ? 'command' : operation,
      );
    const read = readIntent(readTaskIntent)?.cardScope;
    // The person has read on the card of their plan that nothing is to be paid.
    const isUnplanned = isPaidAtOnce && read && !read.paidAllowed;
    if (isRoutine && !isUnplanned && editsAllowed(principal) && (!isProtected || isGranted())) return true;

    // The words of a changed document have been compared already.
    const isOpen = operation === 'create_file' && !together && !recovery;
    const shown = isOpen && changes ? await Promise.all(changes.map(asOpened)) : changes;
    const restored = input.restoreCreated ? 'main.perm.restoreCreated' : 'main.perm.restoreOriginal';
    const names = together?.join('\n') ?? path;
    const card = recovery
      ? ({
          kind: 'question',
          label: t('main.perm.restoreFile'),
          reviewText: `${names}\n\n${t(together ? 'main.perm.restoreMany' : restored)}`,
          qOptions: acceptOrReject('undo'),
        } as const)
      : ({
          kind: 'edit',
          label: together ? t('main.perm.editFiles') : basename(path) || t('main.perm.editFiles'),
          creates: together ? (areNew ? 'file' : undefined) : CREATES[operation],
          fileCount: together?.length,
          deletes,
          movedFrom,
          changes: shown,
        } as const);
    const bulkSafe = isRoutine && !isProtected && principal === permissionAgent;
    const answer = await request({
      agent: permissionAgent,
      principal,
      wc,
      instanceId,
      signal,
      detail: movedFrom && !together ? `${movedFrom} → ${path}` : names,
      bulkSafe,
      restsOnTask: true,
      isOutdated: () =>
        operation === 'create_file' &&
        changes?.some(({ newText }) => filmEditProblem(path, newText)) === true,
      ...card,
    });
    if (answer.closedReason === 'overtaken') fail('TASK_ACTION_BINDING_STALE');
    const isYes =
      answer.allow &&
      !answer.closedReason &&
      !answer.message &&
      (!recovery || (answer.choice === 'accept' && !answer.remote));
    if (!isYes) onRefusal?.(refusalWord(null, answer));
    return isYes && canWrite() === true;
  }

  function tellWritten(done: number, total: number): void {
    if (wc && !wc.isDestroyed())
      wc.send(permissionsBridge.onFilesWritten.channel, { instanceId, done, total });
  }

  function tellPrinted(line: string): void {
    if (wc && !wc.isDestroyed()) wc.send(permissionsBridge.onPrinted.channel, { instanceId, line });
  }

  return Object.freeze({
    ...{ canWrite, readMap, instanceId, authorize, tellWritten, tellPrinted },
    isWatched: () => getPolicy(principal) !== 'auto',
    unspent: new Set<string>(),
    replaced: new Set<string>(),
    replacedWords: new Map(),
    starts: new Map(),
    first: new Map(),
    lost: new Map(),
    cells: new Map(),
    anew: new Map(),
    earlier: new Set<string>(),
    newForms: new Set<string>(),
    staleFormulas: new Set<string>(),
    unchanged: new Set<string>(),
    looks,
    copies: new Map<string, string>(),
    toldForms: new Set<string>(),
    alike: new Set<string>(),
    openElsewhere: new Set<string>(),
    written: new Map<string, string>(),
    found: new Map<string, string>(),
    made: new Map<string, string>(),
    madeBefore: new Map<string, string>(),
    removed: new Set<string>(),
    houseFaults: new Set<string>(),
  });
}
