import { recordOf } from '../../../../shared/values.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import type { Frame } from '../claude-types.ts';
import { send } from '../run/claude-run-io.ts';
import type { ClaudeRun } from '../run/claude-run-state.ts';

/** The program's word on a compaction: the person's own ends with it, one that the program began is a line in the feed. */
export function noteCompaction(run: ClaudeRun, frame: Frame): void {
  const phase = phaseOf(frame);
  if (!phase) return;
  if (!run.payload.compact) {
    send(run, { type: 'compaction', phase });
    return;
  }
  const { post_tokens } = recordOf(frame.compact_metadata);
  if (phase === 'done')
    run.compacted = { ok: true, ...(typeof post_tokens === 'number' && { postTokens: post_tokens }) };
  if (phase === 'failed')
    run.compacted = { ok: false, error: redactSecrets(String(frame.compact_error ?? '')) };
}

function phaseOf({ subtype, status, compact_result }: Frame): 'start' | 'done' | 'failed' | undefined {
  if (subtype === 'compact_boundary') return 'done';
  if (subtype !== 'status') return undefined;
  if (status === 'compacting') return 'start';
  return compact_result && compact_result !== 'success' ? 'failed' : undefined;
}
