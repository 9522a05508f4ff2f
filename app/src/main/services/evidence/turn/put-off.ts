// Work that gave way to the person's next message. They may have withdrawn it, or its agent has forgotten it: nobody knows, so
// the person reads only that it has not come about.
import { stampOf } from '../../../core/look-up.ts';
import { fileRevision } from '../reads/disk-snapshots.ts';
import { type Deed, isSameDeed } from './deeds.ts';
import type { Left } from './left-undone.ts';

export interface PutOffWork {
  /** Their whole paths. */
  readonly files: readonly string[];
  /** Pushes, mailings and the like, as they were typed. */
  readonly runs: readonly string[];
}

export type PutOff = ReturnType<typeof createPutOff>;

/** Of a file that is too long to be read its date tells. */
const textAt = (path: string): string => fileRevision(path) ?? stampOf(path);

export function createPutOff() {
  /** How each file stood then. */
  const files = new Map<string, string>();
  let sent: readonly Deed[] = [];

  return {
    note(left: Left): void {
      for (const { path } of left.files) files.set(path, textAt(path));
      sent = [...sent, ...left.sent];
    },
    settle(deeds: readonly Deed[]): void {
      sent = sent.filter((deed) => !deeds.some((other) => isSameDeed(other, deed)));
    },
    /** What has not come about since. Told once. */
    take(): PutOffWork {
      const unchanged = [...files].flatMap(([path, text]) => (textAt(path) === text ? path : []));
      const runs = [...new Set(sent.map(({ typed }) => typed))];
      files.clear();
      sent = [];
      return { files: unchanged, runs };
    },
  };
}
