import { ExternalLink } from 'lucide-react'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { usePromptArmed } from './prompt-queue'

export interface LinkRequest {
  url: string
  answer: (isWanted: boolean) => void
}

interface OpenLinkDialogProps {
  canvasName: string
  request: LinkRequest | null
}

/** Nothing leaves a canvas unseen: the whole address stands here before it opens. */
export function OpenLinkDialog({ canvasName, request }: OpenLinkDialogProps) {
  const isArmed = usePromptArmed(request)
  return (
    <Dialog
      open={request !== null}
      onOpenChange={(isOpen) => !isOpen && request?.answer(false)}
      title="Open external link?"
      description={`${canvasName} wants to open:`}
      size="sm"
      footer={
        <>
          <Button onClick={() => request?.answer(false)}>Cancel</Button>
          <Button
            variant="primary"
            icon={<ExternalLink />}
            disabled={!isArmed}
            onClick={() => request?.answer(true)}
          >
            Open
          </Button>
        </>
      }
    >
      <code className="block max-h-60 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 font-mono text-sm break-all">
        {request?.url}
      </code>
    </Dialog>
  )
}
