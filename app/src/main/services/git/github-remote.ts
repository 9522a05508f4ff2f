import { outsideAddress } from '../../core/outside-services.ts';

// Read strictly, so that git can't take another host from the same address.
const USER = String.raw`(?:[\w.~%:+-]+@)?`;
const REPOSITORY = String.raw`(?<name>[\w.-]+/[\w.-]+?)(?:\.git)?/?$`;
const WEB_FORM = new RegExp(String.raw`^https?://${USER}(?<host>[\w.-]+(?::\d+)?)/${REPOSITORY}`, 'i');
const SSH_FORMS = [
  new RegExp(String.raw`^ssh://(?:\w[\w.-]*@)?(?<host>[\w.-]+)(?::\d+)?/${REPOSITORY}`),
  new RegExp(String.raw`^(?:\w[\w.-]*@)?(?<host>[\w.-]+):/?${REPOSITORY}`),
];

export function githubSite(): URL | undefined {
  const address = outsideAddress('githubHost', '/');
  return address ? new URL(address) : undefined;
}

/** "owner/repo" of a repository on GitHub; null for any other address. */
export function parseGithubRemote(url: string): string | null {
  const site = githubSite();
  for (const form of [WEB_FORM, ...SSH_FORMS]) {
    const { host, name } = form.exec(url)?.groups ?? {};
    if (host && name && host.toLowerCase() === (form === WEB_FORM ? site?.host : site?.hostname)) return name;
  }
  return null;
}
