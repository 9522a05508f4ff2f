// What two guards have beside their journal: the local judge of meaning, and the person's zones.
import type { GuardsAnswer } from '../../../shared/channels/guards.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, messageLine, setHint, setTitle, textArea, workButton } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { getOllamaServer } from '../../state/ollama-server.ts';
import { askOllama } from '../connections/key-rows.ts';
import { clockOf } from './guard-journal.ts';

/**
 * How many of the judge's latest opinions are shown.
 */
const GUARD_JUDGE_ROWS = 5;

/**
 * What a guard's card takes in: the nodes are placed once, when the card is built, and `load`
 * fills them later.
 */
export interface Extra {
  readonly nodes: readonly HTMLElement[];
  /** At each opening of the card. */
  load(): Promise<void>;
}

/**
 * The one road to the main process for this group. The question's types are taken from
 * `controlGuards` itself, so a change there shows up here at compile time.
 */
export const askGuards = (...question: Parameters<ReturnType<typeof sundrel>['controlGuards']>) =>
  answerOf(() => sundrel().controlGuards(...question));

/** A label and its text, behind a dot where it has a colour. */
export const guardLine = (colour: string, label: string, text: string): HTMLElement =>
  el(
    'p',
    'guard-line',
    ...(colour ? [el('i', `guard-dot ${colour.toLowerCase()}`)] : []),
    el('span', '', el('b', '', label), text),
  );

function opinionLine(entry: unknown): HTMLElement {
  const { at, model, answer, outcome } = recordOf(entry);
  // Each part that is there brings its own separator, and an empty one leaves none: without a
  // valid time, model `m` and answer `yes` give ` · m · yes`.
  const text = [clockOf(at), textOf(model), textOf(answer)].map((part) => part && ` · ${part}`).join('');
  const isFinding = outcome === 'SAME' || outcome === 'MORE';
  return guardLine(isFinding ? 'yellow' : 'grey', t(`appset.guards.judge.outcome.${outcome}`), text);
}

export function guardJudgeSection(): Extra {
  const select = el('select', '');
  const opinions = el('div', '');
  const message = messageLine();
  // The model of the last answer that was shown. A refused change goes back to it.
  let chosen = '';
  select.ariaLabel = t('appset.guards.judge.title');

  // Runs at each opening and after each accepted change. Without an answer the judge shows as off
  // and the journal as empty.
  async function fill(answer?: GuardsAnswer): Promise<void> {
    const server = await askOllama();
    const installed = server?.ok ? server.models : [];
    chosen = answer?.judge?.model ?? '';
    const option = (value: string) =>
      Object.assign(el('option', '', value || t('appset.guards.judge.off')), { value });
    // The set drops doubles and keeps the first place of each: with `b` chosen and `a`, `b`
    // installed the options are off, `b`, `a`. The chosen model is listed even when Ollama does
    // not answer, otherwise the select could not show it.
    select.replaceChildren(...[...new Set(['', chosen, ...installed])].map(option));
    select.value = chosen;
    // Takes the end of the journal and turns it round: of seven entries, the seventh to the third
    // are shown, in that order.
    const lines = listOf(answer?.journal).slice(-GUARD_JUDGE_ROWS).reverse().map(opinionLine);
    const none = setHint(
      t(installed.length > 0 ? 'appset.guards.judge.empty' : 'appset.guards.judge.noOllama'),
    );
    opinions.replaceChildren(...(lines.length > 0 ? lines : [none]));
  }

  select.addEventListener('change', async () => {
    // The empty option means off and is sent as `null`.
    const answer = await askGuards('judge', { model: select.value || null, serverUrl: getOllamaServer() });
    message.fail(answer?.ok ? '' : t('appset.guards.judge.failed'));
    // The browser has already moved the select, so a failure has to move it back.
    if (answer?.ok) await fill(answer);
    else select.value = chosen;
  });
  const field = el('label', 'field small select', select);
  return {
    nodes: [
      setTitle(t('appset.guards.judge.title')),
      setHint(t('appset.guards.judge.hint')),
      field,
      message.line,
      opinions,
    ],
    load: async () => fill(await askGuards('judge')),
  };
}

export function guardZonesSection(): Extra {
  const { field, input } = textArea(t('appset.guards.zones.title'), t('appset.guards.zones.placeholder'), 3);
  const message = messageLine();
  // An answer without zones leaves the field alone, so that a failed save does not wipe what was
  // typed. An empty list does clear it.
  function show(answer?: GuardsAnswer): void {
    if (answer?.zones) input.value = answer.zones.join('\n');
  }
  const save = workButton(t('common.save'), async () => {
    const answer = await askGuards('zones', { zones: input.value.split('\n') });
    show(answer);
    // A change that was not confirmed is told as kept, not as a failure: only `failed` gets the
    // look of an error.
    const outcome = answer?.ok ? 'saved' : answer?.reason === 'NOT_CONFIRMED' ? 'kept' : 'failed';
    message.say(t(`appset.guards.zones.${outcome}`), outcome === 'failed');
  });
  return {
    nodes: [
      setTitle(t('appset.guards.zones.title')),
      setHint(t('appset.guards.zones.hint')),
      field,
      el('div', 'set-acts', save, message.line),
    ],
    load: async () => show(await askGuards('zones')),
  };
}
