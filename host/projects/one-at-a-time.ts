const last = new Map<string, Promise<unknown>>()

/** Runs work with the same key one after the other, whatever becomes of it. */
export function oneAtATime<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
  const run = (last.get(key) ?? Promise.resolve()).then(work, work)
  last.set(key, run)
  const forget = () => {
    if (last.get(key) === run) last.delete(key)
  }
  run.then(forget, forget)
  return run
}

/** Changes the files of a folder, which stay as the work has found them until it is done. */
export const changeFiles = <Result>(folder: string, work: () => Promise<Result>): Promise<Result> =>
  oneAtATime(`files of ${folder}`, work)
