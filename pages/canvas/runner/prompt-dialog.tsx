import { ExternalLink } from 'lucide-react'
import type { ComponentProps } from 'react'
import { FormDialog } from '@/ui/form-dialog'
import { type OpenPrompt, usePromptArmed } from './prompt-queue'

interface PromptDialogProps<Answer> extends Pick<
  ComponentProps<typeof FormDialog>,
  'title' | 'description' | 'size' | 'submitLabel' | 'submitIcon' | 'danger' | 'children'
> {
  prompt: OpenPrompt<unknown, Answer>
  /** What the button gives; none while nothing is chosen. */
  answer: Answer | undefined
}

/** What a canvas asks the user. Whoever closes it gives no answer. */
export function PromptDialog<Answer>({ prompt, answer, ...dialog }: PromptDialogProps<Answer>) {
  const isArmed = usePromptArmed(prompt)
  return (
    <FormDialog
      {...dialog}
      focusesFields={false} // a key that was meant for the canvas would tick a box
      isBusy={false}
      canSubmit={isArmed && answer !== undefined}
      onSubmit={() => prompt.answer(answer!)}
      onClose={() => prompt.answer(null)}
    />
  )
}

interface OpenLinkDialogProps {
  canvasName: string
  /** The address. */
  prompt: OpenPrompt<string, true>
}

/** Nothing leaves a canvas unseen: the whole address stands here before it opens. */
export const OpenLinkDialog = ({ canvasName, prompt }: OpenLinkDialogProps) => (
  <PromptDialog
    prompt={prompt}
    title="Open external link?"
    description={`${canvasName} wants to open:`}
    size="sm"
    submitLabel="Open"
    submitIcon={<ExternalLink />}
    answer
  >
    <code className="block max-h-60 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 font-mono text-sm break-all">
      {prompt.request}
    </code>
  </PromptDialog>
)
