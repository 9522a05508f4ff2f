/*
 * Turns a message into a frozen source whose references follow from the content of its attachments
 * and quotations. Records of the queue and saved chat messages are first brought to a common list
 * of items, then one function hashes each item's JSON and puts a prefix and the message's id
 * before the digest. Hashing a file is a separate step with a size bound; its digest stands for a
 * picture's bytes inside the item.
 */
import { createHash } from 'node:crypto';
import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { isRecord } from '../../../../shared/values.ts';
import type { UserSource } from '../../tasks/contract/task-source.ts';
import type { OutboxRecord } from '../outbox-types.ts';

interface SavedUserMessage {
  readonly cid: string;
  readonly text: string;
  readonly attachments?: readonly unknown[];
  readonly quotes?: readonly unknown[];
}

interface Item {
  readonly value: object;
  readonly partial: boolean;
}

const BLOCK = 65_536;

export function fileContentHash(file: string, maxBytes: number): string {
  if (!Number.isSafeInteger(maxBytes) || maxBytes < 1) throw new Error('attachment');
  const fd = openSync(file, 'r');
  try {
    const stat = fstatSync(fd);
    // The size is taken from the open descriptor, so it belongs to the very file that is read,
    // even if the path is replaced meanwhile.
    if (!stat.isFile() || stat.size > maxBytes) throw new Error('attachment');
    const hash = createHash('sha256');
    const block = Buffer.allocUnsafe(BLOCK);
    let total = 0;
    for (let read = readSync(fd, block, 0, BLOCK, 0); read > 0; read = readSync(fd, block, 0, BLOCK, total)) {
      total += read;
      // The file may grow after its size was checked, so the bound is held again on the bytes
      // really read.
      if (total > maxBytes) throw new Error('attachment');
      hash.update(block.subarray(0, read));
    }
    return hash.digest('hex');
  } finally {
    closeSync(fd);
  }
}

export function userSourceOf(
  rec: Pick<OutboxRecord, 'qid' | 'chatId' | 'text' | 'atts'> & { quotes: readonly unknown[] },
): UserSource {
  // The order of the members is part of the identity.
  const atts = rec.atts.map((a, index): Item => {
    const { kind, name } = a;
    if (a.kind === 'text') {
      const { content, truncated } = a;
      return { value: { kind, index, name, content, truncated }, partial: truncated === true };
    }
    // An empty hash becomes undefined, which JSON leaves out: such a picture is identified by
    // kind, index and name alone.
    return { value: { kind, index, name, contentHash: a.contentHash || undefined }, partial: false };
  });
  const quotes = rec.quotes.map((quote, index): Item => {
    const text = isRecord(quote) ? quote.text : quote;
    return { value: { kind: 'quote', index, text }, partial: false };
  });
  return sourceOf('outbox', rec.qid, rec.chatId, rec.text, atts, quotes);
}

export function journalUserSourceOf(conversationRef: string, message: SavedUserMessage): UserSource {
  const atts = (message.attachments ?? []).map((value, index): Item => {
    // Where the whole file lies beside its beginning, the agent can read it all.
    const partial = isRecord(value) && value.kind === 'text' && value.truncated === true && !value.path;
    return { value: { kind: 'attachment', index, value }, partial };
  });
  const quotes = (message.quotes ?? []).map((value, index): Item => {
    return { value: { kind: 'quote', index, value }, partial: false };
  });
  return sourceOf('journal', message.cid, conversationRef, message.text, atts, quotes);
}

function sourceOf(
  prefix: string,
  messageRef: string,
  chat: string,
  text: string,
  files: readonly Item[],
  quotes: readonly Item[],
): UserSource {
  // Attachments come first, so the quotations' references are the tail: with two attachments and
  // one quotation, `refs.slice(2)`.
  const items = [...files, ...quotes];
  // The index inside each value keeps two equal attachments of one message apart; without it both
  // would get the same reference.
  const refs = items.map((item) => {
    const digest = createHash('sha256').update(JSON.stringify(item.value), 'utf8').digest('hex');
    return `${prefix}:${messageRef}:${digest}`;
  });
  const partial = refs.filter((_, i) => items[i]?.partial);
  // Freezing is shallow, so each list is frozen by itself. Empty lists leave no key at all.
  return Object.freeze({
    messageRef,
    conversationRef: chat,
    text,
    ...(refs.length > 0 && { attachmentRefs: Object.freeze(refs) }),
    ...(partial.length > 0 && { partialAttachmentRefs: Object.freeze(partial) }),
    ...(quotes.length > 0 && { quoteRefs: Object.freeze(refs.slice(files.length)) }),
  });
}
