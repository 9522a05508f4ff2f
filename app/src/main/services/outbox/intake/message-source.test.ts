/*
 * Checks how a message's source is built from its attachments and quotations, and how a file's
 * content is hashed. The expected references spell out the exact JSON that goes into SHA-256, so a
 * renamed or reordered key fails here. The queue's records and the chat's saved messages are tried
 * apart, since they hash different shapes.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { Attachment } from '../outbox-types.ts';
import { fileContentHash, journalUserSourceOf, userSourceOf } from './message-source.ts';

const sha = (data: string): string => createHash('sha256').update(data).digest('hex');
const text: Attachment = { kind: 'text', name: 'a.txt', content: 'за "дом"', truncated: true };
const image: Attachment = { kind: 'image', name: 'b.png', spool: 'q1-1.png', ext: '.png', contentHash: 'ff' };

test('a queued message names each attachment, then each quotation, by its exact content', () => {
  const source = userSourceOf({ qid: 'q1', chatId: 'c1', text: 'hi', atts: [text, image], quotes: ['said'] });
  // Positions count within each list: the picture has index 1, while the quotation starts again at
  // 0.
  const refs = [
    `outbox:q1:${sha('{"kind":"text","index":0,"name":"a.txt","content":"за \\"дом\\"","truncated":true}')}`,
    `outbox:q1:${sha('{"kind":"image","index":1,"name":"b.png","contentHash":"ff"}')}`,
    `outbox:q1:${sha('{"kind":"quote","index":0,"text":"said"}')}`,
  ];
  expect(source).toEqual({
    messageRef: 'q1',
    conversationRef: 'c1',
    text: 'hi',
    attachmentRefs: refs,
    partialAttachmentRefs: [refs[0]],
    quoteRefs: [refs[2]],
  });
  // Moving the picture from the spool to the vault changes neither its name nor its content hash,
  // so the references must stay the same.
  const moved: Attachment = { ...image, spool: null, vault: 'q1-1.png' };
  const later = userSourceOf({ qid: 'q1', chatId: 'c1', text: 'hi', atts: [text, moved], quotes: ['said'] });
  expect(later).toEqual(source);
});

test('a message without attachments has no lists, and a saved one its own prefix', () => {
  const bare = userSourceOf({ qid: 'q1', chatId: 'c1', text: 'hi', atts: [], quotes: [] });
  // The keys are compared because `toEqual` would let a list that is present but undefined pass.
  expect(Object.keys(bare)).toEqual(['messageRef', 'conversationRef', 'text']);
  // Cut off like `text`, but with a path to the whole file, so only the attachment at index 0
  // counts as partial.
  const whole = { ...text, path: '/uploads/a.txt' };
  const saved = journalUserSourceOf('c1', {
    ...{ cid: 'q1', text: 'hi', attachments: [text, whole], quotes: ['said'] },
  });
  expect(saved.attachmentRefs).toHaveLength(3);
  expect(saved.partialAttachmentRefs).toEqual([
    `journal:q1:${sha(`{"kind":"attachment","index":0,"value":${JSON.stringify(text)}}`)}`,
  ]);
});

let dir: string;
beforeAll(() => {
  dir = tempFolder();
});

test('a file is hashed up to its bound and not beyond', () => {
  // Needs three reads: two full blocks of 65,536 bytes and a last one of 18,928.
  const big = 'x'.repeat(150_000);
  const file = join(dir, 'big');
  writeFileSync(file, big);
  writeFileSync(join(dir, 'empty'), '');
  mkdirSync(join(dir, 'folder'));
  expect(fileContentHash(file, big.length)).toBe(sha(big));
  expect(fileContentHash(join(dir, 'empty'), 1)).toBe(sha(''));
  expect(() => fileContentHash(file, big.length - 1)).toThrow('attachment');
  expect(() => fileContentHash(file, 0)).toThrow('attachment');
  expect(() => fileContentHash(join(dir, 'folder'), 10)).toThrow('attachment');
});
