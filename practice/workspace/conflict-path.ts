/** Where an agent's version of a file stands beside the one that somebody else has written meanwhile. */
export const conflictPath = (path: string): string => path.replace(/(\.\w+)?$/, '.conflict$1')
