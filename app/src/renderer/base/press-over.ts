const LOOK_MS = 50;
const LONGEST_MS = 5000;

/** What is being pressed. In a separate window, whose page has no doctype, a bare `:active` finds links only. */
export const PRESSED = ':is(:active)';

/** Ends with the press that is under way: what is rebuilt or moves under the pointer never gets its click. */
export async function pressOver(page: Document): Promise<void> {
  for (let waited = 0; waited < LONGEST_MS && page.querySelector(PRESSED); waited += LOOK_MS)
    await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
}
