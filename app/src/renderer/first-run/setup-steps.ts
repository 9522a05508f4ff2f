/*
 * Builds the steps of the first setup, each as a view with hooks that the surrounding dialog
 * calls. Language and storage place take effect as soon as a card is pressed, whereas the name
 * waits in its field for `commit`. Keys typed in the AI step go out through the buttons of their
 * own rows, and its `commit` may then bring another agent's window to the front. `SETUP_STEPS`
 * sets the order in which the steps stand.
 */
import type { StorageState } from '../../shared/channels/files.ts';
import { sysUiLang, type UiLang } from '../../shared/ui-lang.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { setUiLang, t, uiLang } from '../base/i18n.ts';
import { reloadPage } from '../base/reload-page.ts';
import { answerOf, setCard, setHint, setSub, textField } from '../base/setting-row.ts';
import { writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { refreshAccountName } from '../frame/account-line.ts';
import { mayChangeLang, UI_LANGS } from '../frame/switch-ui-lang.ts';
import { themeAndSizeRows } from '../settings/appearance-tab.ts';
import { buildAgentLoginRows } from '../settings/connections/agent-login-rows.ts';
import { buildOllamaRow, keyRowOf } from '../settings/connections/key-rows.ts';
import { putOffLogin } from '../settings/connections/login-flow.ts';
import { calls } from '../state/calls/index.ts';
import { setWelcomeUserName, USER_NAME_MAX, welcomeUserName } from '../state/user-name.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { SETUP_FLAG, wasSeen } from './seen.ts';

/**
 * A step gives only the hooks it needs: the storage step has none, as its cards act at once, while
 * the AI step has all but `focus`.
 */
export interface StepView {
  readonly content: HTMLElement;
  readonly focus?: HTMLElement;
  /** What Next records, and Later doesn't. */
  commit?(): void;
  /** Sends what was typed and not sent, which would be gone with the step. Next goes on once nothing is left. */
  sendTyped?(): boolean;
  /** For Later alone. */
  putOff?(): void;
}

interface Setup {
  readonly overlay: HTMLElement;
  goOn(): void;
}

/**
 * Without `pick` the card is disabled and merely informs, as the one that says there is no cloud.
 * `aria-pressed` carries the choice, so a changed choice needs a new card.
 */
function choice(name: string, sub: string, isChosen: boolean, pick?: () => void): HTMLButtonElement {
  const card = button('setup-choice', () => pick?.(), el('b', '', name), setSub(sub));
  card.setAttribute('aria-pressed', String(isChosen));
  card.disabled = !pick;
  return card;
}

function languageStep(): StepView {
  // The language in use ends it before `mayChangeLang` is asked, and a refusal leaves everything
  // as it was. The reload comes last, since the new page has to find the language and the cleared
  // flag.
  async function pick(lang: UiLang): Promise<void> {
    if (lang === uiLang() || !(await mayChangeLang())) return;
    setUiLang(lang);
    // A setup that was opened again comes back after the reload too.
    writeStored(SETUP_FLAG, null);
    reloadPage();
  }
  const cards = UI_LANGS.map((lang) => {
    const sub = lang === sysUiLang(navigator.language) ? t('setup.lang.system') : '';
    return choice(t(`settings.lang.${lang}`), sub, lang === uiLang(), () => pick(lang));
  });
  // `pick` does nothing for the language already in use, so Next on an untouched step is what
  // hands that language to `setUiLang`.
  return { content: el('div', 'setup-choices three', ...cards), commit: () => setUiLang(uiLang()) };
}

function nameStep({ goOn }: Setup): StepView {
  const { field, input } = textField(t('setup.name.title'), t('appset.name.ph'), goOn);
  field.classList.remove('small');
  Object.assign(input, { value: welcomeUserName(), maxLength: USER_NAME_MAX });
  // Nothing is stored while typing. The name is set first, because the welcome and the account
  // line are refreshed right after it.
  const commit = () => {
    setWelcomeUserName(input.value);
    calls.refreshWelcome();
    void refreshAccountName();
  };
  return { content: field, focus: input, commit };
}

/** The page never sends a path: a cloud is chosen by its id, a folder in the system's own picker. */
function placeStep(): StepView {
  const content = el('div', 'setup-choices');
  async function paint(ask: () => Promise<StorageState | { ok: false }>): Promise<void> {
    // Replacing the cards drops the focus, so its position is noted first and given to the new
    // card at the same place. With the focus elsewhere the index is -1, and nothing is focused.
    const focused = [...content.children].indexOf(document.activeElement as Element);
    const state = await answerOf(ask);
    content.replaceChildren(...(state?.ok ? placeCards(state, pick) : [setHint(t('setup.place.fail'))]));
    (content.children[focused] as HTMLElement | undefined)?.focus();
  }
  // The outer call only makes the handler, the inner one sends the choice. The answer is painted
  // like the first one, so the pressed card shows the state that came back and not merely the
  // click.
  const pick = (kind: string, id?: string) => () => void paint(() => sundrel().storageSet(kind, id));
  void paint(() => sundrel().storageGet());
  return { content };
}

function placeCards(state: StorageState, pick: (kind: string, id?: string) => () => void): HTMLElement[] {
  const { kind, path } = state;
  // Being in cloud mode is not enough, the id must match too: with two clouds and `state.id`
  // 'icloud', only that card is pressed, and the iCloud hint follows below.
  const isCloud = (id: string) => kind === 'cloud' && state.id === id;
  const clouds = state.cloud.map((cloud) =>
    choice(
      t('setup.place.cloud', { name: cloud.name }),
      cloud.path,
      isCloud(cloud.id),
      pick('cloud', cloud.id),
    ),
  );
  const isFolder = kind === 'folder';
  return [
    choice(t('setup.place.local'), state.local, kind === 'local', pick('local')),
    ...(clouds.length > 0
      ? clouds
      : [choice(t('setup.place.cloudNone'), t('setup.place.cloudNoneSub'), false)]),
    choice(t('setup.place.folder'), isFolder ? path : t('setup.place.folderSub'), isFolder, pick('folder')),
    setHint(t('setup.place.now', { path })),
    ...(state.missing ? [setHint(t('setup.place.missing'))] : []),
    ...(isCloud('icloud') ? [setHint(t('setup.place.icloud'))] : []),
  ];
}

/** The window that waits behind a first setup is Claude's. Without a login there, another agent takes its place. */
async function openConnected(): Promise<void> {
  const logins = await answerOf(() => sundrel().connectionsStatus());
  // An unanswered status counts like a working Claude login: the window in front stays.
  if (!logins || logins.claude.ok) return;
  const keys = ['deepseek', 'gemini'];
  const known = await Promise.all(keys.map((id) => answerOf(() => sundrel().providerKeyStatus(id))));
  // Codex goes first, then the keys in their order. `Promise.all` keeps that order, so with only a
  // Gemini key `findIndex` gives 1 and `keys[1]` is 'gemini'. With no key it gives -1, `agent` is
  // undefined and no window opens.
  const agent = logins.codex.ok ? 'codex' : keys[known.findIndex((key) => key?.ok)];
  if (agent) openAgentWindow(agent);
}

function aiStep({ overlay }: Setup): StepView {
  const rows = [...buildAgentLoginRows(overlay), keyRowOf('deepseek'), keyRowOf('gemini'), buildOllamaRow()];
  const cards = rows.map((row) => setCard(row));
  cards.at(-1)?.classList.add('wide');
  // The flag is read when `commit` runs, so it must not be set before that, or a first setup would
  // pass for one opened again and leave the windows alone.
  const commit = () => void (wasSeen(SETUP_FLAG) || openConnected());
  const content = el('div', 'set-grid', ...cards);
  // True means that something was still typed when it was called, not that it was saved. A row
  // that empties its field after saving lets the next call return false, while a refused key that
  // stays in the field holds the step.
  function sendTyped(): boolean {
    const forms = [...content.querySelectorAll('.set-key')].filter((form) =>
      form.querySelector('input')?.value.trim(),
    );
    for (const form of forms) {
      form.querySelector('button')?.click();
      form.scrollIntoView({ block: 'nearest' });
    }
    return forms.length > 0;
  }
  return { content, commit, sendTyped, putOff: putOffLogin };
}

/**
 * The position counts: the tests open a step by its index in `setup:step`, where '0' is the
 * language and '3' the AI step. Moving an entry shifts what a stored index means.
 */
export const SETUP_STEPS: readonly { key: string; isRequired: boolean; build(setup: Setup): StepView }[] = [
  { key: 'lang', isRequired: true, build: languageStep },
  { key: 'name', isRequired: false, build: nameStep },
  { key: 'place', isRequired: true, build: placeStep },
  { key: 'ai', isRequired: false, build: aiStep },
  { key: 'look', isRequired: false, build: () => ({ content: setCard(...themeAndSizeRows()) }) },
];
