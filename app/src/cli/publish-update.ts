// publish-update [BUNDLE]: offers the installed build to every workspace.
import releases from '../../data/releases.json' with { type: 'json' };
import { publishUpdate } from '../main/services/updates/publish-update.ts';

const app = process.argv[2];
/**
 * With no argument, or an empty one, the app key is left out altogether instead of being passed as
 * undefined.
 */
const result = await publishUpdate({
  ...(app && { app }),
  releases: releases.list,
  step: (code) => console.log(`→ ${code}`),
});
console.log(result.ok ? `published ${result.version}` : `failed ${JSON.stringify(result)}`);
// Setting the code lets pending output finish before the process ends.
process.exitCode = result.ok ? 0 : 1;
