// What tests and benches of the queue start from.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { JournaledRecord, OutboxRecord } from '../outbox-types.ts';
import * as journal from '../records/outbox-journal.ts';
import * as record from '../records/outbox-record.ts';

export interface Home {
  readonly dir: string;
  readonly logs: string[];
  readonly events: string[];
  /** While true the journal can't be written. */
  diskFails: boolean;
  damaged: boolean;
  remove(): void;
}

/** A fresh data folder with the journal and the record store on it. */
export function openHome(): Home {
  const dir = mkdtempSync(join(tmpdir(), 'outbox-'));
  const home: Home = {
    dir,
    logs: [],
    events: [],
    diskFails: false,
    damaged: false,
    remove: () => rmSync(dir, { recursive: true }),
  };
  journal.reset();
  journal.init({
    dataDir: () => (home.diskFails ? join(dir, 'gone') : dir),
    uploadsDir: () => join(dir, 'uploads'),
    log: (text) => home.logs.push(text),
    onDamaged: () => {
      home.damaged = true;
    },
  });
  record.reset();
  record.init({
    now: Date.now,
    log: (text) => home.logs.push(text),
    onEvent: (r) => home.events.push(`${r.qid} ${r.state}`),
    onTerminal: (r) => home.events.push(`${r.qid} over`),
  });
  return home;
}

export function newRecord(fields: Partial<OutboxRecord> = {}): JournaledRecord {
  return {
    v: 2,
    qid: 'q1',
    crid: null,
    runId: 'run1',
    agent: 'claude',
    chatId: 'c1',
    acct: '',
    seq: 1,
    state: 'queued',
    stateAt: 1,
    hold: null,
    reason: null,
    text: 'hello',
    quotes: [],
    atts: [],
    extraProfiles: [],
    settings: { web: false, fork: false },
    brainSel: null,
    modeSnap: { perm: 'ask' },
    view: { instanceId: 'w1' },
    attemptId: null,
    appTurnId: null,
    ...fields,
  };
}

/** Enters a message in the store and hands it back as the store keeps it. */
export function putNew(fields: Partial<OutboxRecord> = {}): OutboxRecord {
  const rec = newRecord(fields);
  if (!record.put(rec, rec.crid)) throw new Error('not written');
  return rec;
}
