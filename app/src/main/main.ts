import * as i18n from './core/i18n.ts';
import { log } from './core/log.ts';
import { userDataDir } from './core/user-data.ts';
import { type Step, startInOrder, stopInOrder } from './steps.ts';

const QUIT_WAIT_MS = 2_000;

const START: readonly Step[] = [
  { name: 'data folder', run: () => userDataDir() },
  { name: 'hello', run: () => log(`[varnolt] ${i18n.uiLang()}`) },
];

const STOP: readonly Step[] = [];

await startInOrder(START);
await stopInOrder(STOP, QUIT_WAIT_MS);
