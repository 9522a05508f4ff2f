// The colour of a layer's picture. The browser's ready filters don't come near enough to the film's.
import { type ColourFx, progFilter } from '../../../shared/video/video-colour.ts';

let made = 0;

export function makeColour() {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  svg.setAttribute('width', '0');
  svg.setAttribute('height', '0');
  const id = `vid-colour-${++made}`;
  let shown = '';
  /** The style that gives a picture of the layer this colour. */
  function filter(fx: ColourFx): string {
    const wanted = progFilter(fx);
    if (wanted && wanted !== shown)
      svg.innerHTML = `<filter id="${id}" color-interpolation-filters="sRGB">${wanted}</filter>`;
    shown = wanted || shown;
    return wanted && `url(#${id})`;
  }
  return { svg, filter };
}
export type Colour = ReturnType<typeof makeColour>;
