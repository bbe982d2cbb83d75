/** Asks for a credential by its name. The value goes into the workspace's secrets and nowhere else. */
import { KeyRound, ShieldCheck } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { useSecrets } from '@/core/data/secrets'
import { useCan } from '@/core/permissions'
import { Button } from '@/ui/button'
import { PasswordInput } from '@/ui/password-input'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { useAskSteps } from './ask-answer'
import { AskCardShell } from './ask-card-shell'
import type { SecretRequest } from './ask-payloads'
import { usePolicyAnnouncement } from './use-policy-announcement'

interface SecretRequestCardProps {
  policy: ToolCallPolicy
  request: SecretRequest
}

/**
 * Has three faces: the secret is already set and the user only confirms it, the user may add it,
 * or the user lacks the right and can only skip. `actions` and `body` decide this by the same two
 * conditions, `isSet` and `mayCreate`, and have to stay in step.
 */
export function SecretRequestCard({ policy, request: { name, reason } }: SecretRequestCardProps) {
  // The Save button is handed to the shell apart from the form, so it submits the form by this id.
  const formId = useId()
  // Until the list is there `isSet` is not true, and the card asks for the value.
  const secrets = useSecrets(true)
  const mayCreate = useCan('canCreateSecrets')
  const [value, setValue] = useState('')
  const { running: busy, error, run, answer } = useAskSteps<'save' | 'answer'>(policy)
  // What is being saved here keeps its field, and the keyboard in it, until the agent knows.
  const isSet = busy !== 'save' && secrets.data?.includes(name)
  const title = reason.trim() || `Add ${name}`
  usePolicyAnnouncement(policy, `Waiting for your answer: ${title}`)

  const save = (event: FormEvent) => {
    event.preventDefault()
    // Spaces alone are no value, but a value is sent as typed: spaces around it are kept.
    if (busy || !value.trim()) return
    void run('save', async () => {
      // The order matters. If creating fails, the typed value stays for another try and the agent
      // hears nothing. Once it is created, the field is emptied before the agent is told, and the
      // answer holds only the word "Saved", not the value.
      await secrets.create({ name, value })
      setValue('')
      await answer('Saved')
    })
  }
  // Answers without saving anything: "Saved" for a secret that is there already, "Skip" for none.
  const answerAlone = (text: string) => () => void run('answer', () => answer(text))
  // An empty field disables Save only while nothing is running: during a save the field is
  // emptied, and the button should go on showing busy.
  const actions = isSet ? (
    <Button busy={busy !== undefined} onClick={answerAlone('Saved')}>
      Continue
    </Button>
  ) : (
    <>
      <Button
        variant="quiet"
        busy={busy === 'answer'}
        disabled={busy === 'save'}
        onClick={answerAlone('Skip')}
      >
        Skip
      </Button>
      {mayCreate && (
        <Button
          variant="primary"
          type="submit"
          form={formId}
          busy={busy === 'save'}
          disabled={busy === 'answer' || (busy === undefined && !value.trim())}
        >
          Save
        </Button>
      )}
    </>
  )
  const body = () => {
    if (isSet) return <p>This secret is already set.</p>
    if (!mayCreate) {
      return (
        <p className="text-muted-foreground">
          Only org admins can add secrets. Ask an admin to add {name} in Settings → Secrets.
        </p>
      )
    }
    return (
      <form id={formId} onSubmit={save}>
        <PasswordInput
          aria-label={`Value for ${name}`}
          placeholder="Paste the value"
          // Password managers take this for their own to fill, or to keep.
          autoComplete="new-password"
          data-1p-ignore
          data-lpignore="true"
          value={value}
          readOnly={busy !== undefined}
          onChange={({ target }) => setValue(target.value)}
        />
      </form>
    )
  }
  return (
    <AskCardShell
      tone="secret"
      icon={<KeyRound />}
      title={title}
      subtitle={<code className="font-mono">{name}</code>}
      note={
        <>
          <ShieldCheck aria-hidden className="size-3.5" />
          Saved to workspace secrets, never shown to the agent
        </>
      }
      error={error}
      actions={actions}
    >
      <div className="mt-3">{body()}</div>
    </AskCardShell>
  )
}
