import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { pressedAt } from '../base/popup.ts';
import { sundrel } from '../base/sundrel.ts';
import { hasQueue } from '../state/agents.ts';
import { calls } from '../state/calls/index.ts';
import { cInst, xInst } from '../state/windows.ts';
import { openWindowsOf } from '../windows/lookups.ts';
import {
  accessLevelName,
  accessLevelsList,
  defaultLevel,
  levelFromSaved,
  safestLevel,
} from './access-list.ts';
import { buildAccessSection, buildPermSection, type LevelHolder, levelIcon } from './access-sections.ts';
import { claudeCfg, codexCfg, saveCodexCfg, setModePersist } from './defaults.ts';
import { menuNote, separator } from './menu-rows.ts';
import { repaintModelChip } from './model-menu.ts';
import { getPerm, loadPermCache } from './perm-mode.ts';
import { closePopover, togglePopover } from './popover.ts';
import { getAgentLevel, setAgentLevel } from './provider-settings.ts';

const FULL = 'full';

const claudeLevel = (id: string): string => levelFromSaved(cInst(id).cfg?.mode);
const codexLevel = (id: string): string => levelFromSaved(xInst(id).cfg?.sandbox);

function setClaudeLevel(id: string, level: string): void {
  const { cfg } = cInst(id);
  if (cfg) cfg.mode = level;
  claudeCfg.mode = level;
  setModePersist(level);
}

/** Full access is the main process's to grant: it asks the person. */
async function setCodexLevel(id: string, level: string): Promise<void> {
  if (level === FULL) {
    const answer = await askCeiling('danger-full-access');
    if (!answer?.ok || answer.value !== 'danger-full-access') return;
  } else if (!openWindowsOf('codex').some(({ dataset }) => isOtherFull(dataset.instanceId ?? '', id))) {
    void askCeiling('sandboxed');
  }
  storeCodexLevel(id, level);
}

const isOtherFull = (other: string, id: string): boolean => other !== id && codexLevel(other) === FULL;

const askCeiling = (value: string) =>
  sundrel()
    .cxsandboxSet({ agent: 'codex', value })
    .catch(() => undefined);

function storeCodexLevel(id: string, level: string): void {
  const { cfg } = xInst(id);
  if (cfg) cfg.sandbox = level;
  codexCfg.sandbox = level;
  saveCodexCfg();
}

/** A level remembered from an earlier run never claims more than the main process grants. */
async function checkCeiling(id: string): Promise<void> {
  const answer = await sundrel()
    .cxsandboxGet('codex')
    .catch(() => undefined);
  if (answer?.ok && answer.value !== 'danger-full-access' && codexLevel(id) === FULL)
    storeCodexLevel(id, defaultLevel());
}

/** The chip that names what the window's agent may touch. `prepare` runs before its popover opens. */
function accessChip(col: HTMLElement, holder: LevelHolder, prepare?: () => unknown) {
  const { agent = '' } = col.dataset;
  const isCodex = agent === 'codex';
  const name = () => accessLevelName(holder.get());
  const chip = el('button', 'cur-access');
  let isOffered = hasQueue(agent);
  let began = holder.get();
  const paint = () => {
    // A running answer keeps the level it began with.
    if (!col.classList.contains('is-busy')) began = holder.get();
    const isLater = holder.get() !== began;
    const mode = holder.get() === safestLevel() ? 'ask' : getPerm(agent);
    // The usual level needs no words beside the mode: its icon stands there.
    const level = isLater ? t('composer.levelNext', { level: name() }) : name();
    const names = [
      mode !== 'ask' && t(`perm.${mode}.name`),
      (isLater || mode === 'ask' || holder.get() !== defaultLevel()) && level,
    ];
    const words = names.filter(Boolean).join(' · ');
    chip.replaceChildren(levelIcon(holder.get()), el('span', 'cut', words));
    // A narrow window shows the icon alone.
    chip.title = `${t('composer.accessTitle')}: ${words}`;
    chip.classList.toggle('is-alone', mode === 'auto');
    chip.hidden = !isOffered || !name();
  };
  const draw = () => {
    const box = el('div', isCodex ? 'planpop access-pop planpop--codex' : 'planpop access-pop');
    if (isCodex) void checkCeiling(col.dataset.instanceId ?? '').then(paint);
    buildAccessSection(box, holder, closePopover, isCodex);
    box.append(separator());
    buildPermSection(box, agent, holder, closePopover);
    if (isCodex) box.append(menuNote(t('composer.codexNote')));
    return box;
  };
  const open = async (from: HTMLElement) => {
    const anchor = from.ownerDocument === chip.ownerDocument ? chip : from;
    if (prepare) await prepare();
    togglePopover(anchor, draw);
  };
  chip.addEventListener('click', () => open(pressedAt(chip)));
  col.querySelector('.composer-actions')?.append(chip);
  paint();
  new MutationObserver(paint).observe(col, { attributeFilter: ['class'] });
  void accessLevelsList().then(paint);
  const offer = (hasHands: boolean) => {
    isOffered = hasHands;
    paint();
  };
  return { words: () => chip.textContent, open, paint, offer };
}

/** A window of Claude or Codex has a level of its own. */
export function wireAccess(col: HTMLElement, agent: OutboxAgent) {
  const id = col.dataset.instanceId ?? '';
  const isCodex = agent === 'codex';
  const access = accessChip(col, {
    get: () => (isCodex ? codexLevel(id) : claudeLevel(id)),
    async set(level) {
      if (isCodex) await setCodexLevel(id, level);
      else setClaudeLevel(id, level);
      access.paint();
      // What waits in the queue was written under other rights: the queue has to know at once.
      void calls.outboxAttachChat(agent, id);
    },
  });
  return access;
}

const agentLevels = new Map<string, LevelHolder>();

/** All windows of any other agent share one level. The chip shows once it is known that the agent changes files. */
export function wireProviderAccess(col: HTMLElement, agent: string) {
  const holder = agentLevels.get(agent) ?? {
    get: () => getAgentLevel(agent),
    set(level: string) {
      setAgentLevel(agent, level);
      for (const { dataset } of openWindowsOf(agent)) repaintModelChip(dataset.instanceId ?? '');
    },
  };
  agentLevels.set(agent, holder);
  void loadPermCache([agent]);
  return accessChip(col, holder, () => loadPermCache([agent]));
}
