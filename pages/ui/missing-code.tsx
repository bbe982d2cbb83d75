import { useHasNetwork } from '@/core/realtime/presence'
import { Button } from './button'
import { EmptyState } from './states'

const ENTRY = /<script type="module"[^>]* src="([^"]+)"/
const PATIENCE_MS = 5000

/** The pages that are served by now, against those that run here. Null where nobody answers. */
export type ServedVersion = 'same' | 'newer' | null

export async function servedVersion(): Promise<ServedVersion> {
  const own = document.querySelector<HTMLScriptElement>('script[type="module"][src]')?.src
  try {
    const answer = await fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(PATIENCE_MS) })
    const [, served] = ENTRY.exec(await answer.text()) ?? []
    if (!served) return null
    return new URL(served, location.origin).href === own ? 'same' : 'newer'
  } catch {
    return null
  }
}

/** Stands where a part of the pages belongs whose code could not be fetched. */
export function MissingCode({ served }: { served: ServedVersion }) {
  const hasNetwork = useHasNetwork()
  if (!hasNetwork)
    return (
      <EmptyState
        title="You are offline."
        description="This has not been opened here before, and can only be loaded with a connection."
      />
    )
  if (!served)
    return (
      <EmptyState
        title="This can't be loaded yet."
        description="It comes as soon as the connection allows."
      />
    )
  return (
    <EmptyState
      title={served === 'newer' ? 'A newer version of Orvel is available.' : "This couldn't be loaded."}
      action={<Button onClick={() => location.reload()}>Reload</Button>}
    />
  )
}
