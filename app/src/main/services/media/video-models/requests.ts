// The provider's request for a clean job, once its photo, source clip or voice has an address.
import type { ClipJob, EditJob, TalkJob, VideoJob } from '../../../../shared/video/video-jobs.ts';
import { EDITS, modelOf, TALK, VOCALS } from './tables.ts';

type Size = { readonly width: number; readonly height: number } | null | undefined;
type Body = Record<string, unknown>;
type Built = { model: string; body: Body } | { errorKey: string };

/** A shape twice too wide counts as far off as one twice too tall. */
export function nearestRatio(ratios: readonly string[], size: Size): string {
  if (!size?.width || !size.height) return '';
  const distance = (ratio: string) => {
    const [across = 1, down = 1] = ratio.split(':').map(Number);
    return Math.abs(Math.log(across / down / (size.width / size.height)));
  };
  return ratios.reduce((best, next) => (distance(next) < distance(best) ? next : best), ratios[0] ?? '');
}

function clipRequest(job: ClipJob, image: string, size: Size): Built {
  if (!job.prompt && !image) return { errorKey: 'main.mvideo.needPrompt' };
  const model = modelOf(job.model);
  const body: Body = { prompt: job.prompt || 'Bring this picture to life with natural, gentle motion.' };
  if (image) body.image = image;
  body.duration = job.duration;
  if (Object.keys(model.res).length > 1) body.resolution = job.resolution;
  // A clip from a photo takes the photo's shape; only a model with a ratio field of its own must be told it.
  if (model.ratioKey) body[model.ratioKey] = (image && nearestRatio(model.ratios, size)) || job.ratio;
  else if (model.sizeKey && !image) body.size = job.ratio === '9:16' ? '720*1280' : '1280*720';
  else if (model.ratios.length && !image) body.aspect_ratio = job.ratio;
  if (model.audioKey) body[model.audioKey] = job.audio;
  if (model.negative && job.negative) body.negative_prompt = job.negative;
  return { model: image ? model.i2v : model.t2v, body };
}

function talkRequest(job: TalkJob, image: string, audio: string): Built {
  if (!image) return { errorKey: 'main.mvideo.noImage' };
  if (!audio) return { errorKey: 'main.mvideo.noAudio' };
  const prompt =
    job.prompt ||
    'The person sings this song with real emotion: natural lip sync, expressive face, gentle head and body movement.';
  const body = { image, audio, prompt, seed: -1, ...(!job.fast && { resolution: job.resolution }) };
  return { model: TALK[job.fast ? 'fast' : 'std'].model, body };
}

function editFields({ kind, prompt, duration, target, lang }: EditJob, seconds: number): Body {
  switch (kind) {
    case 'extend': {
      const wish = prompt || 'Continue the scene naturally with the same style, light and characters.';
      return { prompt: wish, resolution: '720p', duration, generate_audio: true };
    }
    case 'upscale':
      return { target_resolution: target };
    case 'restyle': {
      const { max } = EDITS.restyle;
      return { prompt, resolution: '720p', audio_setting: 'origin', duration: seconds > max ? max : 0 };
    }
    case 'subs':
      return { task: 'transcribe', enable_timestamps: true, ...(lang && { language: lang }) };
    case 'dub':
      return { target_lang: lang };
    case 'nobg':
      return { background_color: 'Green', output_container_and_codec: 'mp4_h264', preserve_audio: true };
    case 'sound':
      return {
        prompt,
        duration: Math.max(1, Math.ceil(seconds)),
        preserve_speech: true,
        output_format: 'mp3',
      };
  }
}

/** `videoUrl` is the address of an edit's source, or of a singing portrait's isolated voice. */
export function buildVideo(job: VideoJob, imageUrl = '', videoUrl = '', seconds = 0, imgSize?: Size): Built {
  if (job.kind === 'video') return clipRequest(job, imageUrl, imgSize);
  if (job.kind === 'talk') return talkRequest(job, imageUrl, videoUrl);
  if (!videoUrl || job.kind === 'montage' || job.kind === 'timeline')
    return { errorKey: 'main.mvideo.noVideo' };
  if (job.kind === 'restyle' && !job.prompt) return { errorKey: 'main.mvideo.needPrompt' };
  return { model: EDITS[job.kind].model, body: { video: videoUrl, ...editFields(job, seconds) } };
}

/** `audio` tells the client that the output is sound. */
export const vocalsStep = (audioUrl: string) => ({
  model: VOCALS.model,
  audio: true,
  body: { audio: audioUrl },
});
