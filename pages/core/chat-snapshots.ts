/** Nothing is cached yet. */
export const clearChatSnapshots = (): Promise<void> => Promise.resolve()
