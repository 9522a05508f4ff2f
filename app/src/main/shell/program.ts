import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** What stands beside the built program: the folder with its data, and its version. */
export const programPlaces = (programFolder: string) => ({
  getAppPath: (): string => join(dirname(programFolder), 'app'),
  getVersion(): string {
    const passport = readFileSync(join(dirname(programFolder), 'package.json'), 'utf8');
    return (JSON.parse(passport) as { version: string }).version;
  },
});
