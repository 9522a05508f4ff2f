type CageCode =
  | 'ENGINE_CAGE_PLATFORM_UNVERIFIED'
  | 'ENGINE_CAGE_LAUNCHER_MISSING'
  | 'ENGINE_CAGE_INPUT'
  | 'ENGINE_CAGE_PATH'
  | 'ENGINE_CAGE_STATE_IN_PROJECT'
  | 'ENGINE_CAGE_STATE_OUTSIDE_APP'
  | 'ENGINE_CAGE_DISK_SILENT';

export const cageError = (code: CageCode): Error & { code: CageCode } =>
  Object.assign(new Error(code), { code });
