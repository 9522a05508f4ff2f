// From a request to the card that a window shows.
import { basename } from 'node:path';
import { editPhrase, readReview } from '../../../shared/card-review.ts';
import {
  CARD_KINDS,
  type CardPart,
  type CloseReason,
  MESSAGE_MAX,
  type PermissionCard,
  type TypedCommand,
} from '../../../shared/channels/permissions.ts';
import { permDeed, permSubject } from '../../../shared/perm-phrase.ts';
import { permStepsLine } from '../../../shared/perm-steps.ts';
import { withPlainSigns } from '../../../shared/plain-signs.ts';
import { isAnswer } from '../../../shared/said-words.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { sliceUnicodeChunk } from '../../core/text.ts';
import { isProtectedTarget } from '../task-policy/protected-target.ts';
import { changeInWords } from './change-in-words.ts';
import { changePreview } from './change-preview.ts';
import type { PermissionRequest, RemoteCard } from './permission-types.ts';

const PRINCIPAL = /^[a-z][a-z0-9._-]{0,255}$/;
const REVIEW_MAX_BYTES = 1_048_576;
const DETAIL_MAX = 4_000;
const CHOICES_MAX = 8;
const LABEL_MAX = 200;
const CHECKLIST_MAX = 64;
const CHECK_LABEL_MAX = 500;
const CHECK_ID_MAX = 128;
const PHONE_TEXT_MAX = 4_096;

export interface BuiltCard {
  readonly card: PermissionCard;
  /** What the caller gets for each id that an answer may choose. */
  readonly choices: ReadonlyMap<string, string>;
}

const cut = (text: string, max: number) => sliceUnicodeChunk(text, 0, max).content;
// Masked first, so that a cut never leaves half a secret unrecognised.
const shown = (text: unknown, max: number) => cut(redactSecrets(String(text ?? '')), max);
const firstOf = (list: unknown, max: number) => listOf(list).slice(0, max).map(recordOf);

/** Why no card can be raised for this request, if so. */
export function refusalOf(request: PermissionRequest): CloseReason | undefined {
  const { principal, signal, reviewText, wc, instanceId } = request;
  if (principal !== undefined && !PRINCIPAL.test(textOf(principal))) return 'principal-invalid';
  if (signal !== undefined && (!(signal instanceof AbortSignal) || signal.aborted)) return 'stop';
  if (reviewText !== undefined && !(CARD_KINDS.includes(request.kind) && canBeShownWhole(textOf(reviewText))))
    return 'review-unavailable';
  return !wc || wc.isDestroyed() || !textOf(instanceId) ? 'window-gone' : undefined;
}

const canBeShownWhole = (text: string) =>
  text.trim() !== '' && Buffer.byteLength(text) <= REVIEW_MAX_BYTES && redactSecrets(text) === text;

const maskedPart = (part: CardPart): CardPart => ({
  ...part,
  ...(part.mark && { mark: redactSecrets(part.mark) }),
  ...(part.values && { values: part.values.map(redactSecrets) }),
});

export function buildCard(permId: string, request: PermissionRequest): BuiltCard {
  const { instanceId, kind, reviewText, parts, typed, argv, creates, movedFrom, fileCount, outsideGrantDir } =
    request;
  const detail = redactSecrets(String(request.detail ?? ''));
  // Of a change that is allowed as a whole the person can look at every name.
  const detailMax = fileCount ? REVIEW_MAX_BYTES : DETAIL_MAX;
  const isCut = detail.length > detailMax;
  // Of many files the window asks for the change that the person opens.
  const changes = fileCount ? [] : (request.changes ?? []);
  // For a move the detail names both places.
  const target = request.detail?.replace(`${movedFrom} → `, '');
  const { lines, order } = changeInWords(target, changes);
  const told = lines.map(redactSecrets);
  const change = told.length > 0 ? { text: told.join('\n'), isCut: false } : changePreview(changes);
  const card: PermissionCard = {
    permId,
    instanceId,
    kind,
    label: shown(request.label, DETAIL_MAX),
    detail: cut(detail, detailMax),
    ...(isCut && { detailCut: true }),
    ...(reviewText !== undefined && { reviewText, reviewInputMax: MESSAGE_MAX }),
    ...(reviewText !== undefined && parts && { parts: parts.map(maskedPart) }),
    ...(reviewText !== undefined && typed && { typed: { ...typed, line: redactSecrets(typed.line) } }),
    // Who allows edits until the answer ends is still asked before something is deleted, moved or paid for.
    ...(request.bulkSafe === true &&
      !movedFrom &&
      !request.deletes &&
      !order?.isPaidAtOnce && { bulkSafe: true }),
    ...(Array.isArray(argv) && { argv: argv.map((word) => redactSecrets(String(word))) }),
    ...(request.dstTaken === true && { dstTaken: true }),
    ...(request.deletes === true && { deletes: true }),
    ...(creates && { creates }),
    // Not every engine says that the file is new.
    ...(order && { creates: 'order' }),
    ...(kind === 'edit' && detail.split(/\n| → /).some(isProtectedTarget) && { isProtected: true }),
    ...(request.closedFiles && { closedFiles: shown(request.closedFiles, LABEL_MAX) }),
    ...(movedFrom && { movedFrom: shown(movedFrom, DETAIL_MAX) }),
    ...(fileCount && { fileCount }),
    ...(change.text && { change: change.text }),
    ...(change.isCut && { changeCut: true }),
    ...(told.length > 0 && { inWords: true }),
    ...(request.outsideGrant === true && { outsideGrant: true }),
    ...(outsideGrantDir && { outsideGrantDir }),
  };
  return kind === 'question' ? withQuestion(card, request) : withChoices(card, request);
}

function withChoices(card: PermissionCard, request: PermissionRequest): BuiltCard {
  const choices = firstOf(request.choices, CHOICES_MAX)
    .filter(({ id }) => id)
    .map(({ id, confirm }) => ({ id: String(id), ...(Boolean(confirm) && { confirm: true as const }) }));
  return {
    card: choices.length > 0 ? { ...card, choices } : card,
    choices: new Map(choices.map(({ id }) => [id, id])),
  };
}

function withQuestion(card: PermissionCard, request: PermissionRequest): BuiltCard {
  const options = firstOf(request.qOptions, CHOICES_MAX).filter(({ label }) => label);
  const checklist = firstOf(request.checklist, CHECKLIST_MAX)
    .filter(({ id, label }) => textOf(id) !== '' && typeof label === 'string')
    .map(({ id, label }) => ({
      id: textOf(id).slice(0, CHECK_ID_MAX),
      label: shown(label, CHECK_LABEL_MAX),
    }));
  return {
    card: {
      ...card,
      reviewInputMax: MESSAGE_MAX,
      qOptions: options.map(({ label, description, said }, place) => ({
        qid: String(place),
        label: shown(label, LABEL_MAX),
        description: shown(description, LABEL_MAX),
        ...(isAnswer(said) && { said }),
      })),
      ...(request.qIsSecret === true && { qIsSecret: true }),
      ...(request.keepAfterTurn === true && { hearsNoWords: true }),
      ...(checklist.length > 0 && { checklist }),
    },
    // Two labels may look alike once masked and cut: the answer names the place.
    choices: new Map(options.map(({ id, label }, place) => [String(place), String(id ?? label)])),
  };
}

/** For somebody who can't see the card: its name, and the goal or result that it is about. */
export function cardInBrief(card: PermissionCard): string {
  const subject = cut(permSubject(card).replace(/\s+/g, ' ').trim(), LABEL_MAX);
  const deed = permDeed(card);
  const head = deed || permStepsLine(card, deed) || headOf(card);
  const name = card.kind === 'question' ? card.label : cut(head.split('\n')[0] ?? '', LABEL_MAX);
  return withPlainSigns([name, subject].filter(Boolean).join(': '));
}

/** An agent's own question can be answered by a message from away: whoever writes it must know the options. */
export function questionFromAway({ reviewText = '', qOptions = [] }: PermissionCard): string {
  const options = qOptions.map(({ label, description }) =>
    ['–', label, description !== label && description && `(${description})`].filter(Boolean).join(' '),
  );
  return withPlainSigns(cut([reviewText, options.join('\n')].filter(Boolean).join('\n\n'), DETAIL_MAX));
}

const placeText = ({ folder }: TypedCommand, project: string) =>
  t('perm.card.folder', { name: folder ? `${project}/${folder}` : project });

/** This text is all that the person at the phone decides by: what the desk shows without a further click. */
export function remoteCardOf(card: PermissionCard, agent: string): RemoteCard {
  const { permId, kind, instanceId, reviewText = '' } = card;
  const head = headOf(card);
  const { action = reviewText, notes = [] } = readReview(card) ?? {};
  const place = card.typed && placeText(card.typed, basename(card.typed.project));
  const deed = permDeed(card);
  const told = [
    deed,
    permStepsLine(card, deed),
    card.closedFiles && t('perm.card.staysClosed', { files: card.closedFiles }),
    head.trim(),
    place,
    ...notes,
    head.includes(action) ? '' : action,
    card.change,
  ]
    .filter(Boolean)
    .join('\n\n');
  const text = withPlainSigns(told);
  const isCut = card.detailCut || card.changeCut || text.length > PHONE_TEXT_MAX;
  return {
    permId,
    kind,
    agent,
    instanceId,
    text: cut(text || kind, PHONE_TEXT_MAX),
    warnings: [
      ...(isCut ? (['text-cut'] as const) : []),
      ...(card.dstTaken ? (['dst-overwrite'] as const) : []),
    ],
  };
}

function headOf(card: PermissionCard): string {
  const { kind, label, detail, movedFrom, fileCount } = card;
  if (fileCount || (kind === 'edit' && !movedFrom)) {
    const what = t(`perm.what.${editPhrase(card)}`, { n: fileCount, name: cut(label, LABEL_MAX) });
    return `${what}\n${detail}`;
  }
  // An agent's own shell names a short command in the label already: "Command: ls".
  if (kind === 'command' && label.endsWith(detail)) return label;
  return detail.includes(label) ? detail : `${cut(label, LABEL_MAX)}\n${detail}`;
}
