/*
 * Builds the general settings tab as cards of rows for the user name, language, switches, disk
 * space, version and introductions. Rows that depend on the system are returned at once in a
 * waiting state, and calls through `sundrel()` fill them in when answers arrive. `systemSwitchRow`
 * and `spaceRow` hold that flow for their kinds, so the rows built on them supply just the calls
 * and text keys. A missing answer is handled like one whose `ok` is false.
 */
import type { VersionAnswer } from '../../shared/channels/settings.ts';
import { fmtBytes } from '../../shared/utils-text.ts';
import { button } from '../base/buttons.ts';
import { confirmDialog } from '../base/dialog.ts';
import { createDropdown } from '../base/dropdown.ts';
import { el, icon } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t, uiLang } from '../base/i18n.ts';
import { menuRow } from '../base/menu-pop.ts';
import {
  answerOf,
  makeSetRow,
  messageLine,
  setCard,
  setSection,
  setSub,
  textField,
} from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { refreshAccountName } from '../frame/account-line.ts';
import { switchUiLang, UI_LANGS } from '../frame/switch-ui-lang.ts';
import { openUpdateCheck } from '../frame/update-window.ts';
import { enterSends, setEnterSends } from '../send/enter-sends.ts';
import { isNotifyDoneOn, setNotifyDone } from '../send/notify-done.ts';
import { calls } from '../state/calls/index.ts';
import type { SettingsPlace } from '../state/settings.ts';
import { setWelcomeUserName, USER_NAME_MAX, welcomeUserName } from '../state/user-name.ts';
import { namedRow } from './named-row.ts';

export function buildSettingsCommonTab(place: SettingsPlace): HTMLElement {
  const card = (key: string, ...rows: HTMLElement[]) => setSection(t(`appset.card.${key}`), setCard(...rows));
  return el(
    'div',
    'set-slot',
    card('profile', nameRow(), languageRow(place)),
    card(
      'app',
      autostartRow(),
      namedRow('enter', makeSwitch(enterSends(), setEnterSends)),
      namedRow('notify', makeSwitch(isNotifyDoneOn(), setNotifyDone)),
      computerRow(),
      cacheRow(),
      backupsRow(),
    ),
    card('updates', versionRow()),
    card(
      'intro',
      namedRow(
        'slides',
        opener('appset.slides.open', (trigger) => calls.openOnboarding({ trigger })),
      ),
      namedRow(
        'setup',
        opener('appset.setup.open', (trigger) => calls.openFirstSetup({ trigger })),
      ),
    ),
  );
}

function opener(key: string, open: (trigger: HTMLButtonElement) => unknown): HTMLButtonElement {
  // The handler reads `made` on a click, when the constant is already set, so the button can pass
  // itself on as the trigger.
  const made = button('btn small', () => void open(made), t(key));
  return made;
}

function nameRow(): HTMLElement {
  const { field, input } = textField(t('appset.name.title'), t('appset.name.ph'));
  Object.assign(input, { value: welcomeUserName(), maxLength: USER_NAME_MAX });
  input.addEventListener('input', () => {
    // There is no save step: each change is stored first, and the two places that are refreshed
    // follow it.
    setWelcomeUserName(input.value);
    calls.refreshWelcome();
    void refreshAccountName();
  });
  return namedRow('name', field);
}

function languageRow({ overlay, content, saveTyped }: SettingsPlace): HTMLElement {
  const option = (lang: (typeof UI_LANGS)[number]) => {
    // `saveTyped` gives undefined when nothing was pending, true when all was stored and false
    // when something was refused. Only false stops the switch, so the comparison must not become a
    // plain truth test.
    const choose = async () => {
      list.close();
      // The page is loaded anew, and a typed key would be gone.
      if ((await saveTyped()) !== false) await switchUiLang(lang, true);
    };
    return menuRow(null, t(`settings.lang.${lang}`), choose, { checked: lang === uiLang() });
  };
  const list = createDropdown({
    label: t('appset.lang.title'),
    getText: () => t(`settings.lang.${uiLang()}`),
    fillPanel: (panel): void => panel.append(...UI_LANGS.map(option)),
    overlay,
    content,
  });
  list.panel.role = 'menu';
  list.trigger.prepend(icon('web'));
  return namedRow('lang', list.control);
}

/**
 * `on` exists only in an answer that is ok, so check `ok` first. A missing `available` counts as
 * available; only an explicit false takes the row away.
 */
type SwitchState =
  { readonly ok: true; readonly on: boolean; readonly available?: boolean } | { readonly ok: false };

/** The switch shows what the system says, not what was asked for. */
function systemSwitchRow(
  key: string,
  get: () => Promise<SwitchState>,
  set: (on: boolean) => Promise<SwitchState>,
): HTMLElement {
  const message = messageLine();
  // A failed call puts the box back to `!wanted`, its state before the click. An answer can also
  // be ok and still differ: asked for true and told `on: false`, the box goes off and the failure
  // text appears.
  const control = makeSwitch(false, async (wanted) => {
    const answer = await answerOf(() => set(wanted));
    box.checked = answer?.ok ? answer.on : !wanted;
    message.fail(box.checked === wanted ? '' : t(`appset.${key}.fail`));
  });
  const box = control.querySelector('input') as HTMLInputElement;
  const row = namedRow(key, control, message.line);
  // Until this answer comes the switch stands at off. A failed read leaves it there and keeps the
  // row, without a message.
  void answerOf(get).then((answer) => {
    box.checked = answer?.ok === true && answer.on;
    if (answer?.ok && answer.available === false) row.remove();
  });
  return row;
}

const autostartRow = () =>
  systemSwitchRow(
    'autostart',
    () => sundrel().appAutostartGet(),
    (on) => sundrel().appAutostartSet(on),
  );

const computerRow = () =>
  systemSwitchRow(
    'computer',
    () => sundrel().computerGet(),
    (on) => sundrel().computerSet(on),
  );

/**
 * What `spaceRow` needs to know about one kind of removable data.
 */
interface Space {
  /** The line, and whether there is something to remove. */
  measure(): Promise<[text: string, canFree: boolean]>;
  /** What was freed, in words; nothing for a failure. */
  free(): Promise<string | false | undefined>;
  /**
   * These two are text keys, which `spaceRow` passes through `t`, while `measure` and `free`
   * return finished words.
   */
  readonly question: string;
  readonly failed: string;
}

/**
 * Measures once when built and again after each confirmed removal, whether that worked or not, so
 * the line and the button follow what is there now.
 */
function spaceRow(key: string, { measure, free, question, failed }: Space): HTMLElement {
  const sub = setSub(t('settings.checking'));
  const message = messageLine();
  async function refresh(): Promise<void> {
    const [text, canFree] = await measure();
    sub.textContent = text;
    action.disabled = !canFree;
  }
  const action = opener(`appset.${key}.btn`, async (trigger) => {
    if (!(await confirmDialog({ title: t(question), yes: t(`appset.${key}.btn`), trigger }))) return;
    const done = await free();
    message.fail(done ? '' : t(failed));
    if (done) flashStatus(done);
    await refresh();
  });
  // Stays off until the first measuring says that there is something to remove.
  action.disabled = true;
  void refresh();
  return makeSetRow(t(`appset.${key}.title`), sub, action, message.line);
}

const cacheRow = () =>
  spaceRow('disk', {
    async measure() {
      const answer = await answerOf(() => sundrel().diskUsage());
      // The button is enabled even when the size is unknown, so a failed measuring does not keep
      // anyone from clearing the cache.
      return [
        answer?.ok ? t('appset.disk.sub', { size: fmtBytes(answer.bytes) }) : t('appset.disk.na'),
        true,
      ];
    },
    async free() {
      const answer = await answerOf(() => sundrel().clearCache());
      if (!answer?.ok) return false;
      // With 2048 bytes freed and `isGone` false the text says trashed. With nothing freed, or
      // with `isGone` true, it says cleared.
      const isInTrash = answer.freed > 0 && !answer.isGone;
      return t(`appset.disk.${isInTrash ? 'trashed' : 'cleared'}`, { size: fmtBytes(answer.freed) });
    },
    question: 'appset.disk.clearConfirm',
    failed: 'appset.disk.clearFail',
  });

const backupsRow = () =>
  spaceRow('backups', {
    async measure() {
      const answer = await answerOf(() => sundrel().chatsDiskUsage());
      // Unlike the cache row, an unknown size keeps this button off.
      if (!answer?.ok) return [t('appset.disk.na'), false];
      const sizes = { chats: fmtBytes(answer.chatsBytes), backups: fmtBytes(answer.backupBytes) };
      // The count decides, not the bytes, so backups that add up to zero bytes can still be
      // removed.
      return [t('appset.backups.sub', sizes), answer.backupCount > 0];
    },
    async free() {
      const answer = await answerOf(() => sundrel().chatsDeleteBackups());
      // A failure gives undefined or false here, and `spaceRow` takes both as failed.
      return answer?.ok && t('appset.backups.done', { n: answer.deleted, size: fmtBytes(answer.freedBytes) });
    },
    question: 'appset.backups.confirm',
    failed: 'appset.backups.fail',
  });

/** With the seconds, so that two builds of one minute can be told apart. */
export function versionText({ version, builtAt, hash }: VersionAnswer): string {
  // A missing `builtAt` becomes an invalid date, and then the version stands alone, even if there
  // is a hash.
  const at = new Date(builtAt ?? '');
  if (Number.isNaN(at.getTime())) return version;
  const two = (n: number) => String(n).padStart(2, '0');
  // Local time, with months counted from 0: 5 January, 09:03:07 gives "05.01 09:03:07". The slice
  // cuts off the time zone that `toTimeString` adds after the seconds.
  const date = `${two(at.getDate())}.${two(at.getMonth() + 1)} ${at.toTimeString().slice(0, 8)}`;
  // The filter drops a missing hash, so no separator is left hanging at the end.
  return [version, t('appset.update.built', { date }), hash].filter(Boolean).join(' · ');
}

function versionRow(): HTMLElement {
  const sub = setSub(t('settings.checking'));
  void answerOf(() => sundrel().appGetVersion()).then((answer) => {
    // An ok answer with an empty version counts as unknown too.
    const isKnown = answer?.ok && answer.version;
    sub.textContent = isKnown ? t('appset.update.sub', { v: versionText(answer) }) : t('appset.update.na');
  });
  return makeSetRow(t('appset.update.title'), sub, opener('appset.update.btn', openUpdateCheck));
}
