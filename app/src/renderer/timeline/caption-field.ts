// Typing a caption in place, on the captions lane.
import { cutAddText, cutRemove } from '../../shared/montage/edits.ts';
import { cutStep, cutUndo } from '../../shared/montage/history.ts';
import { cutLocked } from '../../shared/montage/lanes.ts';
import { cutSelect } from '../../shared/montage/selection.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { setVars } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { viewOf, vtlEdit } from './view.ts';

export function vtlTextEdit(host: TimelineHost, id: string, isNew = false): void {
  const { film } = host;
  // Looked up each time: an agent's job may replace the record while the person types.
  const caption = () => film.cut.texts.find((x) => x.id === id);
  const first = caption();
  const lanes = viewOf(host).parts?.lanes;
  if (!first || !lanes || cutLocked(film.cut, 't')) return;
  const old = first.text;
  const lastStep = film.hist.at(-1);
  const sel = { track: 't', id };
  const field = Object.assign(el('textarea', 'vtl-text-edit'), {
    value: old,
    rows: clamp(old.split('\n').length, 2, 4),
    maxLength: 300,
    placeholder: t('mvideo.text.ph'),
  });
  const listeners = new AbortController();
  const finish = (keep: boolean) => {
    listeners.abort();
    viewOf(host).endTyping = null;
    film.typed = null;
    field.remove();
    if (isNew && !keep) {
      if (film.hist.at(-1) === lastStep && cutUndo(film)) film.redo.pop();
      else cutRemove(film, sel);
      cutSelect(film);
    } else {
      if (keep) cutStep(film, () => Object.assign(caption() ?? {}, { text: field.value.trim() || old }));
      cutSelect(film, sel);
      film.tab = 'text';
    }
    host.videoCutChanged();
  };
  const onInput = () => {
    film.typed = { id, text: field.value || old };
    host.progTexts();
    host.videoSavePrefs();
  };
  const onKey = (event: KeyboardEvent) => {
    event.stopPropagation();
    if (event.isComposing || (event.key !== 'Escape' && (event.key !== 'Enter' || event.shiftKey))) return;
    event.preventDefault();
    finish(event.key === 'Enter');
  };
  viewOf(host).endTyping = () => finish(true);
  const options = { signal: listeners.signal };
  field.addEventListener('input', onInput, options);
  field.addEventListener('keydown', onKey, options);
  // A field that is taken out of the page loses the focus in the middle of that; the repaint must wait.
  field.addEventListener(
    'blur',
    () => queueMicrotask(() => listeners.signal.aborted || finish(true)),
    options,
  );
  setVars(field, { at: first.at, len: first.dur });
  lanes.append(field);
  field.focus();
  field.select();
}

/** Keeps the caption that is being typed. */
export const endTyping = (host: TimelineHost): void => viewOf(host).endTyping?.();

/** A double click on an empty place of the lane. */
export function vtlTextNew(host: TimelineHost, at: number): void {
  const { film } = host;
  const made = vtlEdit(host, () => {
    const caption = cutAddText(film, t('mvideo.text.ph'), { at });
    if (!caption) return false;
    cutSelect(film, { track: 't', id: caption.id });
    film.tab = 'text';
    return true;
  });
  if (made && film.sel) vtlTextEdit(host, film.sel.id, true);
}
