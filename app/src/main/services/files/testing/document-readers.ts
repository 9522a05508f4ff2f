/*
 * Gives callers an emitter in place of a forked worker: `send` passes the job to `handleJob`,
 * whose reply arrives later as a `message` event.
 */
import { EventEmitter } from 'node:events';
import type { Workers } from '../../../core/workers.ts';
import { handleJob } from '../documents/doc-job.ts';
import type { DocJob } from '../documents/doc-limits.ts';

/** They read in the test's own process. */
export const documentReaders: Workers = {
  memoryMB: () => 0,
  fork() {
    const worker = new EventEmitter();
    const send = (job: DocJob) => void handleJob(job).then((reply) => worker.emit('message', reply));
    return Object.assign(worker, { kill: () => {}, send }) as never;
  },
};
