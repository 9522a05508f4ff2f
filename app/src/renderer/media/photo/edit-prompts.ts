// The English requests that tell a model to change one thing only.

/** Each area's parts with their English names. The skin has ready actions instead. */
export const AREAS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  face: {
    eyes: 'the eyes',
    brows: 'the eyebrows',
    lashes: 'the eyelashes',
    lips: 'the lips',
    nose: 'the nose',
    cheeks: 'the cheekbones',
    chin: 'the chin',
    ears: 'the ears',
    smile: 'the smile and teeth',
    makeup: 'the make-up',
    beard: 'the beard and moustache',
  },
  hair: {
    style: 'the hairstyle',
    color: 'the hair color',
    length: 'the hair length',
    styling: 'the hair styling',
  },
  skin: {},
  body: {
    outfit: 'the clothes',
    figure: 'the figure',
    jewelry: 'the jewelry and accessories',
    pose: 'the pose',
  },
  scene: {
    background: 'the background',
    facelight: 'the light on the face',
    daytime: 'the time of day and the light',
  },
};

/**
 * The keys also name the menu's labels under `mstudio.skin.`, and their order here is the order of
 * the rows. A new action therefore needs a label there too.
 */
export const SKIN_ACTIONS: Readonly<Record<string, string>> = {
  tone: 'even out the skin tone',
  redness: 'remove redness and blemishes',
  shine: 'remove oily shine',
  shadows: 'soften the shadows under the eyes',
};

/**
 * The keys are what the strength pick stores and shows by its labels; only the English words reach
 * the model.
 */
export const SKIN_STRENGTHS = { soft: 'very lightly', mid: 'moderately', strong: 'strongly' } as const;

export interface Skin {
  strength: keyof typeof SKIN_STRENGTHS;
  /** Keep moles and freckles. */
  moles: boolean;
}

/**
 * `action` must be a key of `SKIN_ACTIONS`, since a missing one would put "undefined" into the
 * request. With `soft` and `tone` it begins "Retouch only the facial skin, very lightly: even out
 * the skin tone."
 */
export const mediaSkinPrompt = ({ strength, moles }: Skin, action: string): string =>
  `Retouch only the facial skin, ${SKIN_STRENGTHS[strength]}: ${SKIN_ACTIONS[action]}. Keep natural skin texture with visible pores${moles ? ' and keep every mole and freckle' : ''}. Do not change the face shape, features, make-up, hair, light or background.`;

/**
 * For the brush the model is pointed to the red paint that `mediaBrushMask` draws over the
 * picture, so the wording and the color of the paint must change together. A part that isn't in
 * `AREAS` is named by its key.
 */
export const areaPrompt = (area: string, part: string, text: string): string =>
  `Edit only ${area === 'brush' ? 'the area painted in red' : (AREAS[area]?.[part] ?? part)}: ${text}`;
