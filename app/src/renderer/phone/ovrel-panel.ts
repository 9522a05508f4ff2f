// The desktop's half of the remote: its switch, the paired phones, the pairing code. The registry owns all of it.
import type { DeviceSummary, RemoteChange, RemoteRefusal } from '../../shared/channels/phone.ts';
import { memoryWhenLabel } from '../base/dates.ts';
import { confirmDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t, tp } from '../base/i18n.ts';
import {
  answerOf,
  makeSetRow,
  messageLine,
  setCard,
  setHint,
  setSection,
  setSub,
  workButton,
} from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { pairingCodeBox } from './pairing-code.ts';
import './phone.css';

/**
 * Several reasons share one text. A reason that has no entry here gets the general text in
 * failText, which is handed the reason itself to show.
 */
const FAILURES = new Map([
  ['remote-not-ready', 'ovrel.err.notReady'],
  ['store-write-failed', 'ovrel.err.disk'],
  ['unknown-device', 'ovrel.err.noDevice'],
  ['untrusted-window', 'ovrel.err.call'],
  ['call-failed', 'ovrel.err.call'],
  ['bad-switches', 'ovrel.err.call'],
  ['pairing-code-failed', 'ovrel.err.code'],
]);

/**
 * Takes undefined as well: the reason is then empty, no entry matches, and the general text is
 * used.
 */
function failText(refusal: RemoteRefusal | undefined): string {
  const reason = refusal?.reason ?? '';
  return t(FAILURES.get(reason) ?? 'ovrel.err.other', { reason });
}

const phoneSubText = ({ locked, pinFails: n, createdAt }: DeviceSummary): string =>
  locked
    ? t('ovrel.lockedSub', { n, word: tp('ovrel.fail', n) })
    : t('ovrel.boundSub', { when: memoryWhenLabel(createdAt) });

/** Each block keeps itself up to date until its place is closed. */
export function buildOvrelBlock(onClose: (stop: () => void) => void): HTMLElement {
  // Starts as off only until the first load paints the registry's state.
  const toggle = makeSwitch(false, (on) => void setRemote(on));
  const input = toggle.querySelector('input') as HTMLInputElement;
  const switchSub = setSub();
  const list = setCard();
  const emptyNote = setSub();
  const { line: message } = messageLine();
  const code = pairingCodeBox();
  const codeButton = workButton(t('ovrel.showCode'), showCode);
  const root = el(
    'div',
    'ovrel',
    setSection(
      t('ovrel.title'),
      setHint(t('ovrel.hint')),
      setCard(makeSetRow(t('ovrel.switch'), switchSub, toggle)),
    ),
    setSection(t('ovrel.phones'), list, el('div', 'set-acts', codeButton), code.box, message),
  );
  list.classList.add('ovrel-phones');
  // Counts the calls of load, so that an answer overtaken by a newer call can be told apart and
  // dropped.
  let latestLoad = 0;
  // Length of the device list last painted, revoked entries included. It is undefined before the
  // first list, so phones that were already paired don't count as new.
  let paired: number | undefined;

  function say(text = '', kind: 'good' | 'warn' | 'bad' = 'good'): void {
    message.textContent = text;
    message.dataset.kind = kind;
  }

  /** Whether the change is in force. One that is not on disk is told as a warning: a restart undoes it. */
  function showResult(
    answer: RemoteChange | undefined,
    done: string,
    kind: 'good' | 'warn' = 'good',
  ): boolean {
    // The order matters: a refusal that still changed something has to be caught before the plain
    // failure. The trim is for an empty `done`, which setRemote passes when switching on; the
    // warning would otherwise begin with a space.
    if (answer?.ok) say(done, kind);
    else if (answer?.changed) say(`${done} ${t('ovrel.notSaved')}`.trim(), 'warn');
    else say(failText(answer), 'bad');
    return Boolean(answer?.ok || answer?.changed);
  }

  function paintSwitch(on: boolean): void {
    input.checked = on;
    switchSub.textContent = t(on ? 'ovrel.switchOn' : 'ovrel.switchOff');
    emptyNote.textContent = t(on ? 'ovrel.none' : 'ovrel.noneOff');
    root.classList.toggle('is-off', !on);
    // No phone can pair while the remote is off.
    codeButton.disabled = !on;
    if (!on) code.hide();
  }

  // Loads again after a refusal too, so the rows show what the registry holds. The message stays,
  // since load never touches it.
  async function act(call: () => Promise<RemoteChange>, done: string): Promise<void> {
    showResult(await answerOf(call), done);
    await load();
  }

  function phoneRow(phone: DeviceSummary): HTMLElement {
    const { deviceId, locked } = phone;
    const name = phone.label || t('ovrel.noName');
    const unlock = () => act(() => sundrel().ovrelUnlock(deviceId), t('ovrel.unlocked'));
    const revoke = async () => {
      const question = { title: name, text: t('ovrel.revokeConfirm'), yes: t('ovrel.revoke') };
      if (await confirmDialog(question)) await act(() => sundrel().ovrelRevoke(deviceId), t('ovrel.revoked'));
    };
    const buttons = [
      ...(locked ? [workButton(t('ovrel.unlock'), unlock)] : []),
      workButton(t('ovrel.revoke'), revoke, 'quiet danger'),
    ];
    const row = makeSetRow(name, phoneSubText(phone), ...buttons);
    row.prepend(el('i', locked ? 'status bad' : 'status on'));
    return row;
  }

  // With 2 entries painted before and 3 now, the code is hidden. On the first list the length is
  // compared with itself, so nothing happens. Revoked entries count here although they get no row.
  function paintPhones(devices: readonly DeviceSummary[]): void {
    // A new phone has spent the code.
    if (devices.length > (paired ?? devices.length)) code.hide();
    paired = devices.length;
    const rows = devices.filter(({ revokedAt }) => revokedAt === null).map(phoneRow);
    // The one emptyNote element is used again each time, so paintSwitch can set its text whether
    // or not it stands in the list.
    list.replaceChildren(...(rows.length > 0 ? rows : [el('div', 'set-row', emptyNote)]));
  }

  async function load(): Promise<void> {
    const own = ++latestLoad;
    const [devices, switches] = await Promise.all([
      answerOf(() => sundrel().ovrelDevices()),
      answerOf(() => sundrel().ovrelSwitches()),
    ]);
    // If a change event starts call 2 while call 1 still waits, call 1 finds 1 against 2 and
    // paints nothing, whichever answer comes first.
    if (own !== latestLoad) return;
    // The two answers stand apart: a failed device list shows its reason in place of the rows and
    // leaves `paired` alone, and the switch is still painted if its own answer is good.
    if (devices?.ok) {
      paintPhones(devices.devices);
      if (!devices.hasCode) code.expire();
    } else list.replaceChildren(el('div', 'set-row', setSub(failText(devices))));
    if (switches?.ok) paintSwitch(switches.switches.remoteEnabled);
  }

  async function showCode(): Promise<void> {
    say();
    const answer = await answerOf(() => sundrel().ovrelPairBegin());
    if (answer?.ok) {
      code.show(answer.code, answer.expiresAt);
      // What was asked before knows nothing of this code.
      return load();
    }
    code.hide();
    say(failText(answer), 'bad');
  }

  async function setRemote(on: boolean): Promise<void> {
    input.disabled = true;
    const answer = await answerOf(() => sundrel().ovrelSwitchesSet({ remoteEnabled: on }));
    input.disabled = false;
    // Disabling a focused input can drop the focus to the body. It is given back only then, so a
    // person who has moved on elsewhere keeps their place.
    if (document.activeElement === document.body) input.focus();
    // The click has already flipped the input. A change in force is painted at once, even if
    // unsaved; after a refusal load has to bring back the registry's real state.
    if (showResult(answer, on ? '' : t('ovrel.offMsg'), 'warn')) paintSwitch(on);
    else await load();
  }

  // Hiding the code also stops its countdown timer, which would otherwise go on ticking after the
  // place is closed.
  onClose(code.hide);
  onClose(sundrel().onOvrelChanged(() => void load()));
  void load();
  return root;
}
