/** The addresses under which other tools post into a channel. */
import { Pause, Pencil, Play, Plus, Trash2, Webhook } from 'lucide-react'
import { useState } from 'react'
import { useNow } from '@/core/clock'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type TopicWebhook, topicWebhooksApi } from '@/core/endpoints/topics'
import { outdate, outdateAfter } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Topic } from '@/core/records'
import { useKeptForm } from '@/core/stores/kept-form'
import { KeyedStore } from '@/core/stores/keyed-store'
import { formatRelativeAge } from '@/core/time-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { LoadedList } from '@/ui/loaded-list'
import { ActionsMenu, MenuItem, MenuSeparator } from '@/ui/menu'
import { ListSkeleton } from '@/ui/skeleton'
import { EmptyList, FailureLine } from '@/ui/states'
import { AddWebhookDialog, EditWebhookDialog, NewAddressDialog } from './webhook-dialogs'
import type { WebhookSettings } from './webhook-settings'

type Target = Pick<Topic, 'id'>

/**
 * Partial because pausing sends `enabled` alone, whereas the edit dialog sends all the settings.
 */
interface WebhookUpdate {
  id: string
  settings: Partial<WebhookSettings>
}

/** Addresses that were told once, until the user has seen them: also after a look at another page. */
const newAddresses = new KeyedStore<string>()

/**
 * Brings together the list of one target and the writes to it. Each write outdates the lists under
 * `listed`, so what is on screen comes from the service and isn't patched by hand. A new URL goes
 * into the store under the target's id and not into component state.
 */
function useTopicWebhooks(target: Target) {
  const { form: newAddress, setForm: setNewAddress } = useKeptForm(newAddresses, target.id)
  const queryFn = () => topicWebhooksApi.list(target)
  const { data, companyId, queryKey, ...query } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.discuss.webhooks(company, target.id),
    queryFn,
    enabled: target.id !== '',
  })
  // Broader than the query's own `queryKey`: it is made from the company alone, without the
  // target's id.
  const listed = queryKeys.discuss.allWebhooks(companyId)
  return {
    query,
    webhooks: data ?? [],
    newAddress,
    // Has to be called once the user is done with the URL, since the address dialog shows for as
    // long as the store holds one.
    forgetNewAddress: () => setNewAddress(undefined),
    /** As others have left it. */
    read: async (webhookId: string) =>
      (await queryClient.readAgain({ queryKey, queryFn })).find(({ id }) => id === webhookId),
    create: useCachedMutation({
      // Only the answer to the creation is looked at for the URL; nothing here takes it from the
      // list later. It is stored by the mutation itself, so it doesn't matter whether the section
      // is still on screen by then.
      async mutationFn(settings: Omit<WebhookSettings, 'enabled'>) {
        const { url } = await topicWebhooksApi.create(target, settings)
        // The webhook exists by now although the mutation fails. The list is outdated after a
        // failure too, so the webhook turns up there and can be deleted as the message asks.
        if (!url)
          throw new Error('The webhook was created, but its URL did not arrive. Delete it and add a new one.')
        setNewAddress(url)
      },
      // Another one can be added before the list is there.
      onSettled: () => void outdate(listed),
      unexplained: "Couldn't create the webhook. Try again.",
    }),
    update: useCachedMutation({
      // The update counts as pending until `outdateAfter` settles, which gets both the call and
      // the keys to outdate.
      mutationFn: ({ id, settings }: WebhookUpdate) =>
        outdateAfter(topicWebhooksApi.update(target, id, settings), listed),
      unexplained: "Couldn't change the webhook. Try again.",
    }),
    remove: useCachedMutation({
      // A failed call outdates the list as well: the service may have deleted the webhook although
      // its answer got lost.
      mutationFn: (id: string) => outdateAfter(topicWebhooksApi.remove(target, id), listed),
    }),
  }
}

/**
 * A record without `enabled` counts as active, in line with the default in `webhookSettingsOf`.
 * The result is also the next value when toggling: for a missing `enabled` this gives false, so
 * the update sends `enabled: false` and pauses the webhook.
 */
const isPaused = ({ enabled }: TopicWebhook): boolean => enabled === false

/**
 * Holds which dialog is open, while the data and the writes come from `useTopicWebhooks`. A new
 * address takes precedence over the add dialog, and a successful creation also ends `isAdding`, so
 * the form doesn't come back once the address is dismissed.
 */
export function IncomingWebhooksSection({ target }: { target: Target }) {
  const { webhooks, newAddress, forgetNewAddress, query, read, create, update, remove } =
    useTopicWebhooks(target)
  const [isAdding, setIsAdding] = useState(false)
  // The record as it was when clicked. The dialog prefers the one in the current list and falls
  // back to this one if the webhook has dropped out of it. While it is set, a failed update isn't
  // shown below the list, because the dialog reports its own errors.
  const [edited, setEdited] = useState<TopicWebhook | null>(null)
  // Keeps the whole record and not just the id, so the question can still name the webhook after
  // the list has lost it.
  const [removed, setRemoved] = useState<TopicWebhook | null>(null)
  // Used in one of two places: in the header when there are webhooks, otherwise in the empty list.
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
        {webhooks.length > 0 && add('Add')}
      </header>
      <div className="mt-3">
        <LoadedList
          query={query}
          name="webhooks"
          items={webhooks}
          loading={<ListSkeleton label="Loading webhooks" rows={2} />}
          empty={
            <EmptyList
              icon={<Webhook />}
              title="No webhooks yet"
              description="Get a URL that CI, monitoring, or any tool with Slack-style webhooks can post messages to."
              action={add('Add webhook')}
            />
          }
        >
          <ul className="-mx-2 -mt-1">
            {webhooks.map((webhook) => (
              <WebhookRow
                key={webhook.id}
                webhook={webhook}
                onEdit={() => setEdited(webhook)}
                onRemove={() => setRemoved(webhook)}
                onToggle={() => update.mutate({ id: webhook.id, settings: { enabled: isPaused(webhook) } })}
              />
            ))}
          </ul>
        </LoadedList>
      </div>
      {!edited && <FailureLine>{update.failure}</FailureLine>}
      {newAddress ? (
        <NewAddressDialog url={newAddress} onClose={forgetNewAddress} />
      ) : (
        isAdding && (
          <AddWebhookDialog
            isBusy={create.isPending}
            error={create.failure}
            onCreate={(settings) => create.mutate(settings, { onSuccess: () => setIsAdding(false) })}
            onClose={() => {
              // The failure lives in the mutation and not in the dialog, so without the reset it
              // would greet the user when the form is next opened.
              setIsAdding(false)
              create.reset()
            }}
          />
        )
      )}
      {edited && (
        <EditWebhookDialog
          key={edited.id}
          webhook={webhooks.find(({ id }) => id === edited.id) ?? edited}
          read={() => read(edited.id)}
          onSave={(settings) => update.mutateAsync({ id: edited.id, settings })}
          onClose={() => {
            // Rows and dialog share `update`. Without the reset, a failure from the dialog would
            // appear below the list as soon as it closes.
            setEdited(null)
            update.reset()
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

interface WebhookRowProps {
  webhook: TopicWebhook
  onEdit: () => void
  onRemove: () => void
  onToggle: () => void
}

/**
 * The menu stands beside the edit button and not inside it, as buttons must not be nested. Edit
 * can be reached both ways.
 */
function WebhookRow({ webhook, onEdit, onRemove, onToggle }: WebhookRowProps) {
  const { name } = webhook
  return (
    <li className="flex items-center gap-1 rounded-lg pr-1 hover:bg-hover">
      <button
        type="button"
        aria-label={`Edit webhook ${name}`}
        className="flex min-w-0 flex-1 items-center gap-2.5 rounded-lg px-2 py-1.5 text-left"
        onClick={onEdit}
      >
        <WebhookAvatar webhook={webhook} />
        <span className="min-w-0 flex-1">
          <span className="block truncate">{name}</span>
          <WebhookUsageLine webhook={webhook} />
        </span>
      </button>
      <ActionsMenu size="sm" label={`More actions for ${name}`}>
        <MenuItem icon={<Pencil />} onSelect={onEdit}>
          Edit
        </MenuItem>
        <MenuItem icon={isPaused(webhook) ? <Play /> : <Pause />} onSelect={onToggle}>
          {isPaused(webhook) ? 'Resume' : 'Pause'}
        </MenuItem>
        <MenuSeparator />
        <MenuItem danger icon={<Trash2 />} onSelect={onRemove}>
          Delete
        </MenuItem>
      </ActionsMenu>
    </li>
  )
}

/**
 * An emoji wins over an image, and the icon stands in when there is neither or the image fails to
 * load.
 */
function WebhookAvatar({ webhook }: { webhook: TopicWebhook }) {
  const { icon_emoji: emoji, icon_url: url } = webhook
  // Keeps the URL that failed and not a mere flag, so a changed URL gets a new try.
  const [failedUrl, setFailedUrl] = useState<string>()
  return (
    <span
      className={cn(
        'grid size-6 shrink-0 place-items-center overflow-hidden rounded-full bg-muted text-muted-foreground',
        isPaused(webhook) && 'opacity-50',
      )}
    >
      {emoji ||
        (url && url !== failedUrl ? (
          <img
            src={url}
            alt=""
            referrerPolicy="no-referrer"
            onError={() => setFailedUrl(url)}
            className="size-full object-cover"
          />
        ) : (
          <Webhook className="size-3.5" />
        ))}
    </span>
  )
}

/**
 * Without an age the tooltip is left off and the line reads "Never used".
 */
function WebhookUsageLine({ webhook }: { webhook: TopicWebhook }) {
  const age = formatRelativeAge(webhook.last_used_at, useNow(60_000))
  return (
    <span title={age?.full} className="block text-sm text-muted-foreground">
      {isPaused(webhook) && <span className="text-warning">Paused · </span>}
      {age ? `Last used ${age.compact} ago` : 'Never used'}
    </span>
  )
}
