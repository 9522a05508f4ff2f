/*
 * Builds the form that edits one schedule entry or makes a new one, and writes the result into the
 * stored list. Each input or click puts the fields into sessionStorage as a draft, and a form
 * built again for the same entry starts from that draft before it looks at the entry. Save checks
 * the fields, merges them into a freshly loaded list, then drops the draft and calls `onDone`.
 * Cancel ends the same way but stores nothing.
 */
import { parseRecord } from '../../shared/values.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { buildLookPick } from '../base/look-picks.ts';
import { makeSetRow, setCard, textArea, textField } from '../base/setting-row.ts';
import { flashStatus } from '../base/toast.ts';
import { chatAgents } from '../chats/chat-pool.ts';
import { openProject } from '../frame/side-drawers.ts';
import { projects, projectTitle } from '../state/projects.ts';
import { agentLabel } from '../windows/agents.ts';
import {
  freshId,
  type ScheduleEntry,
  scheduleDue,
  scheduleLoad,
  scheduleMinutes,
  scheduleSave,
  scheduleStamp,
} from './entries.ts';
import { SCHEDULE_WEEK, scheduleDayName, timeOfDay } from './schedule-words.ts';

type Filled = Omit<ScheduleEntry, 'id' | 'on'>;

/**
 * The form of one entry, or of a new one. `onDone` comes after Save and after Cancel: until then it opens again with
 * what was typed.
 */
export function scheduleForm(entry: ScheduleEntry | undefined, onDone: () => void) {
  // A new entry has no id, so unsaved new ones share a single draft.
  const typedKey = `sundrel.typed.schedule:${entry?.id ?? ''}`;
  const typed = parseRecord(sessionStorage.getItem(typedKey) ?? '') as Filled | undefined;
  const shown = typed ?? entry;
  // Holds what no field keeps by itself: the kind and the two switches. The rest is read from the
  // inputs.
  const draft = { kind: shown?.kind ?? 'task', alarm: shown?.alarm ?? false, phone: shown?.phone ?? false };
  // Without an entry or a draft the set is empty, and a summary words no days as every day.
  const days = new Set(shown?.days);
  const text = textArea(t('sched.text'), '', 3);
  text.input.value = shown?.text ?? '';
  const time = textField(t('sched.time'));
  Object.assign(time.input, { type: 'time', value: shown?.time ?? '09:00' });
  const agent = select(
    t('sched.agent'),
    chatAgents().map((id) => [id, agentLabel(id)]),
    shown?.agent,
  );
  // The open project is proposed for a blank new form alone; an entry stored without a project
  // keeps that choice.
  const project = select(
    t('sched.project'),
    [['', t('sched.noProject')], ...projects.map((each) => [each.path, projectTitle(each)] as const)],
    shown ? shown.project : openProject(),
  );
  const flagRow = (flag: 'alarm' | 'phone') =>
    makeSetRow(
      t(`sched.${flag}`),
      undefined,
      makeSwitch(draft[flag], (on) => Object.assign(draft, { [flag]: on })),
    );
  const whoRow = makeSetRow(t('sched.who'), undefined, agent.field, project.field);
  const phoneRow = flagRow('phone');
  const alarmRow = flagRow('alarm');

  function setKind(kind: ScheduleEntry['kind']): void {
    draft.kind = kind;
    const isTask = kind === 'task';
    text.input.placeholder = t(isTask ? 'sched.textPh' : 'sched.remindPh');
    [whoRow.hidden, phoneRow.hidden, alarmRow.hidden] = [!isTask, !isTask, isTask];
  }

  // A switch whose row is hidden counts as off: a task turned into a reminder loses `phone`. The
  // draft still has it, so turning back before Save restores it.
  function read(): Filled {
    const isTask = draft.kind === 'task';
    return {
      kind: draft.kind,
      text: text.input.value,
      time: time.input.value,
      days: [...days].sort((a, b) => a - b),
      agent: agent.input.value,
      project: project.input.value,
      alarm: !isTask && draft.alarm,
      phone: isTask && draft.phone,
    };
  }

  // A click on Save or Cancel reaches the form after the button's own handler. By then the page
  // has taken the form out, and without this test the draft just removed would be written again.
  function keepTyped(): void {
    if (form.isConnected) sessionStorage.setItem(typedKey, JSON.stringify(read()));
  }

  function end(): void {
    sessionStorage.removeItem(typedKey);
    onDone();
  }

  // Blank text or an unreadable time leaves the form open. Trimming happens here and not in
  // `read`, so the draft keeps the text as typed.
  function save(): void {
    const filled = { ...read(), text: text.input.value.trim() };
    if (!filled.text || scheduleMinutes(filled.time) < 0) return void text.input.focus();
    store(entry?.id, filled);
    end();
  }

  const kinds = [
    { value: 'task', name: t('sched.kindTask') },
    { value: 'remind', name: t('sched.kindRemind') },
  ] as const;
  const form = setCard(
    el('div', 'set-row sched-text', buildLookPick(kinds, draft.kind, setKind), text.field),
    makeSetRow(t('sched.when'), t('sched.daysHint'), time.field, dayButtons(days)),
    whoRow,
    phoneRow,
    alarmRow,
    el(
      'div',
      'set-row',
      button('btn small primary', save, t('common.save')),
      button('btn small', end, t('common.cancel')),
    ),
  );
  form.classList.add('sched-form');
  // Day buttons send no input event, hence the click as well.
  for (const change of ['input', 'click']) form.addEventListener(change, keepTyped);
  setKind(draft.kind);
  return { form, focus: () => text.input.focus() };
}

/** An entry that was deleted while its form was open comes back as a new one. */
function store(id: string | undefined, filled: Filled): void {
  // Loaded at saving, not at opening: a run in the meantime may have changed the entry.
  const list = scheduleLoad();
  const entry: ScheduleEntry = list.find((each) => each.id === id) ?? { id: freshId(), on: true, ...filled };
  if (!list.includes(entry)) list.push(entry);
  // The chat stays with its agent and its project.
  if (entry.agent !== filled.agent || entry.project !== filled.project) entry.chatId = undefined;
  // These words were in no reminder yet.
  if (entry.text !== filled.text) entry.isUnread = undefined;
  // Must come before the assignment below overwrites the time and the stamp touches `lastDay`.
  // With the time unchanged, today's run still counts and no message follows; 09:00 newly set at
  // 10:00 counts as unrun, so the person hears that it is over for today.
  const lastDay = entry.time === filled.time ? entry.lastDay : undefined;
  const now = new Date();
  scheduleStamp(Object.assign(entry, filled), now);
  scheduleSave(list);
  // Whoever tries it out with the minute that it is would wait in vain.
  if (scheduleDue({ ...entry, lastDay }, now))
    flashStatus(t('sched.isOver', { time: timeOfDay(entry.time) }));
}

function dayButtons(days: Set<number>): HTMLElement {
  const row = el('div', 'pick');
  row.setAttribute('role', 'group');
  for (const day of SCHEDULE_WEEK) {
    const paint = () => made.setAttribute('aria-pressed', String(days.has(day)));
    const toggle = () => {
      // `delete` returns false for a day that was not in the set, so one line does both
      // directions.
      if (!days.delete(day)) days.add(day);
      paint();
    };
    const made = button('', toggle, scheduleDayName(day));
    paint();
    row.append(made);
  }
  return row;
}

/** A choice that is no longer offered leaves the first one chosen. */
function select(name: string, choices: readonly (readonly [value: string, label: string])[], chosen = '') {
  const input = el(
    'select',
    '',
    ...choices.map(([value, label]) => Object.assign(el('option', '', label), { value })),
  );
  input.setAttribute('aria-label', name);
  // Assigning a value that no option has would leave the select with nothing chosen.
  if (choices.some(([value]) => value === chosen)) input.value = chosen;
  return { field: el('label', 'field small select', input), input };
}
