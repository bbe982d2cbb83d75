import { type ComponentProps, createContext, useContext, useEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { Subscribable } from '@/core/stores/subscribable'
import { useWindowEvent } from '@/core/use-window-event'

const IsAimedAt = createContext(false)

const answers = new Subscribable()

/** For what comes some time after the user has asked for it, and needs a place of its own: it shows at once. */
export const showAnswered = (): void => answers.tell()

/** A pointer that has rested for this long was left there by somebody who reads or writes elsewhere. */
const LONGEST_AIM_MS = 5000

/**
 * People aim at what they see: while the pointer moves over it, and a moment longer, nothing in here changes its place
 * for what others do. A press, a key and the page that follows from them show what they have changed.
 */
export function SteadyArea(props: ComponentProps<'div'>) {
  const { key } = useLocation()
  const [aimedOn, setAimedOn] = useState<string>()
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined)
  const letGo = () => {
    clearTimeout(rest.current)
    setAimedOn(undefined)
  }
  const aim = () => {
    clearTimeout(rest.current)
    rest.current = setTimeout(letGo, LONGEST_AIM_MS)
    setAimedOn(key)
  }
  useEffect(() => () => clearTimeout(rest.current), [])
  useEffect(() => answers.subscribe(() => setAimedOn(undefined)), [])
  useWindowEvent('keydown', letGo)
  return (
    <IsAimedAt value={aimedOn === key}>
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions -- what is in it is pressed */}
      <div {...props} onPointerMove={aim} onPointerLeave={letGo} onClick={letGo} />
    </IsAimedAt>
  )
}

/** What stands where in a `SteadyArea`: the latest of it, or what showed when somebody began to aim. */
export function useSteadyPlaces<Places>(latest: Places): Places {
  const isAimedAt = useContext(IsAimedAt)
  const [held, setHeld] = useState<{ places: Places } | null>(null)
  if (isAimedAt !== (held !== null)) setHeld(isAimedAt ? { places: latest } : null)
  return isAimedAt && held ? held.places : latest
}
