import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls/index.ts';
import { cInst, xInst } from '../state/windows.ts';
import { openWindowsOf } from '../windows/lookups.ts';
import { accessLevelName, accessLevelsList, defaultLevel, levelFromSaved } from './access-list.ts';
import { buildAccessSection, buildPermSection, levelIcon } from './access-sections.ts';
import { claudeCfg, codexCfg, saveCodexCfg, setModePersist } from './defaults.ts';
import { menuNote, separator } from './menu-rows.ts';
import { closePopover, togglePopover } from './popover.ts';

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

/** The chip that names what the window's agent may touch, with its popover. */
export function wireAccess(col: HTMLElement, agent: OutboxAgent): { name(): string; open(): void } {
  const id = col.dataset.instanceId ?? '';
  const isCodex = agent === 'codex';
  const level = () => (isCodex ? codexLevel(id) : claudeLevel(id));
  const label = el('span', 'cut');
  const chip = el('button', 'cur-access', label);
  chip.title = t('composer.accessTitle');
  const paint = () => {
    label.textContent = accessLevelName(level());
    chip.replaceChildren(levelIcon(level()), label);
    chip.hidden = !label.textContent;
  };
  const setLevel = async (next: string) => {
    if (isCodex) await setCodexLevel(id, next);
    else setClaudeLevel(id, next);
    paint();
    // What waits in the queue was written under other rights: the queue has to know at once.
    void calls.outboxAttachChat?.(agent, id);
  };
  const draw = () => {
    const box = el('div', isCodex ? 'planpop planpop--codex' : 'planpop');
    const pick = (next: string) => void setLevel(next);
    if (isCodex) void checkCeiling(id).then(paint);
    buildAccessSection(box, level, pick, closePopover, isCodex);
    box.append(separator());
    buildPermSection(box, agent, level, pick, closePopover);
    if (isCodex) box.append(menuNote(t('composer.codexNote')));
    return box;
  };
  const open = () => togglePopover(chip, draw);
  chip.addEventListener('click', open);
  col.querySelector('.composer-actions')?.append(chip);
  paint();
  void accessLevelsList().then(paint);
  return { name: () => accessLevelName(level()), open };
}
