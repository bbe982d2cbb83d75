/** Every line that anybody writes holds a word that no other line holds: so it can be told where a text has got to. */
import { lstatSync, type Stats, readdirSync, readFileSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'

export type Words = ReadonlySet<string>

/** Stands for the marks of a merge that nobody has settled. */
export const MARKS = '<<<<<<<'

export const wordsIn = (text: string): Words => new Set(text.match(/\bw\d+\b/g))

export const union = (...sets: Words[]): Set<string> => new Set(sets.flatMap((set) => [...set]))

export const without = (words: Words, ...others: Words[]): string[] =>
  [...words].filter((word) => !others.some((other) => other.has(word)))

/** None also where a file stands in the place of a folder. */
export function entryAt(path: string): Stats | undefined {
  try {
    return lstatSync(path)
  } catch {
    return undefined
  }
}

/** What the files there hold, but for what git keeps itself. */
export function wordsBelow(place: string, isLeftOut: (name: string) => boolean = () => false): Words {
  const entry = entryAt(place)
  if (!entry) return new Set()
  if (entry.isSymbolicLink()) return wordsIn(readlinkSync(place))
  if (!entry.isDirectory()) return wordsIn(readFileSync(place, 'latin1'))
  const names = readdirSync(place).filter((name) => name !== '.git' && !isLeftOut(name))
  return union(...names.map((name) => wordsBelow(join(place, name), isLeftOut)))
}

/** Of a patch: pictures and links too. */
export const wordsOfPatch = (patch: string): Words =>
  union(wordsIn(patch), new Set(/^\+<{7} (?!example)/m.test(patch) ? [MARKS] : []))
