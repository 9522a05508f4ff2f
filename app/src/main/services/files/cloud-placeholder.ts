/** A file of a synchronised folder whose content is elsewhere: reading it would start a download. */
export function isCloudPlaceholder(stat: { readonly size: number; readonly blocks: number }): boolean {
  return stat.size > 0 && stat.blocks === 0;
}
