/*
 * Reads and sets the mode of a project, reads the profile of its tools, and switches standing
 * permissions and integrations on or off. Each method makes one request, and nothing is kept
 * between calls. Only getProfile reworks its answer: it fills what the service left out, so that
 * readers find lists in place of null and a provider on each tool and integration. The other
 * methods hand on what the helpers from operation return.
 */
import { at, del, free, get, post, put, type Sparse } from './operation'

/** The ids under which two built-in abilities stand in the tools profile and in the calls that allow them. */
export const BROWSER_USE_TOOL_ID = 'browser_use'
export const COMPUTER_USE_TOOL_ID = 'computer_use'

/**
 * The service may leave out the provider and pre_approved; getProfile fills both in. The optional
 * fields keep their gaps, so a missing "disabled" stays undefined.
 */
export interface ProjectTool {
  integration_action_id: string
  name: string
  provider: string
  description?: string | null
  permission?: string
  /** Runs without asking. */
  pre_approved: boolean
  disabled?: boolean
  user_accessible?: boolean
}

export interface ProjectToolsProfile {
  mode: string
  pool: ProjectTool[]
  integrations: {
    id: string
    provider: string
    label?: string | null
    enabled?: boolean
    relationship?: string
  }[]
  mcp_servers: { id: string; name: string; enabled: boolean }[]
  computer_apps: { bundle_id: string; app_name: string }[]
}

export type ProjectMode = 'safe' | 'auto' | 'full'

/** What belongs to no service that is named stands together. */
const provided = <Row extends { provider: string }>(rows: Row[] | null | undefined): Row[] =>
  (rows ?? []).map((row) => ({ ...row, provider: row.provider ?? 'Other' }))

export const projectToolsApi = {
  getMode: (projectId: string) => get<{ mode: ProjectMode }>(at`/projects/${projectId}/mode`),
  setMode: (projectId: string, mode: ProjectMode) =>
    put<{ mode: ProjectMode }>(at`/projects/${projectId}/mode`, { mode }),
  getProfile: async (projectId: string): Promise<ProjectToolsProfile> => {
    // Sparse types the answer as one with gaps, which makes the defaults below necessary. An empty
    // record comes out as mode "auto" with four empty lists, and a tool that says nothing of
    // approval counts as one that has to ask.
    const told = await get<Sparse<ProjectToolsProfile>>(at`/projects/${projectId}/tools-profile`)
    return {
      mode: told.mode ?? 'auto',
      pool: provided(told.pool).map((tool) => ({ ...tool, pre_approved: tool.pre_approved ?? false })),
      integrations: provided(told.integrations),
      mcp_servers: (told.mcp_servers ?? []).map((server) => ({ ...server, name: server.name ?? '' })),
      computer_apps: told.computer_apps ?? [],
    }
  },
  addAllowAlways: (projectId: string, toolId: string) =>
    post(at`/projects/${projectId}/tools/${toolId}/allow-always`),
  revokeAllowAlways: (projectId: string, toolId: string) =>
    del(at`/projects/${projectId}/tools/${toolId}/allow-always`),
  // A bundle id goes through free, which admits characters that a plain id may not hold and
  // encodes them.
  revokeComputerAppAllowAlways: (projectId: string, bundleId: string) =>
    del(at`/projects/${projectId}/computer-apps/${free(bundleId)}/allow-always`),
  // With free, the id "i/1" stays one segment, "i%2F1", in place of being refused.
  setIntegrationEnabled: (projectId: string, integrationId: string, enabled: boolean) =>
    put(at`/projects/${projectId}/integrations/${free(integrationId)}/enabled`, { enabled }),
}
