/*
 * Decides whether a signed-in person waits, is led on or gets to choose a workspace. An invitation
 * token or one of two origins in the query forces the chooser. Otherwise the page waits for the
 * invitations and the onboarding status, and then leads on to onboarding, to the wanted page, or
 * first into the only workspace. Meanwhile useInviteLink accepts the invitation of a link and
 * opens its workspace by itself.
 */
import { useEffect, useRef, useState } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useAsyncValue } from '@/core/use-async-value'
import { orgsApi } from '@/core/endpoints/organisation'
import { useDocumentTitle, withTitleSuffix } from '@/core/page-meta'
import { ROUTES } from '@/core/paths'
import { Spinner } from '@/ui/spinner'
import { tellFailure } from '@/ui/tell-failure'
import { type Invite, useEnterJoined } from './pending-invites'
import { useWantedPage } from './wanted-page'
import { WorkspaceChooser } from './workspace-chooser'

/**
 * Where a signed-in person opens a workspace, joins one, or decides which ones stay open. Whoever has nothing to
 * choose passes through.
 */
export function SelectWorkspacePage() {
  const { workspaces, activeWorkspaceId, connectedWorkspaceIds, onboardingStatus, switchWorkspace } =
    useAuth()
  const [query] = useSearchParams()
  const wanted = useWantedPage()
  const token = query.get('invite') ?? ''
  const from = query.get('from')
  const isChooser = token !== '' || from === 'add-account' || from === 'add-workspace'
  const { value: invites } = useAsyncValue(token, loadInvites)
  const isJoining = useInviteLink(token)

  const open = workspaces.filter(({ deactivated }) => !deactivated)
  // Deactivated workspaces don't count: with two, one of them deactivated, and no invitations, the
  // other one is entered without asking. A single invitation is enough to make it a choice.
  const onlyOne = open.length === 1 && invites?.length === 0 ? open[0]!.company_id : undefined
  const isActiveConnected = activeWorkspaceId !== null && connectedWorkspaceIds.includes(activeWorkspaceId)
  const mayPass = !isChooser && invites !== undefined && onboardingStatus !== null

  // Entering the only workspace makes it the active, connected one, and that leads on.
  const entered = mayPass && !isActiveConnected ? onlyOne : undefined
  useEffect(() => {
    if (entered) switchWorkspace(entered, { connect: 'replace' })
  }, [entered, switchWorkspace])

  // Counts deactivated workspaces too, so somebody who has only such ones isn't sent to onboarding
  // as if they were new.
  if (mayPass && workspaces.length === 0 && invites.length === 0) return <Leaving to={ROUTES.ONBOARDING} />
  if (mayPass && isActiveConnected) return <Leaving to={wanted} />
  // Also covers the moment between the switch of workspace and the render that leads on, so the
  // chooser doesn't flash up.
  if (!invites || isJoining || entered) return <Waiting />
  return <WorkspaceChooser invites={invites} isChooser={isChooser} from={from} />
}

function Waiting() {
  useDocumentTitle(withTitleSuffix('Select workspace'))
  return <Spinner label="Loading" className="m-auto size-6 text-muted-foreground" />
}

const Leaving = ({ to }: { to: string }) => (
  <>
    <Waiting />
    <Navigate replace to={to} />
  </>
)

async function loadInvites(token: string): Promise<Invite[]> {
  try {
    return (await orgsApi.checkOrgOptions(token)).invites
  } catch (error) {
    console.error('Failed to load pending invites:', error)
    // A failed load looks like no invitations. Were the error passed on, the page would have no
    // list and couldn't get past the spinner.
    return []
  }
}

/** Accepts the invitation of a link, once. True until that has failed. */
export function useInviteLink(token: string): boolean {
  const enterJoined = useEnterJoined()
  const isStarted = useRef(false)
  const [hasFailed, setFailed] = useState(false)
  useEffect(() => {
    // enterJoined is a new function at each render, so this effect runs again each time; the ref
    // keeps the invitation from being accepted more than once.
    if (!token || isStarted.current) return
    isStarted.current = true
    orgsApi
      .acceptInvite(token)
      .then(({ company }) => enterJoined(company.id))
      .catch((error: unknown) => {
        console.error('Auto-join from invite link failed:', error)
        tellFailure("Couldn't accept the invitation", error)
        setFailed(true)
      })
  }, [token, enterJoined])
  // Stays true after a success as well, since the page is about to be left for the dashboard.
  return token !== '' && !hasFailed
}
