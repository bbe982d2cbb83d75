import { wait } from './wait'

const RETRY_MS = 2000

/** For code that works unseen, where no place could say that it is missing. */
export async function untilFetched<Module>(load: () => Promise<Module>): Promise<Module> {
  for (;;)
    try {
      return await load()
    } catch {
      await wait(RETRY_MS)
    }
}
