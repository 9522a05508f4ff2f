const LOOK_MS = 50;
const LONGEST_MS = 5000;

/** Ends with the press that is under way: what is rebuilt or moves under the pointer never gets its click. */
export async function pressOver(page: Document): Promise<void> {
  for (let waited = 0; waited < LONGEST_MS && page.querySelector(':active'); waited += LOOK_MS)
    await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
}
