/*
 * Lets the user make, replace and remove the secret URL that starts a flow by HTTP. A flow without
 * an id gets only a hint; otherwise the webhook is read from the server, and the buttons run one
 * of three acts through a single mutation. The full URL comes back only from creating or rotating
 * and is held in component state, while the read supplies `enabled` and `prefix` for the lasting
 * display.
 */
import { Webhook } from 'lucide-react'
import { useState } from 'react'
import { errorStatus } from '@/core/api/errors'
import { outdateFlow } from '@/core/data/shared-lists'
import { flowApi } from '@/core/endpoints/flows'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { FailureNote, LoadingNote } from '@/ui/states'
import { CopyIconButton } from '@/ui/copy-snippet'
import { useFlowBuilderStore } from '../builder/flow-store'
import { Code, PanelNote } from './panel-parts'

/** The address that starts the flow: a secret, told once. */
export function WebhookTrigger() {
  const flowId = useFlowBuilderStore((state) => state.flowId)
  return (
    <section className="flex flex-col gap-3 rounded-lg border border-border p-3">
      <h3 className="flex items-center gap-2 font-medium">
        <Webhook className="text-muted-foreground" />
        HTTP webhook
      </h3>
      <PanelNote>
        Callers POST a JSON body to the webhook URL. No headers needed: the URL is the secret, so keep it
        private. Manual Run still works for testing.
      </PanelNote>
      {flowId === null ? (
        <PanelNote>Save the flow to get a webhook URL.</PanelNote>
      ) : (
        <WebhookAddress key={flowId} flowId={flowId} />
      )}
    </section>
  )
}

/**
 * Must be mounted with `flowId` as its key: the revealed URL and the mutation's state then start
 * afresh for another flow, and the secret of one flow can't show under the next.
 */
function WebhookAddress({ flowId }: { flowId: string }) {
  const {
    data: webhook,
    error,
    isLoading,
    refetch,
  } = useCachedQuery({
    queryKey: queryKeys.flows.webhook(flowId),
    queryFn: () => flowApi.getWebhook(flowId),
  })
  // Empty means that nothing has been revealed since mounting. The value lives nowhere else here,
  // so leaving the panel loses it and only the ending remains to be shown.
  const [url, setUrl] = useState('')
  // Throwing on a missing URL turns an incomplete answer into a failure of the mutation, so the
  // message shows below the buttons instead of an empty box.
  const reveal = ({ url: secret }: { url?: string }) => {
    if (!secret) throw new Error('The new URL did not arrive. Rotate it to get another one.')
    setUrl(secret)
  }
  // The keys double as the argument of the mutation, so a new act needs just an entry here and a
  // button.
  const acts = {
    async create() {
      // The URL is revealed before the webhook is turned on. If the second call fails, the user
      // still has the secret that was made by the first.
      reveal(await flowApi.createWebhookSecret(flowId))
      await flowApi.setWebhookEnabled(flowId, true)
    },
    async rotate() {
      reveal(await flowApi.rotateWebhookSecret(flowId))
    },
    // The shown URL is cleared only after the server has deleted the secret; a failed call leaves
    // it on screen.
    async disable() {
      await flowApi.deleteWebhookSecret(flowId)
      setUrl('')
    },
  }
  // One mutation serves all the acts, so they share one pending state and one error. The flow is
  // marked outdated after failures too, since `create` may have made a secret before its second
  // call failed.
  const address = useCachedMutation({
    mutationFn: (act: keyof typeof acts) => acts[act](),
    onSettled: () => outdateFlow(flowId),
  })
  // `variables` holds the act last started, so only the button that was pressed shows as busy.
  const isDoing = (act: keyof typeof acts) => address.isPending && address.variables === act

  if (isLoading) return <LoadingNote>Loading webhook…</LoadingNote>
  // A new address would take the place of one that could only not be read.
  if (!webhook && !url && error && errorStatus(error) !== 404) {
    // Reached only with nothing to show. An earlier answer or a revealed URL keeps the controls on
    // screen despite an error, and a 404 counts as having no webhook yet, which leads to the
    // enable button.
    return (
      <FailureNote className="text-sm" action={{ label: 'Try again', onClick: () => void refetch() }}>
        {messageOf(error, 'Webhook request failed')}
      </FailureNote>
    )
  }
  // Without a webhook both are undefined, so `prefix` alone decides between the rotate and disable
  // buttons and the enable button. The note on the ending is left out while a full URL of an
  // enabled webhook is in view.
  const { enabled, prefix } = webhook ?? {}
  return (
    <>
      {url && <RevealedUrl url={url} />}
      {prefix && (!url || !enabled) && (
        <PanelNote>
          Webhook {enabled ? 'on' : 'off'} · URL ends with <Code>{`…${prefix}`}</Code>.{' '}
          {enabled
            ? 'The URL is shown only once; rotate to get a new one.'
            : 'Turn the flow on to resume the same URL.'}
        </PanelNote>
      )}
      <div className="flex flex-wrap gap-2">
        {prefix ? (
          <>
            <Button busy={isDoing('rotate')} onClick={() => address.mutate('rotate')}>
              Rotate URL
            </Button>
            <Button busy={isDoing('disable')} onClick={() => address.mutate('disable')}>
              Disable
            </Button>
          </>
        ) : (
          <Button variant="primary" busy={isDoing('create')} onClick={() => address.mutate('create')}>
            Enable & generate URL
          </Button>
        )}
      </div>
      {address.error && (
        <FailureNote className="text-sm">{messageOf(address.error, 'Webhook request failed')}</FailureNote>
      )}
    </>
  )
}

const RevealedUrl = ({ url }: { url: string }) => (
  <div className="rounded-lg border border-warning/40 bg-warning/5 p-3">
    <Field label="Webhook URL (copy now — shown once)">
      <Input
        readOnly
        value={url}
        onFocus={({ target }) => target.select()}
        className="font-mono text-sm"
        trailing={<CopyIconButton label="Copy webhook URL" size="sm" text={() => url} />}
      />
    </Field>
  </div>
)
