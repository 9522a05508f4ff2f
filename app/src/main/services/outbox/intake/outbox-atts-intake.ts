/*
 * Checks the attachments given with a new message and turns them into the form that its record
 * keeps. Texts stay inline, other files become a short note with their path, and pictures are
 * copied into the spool and hashed. The items are taken in order and share a list of the copies
 * made so far; the first refusal or failure ends the loop, removes those copies and comes back as
 * one error word.
 */
import { readdirSync, rmSync, statSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { ATTS_MAX } from '../../../../shared/channels/outbox.ts';
import { isMissing, isNoSpace } from '../../../../shared/errors.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { copyDurable, fsyncDir } from '../../files/durable.ts';
import type { Attachment, ImageAttachment, TextAttachment } from '../outbox-types.ts';
import { fileContentHash } from './message-source.ts';

export interface IntakeConfig {
  spoolDir(): string;
  ensureDirs(): void;
  isAttachment(path: string): boolean;
  /** Whether an agent may open the file. */
  isReadable(path: string): boolean;
  /** What the agent reads in place of a file that is neither text nor image. */
  fileNote(name: string, path: string): string;
}

export type AttRefusal = 'attsTooMany' | 'attBad' | 'attTooBig' | 'attNoSpace' | 'attUnreadable';

export const SPOOL_MAX_BYTES = 200 * 1024 * 1024;

/**
 * Compared with `content.length`, so it counts UTF-16 units, not bytes; a text of exactly this
 * length still passes.
 */
const TEXT_ATT_MAX = 65_536;
const NAME_MAX = 200;
const IMG_EXT: readonly string[] = ['.png', '.jpg', '.jpeg'];

/** Takes a message's attachments in; a refusal leaves no copy behind. */
export function intake(
  cfg: IntakeConfig,
  qid: string,
  atts: unknown,
): { atts: Attachment[] } | { error: AttRefusal } {
  const items = listOf(atts);
  if (items.length > ATTS_MAX) return { error: 'attsTooMany' };
  const kept: Attachment[] = [];
  const copies: string[] = [];
  try {
    // The stem uses the position among all attachments: a picture that comes second in message q1
    // becomes `q1-1.png`, even if a text came first.
    for (const item of items) kept.push(takeOne(cfg, item, `${qid}-${kept.length}`, copies));
    if (copies.length > 0) fsyncDir(cfg.spoolDir());
    return { atts: kept };
  } catch (error) {
    // `force` matters because a copy is listed before it is written and may not exist yet.
    for (const copy of copies) rmSync(copy, { force: true });
    return { error: refusalOf(error) };
  }
}

class Refused extends Error {
  readonly word: AttRefusal;
  constructor(word: AttRefusal) {
    super(word);
    this.word = word;
  }
}

function refusalOf(error: unknown): AttRefusal {
  if (error instanceof Refused) return error.word;
  // Plain file errors end here, such as a picture that is gone when its size is asked for.
  return isNoSpace(error) ? 'attNoSpace' : 'attUnreadable';
}

function takeOne(cfg: IntakeConfig, item: unknown, stem: string, copies: string[]): Attachment {
  const { kind, name, content, truncated, path } = recordOf(item);
  if (kind === 'text' && typeof content === 'string') {
    if (content.length > TEXT_ATT_MAX) throw new Refused('attTooBig');
    // A text whose file can't be opened is still taken, only without its path. For the kind `file`
    // the same case is a refusal, since there is no content to fall back on.
    const isThere = typeof path === 'string' && cfg.isReadable(path);
    return {
      ...{ kind, name: nameOf(name, 'файл'), content, truncated: Boolean(truncated) },
      ...(isThere && { path }),
    };
  }
  if (kind === 'image' && typeof path === 'string')
    return takeImage(cfg, nameOf(name, basename(path)), path, stem, copies);
  if (kind === 'file' && typeof path === 'string' && cfg.isReadable(path)) {
    const shown = nameOf(name, basename(path));
    return {
      kind: 'text',
      name: shown,
      content: cfg.fileNote(shown, path),
      truncated: false,
      path,
    } satisfies TextAttachment;
  }
  throw new Refused('attBad');
}

function takeImage(
  cfg: IntakeConfig,
  name: string,
  path: string,
  stem: string,
  copies: string[],
): ImageAttachment {
  const ext = extname(path).toLowerCase();
  if (!IMG_EXT.includes(ext) || !cfg.isAttachment(path)) throw new Refused('attBad');
  const stat = statSync(path);
  if (!stat.isFile()) throw new Refused('attBad');
  // Copies made earlier for the same message are already in the sum. Reaching the bound exactly is
  // allowed: with 4 bytes left, a picture of 5 is refused and one of 4 is taken.
  if (spoolBytes(cfg.spoolDir()) + stat.size > SPOOL_MAX_BYTES) throw new Refused('attNoSpace');
  cfg.ensureDirs();
  const spool = stem + ext;
  const copy = join(cfg.spoolDir(), spool);
  // Listed before the copying starts, so that a half-written file is removed as well.
  copies.push(copy);
  // The message's line is durable, so its picture has to be as well.
  copyDurable(path, copy);
  // The copy is hashed, not the source, so the hash describes the bytes that are kept even if the
  // source changes meanwhile.
  return { kind: 'image', name, spool, ext, contentHash: fileContentHash(copy, SPOOL_MAX_BYTES) };
}

function nameOf(name: unknown, otherwise: string): string {
  return (textOf(name) || otherwise).slice(0, NAME_MAX);
}

/** Measured each time: a kept counter could drift from the disk. */
function spoolBytes(dir: string): number {
  let names: string[];
  try {
    names = readdirSync(dir);
  } catch (error) {
    // The folder is made only after this measurement, so before the first picture it may not
    // exist.
    if (isMissing(error)) return 0;
    throw error;
  }
  // A file that vanishes between the listing and its measurement counts as zero instead of failing
  // the intake.
  return names.reduce(
    (sum, name) => sum + (statSync(join(dir, name), { throwIfNoEntry: false })?.size ?? 0),
    0,
  );
}
