/*
 * Measures the control core: parsing exact JSON, hashing a record, admitting the shipped rules,
 * taking the lease and making one shadow observation. Each cost is set beside the plain work it
 * cannot do without, such as JSON.parse, a bare hash or a clock reading. The admission publishes
 * the graph before the lease is taken.
 */
import { Ajv } from 'ajv';
import { observeShadowRouteDispatch } from '../src/control-core/graph/shadow-observer.ts';
import { admitShippedFiles } from '../src/control-core/graph/shipped-files.ts';
import { publishShadowGraph } from '../src/control-core/graph/snapshot-loader.ts';
import { sha256Hex } from '../src/control-core/records/digests.ts';
import { parseExactJson } from '../src/control-core/records/exact-json.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../src/control-core/records/hash-profiles.ts';
import { readApplicationFile } from '../src/control-core/trust/application-folder.ts';
import { G11_CODE_FILES } from '../src/control-core/trust/projection/registry-projector.ts';
import { listTrustRoots } from '../src/control-core/trust/trust-roots.ts';
import { currentLease } from '../src/main/services/control/control-graph-lease.ts';
import { figure, median } from './figure.ts';

/**
 * 6,000 steps make about 1 MB of text. Every tenth note is Cyrillic, so the parser and the hash
 * also meet characters of more than one byte.
 */
const steps = Array.from({ length: 6000 }, (_, index) => ({
  stepRef: `STEP-${index}`,
  outcome: 'SUCCEEDED',
  digest: sha256Hex(String(index)),
  counts: [index, index % 7, 0],
  note: index % 10 === 0 ? 'проверено' : null,
  read: true,
}));
const record = { steps, traceHash: '' };
const text = JSON.stringify(record);
const bytes = Buffer.from(text);

for (const [form, raw] of Object.entries({ text, bytes })) {
  // For the buffer, toString decodes the bytes and so counts towards the yardstick; for the string
  // it costs next to nothing.
  const bare = await median(15, () => JSON.parse(raw.toString()));
  figure(`reading 1 MB of exact JSON from ${form}`, await median(15, () => parseExactJson(raw)), bare);
}
figure(
  'hashing a record of 1 MB',
  await median(15, () => hashWithProfile(HASH_PROFILE_IDS.EXECUTION_TRACE, ['TRACE', 1], record)),
  await median(15, () => sha256Hex(JSON.stringify(record))),
);

// The least that admission could cost: to read and hash the same files and compile the same schemas.
function bareAdmission(): void {
  // A new validator for each round starts with nothing compiled; a kept one would already know the
  // schemas from the round before.
  const validator = new Ajv({ strict: false, inlineRefs: false, code: { optimize: false } });
  for (const file of G11_CODE_FILES) sha256Hex(readApplicationFile(file));
  for (const { relativePath, rootKind } of listTrustRoots()) {
    const raw = readApplicationFile(relativePath);
    sha256Hex(raw);
    // Only the control schemas are compiled. The other trust roots are just read and hashed.
    if (rootKind === 'CONTROL_SCHEMA') validator.compile(JSON.parse(raw.toString()));
  }
}
figure(
  "admitting the guards' rules",
  await median(5, () => publishShadowGraph(...admitShippedFiles())),
  await median(5, bareAdmission),
);

/**
 * A lease may take too little time to compare with file or hash work, so a single clock reading is
 * the yardstick.
 */
const clock = await median(1000, () => process.hrtime.bigint());
figure('taking the fresh lease', await median(1000, currentLease), clock);

/**
 * The lease is taken inside the function, so its cost is part of the figure. One result is then
 * kept, and hashing its JSON serves as the yardstick.
 */
const observe = () => observeShadowRouteDispatch(currentLease(), 'ROUTE-BINDING-CLAUDE-CLI-ANSWER-V1');
const diagnostic = observe();
figure(
  'one shadow observation',
  await median(200, observe),
  await median(200, () => sha256Hex(JSON.stringify(diagnostic))),
);
