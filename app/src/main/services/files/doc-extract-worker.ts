// The program that reads one document. The main process ends it after its answer.
import { recordOf, textOf } from '../../../shared/values.ts';
import { openParentChannel } from '../../core/workers.ts';
import { handleJob } from './doc-job.ts';

const parent = openParentChannel(
  async (message) => {
    const { fp, ext, maxChars, oldPath } = recordOf(message);
    await parent.send(await handleJob(textOf(fp), textOf(ext), Number(maxChars), textOf(oldPath)));
  },
  () => process.exit(1),
);
