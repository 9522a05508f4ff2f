// What the photo, video and sound sections share: prices, the day's spending, runs and the agents' job cards.

/** A longer job file is never read. */
export const JOB_MAX_BYTES = 20 * 1024;
/**
 * The end of a job file's name that notes what the person ordered in the window. With a painted mask or a long text it is
 * larger than an agent's may be.
 */
export const OWN_ORDER = '.own.json';

export const SECTIONS = ['photo', 'video', 'sound'] as const;
export type Section = (typeof SECTIONS)[number];
export type BySection<Value> = Readonly<Record<Section, Value>>;

/** The price of a job before it runs, in dollars. */
export interface Quote {
  readonly each: number;
  readonly total: number;
  readonly count: number;
}

export interface SpendLimits {
  /** A run up to this price starts without a card. */
  readonly threshold: number;
  readonly daily: number;
  /** 0: the section has no limit of its own. */
  readonly sections: BySection<number>;
}

/** As the owner's fields hold them: what is missing or no number keeps the stored value. */
export interface SpendLimitsPatch {
  readonly threshold?: number | string;
  readonly daily?: number | string;
  readonly sections?: Partial<BySection<number | string>>;
}

export type SpendDay = BySection<number> & { readonly day: string; readonly total: number };

/** `credits`: this person sees prices in account credits. The owner's sums are purchase prices. */
export type MediaSpendState =
  | { readonly owner: false; readonly credits: boolean }
  | (SpendLimits & {
      readonly owner: true;
      readonly credits: boolean;
      readonly today: number;
      /** Today first. */
      readonly week: readonly SpendDay[];
    });

export interface RunOptions {
  readonly permit?: string | undefined;
  /** The agent's job file. It is the job; the job passed beside it only picks `cheaper` or `better`. */
  readonly jobPath?: string | undefined;
  /** The window puts the result into its film. */
  readonly isForFilm?: true;
}

/** Why a run, or one step of it, gave nothing. */
export interface RunFailure {
  readonly ok: false;
  readonly error?: string;
  readonly stopped?: boolean;
  readonly noKey?: boolean;
  /** An agent window: the Connections tab mends it. */
  readonly connect?: true;
  readonly limit?: boolean;
  /** Show a price card with `quote`, and run again with `permit`. */
  readonly needConfirm?: boolean;
  readonly quote?: Quote;
  readonly permit?: string;
  /** This job file or run id is running or finished already: nothing was sent, and there is nothing to show. */
  readonly taken?: boolean;
  /** The provider may have taken the job, though no answer came: its price counts as spent. */
  readonly unsure?: boolean;
  readonly status?: number;
  readonly network?: boolean;
  readonly noMoney?: boolean;
  /** The wait ran out, or the session ended, while the task still ran. */
  readonly pending?: boolean;
  readonly spend?: MediaSpendState;
}

export type RunProgress =
  | { readonly type: 'stage'; readonly stage: 'upload' | 'draw' | 'make' | 'save'; readonly total?: number }
  | { readonly type: 'tick'; readonly sec: number }
  | { readonly type: 'paid' }
  /** A finished result can't be written: is it the disk, or is the project switched off? Without either it is written. */
  | { readonly type: 'waits'; readonly for?: 'disk' | 'project' }
  | { readonly type: 'file'; readonly path: string; readonly done: number; readonly total: number };

export type MediaProgressEvent = RunProgress & { readonly id: string };

/** `auto`: it runs without a card. Else the card's Do sends `permit`, which is empty when none is needed. */
export interface JobPayment {
  readonly auto?: true;
  readonly permit?: string;
}

export interface JobAlternative<Job> extends JobPayment {
  readonly tag: 'cheaper' | 'better';
  readonly job: Job;
  readonly quote: Quote;
  readonly cost: Quote;
  readonly label: string;
}

export interface MediaJobCard<Job> extends JobPayment {
  readonly path: string;
  readonly name: string;
  readonly job: Job;
  readonly quote: Quote | null;
  /** Why the job can't run, or empty. */
  readonly error: string;
  readonly label: string;
  readonly why: string;
  readonly alts: readonly JobAlternative<Job>[];
  /** Its run died with the workspace, and may have been charged. */
  readonly retry: boolean;
  /** A service has taken it: a retry costs nothing, and fetches what that has made. */
  readonly isTaken?: boolean;
}

export interface LibraryFile {
  readonly name: string;
  readonly path: string;
  readonly mtimeMs: number;
  readonly size: number;
}

/** `canceled`: the person closed the system's dialog. A refused argument has no text. */
export interface MediaRefusal {
  readonly ok: false;
  readonly error?: string;
  readonly canceled?: true;
}

/** `notTaken` tells which of the chosen files did not come into the library, or not whole, and why. */
export type Imported = MediaAnswer<{ readonly files: readonly string[]; readonly notTaken?: string }>;

/** `isGone`: it was deleted for good, as the full disk's trash takes nothing. */
export type Trashed = MediaAnswer<{ readonly isGone?: true }>;

export type MediaAnswer<Payload = object> = ({ readonly ok: true } & Payload) | MediaRefusal;
