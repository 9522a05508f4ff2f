// The photo section of a studio, and what the owner and the agents learn of prices. `dir` is a chat's studio folder.
import type { MediaNames } from '../media/names.ts';
import type { PhotoJob, PhotoListing, PhotoRunResult } from '../media/photo.ts';
import type { MediaGuide, OwnerPrices, OwnerProviders, ProviderSwitches } from '../media/price-lists.ts';
import type {
  BySection,
  Imported,
  LibraryFile,
  MediaAnswer,
  MediaProgressEvent,
  MediaSpendState,
  Quote,
  RunOptions,
  SpendLimitsPatch,
  Trashed,
} from '../media/runs.ts';
import { BARE_NO, event, invoke, now } from './contract.ts';

type Refs = { readonly refs: readonly LibraryFile[] };
type PhotoQuote = Quote & { readonly refs: number; readonly spend: MediaSpendState };

const NOTHING = { foreign: null };

export const mediaBridge = {
  mediaNames: now<[], MediaNames | null>('media:names', NOTHING),
  mediaList: invoke<[dir: string], MediaAnswer<PhotoListing>>('media:list', BARE_NO),
  mediaQuote: invoke<[dir: string, job: Partial<PhotoJob>], MediaAnswer<PhotoQuote>>('media:quote', BARE_NO),
  mediaRun: invoke<[id: string, dir: string, job: Partial<PhotoJob>, options?: RunOptions], PhotoRunResult>(
    'media:run',
    BARE_NO,
  ),
  mediaStop: invoke<[id: string], boolean>('media:stop', { foreign: false }),
  /** What came of a run of any section that the page had ordered before it was loaded anew. */
  mediaAnswer: invoke<[id: string], unknown>('media:answer', BARE_NO),
  onMediaProgress: event<[progress: MediaProgressEvent]>('media:progress'),
  /** A JPEG data address, 360 pixels wide, or 1920 with `full`. */
  mediaThumb: invoke<[file: string, full?: boolean], { readonly url: string } | null>('media:thumb', NOTHING),
  mediaAddRefs: invoke<[dir: string], MediaAnswer<Refs & { readonly skipped: number }>>(
    'media:addRefs',
    BARE_NO,
  ),
  mediaDropRef: invoke<[dir: string, file: string], MediaAnswer<Refs>>('media:dropRef', BARE_NO),
  /** Without paths the system's dialog asks. */
  mediaImport: invoke<[dir: string, paths?: readonly string[]], Imported>('media:import', BARE_NO),
  mediaTrash: invoke<[dir: string, file: string], Trashed>('media:trash', BARE_NO),
  mediaSaveAs: invoke<[file: string], MediaAnswer<{ readonly path: string }>>('media:saveAs', BARE_NO),
  /** The person has found a project's folder in another place: what is being made for it goes there. */
  mediaFollow: invoke<[from: string, to: string], MediaAnswer>('media:follow', BARE_NO),
  mediaJobCancel: invoke<[dir: string, jobPath: string], MediaAnswer>('media:jobCancel', BARE_NO),
  /** Only the owner's limits are stored. */
  mediaLimits: invoke<[limits?: SpendLimitsPatch], MediaSpendState | null>('media:limits', NOTHING),
  /** Not an immediate channel: that would repeat the prices of the page's load for ever. */
  mediaGuide: invoke<[], MediaGuide | null>('media:guide', NOTHING),
  mediaPrices: invoke<[markup?: Partial<BySection<number>>], MediaAnswer<OwnerPrices>>(
    'media:prices',
    BARE_NO,
  ),
  mediaProviders: invoke<[switches?: ProviderSwitches], MediaAnswer<OwnerProviders>>(
    'media:providers',
    BARE_NO,
  ),
};
