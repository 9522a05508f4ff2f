// Evidence must quote an answer's claims; a source that holds the answer itself is no evidence for it.
// Three measures over exact runs of bytes tell the two apart.
import { refuseAdmission } from '../records/control-core-error.ts';
import type { ClaimSpan } from './material-types.ts';
import type { EvidenceState } from './trusted-check-resolver.ts';

/** The shortest run that counts as a quotation. Also the floor of a claim and of a template's fixed text. */
export const MIN_VERBATIM_BYTES = 12;
/** The sources may cover one byte of the glue in this many. */
const GLUE_BYTES_PER_COVERED = 10;
const MAX_GLUE_SCAN_BYTES = 65_536;
const MAX_EVIDENCE_SCAN_BYTES = 33_554_432;
const MIN_CROSSING_SIDE_BYTES = 4;

const SELF_EVIDENCE = 'G11_MATERIAL_SELF_EVIDENCE';
const UNMEASURABLE = 'G11_MATERIAL_SELF_EVIDENCE_UNMEASURABLE';

type Answer = Readonly<{ content: Readonly<{ text: string }> }>;
type Evidence = Pick<EvidenceState, 'sources'>;

/** By `spanKey`: the sources that no longer support the claim over that span. */
export type StandingLoss = ReadonlyMap<string, ReadonlySet<string>>;
export const spanKey = ({ startByte, endByte }: ClaimSpan): string => `${startByte}:${endByte}`;

export const inTextOrder = (spans: readonly ClaimSpan[]): ClaimSpan[] =>
  spans.toSorted((one, other) => one.startByte - other.startByte || one.endByte - other.endByte);

const quotedSources = ({ sources }: Evidence) =>
  sources.filter(([, { item }]) => item.evidenceOrigin !== 'CODE_OWNED_RECEIPT');

function scannableSources(evidence: Evidence) {
  const quoted = quotedSources(evidence);
  let scanBytes = 0;
  for (const [, { item }] of quoted) {
    scanBytes += item.byteLength;
    if (scanBytes > MAX_EVIDENCE_SCAN_BYTES)
      refuseAdmission(UNMEASURABLE, 'The quoted sources are too large to be measured.', {
        scanBytes,
        maxEvidenceScanBytes: MAX_EVIDENCE_SCAN_BYTES,
      });
  }
  return quoted;
}

/** The windows of the answer that a measure looks for, each with the marks that it stands for. */
function createWindowIndex(answer: Buffer) {
  const marksByWindow = new Map<string, number[]>();
  const firstBytes = new Uint8Array(256);
  const windowAt = (bytes: Buffer, start: number) =>
    bytes.toString('latin1', start, start + MIN_VERBATIM_BYTES);
  return {
    add(start: number, mark: number): void {
      const window = windowAt(answer, start);
      const marks = marksByWindow.get(window) ?? [];
      if (marks.at(-1) !== mark) marks.push(mark);
      marksByWindow.set(window, marks);
      firstBytes[answer.readUInt8(start)] = 1;
    },
    /** Each window counts once, however often the source repeats it. */
    marksIn(source: string): number[] {
      const bytes = Buffer.from(source);
      const found = new Set<number[]>();
      for (let start = 0; start + MIN_VERBATIM_BYTES <= bytes.length; start++) {
        const marks = firstBytes[bytes[start] ?? 0] ? marksByWindow.get(windowAt(bytes, start)) : undefined;
        if (marks) found.add(marks);
      }
      return [...found].flat();
    },
  };
}

export function assertNoSelfEvidence(candidate: Answer, evidence: Evidence): void {
  const holder = quotedSources(evidence).find(([, { content }]) => content.includes(candidate.content.text));
  if (holder) refuseAdmission(SELF_EVIDENCE, 'A source holds the whole answer.', { evidenceRef: holder[0] });
}

/** The offsets of the bytes that lie outside every claim. */
function glueOffsets(length: number, spans: readonly ClaimSpan[]): number[] {
  const glue: number[] = [];
  let cursor = 0;
  for (const { startByte, endByte } of [...inTextOrder(spans), { startByte: length, endByte: length }]) {
    while (cursor < startByte) glue.push(cursor++);
    cursor = Math.max(cursor, endByte);
  }
  return glue;
}

/** Quoting claims doesn't bring along the text between them; sources that do hold that text hold the answer. */
export function assertNoGlueSelfEvidence(
  candidate: Answer,
  spans: readonly ClaimSpan[],
  evidence: Evidence,
): void {
  const sources = scannableSources(evidence);
  if (sources.length === 0) return;
  const answer = Buffer.from(candidate.content.text);
  const lastStart = answer.length - MIN_VERBATIM_BYTES;
  const glue = lastStart < 0 ? [] : glueOffsets(answer.length, spans);
  const glueBytes = glue.length;
  if (glueBytes === 0) return;
  if (glueBytes > MAX_GLUE_SCAN_BYTES)
    refuseAdmission(UNMEASURABLE, 'Too much of the answer lies outside its claims to be measured.', {
      glueBytes,
    });

  const index = createWindowIndex(answer);
  let start = 0;
  for (const offset of glue)
    for (
      start = Math.max(start, offset - MIN_VERBATIM_BYTES + 1);
      start <= Math.min(offset, lastStart);
      start++
    )
      index.add(start, start);
  // One set of flags for all sources: an answer cut into pieces is still the answer.
  const covered = new Uint8Array(answer.length);
  for (const [, { content }] of sources)
    for (const found of index.marksIn(content)) covered.fill(1, found, found + MIN_VERBATIM_BYTES);
  const coveredGlueBytes = glue.filter((offset) => covered[offset]).length;
  if (coveredGlueBytes * GLUE_BYTES_PER_COVERED > glueBytes)
    refuseAdmission(SELF_EVIDENCE, 'The sources reproduce the text between the claims.', {
      coveredGlueBytes,
      glueBytes,
    });
}

/** A source that holds a run across the joint of two claims holds them in the answer's own order: it supports neither. */
export function boundaryStandingLoss(
  candidate: Answer,
  spans: readonly ClaimSpan[],
  evidence: Evidence,
): StandingLoss {
  const loss = new Map<string, Set<string>>();
  const sources = scannableSources(evidence);
  if (sources.length === 0) return loss;
  const answer = Buffer.from(candidate.content.text);
  const ordered = inTextOrder(spans);
  const index = createWindowIndex(answer);
  ordered.forEach(({ startByte: joint }, position) => {
    if (ordered[position - 1]?.endByte !== joint) return;
    const first = Math.max(0, joint + MIN_CROSSING_SIDE_BYTES - MIN_VERBATIM_BYTES);
    const last = Math.min(joint - MIN_CROSSING_SIDE_BYTES, answer.length - MIN_VERBATIM_BYTES);
    for (let start = first; start <= last; start++) index.add(start, position);
  });
  for (const [evidenceRef, { content }] of sources)
    for (const position of new Set(index.marksIn(content)))
      for (const key of ordered.slice(position - 1, position + 1).map(spanKey))
        loss.set(key, (loss.get(key) ?? new Set<string>()).add(evidenceRef));
  return loss;
}
