// The first module. It opens the shell before the rest is even read, so that the browser starts meanwhile.
import { closeInheritedFiles } from './core/inherited-files.ts';
import { userDataDir } from './core/user-data.ts';
import { openShell } from './shell/index.ts';

closeInheritedFiles();
const shell = await openShell(userDataDir).catch(async (error) => {
  const { tellStartFailure } = await import('./shell/start-failure.ts');
  tellStartFailure(error, process.env);
  process.exit(1);
});
if (shell) (await import('./main.ts')).run(shell);
