/*
 * Puts the desktop update row above a form for writing to support. The subject and message live in
 * a store outside the component, so they outlast a visit to another page, while the category and
 * the "sent" notice are ordinary state and don't. Sending marks both texts as sent, calls the
 * support API and clears them only once that succeeds.
 */
import { CircleCheck } from 'lucide-react'
import { useId, useState, useSyncExternalStore } from 'react'
import { supportApi } from '@/core/endpoints/support'
import { KeptEdits } from '@/core/stores/kept-edits'
import { Button } from '@/ui/button'
import { Field, FormIsSent } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { SettingsCard, SettingsSectionStack } from '@/ui/settings-rows'
import { EmptyState, FailureNote } from '@/ui/states'
import { useWork } from '@/ui/use-work'
import { AppUpdateRow } from './app-update-row'

/**
 * The value goes to the support API and the label is what people see. The form starts on
 * 'question', so that value must remain in this list.
 */
const SUPPORT_CATEGORIES = [
  { value: 'bug', label: 'Bug report' },
  { value: 'question', label: 'Question' },
  { value: 'feature', label: 'Feature request' },
  { value: 'other', label: 'Other' },
]

/** Until they are sent: whoever describes a fault goes to look at it again. */
const unsent = new KeptEdits('support')

/**
 * An absent entry reads as an empty string, which keeps the inputs controlled. The snapshot has to
 * be a plain value such as a string: React compares snapshots by identity, and a new object on
 * each read would make it render without end.
 */
const useUnsent = (name: 'subject' | 'message') =>
  useSyncExternalStore(unsent.subscribe, () => unsent.get(name) ?? '')

export const HelpTab = () => (
  <SettingsSectionStack>
    <AppUpdateRow />
    <SupportContactForm />
  </SettingsSectionStack>
)

function SupportContactForm() {
  const formId = useId()
  // Held by the component, so it stays as chosen for "Send another message" but returns to
  // 'question' when the tab is opened anew.
  const [category, setCategory] = useState('question')
  const subject = useUnsent('subject')
  const message = useUnsent('message')
  const [isSent, setIsSent] = useState(false)
  const { running, failure, run } = useWork()
  const isSending = running !== undefined
  // The order matters. The kept texts are deleted after the request, so if it fails the error
  // skips the deletions and the form still holds what was written. The texts are noted as typed,
  // and trimmed only for the request.
  const send = async () => {
    // Other windows let go of it with this one.
    unsent.noteSent('subject', subject)
    unsent.noteSent('message', message)
    await supportApi.sendContact({ category, subject: subject.trim(), message: message.trim() })
    unsent.delete('subject')
    unsent.delete('message')
    setIsSent(true)
  }

  // By now the kept texts are gone, so "Send another message" returns to a form with an empty
  // subject and message.
  if (isSent)
    return (
      <SettingsCard className="flex">
        <EmptyState
          icon={<CircleCheck className="text-success" />}
          title="Message sent"
          description="We'll reply to your email shortly."
          action={<Button onClick={() => setIsSent(false)}>Send another message</Button>}
        />
      </SettingsCard>
    )
  return (
    <form
      id={formId}
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        // Enter in the subject field also submits, so the check belongs here and not just on the
        // button; it stops a second message while the first is under way.
        if (!isSending) void run('send', send, 'Failed to send message')
      }}
    >
      <FormIsSent value={isSending}>
        <SettingsCard className="flex flex-col gap-4 p-4">
          {failure && <FailureNote>{failure}</FailureNote>}
          <div className="grid gap-4 sm:grid-cols-[200px_1fr]">
            <Field label="Category">
              <Select value={category} onValueChange={setCategory}>
                <SelectItems of={SUPPORT_CATEGORIES.map(({ value, label }) => [value, label])} />
              </Select>
            </Field>
            <Field label="Subject">
              <Input
                required
                maxLength={200}
                placeholder="Brief summary of your question or issue"
                value={subject}
                onChange={({ target }) => unsent.set('subject', target.value)}
              />
            </Field>
          </div>
          <Field label="Message">
            <TextArea
              required
              className="min-h-34"
              maxLength={5000}
              placeholder="Describe your issue or question in detail…"
              value={message}
              onChange={({ target }) => unsent.set('message', target.value)}
            />
          </Field>
        </SettingsCard>
      </FormIsSent>
      <Button type="submit" variant="primary" busy={isSending} className="self-end">
        {isSending ? 'Sending…' : 'Send message'}
      </Button>
    </form>
  )
}
