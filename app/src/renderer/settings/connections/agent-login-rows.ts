/*
 * Builds the sign-in rows of two agents, where one button installs, signs in or signs out
 * according to the status drawn last. A single load asks for the status once and hands each row
 * its part through draw. The refresher, the login flows and the buttons all come back to that
 * load, so the rows change together. Claude also gets a second row that signs out and in again
 * through a login flow of its own.
 */
import { AGENT_NAMES } from '../../../shared/agent-names.ts';
import type { LoginStatus } from '../../../shared/channels/connections.ts';
import { confirmDialog } from '../../base/dialog.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, messageLine, setSub, workButton } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { addConnRefresher, connRow, connStatusOnce, errorOf, refreshConnections } from './conn-kit.ts';
import { copyLine, createLoginFlow } from './login-flow.ts';

type Agent = 'claude' | 'codex';

/** Claude's and Codex's rows, kept up to date while `overlay` is in the page. They change in place, so that a pasted code and the focus stay. */
export function buildAgentLoginRows(overlay: HTMLElement): HTMLElement[] {
  const rows = [loginRow('claude', load), loginRow('codex', load)];
  let asked = 0;
  async function load(): Promise<void> {
    asked += 1;
    // Only the newest request may draw. If load runs twice and the first answer arrives last, it
    // finds mine at 1 and asked at 2 and is dropped, so an old status cannot cover a newer one.
    const mine = asked;
    const status = await connStatusOnce();
    if (mine === asked) for (const { agent, draw } of rows) draw(status?.[agent]);
  }
  addConnRefresher(load, overlay);
  void load();
  return rows.map(({ group }) => group);
}

function loginRow(agent: Agent, load: () => Promise<void>) {
  const name = AGENT_NAMES[agent] ?? agent;
  const about = t(`appset.conn.${agent}Sub`);
  const { row, message, show } = connRow(agent, name, `${t('settings.checking')}\n${about}`);
  const flow = createLoginFlow(agent, message, load);
  const action = workButton(t('appset.conn.signin'), act);
  const byHand = el('div', 'set-slot');
  const hint = agent === 'claude' ? reloginHint(load) : undefined;
  row.append(action, message.line, flow.floor, byHand);
  // The hint's flow never takes over, so a Claude login that began there and outlived the closed
  // settings goes on in this row.
  flow.takeOver();
  let status: LoginStatus | undefined;

  // Without a status the row reads as off and offers to sign in, while flow.follow leaves a
  // running login alone.
  function draw(next?: LoginStatus): void {
    status = next;
    const isMissing = status?.notInstalled;
    const state = isMissing ? t('conn.notInstalled', { name }) : (status?.detail ?? t('conn.noStatus'));
    show(status?.ok && !isMissing ? 'on' : 'off', `${state}\n${about}`);
    action.textContent = t(`appset.conn.${isMissing ? 'install' : status?.ok ? 'disconnect' : 'signin'}`);
    if (!isMissing && byHand.hasChildNodes()) {
      // Removing the focused button would lose the focus, so it moves to the action first.
      if (byHand.contains(document.activeElement)) action.focus();
      byHand.replaceChildren();
      message.say();
    }
    flow.follow(status);
    if (!hint) return;
    // An ok status makes follow end a running login, so the hint's flow hears nothing while
    // canRenew is set. The row is hidden after that call, because follow may change isRunning; a
    // login still running here keeps its row in sight even when canRenew is gone.
    if (!status?.canRenew) hint.flow.follow(status);
    hint.row.hidden = !status?.canRenew && !hint.flow.isRunning();
  }

  // The order matters: a line to run by hand goes before the automatic install, and both go before
  // signing in. If load brings no status either, the click signs in.
  async function act(): Promise<unknown> {
    if (!status) await load();
    if (status?.installLine) return showInstallLine(status.installLine);
    if (status?.notInstalled) return install();
    if (!status?.ok) return flow.signIn();
    const question = {
      title: t('appset.conn.logoutConfirm'),
      yes: t('appset.conn.disconnect'),
      trigger: action,
    };
    // The account's chats leave the lists with it.
    if (agent === 'codex') await flow.signOut(t('conn.codexDisconnected'));
    else if (await confirmDialog(question)) await flow.signOut();
  }

  function showInstallLine(line: string): void {
    // The refresh is awaited so that this row's load, which is among the refreshers, can redraw
    // status before it is read.
    const check = async () => {
      await refreshConnections();
      if (status?.notInstalled) message.fail(t('conn.stillMissing', { name }));
      else action.focus();
    };
    message.say(t('conn.installByHand'));
    byHand.replaceChildren(
      copyLine(el('code', 'conn-line', line), line, workButton(t('conn.checkAgain'), check)),
    );
  }

  async function install(): Promise<void> {
    action.textContent = t('appset.conn.installing');
    message.say(t('conn.installingWait', { name }));
    const answer = await answerOf(() => sundrel().installEngine(agent));
    message.fail(answer?.ok ? '' : t('appset.conn.installFailed', { name, error: errorOf(answer) }));
    if (answer?.ok) flashStatus(t('appset.conn.installed', { name }));
    await load();
  }

  if (hint) hint.row.hidden = true;
  return { agent, draw, group: el('div', 'set-slot', row, hint?.row ?? '') };
}

function reloginHint(reload?: () => unknown) {
  const message = messageLine();
  // This flow gets no reload, so the signed-out state in between asks for no redraw. The button
  // reloads once, after signIn.
  const flow = createLoginFlow('claude', message);
  const renew = workButton(t('conn.reloginBtn'), async () => {
    if (!(await flow.signOut())) return;
    await flow.signIn();
    await reload?.();
  });
  const text = el('div', 'set-info', setSub(t('conn.reloginHint')));
  return { flow, row: el('div', 'set-row relogin-hint', text, renew, message.line, flow.floor) };
}

/** Signs Claude out and in again, for a login that is stale or knows no account. */
export const buildClaudeReloginHint = (): HTMLElement => reloginHint().row;
