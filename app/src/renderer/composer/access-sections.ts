import type { AccessLevel, PermMode } from '../../shared/channels/access.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { accessLevelsList, defaultLevel, knownLevels, safestLevel } from './access-list.ts';
import { choiceRow, menuNote, menuTitle } from './menu-rows.ts';
import { getPerm, requestPermChange } from './perm-mode.ts';

const ACCESS_IC: Readonly<Record<string, string>> = { plan: 'search', folder: 'folder', full: 'home' };

export const levelIcon = (id: string): SVGSVGElement => icon(ACCESS_IC[id] ?? 'folder');

const MODES: readonly PermMode[] = ['ask', 'edits', 'auto'];

/** The level from which an agent was taken to reading only. */
const levelBeforeRead = new Map<string, string>();

/** Which files the agent of this window may touch. The strictest level stands in the other section. */
export function buildAccessSection(
  box: HTMLElement,
  getCurrent: () => string,
  onPick: (id: string) => void,
  closePop: () => void,
  isCodex = false,
): void {
  const list = el('div', 'acc-list');
  box.append(menuTitle(t('composer.section.access')), list);
  const fill = (levels: readonly AccessLevel[] | null) => {
    const current = getCurrent();
    const pick = (id: string) => () => {
      if (id !== current) onPick(id);
      closePop();
    };
    const rows = (levels ?? [])
      .filter(({ id }) => id !== safestLevel(levels))
      .map(({ id, nameKey, subKey, subKeyCodex }) => {
        const text = { name: t(nameKey), sub: t((isCodex && subKeyCodex) || subKey) };
        return choiceRow(text, id === current, pick(id), levelIcon(id));
      });
    list.replaceChildren(...(levels ? rows : [menuNote(t('access.unavailable'))]));
  };
  const known = knownLevels();
  if (known) fill(known);
  else void accessLevelsList().then((levels) => list.isConnected && fill(levels));
}

/** When the agent asks: one scale, from only reading to working by itself. */
export function buildPermSection(
  box: HTMLElement,
  agent: string,
  getLevel: () => string,
  setLevel: (id: string) => void,
  closePop: () => void,
): void {
  const isReadOnly = getLevel() === safestLevel();
  const current = isReadOnly ? 'read' : getPerm(agent);
  const pick = (mode: 'read' | PermMode) => () => {
    closePop();
    if (mode === current) return;
    if (mode === 'read') {
      levelBeforeRead.set(agent, getLevel());
      setLevel(safestLevel());
      return;
    }
    if (isReadOnly) setLevel(levelBeforeRead.get(agent) ?? defaultLevel());
    void requestPermChange(agent, mode);
  };
  box.append(menuTitle(t('perm.settings.title')));
  for (const mode of ['read', ...MODES] as const) {
    const text = { name: t(`perm.${mode}.name`), sub: t(`perm.${mode}.sub`) };
    const row = choiceRow(text, mode === current, pick(mode));
    row.classList.add('perm-row');
    box.append(row);
  }
}
