// What the installed ffmpeg can do. Each list is asked for once; a query that failed is asked again.
import { PROBE_MS, run } from './runner.ts';

const answers = new Map<string, string>();

async function ask(option: string, stop?: AbortSignal): Promise<string> {
  const known = answers.get(option);
  if (known !== undefined) return known;
  const { stdout } = await run('ffmpeg', ['-hide_banner', option], stop, PROBE_MS);
  if (stdout !== undefined) answers.set(option, stdout);
  return stdout ?? '';
}

export async function videoEncoder(stop?: AbortSignal): Promise<'libx264' | 'h264_videotoolbox' | 'mpeg4'> {
  const list = await ask('-encoders', stop);
  if (/\blibx264\b/.test(list)) return 'libx264';
  return list.includes('h264_videotoolbox') ? 'h264_videotoolbox' : 'mpeg4';
}

export async function hasFilter(name: string): Promise<boolean> {
  const lines = (await ask('-filters')).split('\n');
  return lines.some((line) => line.trim().split(/\s+/)[1] === name);
}

/** The option that reads a filter graph from a file. A build without a version number is a recent one. */
export async function graphFileOption(): Promise<string> {
  const major = /version n?(\d+)\./.exec(await ask('-version'))?.[1];
  return Number(major) < 7 ? '-filter_complex_script' : '-/filter_complex';
}
