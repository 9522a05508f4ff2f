import { showAgentMenu } from './agent-menu.ts';
import { closeOnPress } from './close-window.ts';
import { WINDOW_DRAG_TYPE } from './drop.ts';
import { colOfInstance, focusInput, groupOf } from './lookups.ts';
import { focusActiveTab, setActiveTab } from './tabs.ts';

/** What the mouse and the keyboard do on the tabs of every screen. */
export function wireTabs(area: HTMLElement): void {
  let hasShown = false;
  area.addEventListener('click', (event) => {
    const target = event.target as Element;
    const add = target.closest<HTMLElement>('.g-add');
    const pill = target.closest<HTMLElement>('.tab');
    if (add) showAgentMenu(add, groupOf(add));
    else if (pill && target.closest('.t-x') && !isNameBeyond(pill)) {
      // A row that moves may bring a tab's cross under the pointer. The rest of a double click isn't meant for one that
      // was only shown, or whose agent is at work; idle ones may be closed that fast.
      if (event.detail > 1 && (hasShown || pill.classList.contains('busy'))) return;
      hasShown = false;
      void closeOnPress(colOfInstance(pill.dataset.instanceId));
    } else if (pill) {
      hasShown = true;
      show(pill);
      focusInput(colOfInstance(pill.dataset.instanceId));
    }
  });
  // A mouse's wheel turns up and down alone.
  const onWheel = ({ target, deltaX, deltaY }: WheelEvent) => {
    if (deltaX === 0) (target as Element).closest('.tabs')?.scrollBy({ left: deltaY });
  };
  area.addEventListener('wheel', onWheel, { passive: true });
  area.addEventListener('keydown', (event) => {
    const pill = (event.target as Element).closest<HTMLElement>('.tab');
    if (!pill || !(event.key in REACH)) return;
    event.preventDefault();
    const reached = REACH[event.key]?.(pill) as HTMLElement | null;
    if (!reached) return;
    show(reached);
    focusActiveTab(groupOf(reached));
  });
  area.addEventListener('dragstart', ({ target, dataTransfer }) => {
    const pill = target instanceof HTMLElement ? target.closest<HTMLElement>('.tab') : null;
    if (!pill || !dataTransfer) return;
    dataTransfer.setData(WINDOW_DRAG_TYPE, pill.dataset.instanceId ?? '');
    dataTransfer.effectAllowed = 'move';
  });
}

/** Of a tab that lies beyond the bar's edge only the cross may be left to press: whoever does wants to see the tab. */
function isNameBeyond(pill: HTMLElement): boolean {
  const [name, row] = [pill.querySelector('.t-title'), pill.parentElement];
  return !!name && !!row && name.getBoundingClientRect().left < row.getBoundingClientRect().left;
}

const REACH: Readonly<Record<string, (pill: HTMLElement) => Element | null>> = {
  Enter: (pill) => pill,
  ' ': (pill) => pill,
  ArrowRight: (pill) => pill.nextElementSibling,
  ArrowLeft: (pill) => pill.previousElementSibling,
};

const show = (pill: HTMLElement): void => setActiveTab(groupOf(pill), pill.dataset.instanceId ?? '');
