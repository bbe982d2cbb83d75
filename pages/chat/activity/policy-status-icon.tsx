import { CircleCheck, CircleX } from 'lucide-react'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { Spinner } from '@/ui/spinner'
import type { policyStepStatus } from '../engine/message/policy'

interface PolicyStatusIconProps {
  status: ReturnType<typeof policyStepStatus>
}

/** How far a held tool call has come. */
export function PolicyStatusIcon({ status }: PolicyStatusIconProps) {
  if (status === 'running') return <Spinner label="Running" className="size-3.5 text-primary" />
  const [Glyph, label, tint] =
    status === 'failed' ? [CircleX, 'Failed', 'text-danger'] : [CircleCheck, 'Completed', 'text-primary']
  return (
    <DrawnImage label={label} className={cn('inline-flex', tint)}>
      <Glyph className="size-3.5" />
    </DrawnImage>
  )
}
