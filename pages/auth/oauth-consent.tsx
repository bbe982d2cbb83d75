/*
 * Shows who wants access, lets the user pick a workspace and the permissions, and sends either an
 * approval or a refusal. The request is read from the address, and the preview loaded for it
 * decides whether the form appears at all. Both buttons go through the same mutation and differ in
 * its `deny` flag and scopes. While an answer is under way or has succeeded, neither button can be
 * pressed again.
 */
import { useState } from 'react'
import { useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { messageOf } from '@/core/message-of'
import { Button } from '@/ui/button'
import { Switch } from '@/ui/choice'
import { Field } from '@/ui/field'
import { Select, SelectItems } from '@/ui/select'
import { Skeleton } from '@/ui/skeleton'
import { Spinner } from '@/ui/spinner'
import { AnotherAccountLink } from './another-account-link'
import { AuthCard, AuthPage, FormError } from './auth-layout'
import { readConsentParams, useOAuthConsent } from './outside-apps'

const AGENTS = 'orvel:agents'
const APPROVALS = 'orvel:approvals'

/** Asks the user whether an app of others may work in a workspace, and sends the answer back to it. */
export function OAuthConsent() {
  // The key remounts the form when the active account changes. Without it, the workspace and
  // switches picked for one account would stay selected for the next.
  return (
    <AuthPage title="Connect an app">
      <Consent key={useAuth().activeAccountSessionId} />
    </AuthPage>
  )
}

function Consent() {
  const { workspaces, activeWorkspaceId, dbUser } = useAuth()
  const { pathname, search } = useLocation()
  const params = readConsentParams(useSearchParams()[0])
  // Another site could lay its own page over the buttons.
  const isFramed = window.top !== window.self
  // Called before the early returns below, because hooks must run in the same order on every
  // render. The second argument tells the hook whether the page stands on its own.
  const { preview, decide } = useOAuthConsent(params, !isFramed)

  // Falls back to the first workspace if none is active. With no workspace at all it stays
  // undefined, which keeps Allow disabled; Cancel works regardless.
  const [companyId, setCompanyId] = useState(activeWorkspaceId ?? workspaces[0]?.company_id)
  // On if the app named no scopes or named this one. The split compares whole words: "orvel:agents
  // other" turns it on, "orvel:agents-extra" does not. The function form reads the scope on the
  // first render only, so later renders keep the user's choice.
  const [mayWork, setMayWork] = useState(() => !params.scope || params.scope.split(/\s+/).includes(AGENTS))
  // Starts off even if the app asked for approvals, so granting them takes a deliberate click.
  const [mayApprove, setMayApprove] = useState(false)

  // Comes before the loading and error cases, so that a framed page never draws the buttons.
  if (isFramed) return <AuthCard heading="This page can't be shown inside another site." />
  if (preview.isLoading) return <LoadingCard />
  // Reached by a failed preview and by one that ended without data; the second argument is the
  // text for when the error offers none.
  if (!preview.data) {
    return (
      <AuthCard
        heading="This link isn't valid"
        intro={messageOf(preview.error, 'Start connecting again from the app.')}
      />
    )
  }

  const { client_name, redirect_host } = preview.data
  // After an answer the window is on its way back to the app.
  const isAnswered = decide.isPending || decide.isSuccess
  // Switches that are off leave `false` in the list, and the filter drops it. With only the first
  // one on, the result is ['orvel:agents']. With both off it is an empty list, which is still an
  // approval because `deny` is false.
  const allow = () => {
    const scopes = [mayWork && AGENTS, mayApprove && APPROVALS].filter((scope) => scope !== false)
    // The empty string only satisfies the type here: Allow is disabled without a workspace.
    decide.mutate({ company_id: companyId ?? '', scopes, deny: false })
  }
  return (
    <AuthCard
      heading={`Connect ${client_name || 'an unnamed app'} to Orvel`}
      intro={`After you allow it, you'll return to ${redirect_host || 'it'}. The app chose its own name, so only continue if you started this.`}
    >
      <div className="flex flex-col gap-1">
        <p>
          It will act as <strong className="font-semibold wrap-anywhere">{dbUser?.email || 'you'}</strong>.
        </p>
        <AnotherAccountLink next={pathname + search} className="self-start" />
      </div>
      <Field label="Workspace">
        <Select
          value={companyId}
          onValueChange={setCompanyId}
          placeholder="Choose a workspace"
          className="h-9"
        >
          <SelectItems of={workspaces.map(({ company_id, company }) => [company_id, company.name])} />
        </Select>
      </Field>
      <p>It can read your projects, project memory, agents, messages and pending approvals.</p>
      <Switch
        checked={mayWork}
        onCheckedChange={setMayWork}
        hint="Create agents, message them and stop their runs."
      >
        Work with agents
      </Switch>
      <Switch
        checked={mayApprove}
        onCheckedChange={setMayApprove}
        hint="Lets the app's AI approve what your agents do, including changes in other systems. Only allow this if you trust it to act for you."
      >
        Approve actions and answer questions
      </Switch>
      <p className="text-sm text-muted-foreground">
        Results, including real names and email addresses, are shared with this app and its AI provider. You
        can disconnect it any time in Settings under MCP connections.
      </p>
      <FormError>{decide.failure}</FormError>
      <div className="grid grid-cols-2 gap-2">
        <Button
          size="lg"
          disabled={isAnswered}
          onClick={() => decide.mutate({ company_id: companyId ?? '', scopes: [], deny: true })}
        >
          Cancel
        </Button>
        <Button
          variant="primary"
          size="lg"
          disabled={isAnswered || !companyId}
          icon={isAnswered && !decide.variables?.deny && <Spinner />}
          onClick={allow}
        >
          Allow
        </Button>
      </div>
    </AuthCard>
  )
}

/**
 * The hidden heading gives screen readers something to announce while sighted users see the grey
 * blocks.
 */
const LoadingCard = () => (
  <AuthCard heading={<span className="sr-only">Loading</span>}>
    <Skeleton className="h-7 w-3/4" />
    <Skeleton className="h-9" />
    <Skeleton className="h-24" />
  </AuthCard>
)
