/** What a canvas asks the member before it goes on. */
import { useState } from 'react'
import { capitalize } from '@/core/capitalize'
import { Button } from '@/ui/button'
import { Checkbox, Radio, RadioGroup } from '@/ui/choice'
import { Dialog } from '@/ui/dialog'
import { jsonToRead } from '../protocol/foreign-values'
import { type OpenPrompt, usePromptArmed } from '../runner/prompt-queue'
import { type ConfirmationRequest, type ConnectionRequest, providerLabel } from './canvas-actions'

interface PromptProps<Request, Answer> {
  prompt: OpenPrompt<Request, Answer> | null
}

type ActionConfirmDialogProps = PromptProps<ConfirmationRequest, { always: boolean }> & { canvasName: string }

export function ActionConfirmDialog({ prompt, canvasName }: ActionConfirmDialogProps) {
  const isArmed = usePromptArmed(prompt)
  const [remembered, setRemembered] = useState<object | null>(null)
  const isRemembered = remembered !== null && remembered === prompt
  const destructive = prompt?.request.capability.destructive ?? false
  const cancel = () => prompt?.answer(null)
  return (
    <Dialog
      open={prompt !== null}
      onOpenChange={(isOpen) => !isOpen && cancel()}
      title={destructive ? 'Confirm destructive action' : 'Confirm action'}
      focusesFields={false} // a key that was meant for the canvas would tick the box
      footer={
        <>
          <Button onClick={cancel}>Cancel</Button>
          <Button
            variant={destructive ? 'danger' : 'primary'}
            disabled={!isArmed}
            onClick={() => prompt?.answer({ always: isRemembered && !destructive })}
          >
            Confirm
          </Button>
        </>
      }
    >
      {prompt && (
        <div className="flex flex-col gap-3">
          <ActionSummary canvasName={canvasName} {...prompt.request} />
          {!destructive && (
            <Checkbox
              checked={isRemembered}
              onCheckedChange={(isChecked) => setRemembered(isChecked ? prompt : null)}
            >
              Don't ask again for this action in this canvas
            </Checkbox>
          )}
        </div>
      )}
    </Dialog>
  )
}

function ActionSummary({
  canvasName,
  capability,
  args,
  connectionLabel,
}: ConfirmationRequest & { canvasName: string }) {
  const { action, description, provider, provider_label: label, fixed_arg_keys: fixed } = capability
  return (
    <>
      <p>
        {/* Direction marks in a name turn nothing else round. */}
        <bdi>{canvasName}</bdi> wants to run <code className="font-mono text-sm">{action}</code> in{' '}
        {providerLabel({ label, provider })}
        {connectionLabel && ` (${connectionLabel})`} as you.
      </p>
      {description && <p className="text-muted-foreground">{description}</p>}
      {Object.keys(args).length > 0 && (
        <pre className="max-h-60 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 font-mono text-sm wrap-anywhere whitespace-pre-wrap">
          {jsonToRead(args)}
        </pre>
      )}
      {fixed && fixed.length > 0 && (
        <p className="text-sm text-muted-foreground">
          This canvas also sets fixed values for: <code className="font-mono">{fixed.join(', ')}</code>
        </p>
      )}
    </>
  )
}

export function ConnectionBindingDialog({ prompt }: PromptProps<ConnectionRequest, string>) {
  const isArmed = usePromptArmed(prompt)
  const [choice, setChoice] = useState<{ prompt: object; id: string } | null>(null)
  const options = prompt?.request.options ?? []
  const chosen = choice && choice.prompt === prompt ? choice.id : options[0]?.id
  const cancel = () => prompt?.answer(null)
  return (
    <Dialog
      open={prompt !== null}
      onOpenChange={(isOpen) => !isOpen && cancel()}
      title="Choose a connection"
      focusesFields={false}
      description={`You have more than one ${capitalize(prompt?.request.provider ?? '')} connection. Which one should this canvas use?`}
      footer={
        <>
          <Button onClick={cancel}>Cancel</Button>
          <Button
            variant="primary"
            disabled={!isArmed || !chosen}
            onClick={() => chosen && prompt?.answer(chosen)}
          >
            Use this connection
          </Button>
        </>
      }
    >
      <RadioGroup
        label="Connection"
        name="canvas-binding"
        value={chosen}
        onValueChange={(id) => prompt && setChoice({ prompt, id })}
      >
        {options.map(({ id, label, relationship }) => (
          <Radio key={id} value={id} hint={relationship.replaceAll('_', ' ')}>
            {label}
          </Radio>
        ))}
      </RadioGroup>
    </Dialog>
  )
}
