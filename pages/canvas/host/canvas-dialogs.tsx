/** What a canvas asks the member before it goes on. */
import { useState } from 'react'
import { capitalize } from '@/core/capitalize'
import { Checkbox, Radio, RadioGroup } from '@/ui/choice'
import { jsonToRead } from '../protocol/foreign-values'
import { PromptDialog } from '../runner/prompt-dialog'
import type { OpenPrompt } from '../runner/prompt-queue'
import { type ConfirmationRequest, type ConnectionRequest, providerLabel } from './canvas-actions'

/**
 * The prompt carries both the request to show and the way back for the answer.
 */
interface ActionConfirmDialogProps {
  prompt: OpenPrompt<ConfirmationRequest, { always: boolean }>
  canvasName: string
}

/**
 * Asks for consent to one action. A destructive one has no checkbox, and its answer never says
 * "always", so it is asked about each time unless the grant already waives it.
 */
export function ActionConfirmDialog({ prompt, canvasName }: ActionConfirmDialogProps) {
  // Starts unticked for each question, because the host gives every prompt its own key.
  const [isRemembered, setRemembered] = useState(false)
  const { destructive } = prompt.request.capability
  return (
    <PromptDialog
      prompt={prompt}
      title={destructive ? 'Confirm destructive action' : 'Confirm action'}
      submitLabel="Confirm"
      danger={destructive}
      answer={{ always: isRemembered && !destructive }}
    >
      <ActionSummary canvasName={canvasName} {...prompt.request} />
      {!destructive && (
        <Checkbox checked={isRemembered} onCheckedChange={setRemembered}>
          Don't ask again for this action in this canvas
        </Checkbox>
      )}
    </PromptDialog>
  )
}

/**
 * Shows what would be sent, before it is. The box for arguments is left out when there are none,
 * and so are the brackets when the connection has no known label.
 */
function ActionSummary({
  canvasName,
  capability,
  args,
  connectionLabel,
}: ConfirmationRequest & { canvasName: string }) {
  // Of the fixed arguments only the names are known here, so they are listed apart from the
  // arguments that the canvas passed. Their number is compared with 0 because React would print a
  // bare 0.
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

/**
 * The answer is the id of a connection, which the action handler stores for the canvas before it
 * calls the service again.
 */
export function ConnectionBindingDialog({ prompt }: { prompt: OpenPrompt<ConnectionRequest, string> }) {
  const { provider, options } = prompt.request
  // The first option is chosen from the start, so the member can confirm right away. Without
  // options, or with an empty id, the dialog gets no answer to give.
  const [chosen, setChosen] = useState(options[0]?.id)
  return (
    <PromptDialog
      prompt={prompt}
      title="Choose a connection"
      description={`You have more than one ${capitalize(provider)} connection. Which one should this canvas use?`}
      submitLabel="Use this connection"
      answer={chosen || undefined}
    >
      <RadioGroup label="Connection" name="canvas-binding" value={chosen} onValueChange={setChosen}>
        {options.map(({ id, label, relationship }) => (
          <Radio key={id} value={id} hint={relationship.replaceAll('_', ' ')}>
            {label}
          </Radio>
        ))}
      </RadioGroup>
    </PromptDialog>
  )
}
