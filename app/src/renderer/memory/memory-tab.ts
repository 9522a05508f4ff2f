// What the agents remember of the person: one switch, and the facts, each of which can be taken back.
import './memory.css';
import type { MemoryFact } from '../../shared/channels/memory.ts';
import { button, firstPress, iconButton } from '../base/buttons.ts';
import { memoryWhenLabel } from '../base/dates.ts';
import { confirmDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { drawLongList } from '../base/long-list.ts';
import {
  answerOf,
  makeSetRow,
  messageLine,
  setCard,
  setHint,
  setSection,
  setSub,
  setTitle,
} from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { ensureAgents } from '../brain/brain-catalog.ts';

const line = (key: string) => el('div', 'set-row', setSub(t(key)));

/**
 * Returns the tab at once with a loading line, and `load` fills it in later. The inner functions
 * share these elements, and each reload redraws their contents in place.
 */
export function buildMemorySection(): HTMLElement {
  const state = setSub();
  const switchPlace = el('div', 'set-slot');
  const title = setTitle(t('memory.listTitle'));
  const list = setCard(line('common.loading'));
  const message = messageLine();
  const clear = button('btn small', () => void clearAll(), t('memory.clearBtn'));
  // Stays off until `load` has found at least one fact.
  clear.disabled = true;

  // Runs one change and tells whether it was saved. An empty answer from `answerOf` counts as a
  // failure and shows the message; a success clears the message of an earlier failure.
  async function change(call: () => Promise<unknown>): Promise<boolean> {
    const isSaved = Boolean(await answerOf(call));
    message.fail(isSaved ? '' : t('memory.saveFailed'));
    return isSaved;
  }

  async function clearAll(): Promise<void> {
    const question = { title: t('memory.clearConfirm'), yes: t('memory.clearBtn'), trigger: clear };
    if (!(await confirmDialog(question))) return;
    // The list is read again even if this fails, so that it shows what is really stored.
    await change(() => sundrel().memoryClear());
    await reloadAndFocus(0);
  }

  /** What was pressed is gone by then: the keyboard goes on from the fact that took its place. */
  async function reloadAndFocus(place: number): Promise<void> {
    await load();
    const crosses = [...list.querySelectorAll('button')];
    // With three facts, forgetting the one at place 1 focuses the cross now at place 1. Forgetting
    // the last, at place 2, falls back to the last one left, and an empty list to the switch.
    (crosses[place] ?? crosses.at(-1) ?? switchPlace.querySelector('input'))?.focus();
  }

  function factRow({ id, text, ts }: MemoryFact, who: string, place: number): HTMLElement {
    const forget = async () => {
      // Blocks a second call for the same fact. The button need not be enabled again, because the
      // reload replaces the row, after a failure too.
      cross.disabled = true;
      await change(() => sundrel().memoryForget(id));
      await reloadAndFocus(place);
    };
    // The next fact moves up under the pointer, and the second click of a double click would
    // forget that one as well.
    const cross = iconButton('close', t('memory.forgetAria'), firstPress(forget));
    // A fact without an agent has an empty `who`, and then only its time is shown.
    const source = who && ` ${t('memory.fromSuffix', { who })}`;
    const row = makeSetRow(text, memoryWhenLabel(ts) + source, cross);
    row.classList.add('memory-fact');
    return row;
  }

  function drawSwitch(isOn: boolean): void {
    const tell = (on: boolean) => state.replaceChildren(t(on ? 'memory.toggleSubOn' : 'memory.toggleSub'));
    // The text changes before the answer comes. If the change fails, both the box and the text go
    // back, so they agree with each other and with the store.
    const control = makeSwitch(isOn, async (on) => {
      tell(on);
      if (await change(() => sundrel().memorySetEnabled(on))) return;
      // The agents go on as before.
      box.checked = !on;
      tell(!on);
    });
    const box = control.querySelector('input') as HTMLInputElement;
    box.setAttribute('aria-label', t('memory.toggleName'));
    switchPlace.replaceChildren(control);
    tell(isOn);
  }

  async function load(): Promise<void> {
    // Both are asked for at once, as the rows need the agents' names along with the facts.
    const [memory, agents] = await Promise.all([answerOf(() => sundrel().memoryList()), ensureAgents()]);
    // Only the list is replaced. After a failed first load there is no switch and the clear button
    // stays off; after a later one they stay as they were.
    if (!memory) return list.replaceChildren(line('memory.loadFailed'));
    const { enabled, facts } = memory;
    // An agent that is not in the catalog is shown by its id.
    const nameOf = (agent: string) => agents.find(({ id }) => id === agent)?.name ?? agent;
    drawSwitch(enabled);
    title.textContent = t('memory.listTitle') + (facts.length > 0 ? ` · ${facts.length}` : '');
    clear.disabled = facts.length === 0;
    const after = facts.length > 0 ? [] : [line('memory.empty')];
    // `entries` pairs each fact with its place in the list, which its row later gives to
    // `reloadAndFocus`.
    drawLongList(
      list,
      [...facts.entries()],
      ([at, fact]) => factRow(fact, nameOf(fact.sourceAgent), at),
      after,
    );
  }

  void load();
  return el(
    'div',
    'set-slot',
    setHint(t('memory.hint')),
    setSection(t('memory.toggleTitle'), setCard(makeSetRow(t('memory.toggleName'), state, switchPlace))),
    message.line,
    el('div', 'memory-head', title, clear),
    list,
  );
}
