/** What differs between two states of a file tree. */
import type { FileTree } from './file-tree'
import { diffLines } from './line-diff'
import type { LineDiff } from './line-diff'

type ChangeWord = 'added' | 'modified' | 'deleted'

export function changesBetween(before: FileTree, after: FileTree): Map<string, ChangeWord> {
  const changes = new Map<string, ChangeWord>()
  for (const path of [...new Set([...before.keys(), ...after.keys()])].sort()) {
    const [old, now] = [before.get(path), after.get(path)]
    if (path.endsWith('/') || (old && now?.equals(old))) continue
    changes.set(path, !old ? 'added' : !now ? 'deleted' : 'modified')
  }
  return changes
}

/** Repeats in `target` what changed from one tree to the other. */
export function carryOver(target: FileTree, before: FileTree, after: FileTree): void {
  for (const path of changesBetween(before, after).keys()) {
    const content = after.get(path)
    if (content) target.set(path, content)
    else target.delete(path)
  }
}

export interface FileDiff extends LineDiff {
  path: string
  word: ChangeWord
}

export const diffsBetween = (before: FileTree, after: FileTree): FileDiff[] =>
  [...changesBetween(before, after)].map(([path, word]) => ({
    path,
    word,
    ...diffLines(String(before.get(path) ?? ''), String(after.get(path) ?? '')),
  }))
