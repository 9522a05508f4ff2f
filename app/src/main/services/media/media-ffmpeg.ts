// The one way to ffmpeg and ffprobe. They are the computer's own copies; the workspace ships neither.
export { graphFileOption, hasFilter, videoEncoder } from './ffmpeg/abilities.ts';
export {
  cutAudio,
  FULL_STEREO,
  ffmpeg,
  mux,
  PLAIN_FIELDS,
  PLAIN_FRAMES,
  poster,
  strip,
  write,
} from './ffmpeg/commands.ts';
export {
  contentMark,
  firstBytes,
  input,
  isCutOff,
  isPlayedBadly,
  isSilent,
  mp4Seconds,
  mp4Shape,
} from './ffmpeg/file-heads.ts';
export { info, isSubtitleFile, knownDuration, probe, withDurations } from './ffmpeg/probes.ts';
export { type FfResult, has, PROBE_MS, RUN_MS, run } from './ffmpeg/runner.ts';
export {
  copyWhole,
  endAll,
  freePath,
  inWorkFolder,
  isUnfinished,
  leaveMark,
  sweepLeftovers,
  whenComplete,
} from './ffmpeg/work-files.ts';
