import { PageToCome } from '@/ui/page-to-come'

export const AgentChat = () => <PageToCome name="Agent thread" />
