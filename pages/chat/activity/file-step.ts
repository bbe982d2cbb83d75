/** What a step did to a file: the lines that it removed and added, in whichever of three forms the tool tells them. */
import { isRecord, type JsonRecord, parseJsonRecord, textValue } from '@/core/json-record'
import { pathsLabel } from '../engine/steps/step-text'
import {
  type FileToolKind,
  fileToolKind,
  fileToolPaths,
  isFileTool,
  normalizeToolName,
} from '../engine/steps/tool-names'

export interface StepDiffLine {
  kind: 'add' | 'del' | 'context' | 'meta'
  /** Without the sign of the diff. */
  text: string
}

export interface FileStepModel {
  kind: FileToolKind
  paths: string[]
  pathLabel: string
  pathTitle: string
  diffLines: StepDiffLine[]
}

/** The line break that ends a text begins no further line. */
const linesOf = (text: string): string[] => text.replace(/\r?\n$/, '').split(/\r?\n/)

const added = (text: string): StepDiffLine => ({ kind: 'add', text })
const removed = (text: string): StepDiffLine => ({ kind: 'del', text })

const SEARCH_MARK = '<<<<<<< SEARCH'

/** Blocks of a text to look for and the one that takes its place. */
const searchReplaceDiffLines = (text: string): StepDiffLine[] => {
  const diff: StepDiffLine[] = []
  let lineOf: typeof added | null = null
  for (const line of linesOf(text)) {
    const mark = line.trim()
    if (mark === SEARCH_MARK) lineOf = removed
    else if (mark === '=======' && lineOf === removed) lineOf = added
    else if (mark === '>>>>>>> REPLACE' && lineOf === added) lineOf = null
    else if (lineOf) diff.push(lineOf(line))
  }
  return diff
}

/** Old lines are named with their place and a checksum in front: "12|0a1b2c3d old text". */
const withoutAnchor = (line: string): string => line.replace(/^\d+\|[\da-f]{8} ?/i, '')

const editListDiffLines = (edits: unknown): StepDiffLine[] =>
  (Array.isArray(edits) ? edits.filter(isRecord) : []).flatMap(({ lines, line, text }) => {
    const old = textValue(lines) ?? textValue(line)
    return [
      ...(old === undefined ? [] : linesOf(old).map(withoutAnchor).map(removed)),
      ...(typeof text === 'string' && text !== '' ? linesOf(text).map(added) : []),
    ]
  })

const unifiedDiffLines = (text: string): StepDiffLine[] =>
  linesOf(text).map((line) => {
    if (/^(@@|diff |index |---|\+\+\+|\\)/.test(line)) return { kind: 'meta', text: line }
    if (line.startsWith('+')) return added(line.slice(1))
    if (line.startsWith('-')) return removed(line.slice(1))
    return { kind: 'context', text: line.replace(/^ /, '') }
  })

const linesFromArguments = (kind: FileToolKind, call: JsonRecord): StepDiffLine[] => {
  const content = textValue(call.content)
  if (kind === 'write') return content === undefined ? [] : linesOf(content).map(added)
  if (kind !== 'edit') return []
  const block = textValue(call.block)
  return block === undefined ? editListDiffLines(call.edits) : searchReplaceDiffLines(block)
}

const linesFromResult = (result: string): StepDiffLine[] => {
  if (result.includes(SEARCH_MARK)) return searchReplaceDiffLines(result)
  return result.startsWith('diff ') || /\n@@ /.test(result) ? unifiedDiffLines(result) : []
}

/** None for the tools of other families. */
export const fileStepModel = (
  name: string | null | undefined,
  argumentsText: string | null | undefined,
  result: string | null | undefined,
): FileStepModel | undefined => {
  if (!isFileTool(name)) return undefined
  const kind = fileToolKind(name)
  const paths = fileToolPaths(name, argumentsText)
  const pathLabel = pathsLabel(paths) ?? (normalizeToolName(name) || 'file')
  const told = linesFromArguments(kind, parseJsonRecord(argumentsText) ?? {})
  return {
    kind,
    paths,
    pathLabel,
    pathTitle: paths.join(', ') || pathLabel,
    diffLines: told.length === 0 && kind === 'edit' ? linesFromResult(result ?? '') : told,
  }
}
