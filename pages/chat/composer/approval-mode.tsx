/** How much the agents of a project may do without asking. */
import { Shield, ShieldAlert, ShieldCheck, ShieldHalf } from 'lucide-react'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type ProjectMode as ToolApprovalMode, projectToolsApi } from '@/core/endpoints/project-tools'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useRetry } from '@/core/use-retry'
import { PillMenu, type PillOption } from './pill-menu'

const APPROVAL_MODE_OPTIONS: readonly PillOption<ToolApprovalMode>[] = [
  {
    value: 'safe',
    label: 'Ask first',
    description: 'Pauses for approval unless a tool is Allow Always',
    icon: <ShieldCheck />,
  },
  {
    value: 'auto',
    label: 'Auto',
    description: 'Runs routine actions, asks before risky ones',
    icon: <ShieldHalf />,
  },
  {
    value: 'full',
    label: 'Full access',
    description: 'Runs your tool pool without asking',
    icon: <ShieldAlert />,
  },
]

/**
 * Whatever is not 'safe' or 'full' becomes 'auto', so an unknown or missing mode from the server
 * never reaches the options as it is: `normalizeApprovalMode('other')` gives 'auto'.
 */
export const normalizeApprovalMode = (mode: unknown): ToolApprovalMode =>
  mode === 'safe' || mode === 'full' ? mode : 'auto'

/**
 * Its fallback differs from that of `normalizeApprovalMode`: a string that matches no option gets
 * the first one, 'safe'. The order of the options therefore matters beyond the menu.
 */
const optionFor = (mode: string): PillOption<ToolApprovalMode> =>
  APPROVAL_MODE_OPTIONS.find(({ value }) => value === mode) ?? APPROVAL_MODE_OPTIONS[0]!

/** Nothing is said of what an agent may do before the project has told. */
const NOT_KNOWN = {
  value: '',
  label: 'Approvals',
  description: "The project hasn't told yet what its agents may do unasked.",
  icon: <Shield />,
}

const approvalModeLabel = (mode: string): string => optionFor(mode).label

const EXPLANATIONS: Readonly<Record<ToolApprovalMode, string>> = {
  safe: 'Ask first — the agent pauses for approval unless a tool is set to Allow Always.',
  auto: 'Auto — the agent runs routine actions and asks before risky ones.',
  full: 'Full access — the agent uses your tool pool without per-tool approvals.',
}

/**
 * The lookup goes through `optionFor`, so an unmatched string gets the explanation of 'safe'
 * instead of undefined.
 */
const approvalModeDescription = (mode: string): string => EXPLANATIONS[optionFor(mode).value]

/**
 * Reads the project's mode and writes a new one into the cache before the server has answered. A
 * failed save puts the earlier mode back.
 */
function useApprovalMode(projectId: string) {
  const { data, companyId, queryKey, isError, refetch } = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.projects.mode(companyId, projectId),
    queryFn: () => projectToolsApi.getMode(projectId),
    staleTime: 30_000,
  })
  useRetry(isError, refetch)
  // Stays undefined until there is data. The selector takes that as not known, shows its neutral
  // option and is disabled.
  const mode = data && normalizeApprovalMode(data.mode)
  const { mutate, isPending } = useCachedMutation({
    mutationFn: (chosen: ToolApprovalMode) => projectToolsApi.setMode(projectId, chosen),
    onMutate: async (chosen) => {
      // A read that is still under way could otherwise land after the write below and bring the
      // old mode back.
      await queryClient.cancelQueries({ queryKey })
      queryClient.setQueryData(queryKey, { mode: chosen })
      // This is still the mode of the render before the write above, and `onError` gets it as
      // `before`.
      return mode
    },
    onSuccess: (_answer, chosen) => trackEvent('project_mode_changed', { mode: chosen }),
    onError: (_error, _chosen, before) => {
      if (before) queryClient.setQueryData(queryKey, { mode: before })
    },
    // The mode's own query and the project's tools profile go together, because a change of mode
    // concerns both.
    onSettled: () => void outdate(queryKey, queryKeys.projects.toolsProfile(companyId, projectId)),
  })
  const choose = (chosen: ToolApprovalMode) => {
    // Picking the mode that is already in force sends no request and tracks no event.
    if (chosen !== mode) mutate(chosen)
  }
  return { mode, choose, isSaving: isPending }
}

interface ToolApprovalModeSelectorProps {
  projectId: string
  onChosen: () => void
}

export function ToolApprovalModeSelector({ projectId, onChosen }: ToolApprovalModeSelectorProps) {
  const { mode, choose, isSaving } = useApprovalMode(projectId)
  return (
    <PillMenu
      options={APPROVAL_MODE_OPTIONS}
      shown={mode ? optionFor(mode) : NOT_KNOWN}
      onChoose={(chosen) => {
        choose(chosen)
        // Runs for an unchanged choice too, and does not wait for the save.
        onChosen()
      }}
      label={mode ? `Tool approvals: ${approvalModeLabel(mode)}` : 'Tool approvals'}
      tooltip={mode ? approvalModeDescription(mode) : NOT_KNOWN.description}
      widthClass="w-54"
      shrinks
      disabled={isSaving || !mode}
      data-testid="project-mode-toggle"
      data-mode={mode}
      className={
        mode === 'full'
          ? 'bg-warning/10 text-warning not-aria-disabled:hover:bg-warning/15 not-aria-disabled:hover:text-warning'
          : undefined
      }
    />
  )
}
