import type { CardKind, CardPart, CloseReason, TypedCommand } from '../../../shared/channels/permissions.ts';
import type { Answer } from '../../../shared/said-words.ts';
import type { Page } from '../../core/shell-types.ts';
import type { TextChange } from './change-preview.ts';

export type CardPage = Pick<Page, 'send' | 'isDestroyed'>;

/** What whoever needs consent hands in. */
export interface PermissionRequest {
  /** The engine whose window carries the card; the cards of keyed providers travel as "codex". */
  readonly agent: string;
  /** Who asks, when that is not `agent`: it never borrows the rights of its transport. */
  readonly principal?: string | undefined;
  readonly instanceId: string;
  /** Answers count only from this page. */
  readonly wc: CardPage | null | undefined;
  readonly signal?: AbortSignal | undefined;
  readonly kind: CardKind;
  readonly label: string;
  readonly detail: string;
  /** Shown whole and unchanged, or the card is not raised. */
  readonly reviewText?: string | undefined;
  /** How the window draws a review that the workspace wrote itself. */
  readonly parts?: readonly CardPart[] | undefined;
  readonly typed?: TypedCommand | undefined;
  readonly bulkSafe?: boolean | undefined;
  readonly argv?: readonly string[] | undefined;
  /** Where a command runs: the same line in another folder is another action. */
  readonly cwd?: string | undefined;
  readonly dstTaken?: boolean | undefined;
  /** The names of files that the command can't read, whatever the person allows. */
  readonly closedFiles?: string | undefined;
  readonly creates?: 'file' | 'folder' | undefined;
  readonly deletes?: boolean | undefined;
  readonly movedFrom?: string | undefined;
  /** How many files a change has that is allowed as a whole. */
  readonly fileCount?: number | undefined;
  /** Of a changed file: the phone shows how it begins. Of many files those of each, in the order of `detail`. */
  readonly changes?: readonly TextChange[] | undefined;
  readonly choices?: readonly { readonly id: string; readonly confirm?: boolean | undefined }[] | undefined;
  readonly qOptions?:
    | readonly {
        /** What the answer says in place of the label. An agent's own options have none. */
        readonly id?: string;
        readonly label: string;
        readonly description?: string | undefined;
        /** What in the person's words chooses this option. */
        readonly said?: Answer;
      }[]
    | undefined;
  readonly qIsSecret?: boolean | undefined;
  /** The agent works on meanwhile, and takes a message for the answer, too. */
  readonly hearsMessages?: boolean | undefined;
  readonly checklist?: readonly { readonly id: string; readonly label: string }[] | undefined;
  /** Asked by the workspace itself, whatever the agent does: only an option answers it. */
  readonly keepAfterTurn?: boolean | undefined;
  /** The yes rests on the task as it is: the person's next message takes it back, and closes the card. */
  readonly restsOnTask?: boolean | undefined;
  /** Whether a yes comes too late, as the film was edited meanwhile. The agent hears of it from the change itself. */
  readonly isOutdated?: (() => boolean) | undefined;
  readonly outsideGrant?: boolean | undefined;
  readonly outsideGrantDir?: string | undefined;
}

export interface PermissionAnswer {
  /** True only for a real yes. */
  readonly allow: boolean;
  /** Tells a card that nobody answered from the person's No. */
  readonly closedReason?: CloseReason;
  /** The own answer to a question, or the words given with a No. */
  readonly message?: string;
  /** The id of a question's option, or else its whole label; for a sub-agent its model. */
  readonly choice?: string;
  readonly marks?: Readonly<Record<string, boolean>>;
  /** The phone shows neither choices nor the folder warning, so its yes is the narrower one. */
  readonly remote?: true;
  /** Allowed unseen, by the window's memory of a class of actions. */
  readonly byClass?: true;
}

export interface RemoteCard {
  readonly permId: string;
  readonly kind: CardKind;
  readonly agent: string;
  readonly text: string;
  readonly instanceId: string;
  readonly warnings: readonly ('text-cut' | 'dst-overwrite')[];
}

/** A card for which somebody who is away may have to come: to the phone, or else to the desk. */
export interface CalledCard {
  readonly permId: string;
  readonly agent: string;
  readonly instanceId: string;
  readonly label: string;
  readonly isOnPhone: boolean;
  readonly hearsMessages?: boolean | undefined;
  readonly isPlan: boolean;
  /** Whether a message says yes to it and nothing else. */
  isYes(words: string): boolean;
}

/** The roads to a person who is away. All calls return at once; without them no card leaves the desk. */
export interface PhonePorts {
  publishRemoteCard?(
    card: RemoteCard,
  ): { ok: true; card: { fingerprint: string } } | { ok: false; reason: string };
  closeRemoteCard?(permId: string, reason: CloseReason | 'answered'): unknown;
  callPerson?(card: CalledCard): void;
  endCall?(permId: string): void;
  /** The words or the choice with which the person answered a card. They belong to the turn of this window. */
  keepAnswer?(instanceId: string, text: string, answer: 'words' | 'choice'): void;
}

export type RemoteResult = { readonly ok: true } | { readonly ok: false; readonly reason: string };
