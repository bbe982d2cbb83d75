import { PageToCome } from '@/ui/page-to-come'

export const McpOAuthCallback = () => <PageToCome name="Connecting an MCP server" />
