// The fields that each model of the media double takes. Written apart from the product's tables, so that it can object.

/** A model's path, then its fields; those with a "!" are required. The first row that fits holds. */
const WAVESPEED: readonly (readonly [RegExp, string])[] = [
  // Edits of a picture.
  [/^bria\/increase-resolution$/, 'image! desired_increase'],
  [/^bria\/expand$/, 'image! aspect_ratio!'],
  [/^bria\/fibo\/colorize$/, 'image! style'],
  [/^bria\/virtual-try-on$/, 'image! reference_images! output_format'],
  [/^(bria\/remove-background|bria\/fibo\/restore|wavespeed-ai\/face-enhancer\/image)$/, 'image!'],
  // Pictures.
  [/^midjourney\/text-to-image$/, 'prompt! aspect_ratio hd'],
  [/^ideogram-ai\/ideogram-v4\.5$/, 'prompt! aspect_ratio resolution quality'],
  [/^x-ai\/grok-imagine-image-v2\.0\/text-to-image$/, 'prompt! aspect_ratio resolution quality'],
  [/^x-ai\/grok-imagine-image-v2\.0\/edit$/, 'prompt! resolution quality'],
  [/^alibaba\/qwen-image-3\.0\//, 'prompt! aspect_ratio resolution'],
  [/^openai\/gpt-image-2\.6-flare\//, 'prompt! aspect_ratio resolution quality output_format'],
  [/^kwaivgi\/kling-image-o3\//, 'prompt! aspect_ratio resolution num_images output_format'],
  [
    /^(bytedance\/seedream-v5|google\/nano-banana-|black-forest-labs\/flux-3\/)/,
    'prompt! aspect_ratio resolution output_format',
  ],
  // Songs, speech and effects.
  [/^minimax\/music-2\.6$/, 'prompt! lyrics is_instrumental bitrate sample_rate'],
  [/^minimax\/music-02$/, 'prompt! lyrics! bitrate sample_rate'],
  [/^minimax\/music-cover$/, 'prompt! audio! bitrate sample_rate'],
  [/^minimax\/speech-2\.6-(turbo|hd)$/, 'text! voice_id! speed pitch emotion format language_boost'],
  [/^mureka-ai\/mureka-v9\.5\/generate-song$/, 'lyrics! prompt output_format gender'],
  [/^mureka-ai\/mureka-v8\/extend-song$/, 'audio! lyrics! extend_at extend_type! output_format'],
  [/^mureka-ai\/stem-song$/, 'audio! model!'],
  [/^google\/lyria-3-pro\/music$/, 'prompt!'],
  [/^elevenlabs\/music$/, 'prompt! music_length_ms! force_instrumental'],
  [/^elevenlabs\/eleven-v3$/, 'text! voice_id! stability similarity'],
  [/^elevenlabs\/sound-effects-v3$/, 'prompt! duration! loop prompt_influence'],
  [/^mirelo-ai\/sfx-2\.0\/text-to-audio$/, 'prompt! duration! output_format negative_prompt'],
  [/^wavespeed-ai\/omnivoice\/text-to-speech$/, 'text! voice_description! speed'],
  [/^wavespeed-ai\/omnivoice\/voice-clone$/, 'text! audio! speed'],
  [/^wavespeed-ai\/audio-vocal-isolator$/, 'audio!'],
  // Edits of a video, and the singing portrait.
  [/\/video-extend$/, 'video! prompt resolution duration generate_audio'],
  [/^bytedance\/video-upscaler$/, 'video! target_resolution!'],
  [/^alibaba\/wan-2\.7\/video-edit$/, 'video! prompt! resolution audio_setting duration'],
  [/\/openai-whisper-with-video$/, 'video! task enable_timestamps language'],
  [/^elevenlabs\/dubbing$/, 'video! target_lang!'],
  [/\/video-background-remover$/, 'video! background_color output_container_and_codec preserve_audio'],
  [/\/video-to-audio$/, 'video! prompt duration! preserve_speech output_format'],
  [/\/infinitetalk$/, 'image! audio! prompt seed resolution'],
  [/\/infinitetalk-fast$/, 'image! audio! prompt seed'],
  // Videos.
  [/^google\/veo3\.1-lite\//, 'prompt! duration! resolution aspect_ratio negative_prompt'],
  [/^google\/veo3\.1(-fast)?\//, 'prompt! duration! resolution aspect_ratio generate_audio negative_prompt'],
  [/^kwaivgi\/kling-v3\.0-std\//, 'prompt! duration! aspect_ratio sound negative_prompt'],
  [/^kwaivgi\/kling-v4\.0-flash\//, 'prompt! duration! aspect_ratio'],
  [/^alibaba\/wan-2\.7\//, 'prompt! duration! resolution aspect_ratio negative_prompt'],
  [
    /^(bytedance\/seedance-|alibaba\/wan-3\.0\/|vidu\/q3\/)/,
    'prompt! duration! resolution aspect_ratio generate_audio',
  ],
  [/^(minimax\/hailuo-2\.3\/|runwayml\/gen4-turbo$)/, 'prompt! duration!'],
  [/^lightricks\/ltx-2-fast\//, 'prompt! duration! generate_audio'],
  [/^openai\/sora-2\//, 'prompt! duration! size'],
  [/^pixverse\/pixverse-v6\//, 'prompt! duration! resolution aspect_ratio generate_audio_switch'],
  [/^luma\/ray-3\.2\//, 'prompt! duration! resolution size'],
  [
    /^(google\/gemini-omni|kwaivgi\/kling-v4\.0\/|x-ai\/grok-imagine-video|minimax\/h3\/)/,
    'prompt! duration! resolution aspect_ratio',
  ],
];

/**
 * The pictures share one list. `image_urls` is optional, so the same row serves making a picture
 * and editing one.
 */
const PICTURE = 'prompt! size resolution n image_urls';
/**
 * Looked up by the `model` in the body, not by a path. `model` itself is left out of these rows
 * because `faultAtApimart` adds it to each as a required field.
 */
const APIMART: Readonly<Record<string, string>> = {
  'seedream-5-0-pro': PICTURE,
  'nano-banana-pro': PICTURE,
  'nano-banana-2.1': PICTURE,
  'gpt-image-2.6': PICTURE,
  'wan2.7': 'prompt! duration! resolution size negative_prompt image_urls',
  'kling-v3': 'prompt! duration! mode aspect_ratio audio negative_prompt image_urls',
  suno: 'version! custom instrumental style! audio_format title prompt auto_lyrics vocal_gender duration',
};

export type Body = Readonly<Record<string, unknown>>;

/** What is wrong with the request, or the empty text. */
export function faultOfFields(fields: string | undefined, body: Body): string {
  // Undefined means that no row fitted the model. Both callers let it through unchanged instead of
  // adding their common fields to it.
  if (fields === undefined) return 'model not found';
  const names = fields.split(' ');
  // A name is known with or without its "!". With the fields `prompt! size`, a body of `prompt`
  // and `seed` is stopped at `seed`; only the first stranger is found.
  const unknown = Object.keys(body).find((name) => !names.includes(name) && !names.includes(`${name}!`));
  // A required field has to be truthy: an empty text, 0 or false counts as missing just as an
  // absent field does. The kind of the value is not looked at.
  const missing = names.find((name) => name.endsWith('!') && !body[name.slice(0, -1)]);
  // An unknown field is told before a missing one. For the fields `prompt!` and the body `{ seed:
  // 1 }` the answer is "unknown field seed", and the missing prompt shows only once `seed` is
  // gone. The slice takes the "!" off the name.
  return unknown ? `unknown field ${unknown}` : missing ? `field ${missing.slice(0, -1)} is required` : '';
}

/**
 * Joins three parts into one list: the model's row, the picture field that the ending or kind of
 * its path calls for, and the base64 switch that every model here may take.
 */
export function faultAtWaveSpeed(model: string, body: Body): string {
  // The order of the rows matters where two fit: `alibaba/wan-2.7/video-edit` also fits the
  // general row for `alibaba/wan-2.7/`, which would refuse its `video`. A narrow row therefore has
  // to stand above the broad one.
  const fields = WAVESPEED.find(([path]) => path.test(model))?.[1];
  // Edits of pictures need the plural `images`, videos made from a picture the single `image`. A
  // path that ends in `/video-edit` fits neither pattern and gets no extra field. The leading
  // space is needed, because the text is joined to the row and later split at spaces.
  const pictures = /\/(image-)?edit$/.test(model)
    ? ' images!'
    : /image-to-video|i2v|gen4/.test(model)
      ? ' image!'
      : '';
  // `minimax/hailuo-2.3/image-to-video` becomes `prompt! duration! image! enable_base64_output`.
  // For a model without a row the `&&` hands on undefined.
  return faultOfFields(fields && `${fields}${pictures} enable_base64_output`, body);
}

export function faultAtApimart(body: Body): string {
  const fields = APIMART[String(body.model)];
  // `1080p` is refused here, while `1080P` and `2K` pass, as does a request without a resolution.
  // It is tested before the fields, so this fault is told first even when others are present.
  if (/[a-z]$/.test(String(body.resolution ?? ''))) return 'resolution is written in capitals';
  return faultOfFields(fields && `${fields} model!`, body);
}
