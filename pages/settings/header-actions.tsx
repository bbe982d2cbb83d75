/** What a tab offers to do stands in the page's header. */
import { createContext, type ReactNode, useContext } from 'react'
import { createPortal } from 'react-dom'

const SlotContext = createContext<Element | null>(null)

/** Its value is the element of the header that takes the actions. */
export const SettingsHeaderActionsHost = SlotContext.Provider

export function SettingsHeaderActions({ children }: { children: ReactNode }) {
  const slot = useContext(SlotContext)
  return slot && createPortal(children, slot)
}
