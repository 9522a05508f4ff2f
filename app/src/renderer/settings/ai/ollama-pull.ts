// The one download of a model. It outlives the settings window.
import type { PullEvent } from '../../../shared/channels/providers.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { getOllamaServer } from '../../state/ollama-server.ts';

/**
 * `end` is unset while the download runs; once set, it holds the outcome and the record takes no
 * more news.
 */
interface Pull {
  readonly id: string;
  readonly model: string;
  status: string;
  total: number;
  completed: number;
  end?: Extract<PullEvent, { type: 'done' }>;
}

let pull: Pull | undefined;
let repaint: ((hasNewModel: boolean) => void) | undefined;

/** Only the section that was built last is on the screen. */
export function watchPull(paint: (hasNewModel: boolean) => void): void {
  repaint = paint;
  paint(false);
}

function receive(news: PullEvent): void {
  // News of an earlier download, or news that comes after the end, is dropped.
  if (pull?.id !== news.id || pull.end) return;
  if (news.type === 'done') pull.end = news;
  else
    Object.assign(pull, {
      status: news.status || pull.status,
      total: news.total || 0,
      completed: news.completed || 0,
    });
  repaint?.(pull.end?.ok === true);
}

export function startPull(model: string): void {
  if (pull && !pull.end) return;
  // `pull` never returns to undefined, so the listener is added once, at the first download.
  // Adding it each time would handle every event repeatedly.
  if (!pull) sundrel().onOllamaPull(receive);
  pull = { id: `pull-${Date.now()}`, model, status: '', total: 0, completed: 0 };
  sundrel().ollamaPull(pull.id, model, getOllamaServer());
  repaint?.(false);
}

/**
 * This only sends the request; the view changes when the 'done' event arrives.
 */
export function stopPull(): void {
  if (pull) sundrel().ollamaPullStop(pull.id);
}

const megabytes = (bytes: number) => Math.round(bytes / 2 ** 20);

/** `percent` is that of the part being downloaded now, once the server has named its size. */
export function pullView(): { text: string; isActive?: true; hasFailed?: true; percent?: number } {
  if (!pull) return { text: '' };
  const { model, status, total, completed, end } = pull;
  if (end?.ok) return { text: t('ollama.done', { model }) };
  if (end?.canceled) return { text: t('ollama.canceled') };
  if (end) return { text: end.error || t('ollama.failed'), hasFailed: true };
  // A total of zero means the size is not known yet, and it must not reach the division below.
  if (!total)
    return {
      text: t('ollama.downloadingPrep', { model, status: status || t('ollama.preparing') }),
      isActive: true,
    };
  const text = t('ollama.downloading', { model, done: megabytes(completed), total: megabytes(total) });
  // 1,500,000 of 2,000,000 bytes gives 75; the cap holds the bar at 100 if the count runs past the
  // total.
  return { text, isActive: true, percent: Math.min(100, Math.round((completed / total) * 100)) };
}
