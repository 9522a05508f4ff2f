import { messageOf } from '../../shared/errors.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import type { Built } from '../state/settings.ts';

/** The place of what a builder gives. One that throws or waits costs only this place. */
export function slot(build: () => Built, onNothing?: () => void): HTMLElement {
  const place = el('div', 'set-slot');
  const fill = (built: Awaited<Built>) => (built ? place.replaceChildren(built) : onNothing?.());
  const fail = (error: unknown) =>
    place.replaceChildren(el('p', 'field-error', t('appset.partFailed', { error: messageOf(error) })));
  try {
    const built = build();
    if (built instanceof Promise) built.then(fill, fail);
    else fill(built);
  } catch (error) {
    fail(error);
  }
  return place;
}
