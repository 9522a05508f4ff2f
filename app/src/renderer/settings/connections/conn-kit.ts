// What all cards of connections share.
import '../../look/studio-kit.css';
import './connections.css';
import type { LoginStatus } from '../../../shared/channels/connections.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, makeSettingRow, messageLine, setSub } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';

const refreshers = new Map<() => unknown, Element>();
let isListening = false;

/** Runs `refresh` at every change of the connections, for as long as `anchor` is in the page. */
export function addConnRefresher(refresh: () => unknown, anchor: Element): void {
  refreshers.set(refresh, anchor);
  if (isListening) return;
  isListening = true;
  sundrel().onConnectionsChanged(() => void refreshConnections());
}

/** One agent's program or login may serve other rows, too. */
export async function refreshConnections(): Promise<void> {
  for (const [run, where] of refreshers) if (!where.isConnected) refreshers.delete(run);
  await Promise.all([...refreshers.keys()].map((run) => run()));
}

let asking: ReturnType<typeof askStatus> | undefined;
const askStatus = () => answerOf(() => sundrel().connectionsStatus());

/** Each question starts a program, so those who ask in one go share the answer. Nothing when it fails. */
export function connStatusOnce(): ReturnType<typeof askStatus> {
  if (!asking) {
    queueMicrotask(() => {
      asking = undefined;
    });
  }
  asking ??= askStatus();
  return asking;
}

export const connAccountLabel = (status?: LoginStatus): string =>
  status?.email ?? status?.detail.split(' · ')[1] ?? '';

/** Puts the agent's mark before its name, if the page has one. */
export function addAgentLogo(name: HTMLElement, agent: string): void {
  if (!document.querySelector(`symbol[id="${agent}"]`)) return;
  name.dataset.agent = agent;
  name.prepend(icon(agent, 'mark-agent'));
}

/** A row with a dot, a name, a line of state, and a line for what went wrong. */
export function connRow(id: string, title: string, state: string) {
  const { row, info, name } = makeSettingRow(title);
  const dot = el('i', 'status');
  const sub = setSub(state);
  const message = messageLine();
  addAgentLogo(name, id);
  info.append(sub);
  row.prepend(dot);
  row.dataset.conn = id;
  row.role = 'group';
  row.ariaLabel = title;
  const show = (look: 'on' | 'off' | 'bad', text: string) => {
    dot.className = `status ${look}`;
    sub.textContent = text;
  };
  return { row, name, message, show };
}

/** The shell opens it in the person's browser. */
export const outsideLink = (className: string, text: string, href: string): HTMLAnchorElement =>
  Object.assign(el('a', className, text), { href, target: '_blank', rel: 'noreferrer' });

export const errorOf = (answer?: { readonly ok: boolean; readonly error?: string }): string =>
  answer?.error || t('common.error');
