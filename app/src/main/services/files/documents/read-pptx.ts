/*
 * Gathers the paragraphs of all slides and puts the lines for pictures, charts and shapes below
 * them.
 */
import type { DocumentRead } from './document-read.ts';
import { elements, officeFile, pictureLines, textIn } from './office-xml.ts';

/** The words of slides, a paragraph on each line. */
export function extractPptx(bytes: Buffer): DocumentRead {
  const file = officeFile(bytes);
  const slides = file.named(/^ppt\/slides\/slide\d+\.xml$/);
  // Pieces of a paragraph join without a gap, and one without words leaves an empty line.
  const lines = slides.flatMap((slide) => elements(file.part(slide), 'p')).map(({ inner }) => textIn(inner));
  return { text: [...lines, ...pictureLines(file, slides)].join('\n'), looks: {} };
}
