const idBelow = (path: string, section: string): string | null =>
  path.startsWith(section) ? path.split('/').at(-1) || null : null

/** The conversation that a path shows: at most one of the three. "new" stands for a thread to be written. */
export const openConversation = (path: string) => ({
  topicId: idBelow(path, '/topics/'),
  dmId: idBelow(path, '/dms/'),
  threadId: idBelow(path, '/threads/') ?? /^\/p\/[^/]+\/([^/]+)/.exec(path)?.[1] ?? null,
})
