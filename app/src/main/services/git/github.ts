// The sign-in to GitHub. The token comes from the window once and never goes back.
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type Done, gitBridge } from '../../../shared/channels/git.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { fetchWithTimeout, isTimeoutError, readJsonCapped } from '../../core/net.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { outsideAddress } from '../../core/outside-services.ts';
import { encryptionTrusted } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile, writeFileAtomic } from '../files/index.ts';
import { box } from '../settings/secret-box.ts';
import { appendJournal, readJournal } from './github-journal.ts';
import { refuse } from './refusals.ts';

const LOGIN_TIMEOUT_MS = 15_000;
const PRIVATE = { mode: 0o600 };

const tokenFile = () => join(userDataDir(), 'github.token.enc');
const metaPath = () => join(userDataDir(), 'github.meta.json');
/**
 * Holds only the name that goes with the token. Whether someone is signed in is decided by the
 * token file alone.
 */
const metaFile = recordFile(metaPath, { damaged: 'replace', ...PRIVATE });

/** The empty text for none; one that can't be decrypted is none. */
export const loadGithubToken = (): string => orElse(() => box.decryptString(readFileSync(tokenFile())), '');

const githubLoginName = (): string => textOf(metaFile.read().login);

/**
 * Throws before anything is written if the token can't be encrypted, and also when its file can't
 * be written; callers rely on that. The name comes second and in an attempt of its own, as a
 * sign-in without a stored name still works.
 */
function saveGithubToken(token: string, login: string): void {
  if (!encryptionTrusted(box)) throw new Error(t('main.gh.cannotStore'));
  writeFileAtomic(tokenFile(), box.encryptString(token), PRIVATE);
  attempt('[github] name', () => metaFile.write({ login }));
}

/** Earlier versions kept the token in the clear. That file goes only when the encrypted one is written. */
export function migratePlainToken(): void {
  const plain = join(userDataDir(), 'github.token');
  // The usual case once the old file has been dealt with.
  if (!existsSync(plain)) return;
  const token = readFileSync(plain, 'utf8').trim();
  // A throw in here skips the removal below, so the old token survives for another try. A blank
  // file holds nothing to keep and is just removed.
  if (token) saveGithubToken(token, githubLoginName());
  rmSync(plain);
}

/**
 * Asks GitHub whose token it is and stores nothing. Failures of the request come back as refusals,
 * so githubLogin needs no catch around it.
 */
async function verifyGithubToken(token: string): Promise<Done<{ login: string }>> {
  // Such a text can't stand in a header, and the failed request would read as a lost connection.
  if (/[^!-~]/.test(token)) return refuse('main.gh.badToken');
  // Spans the reading of the body too: an answer of 200 that isn't JSON ends in the catch, like a
  // lost connection.
  try {
    const headers = {
      Authorization: `Bearer ${token}`,
      Accept: 'application/vnd.github+json',
      'User-Agent': 'VARNOLT-app',
    };
    const response = await fetchWithTimeout(
      outsideAddress('githubApiHost', '/user'),
      { headers },
      LOGIN_TIMEOUT_MS,
    );
    // Has to come before the general check, which would report it as a bare number: 401 is told as
    // a bad token, 503 as an error with code 503.
    if (response.status === 401) return refuse('main.gh.badToken');
    if (!response.ok) return refuse('main.gh.httpError', { code: response.status });
    const login = textOf(recordOf(await readJsonCapped(response)).login).trim();
    return login ? { ok: true, login } : refuse('main.gh.noLogin');
  } catch (error) {
    return refuse(isTimeoutError(error) ? 'main.gh.timeout' : 'main.gh.offline');
  }
}

export function register<Event>(registry: Registry<Event>): void {
  serve(registry, gitBridge, {
    async githubLogin(_event, typed) {
      const token = textOf(typed).trim();
      if (!token) return refuse('main.gh.emptyField');
      const checked = await verifyGithubToken(token);
      if (!checked.ok) return checked;
      // Checked, then stored, then noted: a token that GitHub refuses never reaches the disk, and
      // one that can't be stored leaves no "login" in the journal.
      try {
        saveGithubToken(token, checked.login);
      } catch (error) {
        return { ok: false, error: whyNotSaved(error) };
      }
      appendJournal('login', checked.login);
      return checked;
    },
    // Not a mere query. With no readable token and "login" as the last entry, the sign-in was lost
    // without a sign-out, and that is noted. The new entry then is the last, so asking again adds
    // nothing.
    githubStatus() {
      if (loadGithubToken()) return { ok: true, login: githubLoginName() };
      const [last] = readJournal(1);
      if (last?.event === 'login') appendJournal('missing', last.login);
      return { ok: false };
    },
    githubLogout() {
      // Read before the files go, since the journal needs the name afterwards.
      const login = githubLoginName();
      attempt('[github] sign-out', () => {
        // With force a file that isn't there is no error, so a second sign-out goes through as
        // well.
        for (const file of [tokenFile(), metaPath()]) rmSync(file, { force: true });
      });
      // The outcome is judged by the token file and not by errors: a leftover name does no harm,
      // while a token still on disk means the person is not signed out.
      if (existsSync(tokenFile())) return refuse('main.gh.logoutFail');
      appendJournal('logout', login);
      return { ok: true };
    },
    githubJournal: () => ({ ok: true, entries: readJournal() }),
  });
}
