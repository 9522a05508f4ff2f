/*
 * Decides which agents, message ids and file names the store accepts. The patterns are anchored at
 * both ends, so a value passes whole or not at all.
 */
import { CHAT_AGENTS } from '../../../../shared/agent-names.ts';
import { isSafeArg } from '../../../core/safe/index.ts';

export const AGENTS = CHAT_AGENTS;
export type ChatAgent = (typeof AGENTS)[number];

const CID = /^[A-Za-z0-9_-]{1,64}$/;
const ATTACHMENT_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,80}$/;
const BACKUP_NAME = new RegExp(`^backup-(?:${AGENTS.join('|')})-[0-9TZ-]+\\.json$`);

export const validAgent = (value: unknown): value is ChatAgent => AGENTS.includes(value as ChatAgent);
export const validId = isSafeArg;
export const validCid = (value: unknown): value is string => typeof value === 'string' && CID.test(value);
export const validAttachmentName = (value: unknown): value is string =>
  typeof value === 'string' && ATTACHMENT_NAME.test(value);

export const isBackupName = (name: string): boolean => BACKUP_NAME.test(name);
/**
 * Must keep matching BACKUP_NAME, or new backups would be neither counted nor deleted. The time
 * part looks like T03-04-05-678Z.
 */
export const backupName = (agent: ChatAgent, now: Date): string =>
  `backup-${agent}-${now.toISOString().replace(/[:.]/g, '-')}.json`;
