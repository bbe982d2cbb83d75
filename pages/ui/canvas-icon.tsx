/*
 * Draws an icon from a stored string, as a lazily loaded named icon or as the text itself, with a
 * standard window icon for what is neither.
 */
import { AppWindow } from 'lucide-react'
import { Suspense } from 'react'
import { later } from './later'

const IconByName = later(() => import('./icon-by-name'), 'IconByName', {
  isExpected: false,
  frame: (_notice, { fallback }) => fallback,
})

interface CanvasIconProps {
  /** A name of the icon set, or an emoji. */
  icon?: string | null | undefined
  className?: string
}

export function CanvasIcon({ icon, className = '' }: CanvasIconProps) {
  const standard = <AppWindow className={className} />
  if (!icon) return standard
  // Lowercase words or digits joined by single hyphens, such as "app-window".
  if (/^[a-z\d]+(?:-[a-z\d]+)*$/.test(icon)) {
    return (
      <Suspense fallback={standard}>
        <IconByName name={icon} className={className} fallback={standard} />
      </Suspense>
    )
  }
  // Printable ASCII at the start, as in "App Window", is neither name nor emoji.
  if (/^[ -~]/.test(icon)) return standard
  return (
    <span aria-hidden className={`inline-grid place-items-center leading-none ${className}`}>
      {icon}
    </span>
  )
}
