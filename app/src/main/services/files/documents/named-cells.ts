// What in a workbook holds for certain cells and stands outside of these: ranges that people have named, whole tables, charts,
// rules for colours. None of it counts a new row by itself.
import { withXmlSigns } from '../../../../shared/xml-signs.ts';
import { byDistance } from './cell-names.ts';
import { elements, type OfficeFile, partsUnder, valueIn } from './office-xml.ts';

/** Stands for a sheet whose rows are these names, each with its cells. No real one is called so. */
export const NAMES = '';

const RULES = { 'A rule for colours': 'conditionalFormatting', 'A drop-down list': 'dataValidation' };

type Named = readonly [name: string, cells: string];

const cellsIn = (sheet: string, cells: string): string => `'${sheet.replaceAll("'", "''")}'!${cells}`;

function namedInSheet(file: OfficeFile, sheet: string, path: string): Named[] {
  const xml = file.part(path);
  const rules = Object.entries(RULES).flatMap(([name, element]) =>
    elements(xml, element)
      .flatMap(({ attributes }) => valueIn(attributes, 'sqref').split(' '))
      .map((range): Named => [name, cellsIn(sheet, range)]),
  );
  const others = partsUnder(file, path).flatMap((part): Named[] => {
    if (part.kind === 'table')
      return elements(file.part(part.path), 'table').map(({ attributes }) => [
        valueIn(attributes, 'name'),
        cellsIn(sheet, valueIn(attributes, 'ref')),
      ]);
    const charts = part.kind === 'drawing' ? partsUnder(file, part.path) : [];
    return charts
      .filter(({ kind }) => kind === 'chart')
      .flatMap((chart) => elements(file.part(chart.path), 'f'))
      .map(({ inner }) => [`A chart in ${sheet}`, inner]);
  });
  return [...rules, ...others];
}

const pivotTables = (file: OfficeFile): Named[] =>
  partsUnder(file, 'xl/workbook.xml')
    .filter(({ kind }) => kind === 'pivotCacheDefinition')
    .flatMap(({ path }) => elements(file.part(path), 'worksheetSource'))
    .flatMap(({ attributes }): Named[] => {
      const cells = valueIn(attributes, 'ref');
      return cells ? [['A pivot table', cellsIn(valueIn(attributes, 'sheet'), cells)]] : [];
    });

/** `sheets`: the place of each by its name. */
export function namedCells(file: OfficeFile, sheets: ReadonlyMap<string, string>): string[][] {
  const names = elements(file.part('xl/workbook.xml'), 'definedName').map(
    ({ attributes, inner }): Named => [
      valueIn(attributes, 'name').replace('_xlnm.Print_Area', 'What is printed'),
      inner,
    ],
  );
  const inSheets = [...sheets].flatMap(([name, path]) => namedInSheet(file, name, path));
  return (
    [...names, ...inSheets, ...pivotTables(file)]
      // Excel keeps its own there, too.
      .filter(([name]) => !name.startsWith('_xlnm.'))
      .map(([name, cells], row) => [name, byDistance(`=${withXmlSigns(cells)}`, row, 1)])
  );
}
