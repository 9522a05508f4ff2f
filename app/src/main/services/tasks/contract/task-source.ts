import { copy, fail, frozen, hash, record, strings, text } from '../../../core/task-values.ts';
import { exactText } from './exact-text.ts';

export const MAX_SOURCES = 256;
export const MAX_SOURCE_TEXT = 262_144;
const MAX_ATTACHMENTS = 32;
const RELATIONS = ['INITIAL', 'CLARIFICATION', 'NOTE'] as const;

/** The project folder and the chat that a task belongs to. */
export interface TaskContext {
  readonly projectRef: string;
  readonly conversationRef: string;
}

/** Which message, in which chat, in which exact words, with which attachments and quotations. It grants nothing. */
export interface UserSource {
  readonly messageRef: string;
  readonly conversationRef: string;
  readonly text: string;
  readonly attachmentRefs?: readonly string[];
  /** The attachments that reached the agent only in part. */
  readonly partialAttachmentRefs?: readonly string[];
  /** The attachments that are quotations and no files. */
  readonly quoteRefs?: readonly string[];
}

/** A message of the person that a task rests on, as the journal holds it. */
export interface TaskSource {
  readonly sourceId: string;
  readonly engineId: string;
  readonly messageRef: string;
  readonly text: string;
  readonly attachmentRefs: readonly string[];
  /** A clarification asks for a new plan; a note changes nothing by itself. */
  readonly relation: (typeof RELATIONS)[number];
}

/** Like `record`, but the `optional` members may be left out. */
export function recordWith(
  value: unknown,
  required: readonly string[],
  optional: readonly string[],
  at?: string,
): void {
  const given = optional.filter(
    (key) => typeof value === 'object' && value !== null && Object.hasOwn(value, key),
  );
  record(value, [...required, ...given], at);
}

/** A record of exactly these members, under the type whose members the caller checks next. */
export function shaped<Shape>(value: unknown, keys: readonly string[]): Shape {
  record(value, keys);
  return value as Shape;
}

export function contextKey(context: TaskContext): string {
  record(context, ['projectRef', 'conversationRef']);
  text(context.projectRef, 1024);
  text(context.conversationRef, 256);
  return hash(context);
}

export function userSource(input: unknown): UserSource & { readonly attachmentRefs: readonly string[] } {
  const given = copy(input) as UserSource;
  const lists = ['attachmentRefs', 'partialAttachmentRefs', 'quoteRefs'];
  recordWith(given, ['messageRef', 'conversationRef', 'text'], lists);
  text(given.messageRef, 256);
  text(given.conversationRef, 256);
  text(given.text, MAX_SOURCE_TEXT, true);
  const { attachmentRefs = [], partialAttachmentRefs = [], quoteRefs = [] } = given;
  for (const refs of [attachmentRefs, partialAttachmentRefs, quoteRefs]) strings(refs, MAX_ATTACHMENTS);
  if ([...partialAttachmentRefs, ...quoteRefs].some((ref) => !attachmentRefs.includes(ref)))
    fail('TASK_SOURCE_PARTS_INVALID');
  return frozen({ ...given, attachmentRefs });
}

export function source(input: unknown): TaskSource {
  const given = frozen(input) as TaskSource;
  record(given, ['sourceId', 'engineId', 'messageRef', 'text', 'attachmentRefs', 'relation']);
  for (const name of [given.sourceId, given.engineId, given.messageRef]) text(name, 256);
  text(given.text, MAX_SOURCE_TEXT, true);
  strings(given.attachmentRefs, MAX_ATTACHMENTS);
  if (given.text.trim() === '' && given.attachmentRefs.length === 0) fail('TASK_SOURCE_EMPTY');
  if (!RELATIONS.includes(given.relation)) fail('TASK_SOURCE_RELATION');
  return given;
}

export const sourceIdOf = (engineId: string, context: TaskContext, messageRef: string): string =>
  `user:${hash({ engineId, context, messageRef })}`;

/** The message as a task holds it. */
export const taskSource = (
  engineId: string,
  context: TaskContext,
  { messageRef, text: words, attachmentRefs = [] }: UserSource,
  relation: TaskSource['relation'],
): TaskSource =>
  source({
    sourceId: sourceIdOf(engineId, context, messageRef),
    ...{ engineId, messageRef, text: exactText(words), attachmentRefs, relation },
  });

export type SourceAddress = Pick<TaskSource, 'engineId' | 'messageRef'>;

export const sameAddress = (one: SourceAddress, other: SourceAddress): boolean =>
  one.engineId === other.engineId && one.messageRef === other.messageRef;
