import { t } from './i18n.ts';

/** What a page reads that isn't the workspace's own. */
export const refuseForeignPage = () => ({ ok: false, error: t('main.untrustedWindow') }) as const;

/** Lets only calls of the workspace's own page through to `work`, which gets their arguments. */
export const forOwnPage =
  <Event>(validateSender: (event: Event) => boolean) =>
  <Args extends unknown[], Answer>(work: (...args: Args) => Answer) =>
  (event: Event, ...args: Args): Answer | ReturnType<typeof refuseForeignPage> =>
    validateSender(event) ? work(...args) : refuseForeignPage();
