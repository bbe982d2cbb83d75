/** How long a page may take to show what a test waits for, on a machine that is busy with much else. */
export const PATIENCE_MS = 90_000
