// Publishing a studio's site into one folder of the person's own server, straight from this computer.
import { createHash } from 'node:crypto';
import { basename } from 'node:path';
import {
  type OwnAnswer,
  type OwnServerConfig,
  type OwnServerReason,
  type OwnServerStatus,
  ownServerBridge,
  type PublishedSite,
} from '../../../shared/channels/own-server.ts';
import { isNoSpace, messageOf } from '../../../shared/errors.ts';
import { attempt } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { onProjectMove } from '../files/index.ts';
import { cleanCfg, readable, readCfg, removeCfg, storeCfg } from './own-server-record.ts';
import { createSsh, publicKey, removeKeys, SFTP_TIMEOUT_MS } from './own-server-ssh.ts';
import {
  bringSitesAlong,
  firstPagesAt,
  followStudios,
  noteSent,
  noteUnfinished,
  placeOf,
  START_PAGE,
  type Unfinished,
  unfinishedOf,
  unfinishedSites,
} from './published-sites.ts';
import { missingFrom, type SiteFile, siteFiles } from './site-files.ts';
import { planSite } from './site-plan.ts';
import { okDir, type StudioDeps } from './studio.ts';
import { listDocs } from './studio-folder.ts';

/**
 * Covers one SFTP run with all files of the site, not a single file.
 */
const PUBLISH_TIMEOUT_MS = 10 * 60_000;
/**
 * After these answers the site on the server is unchanged, so an earlier note about an unfinished
 * publishing is put back as it was.
 */
const NOTHING_SENT: readonly OwnServerReason[] = ['host', 'hostkey', 'key', 'taken'];
/**
 * Here another login would be pointless. "reach" is only in this list, because a line can also
 * break after some files have arrived.
 */
const NOT_LET_IN: readonly OwnServerReason[] = [...NOTHING_SENT, 'reach'];

interface OwnServerDeps extends Pick<StudioDeps, 'isAllowedPath' | 'hasSkippedSegment' | 'writeDenyReason'> {
  openExternal(address: string): Promise<void>;
}

const refuse = (error: OwnServerReason) => ({ ok: false, error }) as const;

/** SFTP expands no "~/", and takes a name that begins with "-" for an option. */
const q = (path: string) =>
  `"${(path.startsWith('/') ? path : `./${path.replace(/^~\/+/, '')}`).replace(/["\\]/g, '\\$&')}"`;

/**
 * Making the folder may fail, as it usually exists; entering it may not, and that ends the run.
 * The names after it are relative to this folder.
 */
const intoFolder = ({ dir }: OwnServerConfig) => [`-mkdir ${q(dir)}`, `cd ${q(dir)}`];

/**
 * SFTP makes one level at a time, so "img/a b/x.png" needs "img" and then "img/a b". Sorting puts
 * a folder before those inside it.
 */
function foldersOf(files: readonly SiteFile[]): string[] {
  const folders = files.flatMap(({ rel }) =>
    [...rel.matchAll(/\//g)].map(({ index }) => rel.slice(0, index)),
  );
  return [...new Set(folders)].sort().map((folder) => `-mkdir ${q(folder)}`);
}

/** What a file is called until the whole of it is on the server. Each computer has a name of its own there. */
export const arrivingName = (): string =>
  `.varnolt-${createHash('sha256').update(publicKey()).digest('hex').slice(0, 12)}`;

/**
 * Until the rename, visitors get the old file. The arriving name can serve every file in turn
 * because each rename frees it, so two publishings must not overlap. A server that refuses the
 * chmod doesn't stop the run.
 */
const putWhole = ({ abs, rel }: SiteFile) => {
  const arriving = q(arrivingName());
  return [`put ${q(abs)} ${arriving}`, `-chmod 644 ${arriving}`, `rename ${arriving} ${q(rel)}`];
};

/** The site's address, or that of one of its pages. */
function addressOf({ url }: OwnServerConfig, page: string): string {
  if (!url || !page) return url;
  const address = new URL(url);
  // Dropping the slash at the end avoids a double one: "/" and "b é.html" give "/b%20%C3%A9.html".
  // The encoding also keeps a "#" or "?" in a name from ending the path.
  address.pathname = `${address.pathname.replace(/\/$/, '')}/${encodeURIComponent(page)}`;
  return readable(address.href);
}

/**
 * Turns whatever is thrown into an answer, so the window gets a reason and the details go to the
 * log.
 */
const answering =
  <Args extends unknown[], Done>(work: (...args: Args) => OwnAnswer<Done> | Promise<OwnAnswer<Done>>) =>
  async (_event: unknown, ...args: Args): Promise<OwnAnswer<Done>> => {
    try {
      return await work(...args);
    } catch (error) {
      warn('[own-server]', messageOf(error));
      // "disk" is a full disk on this computer; one on the server is told as "full" by the SFTP
      // run.
      return refuse(isNoSpace(error) ? 'disk' : 'other');
    }
  };

export function registerOwnServer(registry: Registry, deps: OwnServerDeps) {
  const { ensureKey, sftp, stop } = createSsh();
  // Must come before the handlers are served, so the first status already knows the sites taken
  // over.
  bringSitesAlong(readCfg());
  onProjectMove(followStudios);

  function status(): OwnAnswer<OwnServerStatus> {
    const cfg = readCfg();
    // Without an address there is nothing to show as online, though files may have been sent.
    const pages = cfg?.url ? [...firstPagesAt(placeOf(cfg))] : [];
    const online = pages.map(([studio, page]) => [studio, { page, url: cfg ? addressOf(cfg, page) : '' }]);
    return {
      ok: true,
      cfg,
      pub: publicKey(),
      unfinished: cfg ? unfinishedSites() : [],
      online: Object.fromEntries(online),
    };
  }

  async function key(): Promise<OwnAnswer<{ pub: string }>> {
    const pub = await ensureKey();
    return pub ? { ok: true, pub } : refuse('keygen');
  }

  async function save(fields: unknown): Promise<OwnAnswer> {
    const cfg = cleanCfg(fields);
    if (!cfg) return refuse('fields');
    if (!(await ensureKey())) return refuse('keygen');
    // Stored before the login is tried, so the fields survive a failure, for instance while the
    // key is not yet authorized on the server.
    storeCfg(cfg);
    return sftp(cfg, intoFolder(cfg), SFTP_TIMEOUT_MS);
  }

  // What was published is not touched, so a site can go on after the same server is connected
  // again.
  function forget(): OwnAnswer {
    removeCfg();
    removeKeys();
    return { ok: true };
  }

  /** The person's site may have a start page that was never sent from here. */
  async function refuseForeignStart(cfg: OwnServerConfig): Promise<OwnAnswer<PublishedSite> | undefined> {
    // The listing succeeds only if the file exists, whoever put it there.
    const found = await sftp(cfg, [`ls ${q(`${cfg.dir}/${START_PAGE}`)}`], SFTP_TIMEOUT_MS);
    if (found.ok) return refuse('taken');
    // Other failures count as no start page found; if the login itself is at fault, sending meets
    // the same reason again.
    return found.error === 'reach' ? found : undefined;
  }

  /** A server that has no room left, or is cut off, keeps the whole page that was online. */
  async function send(cfg: OwnServerConfig, files: readonly SiteFile[]): Promise<OwnAnswer> {
    const into = [...intoFolder(cfg), ...foldersOf(files)];
    const sent = await sftp(cfg, [...into, ...files.flatMap(putWhole)], PUBLISH_TIMEOUT_MS);
    if (sent.ok || (sent.error && NOT_LET_IN.includes(sent.error))) return sent;
    // Clears away a partly written file. Its own result doesn't matter, as the first reason is the
    // one to tell.
    await sftp(cfg, [...intoFolder(cfg), `rm ${q(arrivingName())}`], SFTP_TIMEOUT_MS);
    if (sent.error !== 'dir') return sent;
    // Some servers let no file take the place of another, or let nobody make a new one.
    const puts = files.map(({ abs, rel }) => `put ${q(abs)} ${q(rel)}`);
    // Without the arriving name, a break in this run can leave a file half written, so it is only
    // the second choice.
    return sftp(cfg, [...into, ...puts], PUBLISH_TIMEOUT_MS);
  }

  /** Only sends and overwrites: what the site no longer has stays on the server. */
  async function publish(
    studio: string,
    page: string,
    mayTakeAlong: readonly string[],
    mayReplace: boolean,
  ): Promise<OwnAnswer<PublishedSite>> {
    const cfg = readCfg();
    if (!cfg || !publicKey()) return refuse('none');
    if (!okDir(deps, studio)) return refuse('projectOff');
    if (!listDocs(studio)?.some(({ kind, path }) => kind === 'page' && path === page)) return refuse('gone');
    // Denied files are dropped here, before the plan is made, so they are neither sent nor asked
    // about.
    const site = siteFiles(studio, (path) => deps.writeDenyReason(path) !== '');
    if (!site) return refuse('big');
    const place = placeOf(cfg);
    const plan = planSite(studio, page, site, place);
    const { files, begins, question } = plan;
    // An agent may have written another one while the person was asked.
    if (plan.beside.some((name) => !mayTakeAlong.includes(name)))
      return { ...refuse('beside'), pages: plan.beside, start: question.start };
    if (files.length === 0) return refuse('other');
    if (question.studio && !mayReplace) return { ...refuse('taken'), ...question };
    // Read before the next note overwrites it.
    const brokeOff = unfinishedOf(studio);
    const note = (at: Unfinished | undefined) =>
      attempt('[own-server] the publishing was not noted', () => noteUnfinished(studio, at));
    // Noted before the server is contacted, so a publishing that is cut off by the end of the
    // program is still told afterwards.
    note({});
    // The look is skipped when a publishing broke off at this very place, since the start page
    // there may be its own. At another place the note doesn't count.
    const mayBeForeign = plan.hasFirstStart && !mayReplace && brokeOff?.place !== place;
    const refusal = mayBeForeign ? await refuseForeignStart(cfg) : undefined;
    // Names the place and the copied page before the first file leaves, so a later try can tell
    // what it may find there.
    if (!refusal) note({ place, start: plan.copied });
    const answer = refusal ?? (await send(cfg, files));
    if (!answer.ok) {
      if (answer.error && NOTHING_SENT.includes(answer.error)) note(brokeOff);
      // The look at the server knows only that a start page is there; the details for the question
      // come from the plan.
      return answer.error === 'taken' ? { ...answer, ...question } : answer;
    }
    // The files are online by now, so a failure to write this down must not turn the answer into
    // an error.
    attempt('[own-server] what was sent was not noted', () => noteSent(place, studio, plan));
    // Empty when the page is what the bare address already shows.
    const shown = plan.hasStart ? '' : basename(page);
    const missing = missingFrom(files);
    const { left } = plan;
    return {
      ok: true,
      count: files.length,
      url: addressOf(cfg, shown),
      page: shown,
      start: begins,
      left,
      missing,
    };
  }

  let last: Promise<unknown> = Promise.resolve();
  /** Each goes on from what the one before has sent, and all files arrive under one name. */
  function publishInTurn(...args: Parameters<typeof publish>): ReturnType<typeof publish> {
    const done = last.then(() => publish(...args));
    // A failed publishing must not block the ones after it. The caller still gets the failure,
    // through the promise returned.
    last = done.catch(() => undefined);
    return done;
  }

  async function openSite(page: string): Promise<OwnAnswer> {
    const cfg = readCfg();
    // addressOf gives a readable form; parsing it again yields the encoded address that is handed
    // over.
    if (cfg?.url) await deps.openExternal(new URL(addressOf(cfg, page)).href);
    return cfg?.url ? { ok: true } : { ok: false };
  }

  serve(registry, ownServerBridge, {
    ownServerStatus: status,
    ownServerKey: answering(key),
    ownServerSave: answering(save),
    ownServerForget: answering(forget),
    ownServerPublish: answering(publishInTurn),
    ownServerOpenSite: answering(openSite),
  });
  // Ends the running SSH programs and makes later runs of this registration fail, so it is meant
  // for the end.
  return { stop };
}
