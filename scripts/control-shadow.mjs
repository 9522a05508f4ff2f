// npm run control-shadow: prepares a fresh clone, builds what changed, and runs the command from the build.
import { buildIfChanged } from './build.mjs';
import { installPackages } from './setup.mjs';

installPackages('.');
await buildIfChanged();
await import('../dist/control-shadow.mjs');
