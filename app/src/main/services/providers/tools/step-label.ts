import { tellingName } from '../../../../shared/telling-name.ts';
import { shortened } from '../../../../shared/utils-text.ts';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import {
  moveFiles,
  ownToolLabel,
  type StepFiles,
  type StepRuns,
  stepFiles,
  taskStepKind,
  toolActKind,
  toolRuns,
} from '../../engines/tool-labels.ts';
import { changedPart } from '../../evidence/project/changed-part.ts';

/** The label's key, the argument that names a place, what is said without one, and the same step of Claude. */
const STEPS = new Map([
  ['read_file', { key: 'read', field: 'path', unnamed: 'aFile', like: 'Read' }],
  ['list_files', { key: 'list', field: 'dir', unnamed: 'enabledFolders', like: 'Glob' }],
  ['edit_file', { key: 'edit', field: 'path', unnamed: 'aFile', like: 'Edit' }],
  ['create_file', { key: 'create', field: 'path', unnamed: 'aFile', like: 'Write' }],
]);

/** How a call of one of the workspace's own tools stands in the work feed. */
export function toolStepOf(
  name: string,
  argsJson: string,
): { label: string; actKind: string; actName: string; rewrites?: string } & StepFiles & StepRuns {
  const input = parseRecord(argsJson) ?? {};
  const step = STEPS.get(name);
  const actName = redactSecrets(tellingName(input[step?.field ?? 'path']));
  if (step) {
    const label = t(`main.prov.step.${step.key}`, { name: actName || t(`main.prov.step.${step.unnamed}`) });
    return {
      label,
      actKind: toolActKind(step.like),
      actName,
      ...stepFiles(input.path),
      ...rewritesOf(input),
    };
  }
  const label =
    ownToolLabel(name, input) || t('main.prov.step.tool', { name: name || t('main.prov.step.aTool') });
  const actKind = taskStepKind(name);
  return {
    ...{ label, actKind: actKind ?? 'other', actName: actKind ? actName : '' },
    ...(name === 'varnolt_file_move' ? moveFiles(input) : stepFiles(input.path)),
    ...toolRuns(name, input),
    ...rewritesOf(input),
  };
}

const AROUND = 60;
const EXCERPT_MAX = 240;

/** By this a model whose answer was cut off knows its change again in the file. */
function rewritesOf({ old_text, new_text }: Readonly<Record<string, unknown>>): { rewrites?: string } {
  if (!old_text) return {};
  const [before = '', after = ''] = [old_text, new_text].map((text) => redactSecrets(textOf(text)));
  const { head, beforeEnd, afterEnd } = changedPart(before, after);
  const from = Math.max(0, head - AROUND);
  const excerpt = (text: string, end: number) =>
    shortened(
      text
        .slice(from, end + AROUND)
        .replace(/\s+/g, ' ')
        .trim(),
      EXCERPT_MAX,
    );
  return { rewrites: `${excerpt(before, beforeEnd)} → ${excerpt(after, afterEnd)}` };
}
