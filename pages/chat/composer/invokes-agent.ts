import { AGENT_MENTION_TOKEN } from '@/core/markup/mentions'

/** Whether a message among people calls the agent. */
export const invokesAgent = (text: string): boolean =>
  text.includes(AGENT_MENTION_TOKEN) || /@orvel\b/i.test(text)
