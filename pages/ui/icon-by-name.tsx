import { type ReactNode, useCallback } from 'react'
import { DynamicIcon, type IconName, iconNames as names } from 'lucide-react/dynamic'

/** Every name of the icon set, aliases included. */
export const iconNames: readonly string[] = names

const known = new Set(iconNames)
const isIconName = (text: string): text is IconName => known.has(text)

interface IconByNameProps {
  name: string
  className?: string
  /** Stands in for a name that the set lacks, and while the drawing loads. */
  fallback?: ReactNode
}

/** Load this module on demand: it holds the set's whole list of names. */
export function IconByName({ name, className, fallback }: IconByNameProps) {
  const drawFallback = useCallback(() => <>{fallback}</>, [fallback])
  if (!isIconName(name)) return fallback
  // The key keeps one icon's drawing from standing in for the next one's.
  return <DynamicIcon key={name} name={name} className={className} fallback={drawFallback} />
}
