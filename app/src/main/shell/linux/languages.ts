const SETTINGS = ['LANGUAGE', 'LC_ALL', 'LC_MESSAGES', 'LANG'];

/** The person's languages as the browser takes them, "ru-RU,ru,en"; nothing when the system names none. */
export function systemLanguages(env: NodeJS.ProcessEnv): string | undefined {
  const names = SETTINGS.map((setting) => env[setting]).find(Boolean) ?? '';
  const tags = names.split(':').map((name) => name.replace(/[.@].*/, '').replace('_', '-'));
  const known = tags.filter((tag) => /^[a-z]{2,3}(-[A-Z]{2})?$/.test(tag));
  if (known.length === 0) return undefined;
  return [...new Set([...known.flatMap((tag) => [tag, tag.replace(/-.*/, '')]), 'en'])].join(',');
}
