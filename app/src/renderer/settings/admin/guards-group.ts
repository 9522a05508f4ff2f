/*
 * Builds the fold with all guards: one card each, with a switch, the guard's texts and its
 * journal. The list is asked for once, when the group is built, while a card's journal and extra
 * part are read anew at each opening. A switch press goes through `flip` to the main process, and
 * `paint` then draws the state that holds, whatever the answer was. `isEnabled` in each card
 * remembers the last confirmed state.
 */
import type { GuardEntry } from '../../../shared/channels/guards.ts';
import { button } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { makeSwitch } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { lineIcon, messageLine, setCard, setHint, setSub, setTitle } from '../../base/setting-row.ts';
import { askGuards, type Extra, guardJudgeSection, guardLine, guardZonesSection } from './guard-extras.ts';
import { type GuardRow, guardJournalRows } from './guard-journal.ts';
import { guardText, reasonText } from './guard-texts.ts';

/** Each text of a guard, with the colour of its dot. */
const DESCRIBED = { actions: '', green: 'green', yellow: 'yellow', red: 'red', inputs: '', evidence: '' };
/**
 * Builders, not finished nodes: `guardCard` calls one for the guard it draws, and most ids have
 * none.
 */
const EXTRAS: Readonly<Record<string, () => Extra>> = {
  G04_REPOSITORY_DUPLICATE: guardJudgeSection,
  G07_SECURITY_PROTECTED: guardZonesSection,
};

const shield = () => lineIcon('M12 3.5l7 2.7v5.3c0 4.2-2.8 7.4-7 9-4.2-1.6-7-4.8-7-9V6.2z');

export function buildGuardsGroup(): HTMLElement {
  const count = el('span', 'side-note');
  const list = el('div', '');
  void askGuards('list').then((answer) => {
    const guards = answer?.ok ? answer.guards : undefined;
    // The hint takes the place of the cards, and the count stays empty.
    if (!guards) return list.append(setHint(t('appset.guards.listFail')));
    list.append(...guards.map(guardCard));
    count.textContent = t('appset.guards.summary', {
      total: guards.length,
      live: guards.filter(({ built }) => built).length,
    });
  });
  const head = el('summary', '', shield(), el('span', 'cut', t('appset.guards.name')), count);
  return Object.assign(el('details', 'set-section set-fold', head, setHint(t('appset.guards.hint')), list), {
    open: true,
  });
}

function journalLine({ time, route, colour, isOff, reasons }: GuardRow): HTMLElement {
  // Several codes can lead to the same sentence, so doubles are removed after the translation, not
  // before.
  const why = isOff
    ? t('appset.guards.state.off')
    : [...new Set(reasons.map((code) => reasonText(code)))].join('; ');
  // Without a reason `why` stays empty and brings no space with it.
  const line = guardLine(colour, [time, route].filter(Boolean).join(' · '), why && ` ${why}`);
  line.append(el('span', 'set-pill', t(`appset.guards.verdict.${isOff ? 'DISABLED' : colour}`)));
  return line;
}

/** Its look changes only when the main process has confirmed the change. */
function guardCard({ guardId, built, enabled }: GuardEntry): HTMLElement {
  const name = t(`guard.${guardId}.name`);
  const pill = el('span', '');
  const journal = el('div', 'guard-journal');
  const message = messageLine();
  const offNote = setHint(t('appset.guards.offNote'));
  const extra = EXTRAS[guardId]?.();

  // The single place that sets the box, the pill and the note, so that they cannot disagree. The
  // note on being off is hidden for a guard that is not built: its pill says so already.
  function paint(isOn: boolean): void {
    box.checked = isOn;
    pill.className = isOn ? 'set-pill on' : 'set-pill';
    pill.textContent = t(`appset.guards.state.${isOn ? 'live' : built ? 'off' : 'notBuilt'}`);
    offNote.hidden = isOn || !built;
  }

  // The box has already changed under the press. After a refusal `isEnabled` still has the old
  // value, and painting it puts the box back.
  async function flip(on: boolean): Promise<void> {
    const answer = await askGuards('set', { guardId, on });
    const why = answer?.reason === 'NOT_CONFIRMED' ? 'securityKept' : 'setFail';
    message.say(answer?.ok ? '' : t(`appset.guards.${why}`), why === 'setFail');
    if (answer?.ok) isEnabled = on;
    paint(isEnabled);
  }

  // Three cases of no lines are told apart: the records could not be read, a built guard noticed
  // nothing, or the guard is not built. An empty list counts as read.
  async function readJournal(): Promise<void> {
    const records = (await askGuards('journal'))?.records;
    const lines = guardJournalRows(records ?? [], guardId).map(journalLine);
    const none = records ? (built ? 'noRecords' : 'noRecordsNotBuilt') : 'journalFail';
    journal.replaceChildren(...(lines.length > 0 ? lines : [setHint(t(`appset.guards.${none}`))]));
  }

  function toggle(): void {
    body.hidden = !body.hidden;
    opener.ariaExpanded = String(!body.hidden);
    // Closing reads nothing. Opening asks for both parts at once, and neither waits for the other.
    if (body.hidden) return;
    void readJournal();
    void extra?.load();
  }

  // A guard that is not built counts as off, even when its entry says enabled.
  let isEnabled = built && enabled;
  const control = makeSwitch(isEnabled, flip, !built);
  // `paint` needs the input itself, not the switch around it, and the input gets the guard's name
  // as its label.
  const box = Object.assign(control.querySelector('input') as HTMLInputElement, { ariaLabel: name });
  const title = el('span', 'set-name', name, el('small', 'side-note', guardId));
  const stops = setSub(t('appset.guards.stops', { actions: guardText(guardId, 'actions') }));
  const opener = button(
    'guard-head',
    toggle,
    shield(),
    el('span', 'set-info', title, stops),
    pill,
    icon('down'),
  );
  opener.ariaExpanded = 'false';
  const body = el(
    'div',
    'guard-body',
    offNote,
    setTitle(t('appset.guards.what')),
    el('p', 'guard-line', guardText(guardId, 'lead')),
    ...Object.entries(DESCRIBED).map(([field, dot]) =>
      guardLine(dot, t(`appset.guards.${field}`), guardText(guardId, field)),
    ),
    ...(extra?.nodes ?? []),
    setTitle(t('appset.guards.noticed')),
    journal,
  );
  body.hidden = true;
  // Has to come after `box` is made, because `paint` writes to it.
  paint(isEnabled);
  // The switch stands beside the opener and not inside it, so a press on it does not unfold the
  // card.
  const card = setCard(el('div', 'set-row', opener, control, message.line), body);
  card.dataset.guard = guardId;
  return card;
}
