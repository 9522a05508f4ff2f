// What `npm run pin` asks of the control core. It loads this module with pins of its own making.
import { compileRuleBundle } from '../control-core/graph/compiled-rule-bundle.ts';
import {
  admitControlGraph,
  consumeControlGraphState,
} from '../control-core/graph/control-graph-admission.ts';
import { admitShippedFiles } from '../control-core/graph/shipped-files.ts';
import { parseExactJson } from '../control-core/records/exact-json.ts';
import { deepFreezeExactJson } from '../control-core/records/inert-record.ts';
import { readApplicationFile } from '../control-core/trust/application-folder.ts';
import { buildCoreSourceIndex } from '../control-core/trust/core-source-index.ts';
import { projectControlTargets } from '../control-core/trust/projection/registry-projector.ts';
import { admitSemanticSource, consumeSemanticSource } from '../control-core/trust/semantic-source.ts';
import {
  CORE_ROOT_ID,
  SEMANTIC_BLOCK_ROOT_ID,
  TARGETS,
} from '../control-core/trust/trust-root-identities.ts';
import { getTrustRoot } from '../control-core/trust/trust-roots.ts';

/** Relative path to text, for each of the five generated registries. */
export function registryFiles(): Record<string, string> {
  const read = (rootId: string) => readApplicationFile(getTrustRoot(rootId).relativePath);
  const coreIndex = buildCoreSourceIndex(deepFreezeExactJson(parseExactJson(read(CORE_ROOT_ID))));
  const { source } = consumeSemanticSource(admitSemanticSource(read(SEMANTIC_BLOCK_ROOT_ID)));
  const projected = projectControlTargets(Object.freeze({ coreIndex }), source);
  return Object.fromEntries(
    TARGETS.map(({ rootId, name }) => [
      getTrustRoot(rootId).relativePath,
      `${JSON.stringify(projected[name], null, 2)}\n`,
    ]),
  );
}

/** Throws unless the files on disk are admitted as the workspace would admit them. */
export function proveAdmission(): void {
  compileRuleBundle(consumeControlGraphState(admitControlGraph(...admitShippedFiles())));
}
