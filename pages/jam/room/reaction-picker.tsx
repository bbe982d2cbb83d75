/*
 * Offers the fixed set of reactions in a popover above its button and sends the chosen one through
 * the reactions context. The buttons are made from the same list that incoming reactions are
 * checked against, so what can be picked here is also accepted on arrival.
 */
import { SmilePlus } from 'lucide-react'
import { useState } from 'react'
import { Popover } from '@/ui/popover'
import { callControlClass } from './control-button'
import { JAM_REACTIONS } from './reaction-rules'
import { useJamReactions } from './reactions'

export function JamReactionPicker() {
  const { sendReaction } = useJamReactions()
  // Held here and not left to the popover, because a choice has to close it as well.
  const [isOpen, setOpen] = useState(false)
  return (
    <Popover
      label="Reactions"
      side="top"
      align="center"
      open={isOpen}
      onOpenChange={setOpen}
      className="flex w-auto gap-0.5 p-1.5"
      trigger={
        <button type="button" title="React" aria-label="Send a reaction" className={callControlClass()}>
          <SmilePlus />
          <span aria-hidden>React</span>
        </button>
      }
    >
      {JAM_REACTIONS.map((emoji) => (
        <button
          key={emoji}
          type="button"
          title={emoji}
          className="grid size-9 place-items-center rounded-lg text-xl transition hover:scale-110 hover:bg-hover motion-reduce:hover:scale-100"
          onClick={() => {
            sendReaction(emoji)
            setOpen(false)
          }}
        >
          {emoji}
        </button>
      ))}
    </Popover>
  )
}
