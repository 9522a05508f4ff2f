// Runs before every unit test: the rooms that it neither starts nor plays do nothing, and have nothing to add.
import { type Calls, calls } from '../calls/index.ts';

const QUIET: Partial<Calls> = {
  askAccountPerson: async () => ({ unset: true }),
  buildGithubJournalStrip: () => document.createElement('div'),
  chatSendQuotes: async () => [],
  mediaHeadButton: () => document.createElement('span'),
  planSendQuotes: () => [],
};

const nothing = () => undefined;
Object.setPrototypeOf(calls, new Proxy(QUIET, { get: (quiet, name) => Reflect.get(quiet, name) ?? nothing }));
