// How a component's properties become its look. The page draws by it and the check measures by it.
import { dsContrast } from './colour.ts';
import { type DesignSystemDoc, dsPropCss, dsTokens, type Fields } from './document.ts';
import { dsDefined } from './edits.ts';
import { dsPx, unbraced } from './form.ts';
import { dsGlassCss } from './glass.ts';
import { dsPageColor } from './roles.ts';
import { dsCmpProps, dsKindOf } from './states.ts';
import { dsFontCss, dsTypeStyle, lengthOf, weightOf } from './text-styles.ts';

/** Their height is a smallest one, so that the content never spills over. */
const GROW_KINDS = ['card', 'menu', 'toast'];

/** Style properties by their names in the DOM; what doesn't resolve is left out. */
export function dsCmpStyle(ds: DesignSystemDoc, component: Fields, state: string, themeId: string): Fields {
  const props = dsCmpProps(component, state);
  const kind = dsKindOf(component);
  const css = (value: unknown) => dsPropCss(ds, value, themeId);
  const length = (value: unknown) => dsPx(css(value));
  const edge = length(props.borderW) || length('{hairline}') || '1px';
  const [border, opacity] = [css(props.border), css(props.opacity)];
  if (kind === 'line') {
    const width = length(props.size) || '160px';
    return dsDefined({ background: border || 'currentColor', height: edge, width, opacity });
  }
  const glass = props.glass ? dsTokens(ds, 'glass').find(({ name }) => name === unbraced(props.glass)) : null;
  const font = props.font ? dsTypeStyle(ds, unbraced(props.font)) : null;
  const side = kind === 'checkbox' ? length(props.size) : '';
  const layers = [
    {
      background: css(props.bg),
      color: css(props.text),
      border: border ? `${edge} solid ${border}` : '0',
      borderRadius: length(props.radius),
      [GROW_KINDS.includes(kind) ? 'minHeight' : 'height']: length(props.height),
      width: length(props.width),
      paddingInline: length(props.padX),
      paddingBlock: length(props.padY),
      boxShadow: css(props.shadow),
      opacity,
    },
    glass ? dsGlassCss(ds, glass, themeId) : {},
    { outline: state === 'focus' ? `2px solid ${css('{focus}') || 'currentColor'}` : '' },
    { width: side, height: side },
    font ? dsFontCss(ds, font) : {},
    {
      fontSize: dsPx(lengthOf(props.fontSize)),
      fontWeight: weightOf(props.fontWeight),
      letterSpacing: dsPx(lengthOf(props.letterSpacing)),
    },
  ];
  return Object.assign({}, ...layers.map(dsDefined));
}

/** Of the component's text on its background, over the page. `inherited` is the colour of a text that sets none. */
export function dsCmpContrast(
  ds: DesignSystemDoc,
  component: Fields,
  state: string,
  themeId: string,
  inherited = '',
): number | undefined {
  if (dsKindOf(component) === 'line') return undefined;
  const { bg, text } = dsCmpProps(component, state);
  const page = dsPageColor(ds, themeId);
  return dsContrast(dsPropCss(ds, text, themeId) || inherited, dsPropCss(ds, bg, themeId) || page, page);
}
