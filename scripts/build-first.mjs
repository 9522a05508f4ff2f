// Before the tests that start the workspace: they must not run an old build.
export { buildIfChanged as setup } from './build.mjs';
