/** The workspace's link with Slack, and people's links with their Slack users. */
import { endBegunSignIn, noteBegunSignIn } from '@/core/accounts/begun-sign-ins'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { isDesktopApp } from '@/core/desktop/bridge'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { slackApi } from '@/core/endpoints/slack'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useCachedQuery } from '@/core/query/use-cached-query'

export function useSlack() {
  // The key is taken out for `disconnect`; whoever uses the hook gets the rest of the query beside
  // the two actions.
  const { queryKey, ...status } = useWorkspaceQuery({
    queryKey: queryKeys.integrations.slack,
    queryFn: slackApi.getStatus,
  })
  const install = async () => {
    const url = await slackApi.getInstallUrl()
    // Checked before anything is noted or opened: the browser would take an unreadable address as
    // a path within this app.
    if (!URL.canParse(url)) throw new Error('Failed to start Slack install')
    // Has to happen before leaving, since the page may be gone afterwards. The callback page finds
    // the workspace again by the state.
    noteBegunSignIn(url)
    if (isDesktopApp()) await openInSystemBrowser(url)
    else window.location.assign(url)
  }
  const disconnect = async () => {
    await slackApi.disconnect()
    await outdate(queryKey)
  }
  return { ...status, install, disconnect }
}

/** Ends an installation that Slack has sent back, and tells for which workspace. A state is good for one attempt, whatever comes of it. */
export const useSlackInstallCompletion = (code: string, state: string) =>
  useWorkspaceQuery({
    // With the state in the key, each attempt has its own entry. Its result never goes stale, so
    // drawing the page again doesn't send the spent code a second time.
    queryKey: (companyId) => queryKeys.integrations.slackInstall(companyId, state),
    queryFn: async () => {
      const { companyId } = await endBegunSignIn(state, () => slackApi.completeInstall(code, state))
      // Outdates the status of the workspace in which the install was begun, which needn't be the
      // one now open.
      await outdate(queryKeys.integrations.slack(companyId))
      return { companyId }
    },
    enabled: code !== '' && state !== '',
    staleTime: Infinity,
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })

export function useSlackLink(token: string) {
  const link = useCachedQuery({
    queryKey: queryKeys.integrations.slackLink(token),
    queryFn: () => slackApi.getLink(token),
    enabled: token !== '',
  })
  const confirm = useCachedMutation({
    mutationFn: () => slackApi.confirmLink(token),
    unexplained: 'Failed to connect Slack account',
  })
  // The confirmation stays under its own name because it has fields such as `error` and
  // `isPending` that would overwrite those of the query.
  return { ...link, confirm }
}
