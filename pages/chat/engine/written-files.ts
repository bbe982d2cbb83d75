/*
 * Picks the path out of a tool result that wrote or edited a file, and gathers such paths in a set
 * until they are told. Both ways in strip leading slashes, so `/a.ts` and `a.ts` count as one
 * file.
 */
import { fileToolKind, fileToolPaths } from './steps/tool-names'
import type { ChatEngineOptions } from './engine-contract'
import { FAILED_TOOL_STATUSES, type ProgressEvent, toolStatusOf } from './rows/stream-events'

const withoutLeadingSlashes = (path: string): string => path.trim().replace(/^\/+/, '')

/** The file of the project that the step has written. */
export function writtenFilePath(event: ProgressEvent): string | undefined {
  if (event.type !== 'agent_step' || event.step_type !== 'tool_result') return undefined
  if (FAILED_TOOL_STATUSES.has(toolStatusOf(event.status))) return undefined
  if (!['write', 'edit'].includes(fileToolKind(event.name))) return undefined
  // A call that names no path gives an empty text, which `||` turns into undefined.
  return withoutLeadingSlashes(fileToolPaths(event.name, event.arguments)[0] ?? '') || undefined
}

/** What a run has written is told when it ends, each file once. */
export function createWrittenFileSet() {
  const paths = new Set<string>()
  const drain = (): string[] => {
    // Copied first, because `clear` empties the set itself.
    const all = [...paths]
    paths.clear()
    return all
  }
  return {
    add(path: string | undefined): void {
      const stripped = withoutLeadingSlashes(path ?? '')
      if (stripped) paths.add(stripped)
    },
    drain,
    size: (): number => paths.size,
    // The set is emptied before the first callback runs, so a second `tell` doesn't repeat these
    // paths.
    tell({ onFileWritten, toolCallProjectId = null }: ChatEngineOptions): void {
      for (const path of drain()) onFileWritten?.(path, toolCallProjectId)
    },
  }
}

export type WrittenFileSet = ReturnType<typeof createWrittenFileSet>
