/** The addresses under which other tools post into a channel. */
import { Ellipsis, Pause, Play, Plus, Trash2, Webhook } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type TopicWebhook, topicWebhooksApi } from '@/core/endpoints/topics'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Topic } from '@/core/records'
import { formatRelativeAge } from '@/core/time-text'
import { Button } from '@/ui/button'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { CopySnippet } from '@/ui/copy-snippet'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import { ListSkeleton } from '@/ui/skeleton'
import { EmptyState, FailureState } from '@/ui/states'

/**
 * The id is all that is needed of a channel, so callers can pass a whole Topic or just its id.
 */
type Target = Pick<Topic, 'id'>

/**
 * Reads the webhooks of one channel and bundles the three ways to change them. No change is
 * written into the cached list by hand: each one has the list read again once it has succeeded, so
 * a failed change leaves the list as it was.
 */
function useTopicWebhooks(target: Target) {
  const { data, error, refetch, companyId } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.discuss.webhooks(company, target.id),
    queryFn: () => topicWebhooksApi.list(target),
  })
  // Uses the workspace-wide key for webhooks instead of the key of this one channel. It takes the
  // company from the query above, so that reading and invalidating concern the same workspace.
  const readAgain = () =>
    queryClient.invalidateQueries({ queryKey: queryKeys.discuss.allWebhooks(companyId) })
  return {
    webhooks: data,
    error,
    refetch,
    create: useCachedMutation({
      // The dialog asks for nothing but the name; the other settings are fixed here for each
      // webhook made this way, with notify_members off.
      mutationFn: (name: string) =>
        topicWebhooksApi.create(target, { name, icon_emoji: '', icon_url: '', notify_members: false }),
      onSuccess: readAgain,
    }),
    setEnabled: useCachedMutation({
      // Sends the enabled flag alone, so pausing or resuming passes no name or other setting
      // along. The menu passes isPaused as the new value: a paused webhook gets true, a running
      // one false.
      mutationFn: ({ id, enabled }: { id: string; enabled: boolean }) =>
        topicWebhooksApi.update(target, id, { enabled }),
      onSuccess: readAgain,
    }),
    remove: useCachedMutation({
      // Takes the bare id. The confirmation calls it through mutateAsync, which hands the dialog a
      // promise that rejects when deleting fails.
      mutationFn: (id: string) => topicWebhooksApi.remove(target, id),
      onSuccess: readAgain,
    }),
  }
}

/**
 * Derived from the hook, so that the dialog's create prop follows any change to the mutation
 * there.
 */
type TopicWebhooks = ReturnType<typeof useTopicWebhooks>

/**
 * Compares with false strictly, so a webhook whose flag is missing or null counts as running.
 */
const isPaused = ({ enabled }: TopicWebhook): boolean => enabled === false

/**
 * The states of the list depend on data before errors: the skeleton shows while there is neither,
 * and the failure only while there is no data. If a later reading fails, the webhooks already
 * loaded stay on screen.
 */
export function IncomingWebhooksSection({ target }: { target: Target }) {
  const { webhooks, error, refetch, create, setEnabled, remove } = useTopicWebhooks(target)
  // Says just whether the dialog is open. What the dialog shows, the form or the new address,
  // depends on the create mutation, which lives in this section and outlasts the dialog.
  const [isAdding, setIsAdding] = useState(false)
  // Holds the whole webhook and not its id, because the confirmation needs the name for its text
  // and the id for deleting. Null means that nothing is to be confirmed.
  const [removed, setRemoved] = useState<TopicWebhook | null>(null)
  // Used in the header when there are webhooks and in the empty state when there are none, so the
  // two buttons don't appear together.
  const add = (label: string) => (
    <Button size="sm" icon={<Plus />} onClick={() => setIsAdding(true)}>
      {label}
    </Button>
  )
  return (
    <>
      <header className="flex items-start justify-between gap-2">
        <div>
          <h2 className="font-medium">Incoming webhooks</h2>
          <p className="text-sm text-muted-foreground">Let other tools post to this channel.</p>
        </div>
        {webhooks && webhooks.length > 0 && add('Add')}
      </header>
      {!webhooks && !error && <ListSkeleton label="Loading webhooks" rows={2} />}
      {!webhooks && error && (
        <FailureState
          title="Couldn't load the webhooks"
          description={error.message}
          onRetry={() => void refetch()}
        />
      )}
      {webhooks?.length === 0 && (
        <EmptyState
          icon={<Webhook />}
          title="No webhooks yet"
          description="Get a URL that CI, monitoring, or any tool with Slack-style webhooks can post messages to."
          action={add('Add webhook')}
        />
      )}
      <ul>
        {webhooks?.map((webhook) => (
          <li key={webhook.id} className="flex items-center gap-2 py-1.5">
            <span className="min-w-0 flex-1">
              <span className="block truncate">{webhook.name}</span>
              <UsageLine webhook={webhook} />
            </span>
            <Menu
              align="end"
              trigger={
                <IconButton size="sm" label={`More actions for ${webhook.name}`}>
                  <Ellipsis />
                </IconButton>
              }
            >
              <MenuItem
                icon={isPaused(webhook) ? <Play /> : <Pause />}
                onSelect={() => setEnabled.mutate({ id: webhook.id, enabled: isPaused(webhook) })}
              >
                {isPaused(webhook) ? 'Resume' : 'Pause'}
              </MenuItem>
              <MenuSeparator />
              <MenuItem danger icon={<Trash2 />} onSelect={() => setRemoved(webhook)}>
                Delete
              </MenuItem>
            </Menu>
          </li>
        ))}
      </ul>
      {setEnabled.error && (
        <p role="alert" className="text-sm text-danger">
          {setEnabled.error.message}
        </p>
      )}
      {isAdding && (
        <AddWebhookDialog
          create={create}
          onClose={() => {
            // Both steps are needed. Without the reset the mutation would keep its last answer,
            // and the next "Add" would open on the previous address instead of an empty form. An
            // old error would come back in the same way.
            setIsAdding(false)
            create.reset()
          }}
        />
      )}
      {removed && (
        <ConfirmDialog
          open
          onOpenChange={() => setRemoved(null)}
          title="Delete webhook"
          description={`${removed.name} will stop working immediately. Messages it already posted stay.`}
          confirmLabel="Delete"
          danger
          onConfirm={() => remove.mutateAsync(removed.id)}
        />
      )}
    </>
  )
}

/**
 * The short age in the text and the full one in the tooltip come from the same value. Without an
 * age the line says "Never used" and has no tooltip.
 */
function UsageLine({ webhook }: { webhook: TopicWebhook }) {
  const age = formatRelativeAge(webhook.last_used_at)
  return (
    <span title={age?.full} className="block text-sm text-muted-foreground">
      {isPaused(webhook) && <span className="text-warning">Paused · </span>}
      {age ? `Last used ${age.compact} ago` : 'Never used'}
    </span>
  )
}

/** Shows the new address, which nobody can see again after this. */
function AddWebhookDialog({ create, onClose }: { create: TopicWebhooks['create']; onClose: () => void }) {
  // The submit button sits in the footer, outside the form element, and is tied to it by this id.
  // Without it, a click on the button would submit nothing.
  const formId = useId()
  const [name, setName] = useState('')
  // A string here moves the dialog from its first step to its second; there is no separate step in
  // state. The hooks stand above the early return, so that they run in the same order in both
  // steps.
  const url = create.data?.url
  if (typeof url === 'string')
    return (
      <Dialog
        open
        onOpenChange={onClose}
        title="Webhook created"
        description="Copy the URL now. It won't be shown again; anyone with it can post here."
        footer={
          <Button variant="primary" onClick={onClose}>
            Done
          </Button>
        }
      >
        <CopySnippet label="Webhook URL" value={url} />
        <p className="mt-4 mb-1 text-sm font-medium">Try it</p>
        <CopySnippet
          label="curl example"
          value={`curl -X POST -H 'Content-Type: application/json' -d '{"text":"Hello from a webhook"}' ${url}`}
        />
      </Dialog>
    )
  // Stops the browser's own submit, which would reload the page. The pending check keeps a second
  // submit from creating another webhook while the first is under way. A blank name does nothing,
  // and "  CI  " is sent as "CI".
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (name.trim() && !create.isPending) create.mutate(name.trim())
  }
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="Add incoming webhook"
      description="Messages posted to the URL appear in this channel under this name."
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            type="submit"
            form={formId}
            variant="primary"
            busy={create.isPending}
            disabled={!name.trim()}
          >
            Create webhook
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <Field label="Name" error={create.error?.message}>
          <Input
            maxLength={80}
            placeholder="e.g. GitHub Actions"
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
        </Field>
      </form>
    </Dialog>
  )
}
