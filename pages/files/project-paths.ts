/** Paths in a project: names joined by "/", without one at either end; the project's root is the empty path. */

/** The names of a path from the root down. */
export const namesOfPath = (path: string): string[] => path.split('/').filter((name) => name !== '')

/** Paths that people or forms have written, with blanks around the names. */
export const joinProjectPath = (...parts: string[]): string =>
  namesOfPath(parts.flatMap((part) => part.split('/').map((name) => name.trim())).join('/')).join('/')

/** Paths that agents, links and people write may begin with "/". */
export const relativePath = (path: string): string => path.trim().replace(/^\/+/, '')

export const parentFolderOf = (path: string): string => {
  const plain = relativePath(path)
  return plain.slice(0, Math.max(0, plain.lastIndexOf('/')))
}

export const baseNameOf = (path: string): string => {
  const plain = relativePath(path)
  return plain.slice(plain.lastIndexOf('/') + 1)
}

/** What a move of the file store takes. */
interface PathMove {
  from: string
  to: string
}

export const renameTarget = (path: string, newName: string): PathMove => ({
  from: path,
  to: joinProjectPath(parentFolderOf(path), newName),
})

export const moveIntoTarget = (path: string, folder: string): PathMove => ({
  from: path,
  to: joinProjectPath(folder, baseNameOf(path)),
})

/** Whether a path is the other one or lies below it. */
export const isPathWithin = (ancestor: string, path: string): boolean => {
  const [above, below] = [relativePath(ancestor), relativePath(path)]
  return above !== '' && (above === below || below.startsWith(`${above}/`))
}

/** The folders above, the outermost first. */
export const ancestorFolderPaths = (path: string): string[] => {
  const names = namesOfPath(path)
  return names.slice(1).map((_name, index) => names.slice(0, index + 1).join('/'))
}

export const folderLabel = (path: string): string => path.trim() || 'Project root'
