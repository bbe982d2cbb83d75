/** Where a local agent has its files, and what it learns from its environment. */
import { join } from 'node:path'

import type { Host } from '../host'
import { keepOutOfLog } from '../main-log'
import type { ApplicationFacts } from '../runtime/runtime'
import { AGENT_ERROR_REPORT_DSN, DEFAULT_MODEL_BASE_URL, DEFAULT_WORKSPACE_RPC_ADDR } from '../settings'
import { workspaceRoot } from '../workspace-paths'

export function getAgentBinaryPath(facts: ApplicationFacts): string {
  const { platform, arch, isPackaged, resourcesPath, appRoot } = facts
  const name = platform === 'win32' ? 'agent.exe' : 'agent'
  if (isPackaged) return join(resourcesPath, name)
  return join(appRoot, 'harness_dist', 'local', `${platform}-${arch}`, name)
}

const getStaticSkillsPath = ({ isPackaged, resourcesPath, appRoot }: ApplicationFacts): string =>
  join(isPackaged ? resourcesPath : join(appRoot, 'harness_dist'), 'skills')

export const agentStateDir = (facts: ApplicationFacts, workspaceId: string): string =>
  join(workspaceRoot(workspaceId, facts.homePath), '.orvel', 'agent-state')

export interface AgentCredentials {
  workspaceToken: string
  /** Empty when the backend gave none. */
  litellmKey: string
}

/** The host's own environment with the agent's variables over it. */
export function localAgentEnvironment(
  {
    env,
    runtime: { facts },
    browserAgents,
    computerUse,
  }: Pick<Host, 'env' | 'runtime' | 'browserAgents' | 'computerUse'>,
  workspaceId: string,
  { workspaceToken, litellmKey }: AgentCredentials,
  account?: string,
): NodeJS.ProcessEnv {
  const rpcAddress = env.WORKSPACE_RPC_ADDR || DEFAULT_WORKSPACE_RPC_ADDR
  const browser = browserAgents?.getInfo(account)
  const computer = computerUse?.getComputerMcpInfo()
  for (const secret of [workspaceToken, litellmKey, browser?.token, computer?.token])
    if (secret) keepOutOfLog(secret)
  return {
    ...env,
    WORKSPACE_TOKEN: workspaceToken,
    WORKSPACE_ROOT: workspaceRoot(workspaceId, facts.homePath),
    STATIC_SKILLS_DIR: getStaticSkillsPath(facts),
    AGENT_LOG_LEVEL: 'info',
    WORKSPACE_MANAGER_GRPC_ADDR: rpcAddress,
    WORKSPACE_RPC_ADDR: rpcAddress,
    ...(litellmKey && { LITELLM_API_KEY: litellmKey }),
    OPENAI_BASE_URL: env.OPENAI_BASE_URL || DEFAULT_MODEL_BASE_URL,
    SECURE: env.AGENT_SECURE || 'true',
    AGENT_SENTRY_DSN: env.AGENT_SENTRY_DSN || AGENT_ERROR_REPORT_DSN,
    SENTRY_ENVIRONMENT: 'prod-local',
    SENTRY_RELEASE: facts.version,
    ...(browser && {
      BROWSER_MCP_URL: browser.url,
      BROWSER_MCP_TOKEN: browser.token,
      BROWSER_MCP_CATALOG_VERSION: browser.catalogVersion,
    }),
    ...(computer && {
      COMPUTER_MCP_URL: computer.url,
      COMPUTER_MCP_TOKEN: computer.token,
      COMPUTER_MCP_VERSION: computer.version,
      COMPUTER_MCP_BACKEND: computer.backend,
    }),
  }
}
