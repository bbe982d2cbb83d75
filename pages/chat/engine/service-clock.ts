/** The clocks of people's machines may be hours off, and what was written here is looked for among what is stored there. */
let ahead = 0

/** With a clock that is further off, no secure connection would have come about. */
const MOST_APART = 86_400_000

/** What the service's clock shows, as far as its messages tell. */
export const serviceNow = (): number => Date.now() + ahead

/** A message that was written here at one moment, by `serviceNow`, and stored there at another one since. */
export function noteStored(writtenAt: number, storedAt: number): void {
  const apart = ahead + Math.max(storedAt - serviceNow(), Math.min(storedAt - writtenAt, 0))
  if (Math.abs(apart) < MOST_APART) ahead = apart
}
