/** Where a request belongs that must arrive, though the page may show another place by the time it goes out. */
export interface RequestPlace {
  readonly companyId: string | null
  /** A token of the place's account, as it is then. */
  readonly getToken: () => Promise<string>
}

let present: RequestPlace | undefined

/**
 * What the task sends at once is sent for that place. No switch of account or workspace ends it, nor does the end of
 * the page unless it is large. What the task sends later is like any other request, unless
 * it is sent from the same `presentPlace` again.
 */
export function sendFrom<Answer>(place: RequestPlace | undefined, task: () => Answer): Answer {
  const outer = present
  present = place
  try {
    return task()
  } finally {
    present = outer
  }
}

/** Undefined for a request that belongs to whatever the page shows. */
export const presentPlace = (): RequestPlace | undefined => present
