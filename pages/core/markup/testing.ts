const TRIES = 5

/**
 * What others write must not hold up a page, however long it is. The time for the whole text is measured by that for
 * an eighth, which a busy machine slows as much: 8 times as long is normal, and 64 times a hold-up.
 */
export function keepsPace(work: (text: string) => void, text: string): boolean {
  const duration = (part: string) => {
    const begun = performance.now()
    work(part)
    return performance.now() - begun
  }
  const growth = () => duration(text) / Math.max(duration(text.slice(0, text.length / 8)), 50)
  return Array.from({ length: TRIES }).some(() => growth() < 25)
}
