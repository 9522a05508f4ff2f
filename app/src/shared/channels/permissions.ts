import type { Answer } from '../said-words.ts';
import { event, invoke, send } from './contract.ts';

export const CARD_KINDS = ['command', 'edit', 'tool', 'subagent', 'question'] as const;
export type CardKind = (typeof CARD_KINDS)[number];

/** The longest own answer, or own words with a No, in characters. */
export const MESSAGE_MAX = 2_000;

/** Why a card ended without an answer that counts. */
export type CloseReason =
  | 'principal-invalid'
  | 'stop'
  | 'overtaken'
  | 'outdated'
  | 'review-unavailable'
  | 'window-gone'
  | 'timeout'
  | 'turn-end'
  | 'restart'
  | 'reload'
  | 'remote-expired'
  | 'remote-closed'
  | 'review-not-shown'
  | 'review-answer-too-long'
  | 'question-answer-too-long'
  | 'review-choice-required';

/** One line of a question that the workspace wrote, as it is drawn. `reviewText` says the same in plain text. */
export interface CardPart {
  /** The card's own words. All that the person or an agent wrote stands in `values`. */
  readonly name?: string;
  readonly values?: readonly string[];
  /** By which other lines name this one, such as "[1]". */
  readonly mark?: string;
  /** `words` are the person's own; `files` are what the agent may change; only `prose` keeps its lines. */
  readonly look?: 'heading' | 'main' | 'files' | 'words' | 'prose' | 'quiet' | 'small' | 'code';
  readonly warns?: true;
  /** It belongs to the line above it. */
  readonly isInner?: true;
  /** A particular that shares its line with its neighbours. Never one with an agent's words in it. */
  readonly isAside?: true;
}

export interface TypedCommand {
  readonly line: string;
  /** The project's path, by which a window knows its name. */
  readonly project: string;
  /** Inside the project; empty for its own folder. */
  readonly folder: string;
}

/** What a window shows when the person has to decide. Every text but the review is masked of secrets. */
export interface PermissionCard {
  readonly permId: string;
  readonly instanceId: string;
  readonly kind: CardKind;
  readonly label: string;
  readonly detail: string;
  /** A cut command is not parsed, so it gets no consent by class. */
  readonly detailCut?: true;
  /** The whole action, exactly as it will happen. */
  readonly reviewText?: string;
  readonly parts?: readonly CardPart[];
  /** Shown in place of a record that names a program, its arguments and a folder. */
  readonly typed?: TypedCommand;
  /** Proven by the main process: the action may be allowed by its class for the rest of the turn. */
  readonly bulkSafe?: true;
  readonly argv?: readonly string[];
  /** The target of a copy or move holds something that will be lost. */
  readonly dstTaken?: true;
  /** What an edit's card asks for when nothing is there yet. An order is a file by which a paid service is asked for work. */
  readonly creates?: 'file' | 'folder' | 'order';
  /** The file goes, with nothing in its place. */
  readonly deletes?: true;
  /** Files of secrets that a command names: it can't read them, whatever the person allows. */
  readonly closedFiles?: string;
  /** A change to a protected place. */
  readonly isProtected?: true;
  /** The old path of a file that is made anew under the card's name. */
  readonly movedFrom?: string;
  /** Of a change that is allowed as a whole: `detail` has a line for each, and `permChange` what happens to it. */
  readonly fileCount?: number;
  /** The lines of a file that go and those that come. */
  readonly change?: string;
  /** Of what goes only the start is shown. */
  readonly changeCut?: true;
  /** `change` tells what becomes of a studio's things, in place of their lines. */
  readonly inWords?: true;
  /** The models a sub-agent may run on; `confirm` asks for a second step. */
  readonly choices?: readonly { readonly id: string; readonly confirm?: true }[];
  readonly qOptions?: readonly {
    readonly qid: string;
    readonly label: string;
    readonly description: string;
    /** What in the person's words chooses this option. */
    readonly said?: Answer;
  }[];
  readonly qIsSecret?: true;
  /** The workspace itself asks, and only an option counts: what the person writes meanwhile is for the agent. */
  readonly hearsNoWords?: true;
  readonly checklist?: readonly { readonly id: string; readonly label: string }[];
  readonly reviewInputMax?: number;
  /** A yes in the window opens this folder to the chat's later turns. */
  readonly outsideGrant?: true;
  readonly outsideGrantDir?: string;
}

export interface CardClosed {
  readonly permId: string;
  readonly instanceId: string;
  /** A card that the person answered on the phone goes without a toast. */
  readonly reason: CloseReason | 'remote-answered';
}

export interface FilesWritten {
  readonly instanceId: string;
  readonly done: number;
  readonly total: number;
}

export interface Printed {
  readonly instanceId: string;
  readonly line: string;
}

export const permissionsBridge = {
  onPermRequest: event<[card: PermissionCard]>('perm:request'),
  onPermClosed: event<[closed: CardClosed]>('perm:closed'),
  /** How far a change of many files is that was allowed as a whole. */
  onFilesWritten: event<[progress: FilesWritten]>('perm:written'),
  /** What a long command has printed last. */
  onPrinted: event<[printed: Printed]>('perm:printed'),
  /** The lines that go and those that come in one of a card's files; the empty text when the card is gone. */
  permChange: invoke<[permId: string, place: number], string>('perm:change', { foreign: '' }),
  /** Sent before a yes: what the person said beside it, for the agent to read. */
  sayBeside: send<[permId: string, words: string]>('perm:beside'),
  /** The bridge forms one record of these; that is what crosses. */
  sendPermReply:
    send<
      [
        permId: string,
        decision: 'allow' | 'deny',
        message?: string,
        choice?: string,
        reviewShown?: boolean,
        marks?: Readonly<Record<string, boolean>>,
        byClass?: boolean,
      ]
    >('perm:reply'),
};
