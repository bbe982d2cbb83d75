/** Whether a provider of flows is a tool server of the workspace, not an app that it has connected. */
export const isMcpProvider = (provider: string | undefined): boolean => provider?.startsWith('mcp-') ?? false
