// What a card tells of a picture, a document or a long table, whose text nobody reads there.
import { currentLang, UI_LOCALES } from '../../../shared/ui-lang.ts';
import { fmtBytes } from '../../../shared/utils-text.ts';
import { t } from '../../core/i18n.ts';
import { replacedDir } from '../edits/provider-edits.ts';
import { lineCountOf } from '../evidence/changes/agent-change.ts';
import type { MadeFile } from '../evidence/runs/native-run-check.ts';
import { losingLines, signedLines } from '../files/index.ts';

export type Length = Pick<MadeFile, 'size' | 'lines' | 'before'>;
export const lengthOf = (text: string): Length => ({
  size: Buffer.byteLength(text),
  lines: lineCountOf(text.trimEnd()),
});

/** How large a file was, and is, and how many lines a table had, and has. */
export function lengthInWords(made: Length): string[] {
  const states = made.before ? [made.before, made] : [made];
  const lines = states.flatMap(({ lines: n }) => n?.toLocaleString(UI_LOCALES[currentLang()]) ?? []);
  return [
    states.map(({ size }) => fmtBytes(size)).join(' → '),
    ...(lines.length > 0 ? [t('main.perm.lines', { n: lines.join(' → ') })] : []),
  ];
}

const SHOWN =
  /\((Picture|Chart|Comment|Text box|Shape|Deleted|Added|Colour|Bold|Italic|Underlined|Struck|Style|Formula|Field|Layout|Hidden)((?: (?:on|by) [^:()]+)?)(?=[\s,:)])/g;

/** The readers of documents name in English what these show beside their words: "(Comment on B2 by Ott:)". */
export const inPersonsWords = (text: string): string =>
  text
    .replace(/(?<=\(Picture, )([\d.]+) KB(?=\))/g, (_, size) => fmtBytes(size * 1024))
    .replace(
      SHOWN,
      (_, name: string, where: string) =>
        `(${t(`main.shown.${name.replace(' ', '')}`)}${where.replace(/ (?:on|by) /g, ', ')}`,
    );

/** The same of what has changed in a table: "Mail: gone (3)", "rows: 12 → 8". */
export const cellsInPersonsWords = (told: string): string =>
  inPersonsWords(told)
    .replace(/(?<=^|!)rows: (\d+ → \d+|others \(\d+\))$/, (_, n) =>
      t('main.perm.lines', { n: n.replace('others', t('main.tasks.others')) }),
    )
    .replace(/(?<=: )gone(?= \(\d+\)$|$)/, t('main.tasks.gone'))
    .replace(/(?<=\[\d+ × \d+) cells(?=\])/g, '');

/** Where only the first lines are shown. */
export const moreLines = ({ more = 0 }: { readonly more?: number } = {}): string[] =>
  more > 0 ? [`… ${t('main.control.afterRunMore', { n: more })}`] : [];

/** All that a card can tell of a picture, a document or a long table, and where the old one stays. `marks` come first. */
export function madeInWords(made: MadeFile, marks: readonly string[], inside = made.rows): string {
  const folder = replacedDir();
  if (made.isGone) return t('main.perm.goes', { folder });
  const linesOf = (text = '') => text.split('\n').filter(Boolean);
  const come = linesOf(inside?.come);
  const { more = 0 } = inside ?? {};
  const go = more > 0 ? linesOf(inside?.go) : losingLines(linesOf(inside?.go), come);
  const signs = ['− ', made.before ? '+ ' : ''] as const;
  const rows = [...signedLines(go, come, signs), ...moreLines(inside)].map(inPersonsWords);
  const unseen = made.replacesTheirs ? t('main.perm.unseen') : '';
  const stay = made.before && go.length === 0 ? t('main.perm.wordsStay') : '';
  const word = inside ? stay : unseen;
  const stays = made.replacesTheirs ? t('main.perm.oldStays', { folder }) : '';
  return [...marks, ...lengthInWords(made), ...rows, `${word} ${stays}`.trim()].filter(Boolean).join('\n');
}
