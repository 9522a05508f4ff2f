/*
 * Checks the settings, the bundle, the key and the signature, then packs the bundle, describes it
 * in a feed and sends both to the host over ssh. Refusals before packing are returned as codes,
 * while whatever fails during packing or sending is thrown and becomes one `send` answer with a
 * detail. Last, the public address is asked which version it serves, because a successful copy
 * does not prove that readers get the new feed.
 */
import { createHash } from 'node:crypto';
import { createReadStream, existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { messageOf } from '../../../shared/errors.ts';
import { listOf } from '../../../shared/values.ts';
import { fetchWithTimeout } from '../../core/net.ts';
import { outsideAddress, outsideService } from '../../core/outside-services.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { BUNDLE, bundleInfo, requirementOf } from './bundle.ts';
import { archiveName, FEED_LIMIT_MS, FEED_PATH, isVersion, MAX_NOTES, parseFeed } from './feed.ts';
import { toolsOf } from './run-tool.ts';

const DETAIL_CHARS = 300;
const SETTINGS = ['updateHost', 'updateSsh', 'updateFolder', 'updateKey'];

interface Release {
  readonly version: string;
  readonly items?: unknown;
}

type PublishResult =
  | { readonly ok: true; readonly version: string }
  | { readonly ok: false; readonly error: 'mac' | 'app' | 'key' | 'sign' | 'adhoc' | 'version' }
  /** `detail` names the settings that are missing, or tells what failed. */
  | { readonly ok: false; readonly error: 'notSet' | 'send'; readonly detail: string }
  | {
      readonly ok: false;
      readonly error: 'check';
      readonly version: string;
      /**
       * Empty when the host gave no readable answer, undefined when its JSON holds no version.
       */
      readonly got: string | undefined;
    };

interface Publishing {
  readonly app?: string;
  /** Newest first. */
  readonly releases: readonly Release[];
  readonly step?: (code: 'pack' | 'send' | 'check') => void;
  readonly platform?: string;
  readonly runTool?: ReturnType<typeof toolsOf>;
}

/** Makes an installed, signed bundle the version that every workspace is offered. */
export async function publishUpdate({
  app = join('/Applications', BUNDLE),
  releases,
  step = () => undefined,
  platform = process.platform,
  runTool = toolsOf(platform),
}: Publishing): Promise<PublishResult> {
  const refuse = (error: 'mac' | 'app' | 'key' | 'sign' | 'adhoc' | 'version') =>
    ({ ok: false, error }) as const;
  if (platform !== 'darwin') return refuse('mac');
  // An empty setting counts as missing, and the names are reported together in the order of the
  // list.
  const missing = SETTINGS.filter((name) => !outsideService(name));
  if (missing.length > 0) return { ok: false, error: 'notSet', detail: missing.join(', ') };
  if (!existsSync(app)) return refuse('app');
  const key = join(homedir(), '.ssh', outsideService('updateKey'));
  if (!existsSync(key)) return refuse('key');
  if (!(await runTool('codesign', ['--verify', '--deep', '--strict', app])).ok) return refuse('sign');
  // An ad hoc signature passes the check above, but its requirement names a code hash instead of a
  // certificate. A later build could not meet such a requirement, so there would be no signer to
  // compare.
  if (!(await requirementOf(runTool, app)).includes('certificate')) return refuse('adhoc');
  // It becomes a file name and stands in a command on the host.
  const version = await bundleInfo(runTool, app, 'CFBundleShortVersionString');
  if (!isVersion(version)) return refuse('version');

  // `runTool` reports failure as a value; throwing here lets the steps below follow one another
  // without a check after each.
  async function run(program: string, ...args: string[]): Promise<void> {
    const { ok, stderr } = await runTool(program, args);
    if (!ok) throw new Error(stderr);
  }
  let folder: string | undefined;
  try {
    folder = mkdtempSync(join(tmpdir(), 'vnt-publish-'));
    step('pack');
    const file = archiveName(version);
    const archive = join(folder, file);
    await run('ditto', '-c', '-k', '--sequesterRsrc', '--keepParent', app, archive);
    const feed = join(folder, 'latest.json');
    writeFileSync(feed, await feedOf(archive, { version, file, releases }));
    step('send');
    await send(run, { key, archive, file, feed });
  } catch (error) {
    // Secrets are removed before the text is cut, since a secret cut in half might no longer be
    // recognised.
    const detail = redactSecrets(messageOf(error)).slice(0, DETAIL_CHARS);
    return { ok: false, error: 'send', detail };
  } finally {
    // Runs after success and failure alike; `folder` is unset only when creating it failed.
    if (folder) rmSync(folder, { recursive: true, force: true });
  }
  step('check');
  const got = await serverVersion();
  return got === version ? { ok: true, version } : { ok: false, error: 'check', version, got };
}

async function feedOf(
  archive: string,
  { version, file, releases }: { version: string; file: string; releases: readonly Release[] },
): Promise<string> {
  const digest = createHash('sha256');
  // Streams the archive through the hash, so its size does not matter for memory.
  await pipeline(createReadStream(archive), digest);
  const items = releases.find((release) => release.version === version)?.items;
  const notes = listOf(items).slice(0, MAX_NOTES);
  const feed = { version, file, sha256: digest.digest('hex'), size: statSync(archive).size, notes };
  // A feed that no workspace accepts must not be published as a success.
  if (!parseFeed(feed, 'https://host')) throw new Error(`The archive is too large: ${feed.size} bytes`);
  return `${JSON.stringify(feed, null, 2)}\n`;
}

interface Sending {
  readonly key: string;
  readonly archive: string;
  readonly file: string;
  readonly feed: string;
}

/** Both files become visible by a rename, the archive first: no reader ever meets a feed without its archive. */
async function send(
  run: (program: string, ...args: string[]) => Promise<void>,
  { key, archive, file, feed }: Sending,
): Promise<void> {
  const host = outsideService('updateSsh');
  const folder = outsideService('updateFolder');
  // With these options ssh offers only the given key, gives up connecting after 20 seconds and
  // fails instead of asking for a password nobody could type.
  const options = ['IdentitiesOnly=yes', 'ConnectTimeout=20', 'BatchMode=yes'].flatMap((option) => [
    '-o',
    option,
  ]);
  const login = ['-i', key, ...options];
  // Closes the quote, adds an escaped apostrophe and opens it again: `a'b` becomes `'a'\''b'`,
  // which the remote shell reads as one word.
  const quoted = `'${folder.replaceAll("'", `'\\''`)}'`;
  await run('ssh', ...login, host, `mkdir -p ${quoted}`);
  // The copies go to temporary names, so a broken transfer leaves the served files whole.
  await run('scp', ...login, archive, `${host}:${folder}/${file}.tmp`);
  await run('scp', ...login, feed, `${host}:${folder}/latest.json.tmp`);
  // Joined with `&&`, so a failed step stops the rest and the feed is not renamed unless its
  // archive was. The listing is newest first and `tail -n +3` starts at the third line, which
  // keeps the new archive and the one before it for readers who still hold the earlier feed.
  const steps = [
    `cd ${quoted}`,
    `chmod 644 ${file}.tmp latest.json.tmp`,
    `mv -f ${file}.tmp ${file}`,
    'mv -f latest.json.tmp latest.json',
    'ls -t VARNOLT-*-mac-arm64.zip | tail -n +3 | xargs rm -f',
  ];
  await run('ssh', ...login, host, steps.join(' && '));
}

/** The version that everybody is offered now; the empty text when the host can't say. */
export async function serverVersion(): Promise<string | undefined> {
  try {
    // The changing query keeps a cache on the way from answering with an older feed.
    const address = `${outsideAddress('updateHost', FEED_PATH)}?t=${Date.now()}`;
    const response = await fetchWithTimeout(address, undefined, FEED_LIMIT_MS);
    return ((await response.json()) as { version?: string }).version;
  } catch {
    return '';
  }
}
