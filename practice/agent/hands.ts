/** What the desktop application lends its agents: its browser, and the user's computer. */

interface Grasp {
  result: string
  outcome: 'completed' | 'failed'
  /** The words that the page or the window shows. */
  found?: string
}

export type Hands = (
  tool: string,
  input: Record<string, unknown>,
  signal: AbortSignal,
) => Promise<Grasp | null>

interface ToolAnswer {
  error?: { message: string }
  result?: {
    isError?: boolean
    content: { type: string; text?: string }[]
    structuredContent?: { text?: string }
  }
}

/** Answers nothing for a tool of another kind. */
export function createHands(env: NodeJS.ProcessEnv): Hands {
  const servers: Record<string, [url?: string, token?: string]> = {
    browser: [env.BROWSER_MCP_URL, env.BROWSER_MCP_TOKEN],
    computer: [env.COMPUTER_MCP_URL, env.COMPUTER_MCP_TOKEN],
  }
  return async (tool, { action, args }, signal) => {
    if (!Object.hasOwn(servers, tool)) return null
    const [url, token] = servers[tool]!
    if (!url) return { result: `This machine lends me no ${tool}.`, outcome: 'failed' }
    const params = { name: action, arguments: args }
    const response = await fetch(url, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params }),
      signal,
    })
    const { error, result } = (await response.json()) as ToolAnswer
    if (error || !result) return { result: error?.message ?? 'No answer', outcome: 'failed' }
    const text = result.content.find(({ type }) => type === 'text')?.text ?? ''
    if (result.isError) return { result: text, outcome: 'failed' }
    return { result: text, outcome: 'completed', found: result.structuredContent?.text ?? contentOf(text) }
  }
}

function contentOf(text: string): string | undefined {
  try {
    return JSON.parse(text).content
  } catch {
    return undefined // Some tools answer in plain words.
  }
}
