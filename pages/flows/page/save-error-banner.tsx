/*
 * Shows what stands between the open flow and its being saved: a conflict to decide, or an error
 * with its details. Both are read from the builder store, and a conflict hides an error until it
 * is settled. Dismissing an error only clears it from the store and doesn't save again.
 */
import { X } from 'lucide-react'
import { ChangedElsewhereNote } from '@/ui/changed-elsewhere'
import { IconButton } from '@/ui/icon-button'
import { sharedFlow, useFlowBuilderStore } from '../builder/flow-store'

/** Why the flow isn't saved, or what has to be decided before it is. */
export function SaveErrorBanner() {
  const error = useFlowBuilderStore((state) => state.saveError)
  const details = useFlowBuilderStore((state) => state.saveErrorDetails)
  const conflict = useFlowBuilderStore((state) => state.conflict)
  const flowId = useFlowBuilderStore((state) => state.flowId)
  if (conflict && flowId !== null) {
    // The conflict on screen goes along with the answer, so the decision is tied to what was
    // shown. True keeps mine, false takes theirs.
    const decide = (isMineKept: boolean) => sharedFlow(flowId).decide(conflict, isMineKept)
    return (
      <ChangedElsewhereNote
        what={conflict.what}
        mine={conflict.mine}
        theirs={conflict.theirs}
        onKeepMine={() => decide(true)}
        onTakeTheirs={() => decide(false)}
        className="max-h-1/2 shrink-0 overflow-y-auto rounded-none border-x-0 border-t-0"
      />
    )
  }
  // Details without a message show nothing.
  if (!error) return null
  return (
    <div
      role="alert"
      className="flex items-start gap-3 border-b border-danger/30 bg-danger/10 px-4 py-2 text-sm"
    >
      <div className="min-w-0 flex-1 py-1">
        <p className="font-semibold">{error}</p>
        {details.length > 0 && (
          <ul className="list-disc pl-4">
            {details.map((detail) => (
              <li key={detail}>{detail}</li>
            ))}
          </ul>
        )}
      </div>
      <IconButton
        label="Dismiss error"
        onClick={() => useFlowBuilderStore.setState({ saveError: null, saveErrorDetails: [] })}
      >
        <X />
      </IconButton>
    </div>
  )
}
