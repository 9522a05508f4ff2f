/*
 * Writes each usage record that arrives, asking for both folders anew every time, so a newly
 * chosen folder counts from the next record.
 */
import { usageBridge } from '../../../shared/channels/usage.ts';
import { type Registry, serve } from '../../core/serve.ts';
import * as measureDir from './measure-dir.ts';
import { writeUsageRecord } from './usage-log.ts';

export function registerUsage(registry: Registry, deps: { getDocumentsDir(): string }): void {
  serve(registry, usageBridge, {
    logUsage: (_event, row) =>
      writeUsageRecord(row, { documentsDir: deps.getDocumentsDir(), measureDir: measureDir.get() }),
  });
}
