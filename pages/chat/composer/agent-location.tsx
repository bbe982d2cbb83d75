/*
 * Lets a person choose whether an agent runs on this machine or in the cloud. The selector keeps
 * no state: the owner passes the present choice in and hears of a new one through
 * onAgentTypeChange.
 */
import { Cloud, Monitor } from 'lucide-react'
import { PillMenu, type PillOption } from './pill-menu'

/** Where the agent of a new conversation runs. */
export type AgentLocation = 'local' | 'cloud'

/**
 * The first entry is also what the selector shows for a value that matches none, so the order
 * matters and the list must not be empty.
 */
export const AGENT_LOCATION_OPTIONS: readonly PillOption<AgentLocation>[] = [
  { value: 'local', label: 'Local', description: 'Run the agent on this machine', icon: <Monitor /> },
  { value: 'cloud', label: 'Cloud', description: 'Run the agent in the cloud', icon: <Cloud /> },
]

interface AgentLocationProps {
  agentType: AgentLocation
  onAgentTypeChange: (agentType: AgentLocation) => void
}

export const AgentLocationSelector = ({ agentType, onAgentTypeChange }: AgentLocationProps) => (
  <PillMenu
    options={AGENT_LOCATION_OPTIONS}
    shown={AGENT_LOCATION_OPTIONS.find(({ value }) => value === agentType) ?? AGENT_LOCATION_OPTIONS[0]!}
    onChoose={onAgentTypeChange}
    label="Agent location"
    tooltip="Run the agent locally on this machine vs. in the cloud."
    align="end"
    widthClass="w-50"
    data-testid="chat-agent-selector"
    data-agent-type={agentType}
  />
)
