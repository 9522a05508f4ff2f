// The program that reads one document. The main process ends it after its answer.
import { openParentChannel } from '../../../core/workers.ts';
import { handleJob } from './doc-job.ts';
import type { DocJob } from './doc-limits.ts';

const parent = openParentChannel(
  async (message) => {
    await parent.send(await handleJob(message as DocJob));
  },
  () => process.exit(1),
);
