/*
 * Looks after a message's attachments once they are taken in: it checks pictures against their
 * hashes, copies them from the spool into the chat's store, describes them for the journal and for
 * windows, and removes copies that are done with. A picture's `spool` and `vault` fields tell
 * where its copies lie, and the steps here move it from the first to the second. A message's
 * pictures should therefore be moved to the vault before its spool is cleaned. The configuration
 * is shared by the whole module and has to be set by `init` first.
 */
import { readdirSync, rmSync } from 'node:fs';
import { basename, isAbsolute, join } from 'node:path';
import type { StoredAttachment } from '../../../../shared/chat-records.ts';
import { isNoSpace, messageOf } from '../../../../shared/errors.ts';
import { attachmentRefusal } from '../../../../shared/outbox-reasons.ts';
import { warn } from '../../../core/log.ts';
import type { Attachment, ImageAttachment, OutboxRecord } from '../outbox-types.ts';
import { clearAttSpool, getRec, setAttVault } from '../records/outbox-record.ts';
import { fileContentHash } from './message-source.ts';
import { type AttRefusal, type IntakeConfig, intake, SPOOL_MAX_BYTES } from './outbox-atts-intake.ts';

export interface AttachmentStore {
  saveAttachment(
    agent: string,
    chatId: string,
    name: string,
    sourcePath: string,
  ): { ok: boolean; error?: string; code?: string };
  attachmentPath(agent: string, chatId: string, name: string): { ok: boolean; path?: string };
  deleteAttachment(agent: string, chatId: string, ref: string): { ok: boolean };
}

interface AttsConfig extends IntakeConfig {
  log(text: string): void;
  chatStore(): AttachmentStore;
  damaged(): boolean;
  terminal: ReadonlySet<string>;
}

type Moved = { ok: true } | { ok: false; reason: string };

let cfg: AttsConfig | null = null;

export function init(config: AttsConfig): void {
  cfg = config;
}

export function intakeAtts(qid: string, atts: unknown): { atts: Attachment[] } | { error: AttRefusal } {
  return intake(wired(), qid, atts);
}

/** The first picture that can't be read any more, or isn't the one that was taken in. */
export const brokenPicture = (rec: OutboxRecord): ImageAttachment | undefined =>
  imagesOf(rec).find((image) => !isWhole(image, rec));

function isWhole(image: ImageAttachment, rec: OutboxRecord): boolean {
  try {
    // Hashed even when there is no hash to compare with, because the reading itself proves that
    // the file is still there, is a plain file and keeps within the size bound.
    const digest = digestOf(filePathOf(image, rec));
    if (!image.contentHash) return true;
    if (digest !== image.contentHash) return false;
    // Once the chat has its copy, that one must match too; the spool's being whole is not enough.
    return !image.vault || digestOf(vaultPathOf(image, rec)) === image.contentHash;
  } catch {
    // A missing file, an unknown path and a failed read all count as a broken picture.
    return false;
  }
}

/** Gives the chat its own copies before the question names them; a second call moves what is left. */
export function moveAttsToVault(rec: OutboxRecord): Moved {
  const refuse = (image: ImageAttachment) => ({ ok: false, reason: attachmentRefusal(image.name) }) as const;
  // Checked for all pictures before the first is saved, so one that is already broken keeps the
  // others from being copied in vain.
  const broken = brokenPicture(rec);
  if (broken) return refuse(broken);
  for (const image of imagesOf(rec)) {
    if (image.vault) continue;
    const source = spoolPathOf(image);
    if (!source) return refuse(image);
    // For `q1-0.png` the chat's copy has the same name. An older record's absolute path is cut
    // down to its last part.
    const name = basename(source);
    const saved = wired().chatStore().saveAttachment(rec.agent, rec.chatId, name, source);
    if (!saved.ok) {
      const full = isNoSpace(saved);
      log(`вложение не легло в хранилище чата${full ? ' — нет места на диске' : ''}: ${saved.error}`);
      return full ? { ok: false, reason: 'attNoSpace' } : refuse(image);
    }
    // Noted after each single save: if the second of two pictures fails, the next call skips the
    // first and goes on with the second.
    setAttVault(image, name);
  }
  // Now that `vault` is set, this second look also reads the chat's copies and compares them with
  // the hashes.
  const spoilt = brokenPicture(rec);
  return spoilt ? refuse(spoilt) : { ok: true };
}

/** The spool copy while it exists; with `persistent`, the chat's own. */
export function filePathOf(a: Attachment, rec: OutboxRecord, persistent = false): string | undefined {
  if (a.kind !== 'image') return undefined;
  // The record decides, not the disk: the chat's copy is used once `spool` is empty, which
  // `cleanSpool` sees to.
  return persistent ? vaultPathOf(a, rec) : (spoolPathOf(a) ?? vaultPathOf(a, rec));
}

/** As the chat's journal keeps them. */
export function attLine(rec: OutboxRecord): StoredAttachment[] {
  return rec.atts.map((a) => {
    if (a.kind === 'text') return textLine(a);
    const { kind, name, vault } = a;
    // Not moved yet, so there is no lasting place to name; a spool path would soon point nowhere.
    if (!vault) return { kind, name };
    // An absolute path comes from an older record and is kept as `path`; a bare name is a
    // reference into the chat's store.
    return isAbsolute(vault) ? { kind, name, path: vault } : { kind, name, att: vault };
  });
}

/** As a window shows them: the chat's copy first, since the spool's goes while the message stays in sight. */
export function attView(rec: OutboxRecord): StoredAttachment[] {
  return rec.atts.map((a) => {
    if (a.kind === 'text') return textLine(a);
    const { kind, name, vault } = a;
    const path = vault ? vaultPathOf(a, rec) : spoolPathOf(a);
    return { kind, name, ...(vault && !isAbsolute(vault) && { att: vault }), ...(path && { path }) };
  });
}

export function cleanSpool(rec: OutboxRecord): void {
  for (const image of imagesOf(rec)) {
    const file = spoolPathOf(image);
    if (!file) continue;
    removeFile(file);
    // Cleared even if the removal failed and was only logged, so later lookups turn to the chat's
    // copy.
    clearAttSpool(image);
  }
}

export function hasVault(rec: OutboxRecord): boolean {
  return imagesOf(rec).some((image) => image.vault);
}

export function dropVault(rec: OutboxRecord): void {
  for (const { vault } of imagesOf(rec)) {
    // A failed deletion is logged and the loop goes on, so one stubborn file doesn't keep the
    // others.
    if (!vault || wired().chatStore().deleteAttachment(rec.agent, rec.chatId, vault).ok) continue;
    log(`vault-копия не убралась (${rec.qid}): файл останется до следующей сверки`);
  }
}

/** Removes the copies that no living message needs; after damage every file could look like an orphan. */
export function sweepSpool(): void {
  if (!cfg || cfg.damaged()) return;
  let names: string[];
  try {
    names = readdirSync(cfg.spoolDir());
  } catch {
    // Without a readable spool folder there is nothing to sweep.
    return;
  }
  for (const name of names) {
    // `q2-0.png` becomes `q2-0`, then `q2`. Only the last number goes, so a qid may hold hyphens
    // itself, but no dot.
    const qid = (name.split('.')[0] ?? '').replace(/-\d+$/, '');
    const rec = getRec(qid);
    // A message in any state that isn't terminal keeps its copies, a failed one included.
    if (!rec || cfg.terminal.has(rec.state)) removeFile(join(cfg.spoolDir(), name));
  }
}

const imagesOf = (rec: OutboxRecord): ImageAttachment[] => rec.atts.filter((a) => a.kind === 'image');

/** Only older messages have no `path`. An empty one says that the text is the whole attachment and names no file. */
const textLine = ({ kind, name, content, truncated, path = '' }: Extract<Attachment, { kind: 'text' }>) => ({
  kind,
  name,
  content,
  truncated,
  path,
});

function spoolPathOf({ spool }: ImageAttachment): string | undefined {
  if (!spool) return undefined;
  return isAbsolute(spool) ? spool : join(wired().spoolDir(), spool);
}

function vaultPathOf({ vault }: ImageAttachment, rec: OutboxRecord): string | undefined {
  // An older record's absolute path needs no store; an empty or missing one is handed back as it
  // is.
  if (!vault || isAbsolute(vault)) return vault;
  return wired().chatStore().attachmentPath(rec.agent, rec.chatId, vault).path;
}

function digestOf(file: string | undefined): string {
  // Throwing lets `isWhole` treat a picture without any path like one that can't be read.
  if (!file) throw new Error('attachment');
  return fileContentHash(file, SPOOL_MAX_BYTES);
}

function removeFile(file: string): void {
  try {
    // With `force` a file that is already gone is no error; others are logged, so cleaning up
    // never stops the caller.
    rmSync(file, { force: true });
  } catch (error) {
    log(`копия вложения не убралась: ${messageOf(error)}`);
  }
}

function log(text: string): void {
  // Works before `init` too, unlike the calls that go through `wired`.
  if (cfg) cfg.log(text);
  else warn(`[outbox] ${text}`);
}

function wired(): AttsConfig {
  if (!cfg) throw new Error('outbox attachments are not configured');
  return cfg;
}
