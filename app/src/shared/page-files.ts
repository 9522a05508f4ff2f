const SHOWN = /(?:\b(?:src|poster)\s*=\s*["']|url\(["']?)(?![a-z][a-z+.-]*:|\/)([^"'()?#${}]+\.\w+)["')?#]/gi;

/** The files that a page shows by their place beside it. */
export const filesShownBy = (page: string): string[] =>
  [...page.matchAll(SHOWN)].map(([, name = '']) => {
    try {
      return decodeURIComponent(name);
    } catch {
      return name;
    }
  });
