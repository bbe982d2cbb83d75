/*
 * Lets the user pick a screen or window when the desktop host asks for one. The host's list of
 * sources goes into state, which opens the dialog; a click answers with the id of a source, and
 * closing the dialog answers with null. Without a desktop bridge the list stays null and nothing
 * opens.
 */
import { useEffect, useState } from 'react'
import { desktopBridge } from '@/core/desktop/bridge'
import { Dialog } from '@/ui/dialog'

interface Source {
  id: string
  name: string
  thumbnailDataUrl: string | null
}

/** On the desktop the host asks which screen or window a page may show to others. */
export function JamScreenSharePicker() {
  // Null means that no question is open. An empty list still opens the dialog, which can then only
  // be closed.
  const [sources, setSources] = useState<readonly Source[] | null>(null)
  // Whatever onShowPicker returns becomes the cleanup of this effect, so it has to be a function
  // that unsubscribes, or undefined.
  useEffect(() => desktopBridge()?.screenShare?.onShowPicker?.(setSources), [])
  /** Null shares nothing. */
  const choose = (id: string | null) => {
    desktopBridge()?.screenShare?.selectSource?.(id)
    setSources(null)
  }
  return (
    <Dialog
      open={sources !== null}
      onOpenChange={(open) => !open && choose(null)}
      title="Choose what to share"
      size="lg"
    >
      <ul className="grid max-h-96 grid-cols-2 gap-3 overflow-y-auto p-0.5">
        {sources?.map(({ id, name, thumbnailDataUrl }) => (
          <li key={id}>
            <button
              type="button"
              className="w-full rounded-lg border p-2 text-left hover:border-border-strong hover:bg-hover"
              onClick={() => choose(id)}
            >
              {thumbnailDataUrl ? (
                <img
                  src={thumbnailDataUrl}
                  alt=""
                  className="aspect-video w-full rounded-md bg-muted object-contain"
                />
              ) : (
                <span className="block aspect-video w-full rounded-md bg-muted" />
              )}
              <span className="mt-2 block truncate text-sm font-medium">{name}</span>
            </button>
          </li>
        ))}
      </ul>
    </Dialog>
  )
}
