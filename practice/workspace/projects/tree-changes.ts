/** What differs between two states of a file tree. */
import { formatPatch, OMIT_HEADERS, structuredPatch } from 'diff'

import type { FileTree } from './file-tree'

/**
 * The word tells how the path stands in the later tree as seen from the earlier one.
 */
type ChangeWord = 'added' | 'modified' | 'deleted'

export function changesBetween(before: FileTree, after: FileTree): Map<string, ChangeWord> {
  const changes = new Map<string, ChangeWord>()
  // The Set keeps a path that both trees hold from being listed twice, and sorting makes the order
  // independent of how either tree was filled.
  for (const path of [...new Set([...before.keys(), ...after.keys()])].sort()) {
    const [old, now] = [before.get(path), after.get(path)]
    // Paths that end in a slash are not compared. For a path missing from the later tree,
    // `now?.equals` gives undefined, so it is not skipped and becomes 'deleted'.
    if (path.endsWith('/') || (old && now?.equals(old))) continue
    changes.set(path, !old ? 'added' : !now ? 'deleted' : 'modified')
  }
  return changes
}

/** Repeats in `target` what changed from one tree to the other. */
export function carryOver(target: FileTree, before: FileTree, after: FileTree): void {
  for (const path of changesBetween(before, after).keys()) {
    const content = after.get(path)
    // Content is an object, so an empty file still passes this test and is written; only a path
    // that `after` lacks is deleted.
    if (content) target.set(path, content)
    else target.delete(path)
  }
}

export type FileDiff = ReturnType<typeof diffsBetween>[number]

export const diffsBetween = (before: FileTree, after: FileTree) =>
  [...changesBetween(before, after)].map(([path, word]) => {
    // A missing side becomes empty text, so an added file shows up as additions alone and a
    // deleted one as deletions alone.
    const [old, now] = [before, after].map((tree) => String(tree.get(path) ?? ''))
    const changes = structuredPatch(path, path, old!, now!, '', '', { context: 3 })
    // Each hunk line begins with its sign. Context lines begin with a space and the note about a
    // missing final newline with a backslash, so neither is counted.
    const count = (sign: string) =>
      changes.hunks.flatMap(({ lines }) => lines).filter((line) => line.startsWith(sign)).length
    const patch = formatPatch(changes, OMIT_HEADERS).replace(/\n$/, '')
    return { path, word, additions: count('+'), deletions: count('-'), patch }
  })
