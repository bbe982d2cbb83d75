/** What is quieter counts as silence, of which nothing can be suppressed. */
const SILENCE = 0.01

/** How loud a waveform of bytes is: the root of its mean square. */
export const loudnessOf = (wave: Uint8Array): number =>
  Math.sqrt(wave.reduce((sum, value) => sum + (value / 128 - 1) ** 2, 0) / wave.length)

/** The share of the sound that was taken away, from 0 to 1. */
export const suppressedShare = (before: number, after: number): number =>
  before < SILENCE ? 0 : Math.min(1, Math.max(0, 1 - after / before))
