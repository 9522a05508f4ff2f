/*
 * Builds the Ollama settings: the server address, the installed models and the download of a new
 * one. Saving an address reloads the model list and tells the caller, whose own section may depend
 * on the server. The download itself lives in `ollama-pull.ts`; this code starts and stops it and
 * repaints from `pullView`, so a newly built section shows a download that is already running.
 */
import { isValidOllamaModelName } from '../../../shared/ollama-model-name.ts';
import { normalizeOllamaServer, OLLAMA_SERVER_DEFAULT } from '../../../shared/ollama-url.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { makeSetRow, messageLine, setCard, setSection, setSub, textField } from '../../base/setting-row.ts';
import { getOllamaServer, setOllamaServer } from '../../state/ollama-server.ts';
import { askOllama } from '../connections/key-rows.ts';
import { pullView, startPull, stopPull, watchPull } from './ollama-pull.ts';

/** For an ordinary computer. */
const OLLAMA_RECOMMEND = {
  'gemma3:4b': 'ollama.rec.gemma',
  'llama3.2:1b': 'ollama.rec.llama32',
  'qwen3:4b': 'ollama.rec.qwen',
  'llama3.1:8b': 'ollama.rec.llama31',
};

/** `onServer` runs when another server was chosen. */
export function buildOllamaSection(onServer: () => void): HTMLElement {
  const installed = setSub(t('settings.checking'));
  async function loadModels(): Promise<void> {
    const status = await askOllama();
    installed.textContent = status?.ok
      ? status.models.join(', ') || t('ollama.noModels')
      : t('settings.ollama.notFound');
  }
  void loadModels();
  const card = setCard(
    serverRow(() => {
      void loadModels();
      onServer();
    }),
    makeSetRow(t('ollama.installed'), installed),
    pullRow(loadModels),
  );
  return setSection(t('ollama.title'), card);
}

function serverRow(onServer: () => void): HTMLElement {
  const message = messageLine();
  const { field, input } = textField(t('ollama.server.title'), OLLAMA_SERVER_DEFAULT, save);
  input.value = getOllamaServer() ?? '';
  function save(): void {
    const typed = input.value.trim();
    // An empty field is lawful and stores null, which means the default server. Only typed text
    // that cannot be normalized is refused, and then nothing is stored.
    const address = typed ? normalizeOllamaServer(typed) : null;
    if (typed && !address) return void message.fail(t('ollama.server.badAddr'));
    setOllamaServer(address);
    // The field shows the normalized address, so the person sees what was really stored.
    input.value = address ?? '';
    message.say(t(address ? 'common.savedCheck' : 'ollama.server.savedDefault'));
    onServer();
  }
  return makeSetRow(
    t('ollama.server.title'),
    t('ollama.server.sub'),
    field,
    button('btn small', save, t('common.save')),
    message.line,
  );
}

function pullRow(loadModels: () => unknown): HTMLElement {
  const refusal = messageLine();
  const progress = messageLine();
  // Going through `click()` lets the disabled button block a second start while a download runs.
  const { field, input } = textField(t('ollama.add'), 'gemma3:4b', () => download.click());
  const download = button('btn small', start, t('ollama.download'));
  const cancel = button('btn small', stopPull, t('common.cancel'));
  const bar = el('div', 'level', el('i', ''));
  function start(): void {
    const model = input.value.trim();
    if (!isValidOllamaModelName(model)) return void refusal.fail(t('ollama.badName'));
    refusal.say();
    startPull(model);
    // `startPull` repaints before it returns, and that is what unhides Cancel; a hidden button
    // could not take the focus.
    cancel.focus();
  }
  // `watchPull` calls this painter at once, so the buttons and the bar must already exist.
  watchPull((hasNewModel) => {
    const { text, isActive = false, hasFailed, percent } = pullView();
    // The focus has to leave Cancel before it is hidden, or it would be lost.
    if (!isActive && document.activeElement === cancel) input.focus();
    download.disabled = isActive;
    cancel.hidden = !isActive;
    bar.hidden = percent === undefined;
    bar.style.setProperty('--part', `${percent ?? 0}%`);
    progress.say(text, hasFailed === true);
    // The models are read again only after a successful download, and only while this row is still
    // in the document.
    if (hasNewModel && bar.isConnected) loadModels();
  });
  const offers = Object.entries(OLLAMA_RECOMMEND).map(([model, key]) => {
    // An offer only fills in the name; the download waits for the person to start it.
    const take = () => Object.assign(input, { value: model }).focus();
    return button('ollama-offer', take, el('b', '', model), setSub(t(key)));
  });
  const more = [refusal.line, progress.line, bar, el('div', 'ollama-offers', ...offers)];
  return makeSetRow(t('ollama.add'), t('ollama.addSub'), field, download, cancel, ...more);
}
