// For the owner: what people have sent to the account service.
import { FEEDBACK_KINDS } from '../../shared/channels/feedback.ts';
import { countOf, recordOf, textOf } from '../../shared/values.ts';
import { el } from '../base/el.ts';
import { t, uiLocale } from '../base/i18n.ts';
import { setCard, setSection, setSub } from '../base/setting-row.ts';
import { feedbackKindLabel } from './feedback-tab.ts';
import { varnoltAsk } from './varnolt-ask.ts';

const noteRow = (key: string) => el('div', 'set-row', setSub(t(key)));

/**
 * Returns the section at once with an empty card, which is filled when the answer comes. A service
 * that is not set up, one that gives no list and one with an empty list each get their own line.
 */
export function buildPeopleFeedback(): HTMLElement {
  const list = setCard();
  void varnoltAsk('owner', { do: 'feedback' }).then(({ error, feedback }) => {
    if (error === 'unset') list.append(noteRow('main.varnolt.unset'));
    else if (error || !Array.isArray(feedback)) list.append(noteRow('appset.owner.fbPeopleOff'));
    else if (feedback.length === 0) list.append(noteRow('appset.owner.fbPeopleNone'));
    else for (const item of feedback) list.append(ownerFbRow(item));
  });
  return setSection(t('appset.owner.fbPeople'), list);
}

/**
 * An item is taken as unknown data, so each field is read on its own. A kind that isn't in
 * `FEEDBACK_KINDS` is labelled as a wish.
 */
function ownerFbRow(item: unknown): HTMLElement {
  const { at, email, kind, version, shots, text } = recordOf(item);
  const head = [
    at && new Date(at as number | string).toLocaleString(uiLocale()),
    textOf(email),
    feedbackKindLabel(FEEDBACK_KINDS.find((known) => known === kind) ?? 'wish'),
    textOf(version),
    countOf(shots) && t('appset.owner.fbShots', { n: shots }),
  ];
  // Missing parts leave no stray separators: without an email and with 0 shots, the head is just
  // the date, kind and version.
  const info = el(
    'div',
    'set-info',
    setSub(head.filter(Boolean).join(' · ')),
    el('div', 'fb-text', textOf(text)),
  );
  return el('div', 'set-row', info);
}
