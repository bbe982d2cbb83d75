/** Everything that the practice workspace knows, in memory. Each resource keeps its own records here. */
export interface World {
  readonly now: () => Date
}
