/*
 * Asks the user before a link from a canvas opens. Each way out goes through prompt.answer, with
 * true for the Open button and null for Cancel or closing, so whoever asked isn't left waiting.
 */
import { ExternalLink } from 'lucide-react'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { type OpenPrompt, usePromptArmed } from './prompt-queue'

interface OpenLinkDialogProps {
  canvasName: string
  /** The address. */
  prompt: OpenPrompt<string, true> | null
}

/** Nothing leaves a canvas unseen: the whole address stands here before it opens. */
export function OpenLinkDialog({ canvasName, prompt }: OpenLinkDialogProps) {
  // False for the first half second of each prompt, which keeps Open disabled while Cancel works
  // at once.
  const isArmed = usePromptArmed(prompt)
  return (
    <Dialog
      open={prompt !== null}
      onOpenChange={(isOpen) => !isOpen && prompt?.answer(null)}
      title="Open external link?"
      description={`${canvasName} wants to open:`}
      size="sm"
      footer={
        <>
          <Button onClick={() => prompt?.answer(null)}>Cancel</Button>
          <Button
            variant="primary"
            icon={<ExternalLink />}
            disabled={!isArmed}
            onClick={() => prompt?.answer(true)}
          >
            Open
          </Button>
        </>
      }
    >
      <code className="block max-h-60 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 font-mono text-sm break-all">
        {prompt?.request}
      </code>
    </Dialog>
  )
}
