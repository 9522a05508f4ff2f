/*
 * Shows the version, status, change log, renames and deprecated components of a design system.
 * Without a `meta` record there is only a button that starts one, or nothing where the page can't
 * be changed. Version and status can be edited and the log takes new entries, but renames are only
 * listed. The deprecated list isn't stored in `meta`: it is gathered from the status in the
 * components' passports.
 */
import { dsComponentList, type Fields, recordsOf } from '../../../shared/design/document.ts';
import { dsLogChange, dsToday } from '../../../shared/design/edits.ts';
import { isVersion, plain } from '../../../shared/design/form.ts';
import { DS_META_STATUS } from '../../../shared/design/words.ts';
import { isRecord, recordOf, textOf } from '../../../shared/values.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsProse, dsSelect, dsTextField, wordOptions } from '../controls/fields.ts';
import { note, plusButton } from '../controls/parts.ts';
import { dsRow } from '../controls/row.ts';
import { following, type PageContext, rebuilding, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

const linesOf = (lines: readonly string[]) =>
  lines.length > 0
    ? el('div', 'ds-log', ...lines.map((line) => el('div', '', line)))
    : note(t('ds.ver.none'));

function changelogOf(ctx: PageContext, meta: Fields): HTMLElement {
  const lines = recordsOf(meta.changelog)
    .filter(({ text }) => textOf(text))
    .map(({ version, date, text }) => `${plain(version)} · ${plain(date)} — ${text}`);
  const record = rebuilding(ctx, (text: string) => dsLogChange(meta, text));
  // Where nothing can be recorded, the log is shown without its field and button.
  if (!record) return linesOf(lines);
  // The setter does nothing because a draft isn't part of the document. `take` reads the text when
  // the button is pressed, and blank text records nothing.
  const field = dsProse('', () => {}, t('ds.ver.logPh'));
  const take = () => {
    const text = field.querySelector('textarea')?.value.trim();
    if (text) record(text);
  };
  return el(
    'div',
    'ds-stack',
    el('div', 'ds-line', field, button('btn small', take, t('ds.ver.logAdd'))),
    linesOf(lines),
  );
}

function firstVersion(): Fields {
  // The first log entry carries the same version as the record itself, so the two must be changed
  // together.
  const changelog = [{ version: '0.1.0', date: dsToday(), text: t('ds.ver.first') }];
  return { version: '0.1.0', status: 'draft', changelog, renames: [] };
}

export function dsVersions(ctx: PageContext): HTMLElement | '' {
  const { ds } = ctx;
  const { meta } = ds;
  if (!isRecord(meta)) {
    const begin = rebuilding(ctx, () => Object.assign(ds, { meta: firstVersion() }));
    return begin ? dsSection(ctx, 'versions', [plusButton('ds.add', begin)]) : '';
  }
  const set = (key: string) => saving(ctx, (value: string) => Object.assign(meta, { [key]: value }));
  // A rename needs both of its names. The brackets appear only with a version: `a → b (0.2.0)`,
  // otherwise just `a → b`.
  const renames = recordsOf(meta.renames)
    .filter(({ from, to }) => textOf(from) && textOf(to))
    .map(({ from, to, version }) => `${from} → ${to}${plain(version) && ` (${version})`}`);
  // A function, so that `following` can work the list out anew. The names share one line, and with
  // no names the empty list brings up the note.
  const deprecated = () => {
    const components = dsComponentList(ds).filter(
      ({ passport }) => recordOf(passport).status === 'deprecated',
    );
    return [linesOf(components.length > 0 ? [components.map(({ name }) => name).join(', ')] : [])];
  };
  // The order of the keys is the order of the rows, and each key also picks the dictionary texts:
  // `log` needs `ds.ver.log` and `ds.ver.logHint`. Only `status` has no hint.
  const cells = {
    version: el('div', 'ds-inline', dsTextField(plain(meta.version), isVersion, set('version'))),
    status: el(
      'div',
      'ds-inline',
      dsSelect(wordOptions('ds.ver.st', DS_META_STATUS), textOf(meta.status) || 'draft', set('status')),
    ),
    log: changelogOf(ctx, meta),
    renames: linesOf(renames),
    deprecated: following(ctx, el('div', ''), deprecated),
  };
  const rows = Object.entries(cells).map(([key, cell]) =>
    dsRow(ctx, { name: t(`ds.ver.${key}`), usage: key !== 'status' && t(`ds.ver.${key}Hint`) }, [cell]),
  );
  return dsSection(ctx, 'versions', [dsTable(['name', 'value'], rows)]);
}
