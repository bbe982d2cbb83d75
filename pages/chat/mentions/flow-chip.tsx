/*
 * Shows a mentioned flow as a chip that opens it on a click, or by itself when autoOpen is set.
 * FlowMention first checks that the conversation can open files; if it can't, plain text is
 * returned and the chip, with its name lookup and its effect, isn't mounted.
 */
import { Workflow } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { shortLongId } from '@/core/markup/mention-labels'
import { linkChipClass } from '@/ui/text-styles'
import { openFlowArtifact } from '../place/flow-artifacts'
import { useConversationPlace } from '../place/conversation-place'
import { useFlowName } from '../place/flow-names'

interface FlowMentionChipProps {
  flowId: string
  label?: string | undefined
  /** Opens the flow beside the conversation as soon as the chip shows. */
  autoOpen?: boolean
}

export function FlowMentionChip({ flowId, label, autoOpen = false }: FlowMentionChipProps) {
  const name = useFlowName(flowId)
  // The name is a dependency, so the effect runs again when the lookup delivers or changes it. A
  // click leaves out the isAsked option that this call sets to false.
  useEffect(() => {
    if (autoOpen) openFlowArtifact(flowId, name, { isAsked: false })
  }, [autoOpen, flowId, name])
  return (
    <button
      type="button"
      title={name ? `${name} · Click to preview` : flowId}
      onClick={() => openFlowArtifact(flowId, label)}
      className={linkChipClass}
    >
      <Workflow aria-hidden className="size-3" />
      <span className="truncate">{label?.trim() || name || `flow:${shortLongId(flowId)}`}</span>
    </button>
  )
}

export function FlowMention({ id, label, autoOpen }: { id: string; label: ReactNode; autoOpen: boolean }) {
  const { openFile } = useConversationPlace()
  if (!openFile) return <span title={id}>{label || `flow:${id}`}</span>
  return <FlowMentionChip flowId={id} autoOpen={autoOpen} />
}
