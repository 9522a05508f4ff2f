let isOnItsWay = false;

/** Once: after a second reload on the heels of the first, as by a double click, the browser may leave a dead page. */
export function reloadPage(): void {
  if (isOnItsWay) return;
  isOnItsWay = true;
  location.reload();
}
