/** Which family a tool belongs to, by its name. Agents choose names freely, so they are compared in one form. */
import { parseJsonRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'

type ToolName = string | null | undefined

export const normalizeToolName = (name: ToolName): string => (name ?? '').trim().toLowerCase()

const HIDDEN_META_TOOLS: ReadonlySet<string> = new Set([
  'load_skill',
  'tool_search',
  'get_action_schema',
  'search_connectors',
])

/** Tools by which an agent finds its other tools: nothing that people want to watch. */
export const isHiddenMetaTool = (name: ToolName): boolean => HIDDEN_META_TOOLS.has((name ?? '').trim())

/** The tool that runs an action of a connected service. */
export const isRunTool = (name: ToolName): boolean => name?.trim() === 'run_tool'

export type FileToolKind = 'read' | 'write' | 'edit' | 'other'

const FILE_TOOL_KINDS: Readonly<Record<string, FileToolKind>> = {
  read: 'read',
  read_file: 'read',
  filesystem_read: 'read',
  write: 'write',
  write_file: 'write',
  filesystem_write: 'write',
  edit: 'edit',
  edit_file: 'edit',
}

export const fileToolKind = (name: ToolName): FileToolKind =>
  lookUp(FILE_TOOL_KINDS, normalizeToolName(name)) ?? 'other'

export const isFileTool = (name: ToolName): boolean => fileToolKind(name) !== 'other'

/** The files that a call of a file tool names, each once. */
export const fileToolPaths = (name: ToolName, argumentsText: string | null | undefined): string[] => {
  const call = isFileTool(name) ? parseJsonRecord(argumentsText) : null
  if (!call) return []
  const first = textValue(call.path) ?? textValue(call.file_path) ?? textValue(call.file)
  const others = Array.isArray(call.paths) ? call.paths.map(textValue) : []
  return [...new Set([first, ...others].filter((path) => path !== undefined))]
}
