// The one way in which every kind of report is sealed to its action and proven again by a reader.
import { HASH_PROFILE_IDS, hashWithProfile, verifyHashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson, isRecord, isRevision } from '../records/inert-record.ts';
import { type ActionIdentity, derivedRefForAction } from './action-derived-ref.ts';
import { isDigest, pickFields, refuseInput } from './facts.ts';

type ReportKind = Extract<keyof typeof HASH_PROFILE_IDS, `${string}_REPORT`>;

type ReportEnvelope<Kind extends ReportKind> = ActionIdentity & {
  readonly schemaVersion: '1';
  readonly kind: Kind;
  readonly reportRef: string;
  readonly reportRevision: 1;
  readonly reportHashProfile: `VARNOLT:${Kind}:1`;
  readonly reportHash: string;
  readonly authorityPolicy: 'NO_ACTION_AUTHORITY';
};

type ReportSpec<Kind, Facts, Origin> = {
  readonly kind: Kind;
  readonly prefix: string;
  /** Who took the facts and how: `readerRef` and `examinationPolicy` of a kind that has a reader of its own. */
  readonly origin?: Origin;
  readonly fields: readonly string[];
  /** Takes a record of exactly `fields`; returns the facts, or raises the kind's refusal. */
  readonly readSignals: (facts: Record<string, unknown>) => Facts;
};

type ReportCodec<Report> = {
  /** Seals `actionRef`, `actionRevision` and the facts; other members of the input are ignored. */
  readonly seal: (input: unknown) => Report;
  /** Whether a record is what it says it is. Never raises. */
  readonly verify: (report: unknown) => report is Report;
};
export type ReportOf<Codec> = Codec extends ReportCodec<infer Report> ? Report : never;

const REPORT_REVISION = 1;

export function createActionReportCodec<
  const Kind extends ReportKind,
  Facts extends object,
  const Origin extends object = Record<never, never>,
>(spec: ReportSpec<Kind, Facts, Origin>): ReportCodec<ReportEnvelope<Kind> & Origin & Facts> {
  type Report = ReportEnvelope<Kind> & Origin & Facts;
  const { kind, prefix, origin, fields, readSignals } = spec;
  const profileId = HASH_PROFILE_IDS[kind];
  const constants = {
    schemaVersion: '1',
    kind,
    reportRevision: REPORT_REVISION,
    ...origin,
    reportHashProfile: `VARNOLT:${kind}:1`,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  };
  const refOf = (actionRef: unknown) => derivedRefForAction(prefix, actionRef);
  const factsOf = (record: Readonly<Record<string, unknown>>) => readSignals(pickFields(record, fields));

  function seal(input: unknown): Report {
    if (!isRecord(input)) refuseInput(kind, 'Minting a report requires one record.');
    const { actionRef, actionRevision } = input;
    const reportRef = refOf(actionRef);
    if (reportRef === null || !isRevision(actionRevision)) {
      refuseInput(
        kind,
        origin
          ? 'A report belongs to one exact action identity.'
          : 'Report facts belong to one exact action.',
      );
    }
    const record = { ...constants, reportRef, actionRef, actionRevision, ...factsOf(input) };
    const reportHash = hashWithProfile(profileId, [reportRef, REPORT_REVISION], record);
    const code = origin ? `${kind}_NOT_EXACT_JSON` : undefined;
    return deepFreezeExactJson({ ...record, reportHash }, code) as unknown as Report;
  }

  function holdsReportIdentity(report: Readonly<Record<string, unknown>>): boolean {
    factsOf(report);
    const reportRef = refOf(report.actionRef);
    return (
      Object.entries(constants).every(([name, value]) => report[name] === value) &&
      isRevision(report.actionRevision) &&
      reportRef !== null &&
      report.reportRef === reportRef &&
      isDigest(report.reportHash) &&
      verifyHashWithProfile(profileId, [reportRef, REPORT_REVISION], report, report.reportHash)
    );
  }

  function verify(report: unknown): report is Report {
    try {
      return isRecord(report) && holdsReportIdentity(report);
    } catch {
      return false;
    }
  }

  return Object.freeze({ seal, verify });
}
