/** Nothing for a drawing that has a shape but no size: the browser reports it as fitted into 300 × 150. */
export function ownWidth({ src, naturalWidth, naturalHeight }: HTMLImageElement): number | undefined {
  const isFitted = naturalWidth === 300 || naturalHeight === 150;
  return src.startsWith('data:image/svg') && isFitted ? undefined : naturalWidth;
}
