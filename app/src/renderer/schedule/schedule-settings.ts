// The settings page of the schedule. It keeps nothing but the open form: every action reads the stored list afresh.
import { button, firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import {
  makeSetRow,
  onEscape,
  setCard,
  setHint,
  setSection,
  setSub,
  workButton,
} from '../base/setting-row.ts';
import { changeEntry, type ScheduleEntry, scheduleLoad, scheduleSave, scheduleStamp } from './entries.ts';
import type { Scheduler } from './schedule.ts';
import { scheduleForm } from './schedule-form.ts';
import { scheduleSummary } from './schedule-words.ts';
import './schedule.css';

export function buildScheduleSection(scheduler: Scheduler): HTMLElement {
  const list = setCard();
  const formArea = el('div', '');
  const add = button('btn small', () => openForm(), t('sched.add'));
  const page = setSection(
    t('sched.title'),
    setHint(t('sched.hint')),
    list,
    el('div', 'set-acts', add),
    formArea,
  );
  list.classList.add('sched-list');

  // Builds each row anew, so a delete button that waited for its second press is unarmed again
  // after a redraw.
  function draw(): void {
    const rows = scheduleLoad().map(rowOf);
    list.replaceChildren(...(rows.length > 0 ? rows : [el('div', 'set-row', setSub(t('sched.empty')))]));
  }

  // Escape comes here directly, past the form's own Cancel, so the typed draft survives and is
  // there at the next opening. The button has to be visible before it can take the focus.
  function closeForm(): void {
    formArea.replaceChildren();
    add.hidden = false;
    add.focus();
    draw();
  }

  function openForm(entry?: ScheduleEntry): void {
    const { form, focus } = scheduleForm(entry, closeForm);
    formArea.replaceChildren(form);
    add.hidden = true;
    focus();
  }

  function deleteButton(id: string): HTMLElement {
    let isArmed = false;
    const press = () => {
      made.textContent = t('sched.deleteSure');
      // The first press changes the label and arms; the next one filters a freshly loaded list, so
      // changes made since the row was drawn are kept.
      if (isArmed) {
        scheduleSave(scheduleLoad().filter((entry) => entry.id !== id));
        draw();
        add.focus();
      }
      isArmed = true;
    };
    const made = button('btn small quiet danger', firstPress(press), t('common.delete'));
    return made;
  }

  function rowOf(entry: ScheduleEntry): HTMLElement {
    const { id } = entry;
    // Without a moment as second argument the entry runs whether it is due or not.
    const run = () => scheduler.scheduleFire(id);
    const setOn = (on: boolean) =>
      changeEntry(id, (stored) => {
        // Switching on at 10:00 an entry for 09:00 must not fire it at the next check: the stamp
        // marks today as done, and it starts tomorrow.
        stored.on = on;
        if (on) scheduleStamp(stored, new Date());
      });
    return makeSetRow(
      entry.text,
      scheduleSummary(entry),
      workButton(t(entry.kind === 'remind' ? 'sched.showNow' : 'sched.runNow'), run),
      button('btn small quiet', () => openForm(entry), t('sched.edit')),
      deleteButton(id),
      makeSwitch(entry.on, setOn),
    );
  }

  onEscape(formArea, closeForm);
  // Takes the place of the callback of a page built earlier. A page that has left the document
  // does not redraw.
  scheduler.scheduleRepaint = () => page.isConnected && draw();
  draw();
  return page;
}
