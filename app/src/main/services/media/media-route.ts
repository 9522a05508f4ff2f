// Which provider gets a job: the cheapest first, and the next only while nobody has been paid for it.

import type { Quote, RunFailure, Section } from '../../../shared/media/runs.ts';
import { listOf, recordOf } from '../../../shared/values.ts';
import type { ClipJob, VideoCatalog } from '../../../shared/video/video-jobs.ts';
import * as apimart from './apimart.ts';
import { type MediaProviderKey, mediaSettings, ownKey, relayKey } from './media-account.ts';
import * as videoModels from './media-video-models.ts';
import { followTask, type OnTick, type TaskFailure } from './provider-tasks.ts';
import { type WaveSpeedStep, wsFallbackOk, wsSubmit } from './wavespeed.ts';

export type ProviderStep = WaveSpeedStep | apimart.ApimartStep;

export interface MediaRouteStep {
  readonly step: ProviderStep;
  readonly key: MediaProviderKey;
  /** The purchase price. */
  readonly cost: number;
}

interface Candidate {
  readonly step: ProviderStep | undefined;
  readonly key: MediaProviderKey;
  readonly cost: number | null;
}

export type MediaRouteResult =
  | {
      readonly ok: true;
      readonly outputs: readonly unknown[];
      readonly task: string;
      readonly cost: number;
      readonly am: boolean;
    }
  | TaskFailure;

/** The owner's switch, which the account service keeps for everybody. */
export const on = (provider: string): boolean => recordOf(mediaSettings().providers)[provider] !== false;

export const wsKey = (section?: Section): MediaProviderKey =>
  on('wavespeed') ? ownKey('wavespeed') || relayKey(section) : '';

export function amKey(section?: Section): MediaProviderKey {
  if (!on('apimart')) return '';
  return ownKey('apimart') || (listOf(mediaSettings().served).includes('apimart') ? relayKey(section) : '');
}

/** Those that can run, cheapest first; at equal prices in the order given. */
export const order = (candidates: readonly Candidate[]): MediaRouteStep[] =>
  candidates
    .flatMap(({ step, key, cost }) => (step && key && cost !== null ? { step, key, cost } : []))
    .sort((a, b) => a.cost - b.cost);

/** Whether a refused submit may go to the next provider. */
export const movesOn = (refusal: TaskFailure): boolean => refusal.retry === true || wsFallbackOk(refusal);

/**
 * The caller holds the first step's price. What a later step costs beyond the money still held is asked of
 * `holdMore`, whose refusal ends the run.
 */
export async function run(
  steps: readonly MediaRouteStep[],
  ac: AbortController,
  onPaid: (step: MediaRouteStep) => void,
  onTick: OnTick,
  waitMs: number | undefined,
  holdMore: (dollars: number) => RunFailure | undefined,
): Promise<MediaRouteResult> {
  let last: TaskFailure = { ok: false, noKey: true };
  let held = steps[0]?.cost ?? 0;
  for (const candidate of steps) {
    const { step, key, cost } = candidate;
    const overLimit = holdMore(cost - held);
    if (overLimit) return overLimit;
    held = Math.max(held, cost);

    const am = 'am' in step;
    const taken = await (am ? apimart.submit(key, step.body, ac, step.path) : wsSubmit(key, step, ac));
    if (taken.ok || taken.unsure) onPaid(candidate);
    if (!taken.ok) {
      if (!movesOn(taken)) return taken;
      last = taken;
      continue;
    }
    held -= cost;
    const ended = await followTask(taken.task, { ac, onTick, waitMs });
    if (ended.ok) return { ...ended, cost, am };
    if (!ended.failed) return ended;
    last = ended;
  }
  return last;
}

/** A photo reaches APIMart only by the address that an upload to WaveSpeed gives it. */
const apimartCost = (job: ClipJob, image: boolean): number | null =>
  amKey('video') && (!image || wsKey('video')) ? apimart.videoCost(job) : null;

/** The purchase price at the provider that goes first: `wsQuote` itself when that is WaveSpeed. */
export function videoQuote(job: ClipJob, image: boolean, wsQuote: Quote): Quote {
  const cost = apimartCost(job, image);
  return cost !== null && (cost < wsQuote.total || !wsKey('video'))
    ? { each: cost, total: cost, count: 1 }
    : wsQuote;
}

export const videoSteps = (
  job: ClipJob,
  wsStep: WaveSpeedStep,
  wsCost: number,
  imageUrl: string,
): MediaRouteStep[] =>
  order([
    { step: wsStep, key: wsKey('video'), cost: wsCost },
    { step: apimart.videoStep(job, imageUrl), key: amKey('video'), cost: apimartCost(job, imageUrl !== '') },
  ]);

/** With the cheaper provider's prices. */
export function videoCatalog(): VideoCatalog {
  const catalog = videoModels.videoCatalog();
  return amKey('video')
    ? { ...catalog, models: apimart.pricedVideo(catalog.models, videoModels.perSec) }
    : catalog;
}
