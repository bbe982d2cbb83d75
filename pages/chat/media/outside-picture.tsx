import { ImageIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { API_BASE_URL } from '@/core/config'
import { createAtomStore } from '@/core/stores/atom-store'
import { ForeignPicture } from '@/ui/foreign-picture'

interface ShownHostsState {
  hosts: readonly string[]
  show: (host: string) => void
}

/**
 * A picture that loads by itself tells its server who reads the message, and when. So pictures from elsewhere wait
 * until the reader asks for one; then all of that host show, for as long as the page runs.
 */
const useShownHosts = createAtomStore<ShownHostsState>((set) => ({
  hosts: [],
  show: (host) => set(({ hosts }) => ({ hosts: [...hosts, host] })),
}))

/** The host that showing the picture would call; none for pictures of the application's own. */
const outsideHost = (src: string): string | null => {
  if (!URL.canParse(src, location.href)) return null
  const { protocol, origin, host } = new URL(src, location.href)
  if (!/^https?:$/.test(protocol)) return null
  return origin === location.origin || origin === new URL(API_BASE_URL).origin ? null : host
}

/** Whether the picture may be shown yet, and what the reader does to see it. */
export function useOutsidePicture(src: string): { host: string | null; isShown: boolean; show: () => void } {
  const { hosts, show } = useShownHosts()
  const host = outsideHost(src)
  return { host, isShown: host === null || hosts.includes(host), show: () => host && show(host) }
}

interface OutsidePictureProps {
  src: string
  alt: string
  className: string
  /** Stands in for a picture that is too small to hold a button. */
  standIn?: ReactNode
}

export function OutsidePicture({ src, alt, className, standIn }: OutsidePictureProps) {
  const { host, isShown, show } = useOutsidePicture(src)
  if (isShown) {
    return <ForeignPicture src={src} alt={alt} referrerPolicy="no-referrer" className={className} />
  }
  if (standIn !== undefined) return standIn
  return (
    <button type="button" onClick={show} className="outside-picture" title={src}>
      <ImageIcon />
      <span className="min-w-0 truncate">{alt || 'Picture'}</span>
      <span className="shrink-0 text-muted-foreground">Show from {host}</span>
    </button>
  )
}
