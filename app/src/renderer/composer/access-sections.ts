import type { AccessLevel, PermMode } from '../../shared/channels/access.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { accessLevelsList, defaultLevel, knownLevels, safestLevel } from './access-list.ts';
import { choiceRow, menuNote, menuTitle } from './menu-rows.ts';
import { getPerm, requestPermChange } from './perm-mode.ts';

const ACCESS_IC: Readonly<Record<string, string>> = { plan: 'search', folder: 'folder', full: 'home' };

export const levelIcon = (id: string): SVGSVGElement => icon(ACCESS_IC[id] ?? 'folder');

const MODES: readonly PermMode[] = ['ask', 'edits', 'auto'];

/** Whoever has a level: a window of Claude or Codex, or all windows of another agent together. */
export interface LevelHolder {
  get(): string;
  set(id: string): void;
  /** The level from which it was taken to reading only. */
  beforeRead?: string;
}

/** Which files the agent of this window may touch. The strictest level stands in the other section. */
export function buildAccessSection(
  box: HTMLElement,
  holder: LevelHolder,
  closePop: () => void,
  isCodex = false,
): void {
  const list = el('div', 'acc-list');
  box.append(menuTitle(t('composer.section.access')), list);
  const fill = (levels: readonly AccessLevel[] | null) => {
    const current = holder.get();
    const pick = (id: string) => () => {
      if (id !== current) holder.set(id);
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
  holder: LevelHolder,
  closePop: () => void,
): void {
  const isReadOnly = holder.get() === safestLevel();
  const current = isReadOnly ? 'read' : getPerm(agent);
  const pick = (mode: 'read' | PermMode) => () => {
    closePop();
    if (mode === current) return;
    if (mode === 'read') {
      holder.beforeRead = holder.get();
      holder.set(safestLevel());
      return;
    }
    if (isReadOnly) holder.set(holder.beforeRead ?? defaultLevel());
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
