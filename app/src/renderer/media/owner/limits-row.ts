// The owner's spend limits, and what was bought in the last week. All of it in purchase prices.
import { type MediaSpendState, SECTIONS, type SpendDay } from '../../../shared/media/runs.ts';
import { uiDate } from '../../base/dates.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { numberInput } from '../../base/number-input.ts';
import { answerOf, makeSetRow, setSub } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaMoney } from '../../media-kit/money.ts';

/**
 * Sections with nothing spent are left out, and the brackets go too when none remain. The total is
 * printed as it came, not summed from the parts.
 */
function dayLine(spent: SpendDay): string {
  // The time matters: a bare date string is parsed as UTC midnight, which west of Greenwich would
  // print the day before. Noon without a zone is local time, so the day stays the same.
  const date = uiDate(new Date(`${spent.day}T12:00`), { day: 'numeric', month: 'long' });
  const parts = SECTIONS.filter((section) => spent[section] > 0).map(
    (section) => `${t(`mprices.${section}`)} ${mediaMoney(spent[section], true)}`,
  );
  return `${date} · ${mediaMoney(spent.total, true)}${parts.length > 0 ? ` (${parts.join(', ')})` : ''}`;
}

export function buildMediaLimitsRow(): HTMLElement {
  const sub = setSub();
  const fields = el('div', 'owner-limits');
  const week = el('div', 'set-sub owner-week');
  // Appends to the shared box as it builds, so the order of the calls below is the order on
  // screen.
  const field = (label: string, step: number) => {
    const input = numberInput({ min: 0, step });
    fields.append(el('label', '', setSub(label), el('span', 'field num', el('span', '', '$'), input)));
    return input;
  };
  const threshold = field(t('mstudio.limits.threshold'), 0.05);
  const daily = field(t('mstudio.limits.daily'), 1);
  const own = SECTIONS.map(
    (section) => [section, field(t('mstudio.limits.own', { section: t(`mprices.${section}`) }), 1)] as const,
  );
  // An answer without owner data changes nothing: before the first good one the fields stay inert,
  // later they keep what was typed.
  const paint = (spend: MediaSpendState | null | undefined) => {
    if (!spend?.owner) return;
    threshold.value = spend.threshold.toFixed(2);
    daily.value = spend.daily.toFixed(2);
    for (const [section, input] of own) input.value = (spend.sections[section] ?? 0).toFixed(2);
    sub.textContent = `${t('mstudio.limits.sub', { today: mediaMoney(spend.today, true) })} ${t('mstudio.limits.ownHint')}`;
    const days = spend.week.filter(({ total }) => total > 0).map(dayLine);
    const lines = days.length > 0 ? days : [t('mstudio.limits.weekEmpty')];
    week.replaceChildren(el('b', '', t('mstudio.limits.week')), ...lines.map((line) => el('div', '', line)));
    fields.inert = false;
  };
  // Until the stored limits show, a change would write the empty fields over them.
  fields.inert = true;
  // Change events bubble, so one listener serves all the inputs. Each change sends the whole set
  // of limits as strings, and the fields are then repainted from the answer.
  fields.addEventListener('change', async () => {
    const sections = Object.fromEntries(own.map(([section, input]) => [section, input.value]));
    paint(
      await answerOf(() =>
        sundrel().mediaLimits({ threshold: threshold.value, daily: daily.value, sections }),
      ),
    );
  });
  // Called without limits, this only asks for the state. The row is returned at once and filled
  // when the answer comes.
  void answerOf(() => sundrel().mediaLimits()).then(paint);
  return makeSetRow(t('mstudio.limits.title'), sub, fields, week);
}
