import { t } from '../../../core/i18n.ts';

/** What the person reads under an answer that is not whole; nothing for one that is. Each protocol has its own words. */
export function cutNote(name: string, reason: unknown): string | undefined {
  if (/^(length|max_output_tokens|MAX_TOKENS)$/.test(String(reason))) return t('main.prov.cutByLimit');
  const isFiltered = /^(content_filter|SAFETY|RECITATION|BLOCKLIST|PROHIBITED_CONTENT|SPII)$/.test(
    String(reason),
  );
  return isFiltered ? t('main.prov.cutByFilter', { name }) : undefined;
}
