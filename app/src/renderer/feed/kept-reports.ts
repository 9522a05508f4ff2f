// The report below an answer is drawn at the end of its turn, and nowhere saved. Who looks into another chat of the window
// finds it there again.

const KEPT_MAX = 50;

interface Kept {
  readonly report: HTMLElement;
  /** The workspace's own lines that say the same. */
  readonly told: readonly string[];
}

/** By the answer's id. */
const reports = new Map<string, Kept>();

export function keepReport(cid: string | undefined, kept: Kept): void {
  if (!cid) return;
  reports.delete(cid);
  reports.set(cid, kept);
  for (const oldest of reports.keys()) if (reports.size > KEPT_MAX) reports.delete(oldest);
}

/** To be called once the saved answer stands in its bubble. */
export function restoreReport(bubble: HTMLElement, answer: HTMLElement): void {
  const { report, told = [] } = reports.get(bubble.dataset.cid ?? '') ?? {};
  // It may still stand in another window.
  if (!report || report.isConnected) return;
  answer.after(report);
  for (const aside of bubble.querySelectorAll(':scope > .answer-aside'))
    if (told.includes(aside.textContent)) aside.classList.add('is-hidden');
}
