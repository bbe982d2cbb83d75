/** The outcome of the work, or a failure with this sentence once the time is up. The work itself goes on. */
export async function withinLimit<Outcome>(
  work: Promise<Outcome>,
  limitMs: number,
  otherwise: string,
): Promise<Outcome> {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(otherwise)), limitMs)
  })
  return Promise.race([work, limit]).finally(() => clearTimeout(timer))
}
