/** What every browser tool answers, and the limits that keep its answers small. Lengths count UTF-16 units. */

export const CATALOG_VERSION = '6'

export const MAX_CONTENT_CHARS = 120_000
export const MAX_SCREENSHOT_CHARS = 900_000
export const DEFAULT_TAB_LIMIT = 30
export const MAX_TAB_LIMIT = 200
export const DEFAULT_LOAD_TIMEOUT_MS = 30_000
export const MAX_WAIT_MS = 60_000

export type ToolArguments = Readonly<Record<string, unknown>>

export interface McpToolResult {
  content: ({ type: 'text'; text: string } | { type: 'image'; data: string; mimeType: string })[]
  isError: boolean
}

/** Text as it stands; anything else as indented JSON, without the fields that have no value. */
export const okText = (data: unknown): McpToolResult => ({
  content: [{ type: 'text', text: typeof data === 'string' ? data : JSON.stringify(data, null, 2) }],
  isError: false,
})

export const okImage = ({
  mimeType,
  base64,
  ...more
}: {
  mimeType: string
  base64: string
  [more: string]: unknown
}): McpToolResult => ({
  content: [
    ...okText({ success: true, mimeType, image_attached: true, ...more }).content,
    { type: 'image', data: base64, mimeType },
  ],
  isError: false,
})

export const errText = (message: string): McpToolResult => ({
  content: [{ type: 'text', text: message }],
  isError: true,
})

export const truncate = (text: string, max: number): string =>
  text.length <= max ? text : `${text.slice(0, max)}\n\n…[truncated ${text.length - max} chars]`
