/** Visible labels of the brain's profiles, skills and categories, by id. Its Russian texts are the brain data's own. */
interface BrainLabel {
  readonly title: { readonly ru: string; readonly en: string };
  readonly description?: { readonly ru: string; readonly en: string };
}

const BRAIN_I18N: Readonly<Record<string, BrainLabel>> = {};

export function brainLabel(
  id: string,
  field: 'title' | 'description',
  lang: string,
  fallback?: unknown,
): string {
  const pair = Object.hasOwn(BRAIN_I18N, id) ? BRAIN_I18N[id]?.[field] : undefined;
  return (lang !== 'ru' && pair?.en) || pair?.ru || String(fallback ?? '');
}
