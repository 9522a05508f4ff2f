export const ONB_FLAG = 'onb:seen2';
export const SETUP_FLAG = 'setup:done';

/** A page without storage would get the tour at every start, so there it counts as seen. */
export function wasSeen(flag: string): boolean {
  try {
    return localStorage.getItem(flag) === '1';
  } catch {
    return flag === ONB_FLAG;
  }
}
