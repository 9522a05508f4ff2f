// What each engine's numbers mean for the ring of its window.
import { numberText } from '../../../shared/ui-lang.ts';
import { t, uiNumberLocale } from '../../base/i18n.ts';
import { claudeUsageForRing } from '../../limits/claude-limit-banner.ts';
import { updateCodexLimitBanner } from '../../limits/codex-limit-banner.ts';
import { buildClaudeUsagePanel, buildCodexUsagePanel } from '../../limits/usage-panel.ts';
import { rearmAutoCompact } from '../../send/auto-compact.ts';
import { isSendBusy } from '../../send/busy.ts';
import { compactClaude } from '../../send/compact-claude.ts';
import { runsOnCodex } from '../../state/agents.ts';
import { ctxRingBase, ctxRingUpdaters } from '../../state/ctx-rings.ts';
import { type ContextUsage, cInst, xInst } from '../../state/windows.ts';
import { modelsOf } from '../models.ts';
import { windowModelId } from '../window-model.ts';
import { canCompactChat, compactChatContext } from './compact-chat.ts';
import { updateClaudeRingUsage } from './ctx-estimate.ts';
import { knownCtxWindow, rememberCtxWindow, rememberThreadUsage, threadKeyOf } from './ctx-memory.ts';
import { type CtxRing, createCtxRing, shareOf } from './ctx-ring.ts';

/** The scale until a service has named the window of the chosen model. */
const AGENT_WINDOWS: Readonly<Record<string, number>> = {
  gpt: 1_050_000,
  deepseek: 1_000_000,
  gemini: 1_048_576,
  grok: 256_000,
};
/**
 * Used when no window was reported or remembered, the model has no row in the list and the agent
 * no entry above.
 */
const FALLBACK_WINDOW = 128_000;

/**
 * Keyed by instance id, so that a ring can be ended when only the id of its window is known.
 */
const rings = new Map<string, CtxRing>();

function place(col: HTMLElement, ring: CtxRing): CtxRing {
  col.querySelector('.composer-actions')?.append(ring.ring);
  rings.set(col.dataset.instanceId ?? '', ring);
  return ring;
}

/**
 * The ring is ended before its entry goes, since the map is how it is found. The base goes too: a
 * later window under the same id would otherwise start on this one's scale. An unknown id does
 * nothing.
 */
export function endCtxRing(instanceId: string): void {
  rings.get(instanceId)?.end();
  for (const map of [rings, ctxRingUpdaters, ctxRingBase]) map.delete(instanceId);
}

/**
 * The percentage is rounded for reading only: 496 of 1,000 gives 50, though the share is below
 * half. Decisions have to use shareOf itself.
 */
const figures = (used: number, win: number) => ({
  pct: Math.round(shareOf(used, win) * 100),
  used: Math.round(used).toLocaleString(uiNumberLocale()),
  win: Math.round(win).toLocaleString(uiNumberLocale()),
});

export function addClaudeRing(col: HTMLElement): void {
  const { instanceId = '' } = col.dataset;
  const inst = cInst(instanceId);
  // The tooltip closure reads this variable at each hover, so replacing the text in a report is
  // enough to update it.
  let line = t('ctx.ring.aria');
  const ring = place(
    col,
    createCtxRing({
      ariaLabel: line,
      hoverTip: () => line,
      onCompact: () => compactClaude(instanceId),
      limits: async () => buildClaudeUsagePanel(await claudeUsageForRing()),
    }),
  );
  inst.ringUpdate = (report) => {
    const { used, window, estimate } = updateClaudeRingUsage(instanceId, inst, report, modelsOf('claude'));
    const about = estimate ? t('ctx.claudeRing.approxWord') : '';
    // A cost of zero or none adds no words; 0.25 is written as $0.250.
    const cost = report.cost
      ? t('ctx.claudeRing.cost', { cost: `$${numberText(report.cost.toFixed(3))}` })
      : '';
    line =
      window > 0
        ? t('ctx.claudeRing.normal', { about, ...figures(used, window) }) + cost
        : t('ctx.ring.unknownWindow');
    ring.show(used, window, line);
  };
}

/** The ring of any agent but Claude. */
export function addCtxRing(col: HTMLElement): void {
  const { agent = '', instanceId = '' } = col.dataset;
  const inst = xInst(instanceId);
  let line = '';
  const invitation = () => (canCompactChat(agent) && !isSendBusy(col) ? t('ctx.ring.hintCompactChat') : '');
  const ring = place(
    col,
    createCtxRing({
      ariaLabel: t('ctx.ring.aria'),
      // The invitation stands only until the first report has set a line, and is worked out at
      // each hover because the window may have become busy.
      hoverTip: () => line || t('ctx.ring.aria') + invitation(),
      onCompact: () => compactChatContext(instanceId),
      canCompact: () => canCompactChat(agent),
      limits: async () =>
        runsOnCodex(agent) ? buildCodexUsagePanel(await updateCodexLimitBanner()) : undefined,
    }),
  );
  // A report is first put on the scale of its model, then kept as far as its kind allows, then
  // drawn. Live ticks are drawn and nothing more.
  ctxRingUpdaters.set(instanceId, (report) => {
    const { live, overflow } = report;
    const usage = onScale(agent, instanceId, report);
    // An overflow is drawn as a full ring, whatever count came with it.
    const used = overflow ? usage.window : usage.used;
    // The base is the last finished count, against which live ticks are scaled, so neither a tick
    // nor an overflow may replace it. An estimate may become the base but is not remembered for
    // the thread. The report's own flag decides that: a measured count is worth keeping even where
    // its window is assumed.
    if (!live && !overflow) {
      ctxRingBase.set(instanceId, usage);
      if (!report.estimate && used > 0) rememberThreadUsage(threadKeyOf(agent, inst.chat), usage);
    }
    // An overflow does pass here, so automatic compaction sees the full share. An instance with no
    // armed state yet counts as armed.
    if (!live) {
      inst.lastCtxFrac = shareOf(used, usage.window);
      inst.autoCompactArmed = rearmAutoCompact(inst.lastCtxFrac, inst.autoCompactArmed ?? true);
    }
    const state = t(usage.estimate ? 'ctx.ring.stateEstimate' : 'ctx.ring.stateFilled');
    line = overflow
      ? t('ctx.ring.overflow')
      : t('ctx.ring.fillLine', { state, ...figures(used, usage.window) });
    ring.show(used, usage.window, line);
  });
}

/** The scale follows the model, not the agent: no share is drawn on the scale of another model. */
function onScale(agent: string, instanceId: string, report: ContextUsage): ContextUsage {
  const isNative = runsOnCodex(agent);
  // A Codex report may name the model that really answered, and that one goes before the model
  // chosen in the window.
  const model = (isNative && report.model) || windowModelId(agent, instanceId);
  const row = isNative ? modelsOf('codex').find(({ id }) => id === model) : undefined;
  const percent = row && 'effectiveContextPercent' in row ? Number(row.effectiveContextPercent) : 100;
  const owner = isNative ? 'codex' : agent;
  // The row's size and percentage are part of the key, so a window remembered under other figures
  // is not found once the model list changes.
  const modelKey = row ? `${model}@${row.contextWindow}:${percent}` : model;
  if (!report.estimate) rememberCtxWindow(owner, report.window, modelKey);

  const used = Math.max(0, report.used || 0);
  const base = ctxRingBase.get(instanceId);
  // The base lends its window only within the same model: to a live tick always, to a finished
  // report only if both counts were measured and the new one is above zero. The estimate sent
  // after a change of model therefore cannot inherit the old scale.
  const baseCounts =
    base?.model === model && (report.live || (!report.estimate && used > 0 && !base.estimate));
  // The order is reported, then base or remembered, then assumed. A row of 400,000 tokens at 95
  // percent gives an assumed 380,000.
  const named = report.window || (baseCounts ? base.window : knownCtxWindow(owner, modelKey));
  const assumed = row ? Math.floor((row.contextWindow * percent) / 100) : AGENT_WINDOWS[agent];
  return {
    used,
    window: named || assumed || FALLBACK_WINDOW,
    model,
    estimate: Boolean(report.estimate) || !named,
  };
}
