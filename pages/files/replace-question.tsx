import { useEffect, useState } from 'react'
import { type ProjectFileNode } from '@/core/endpoints/project-files'
import { projectsApi } from '@/core/endpoints/projects'
import { useLatest } from '@/core/use-latest'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { joinNamesWithAnd } from '@/ui/members'
import { folderLabel, namesOfPath } from './project-paths'

/** What a folder of the project's file store holds now; nothing where there is no such folder. */
export async function readStoredFolder(projectId: string, folder: string): Promise<ProjectFileNode[]> {
  let nodes = await projectsApi.getFiles(projectId)
  for (const name of namesOfPath(folder)) nodes = nodes.find((node) => node.name === name)?.children ?? []
  return nodes
}

interface Question {
  names: readonly string[]
  folder: string
  answer: (mayReplace: boolean) => void
}

/** The store replaces a file with the next one of its name: whoever adds some is asked first. */
export function useReplaceQuestion() {
  const [question, setQuestion] = useState<Question>()
  const latest = useLatest(question)
  useEffect(() => () => latest()?.answer(false), [latest])

  /** Whether files of these names may go into the folder. `isStillHere` tells whether the question would be seen. */
  const mayAdd = async (
    projectId: string,
    folder: string,
    names: readonly string[],
    isStillHere = () => true,
  ): Promise<boolean> => {
    const twice = names.find((name, place) => names.indexOf(name) < place)
    if (twice !== undefined) throw new Error(`Two of these files are called "${twice}".`)
    const taken = (await readStoredFolder(projectId, folder)).filter(({ name }) => names.includes(name))
    if (taken.length === 0) return true
    const folderOfName = taken.find(({ type }) => type === 'folder')
    if (folderOfName) throw new Error(`There is a folder called "${folderOfName.name}" already.`)
    if (!isStillHere()) throw new Error(`There is a file called "${taken[0]!.name}" already.`)
    const isAllowed = await new Promise<boolean>((answer) =>
      setQuestion({ names: taken.map(({ name }) => name), folder, answer }),
    )
    setQuestion(undefined)
    return isAllowed
  }

  const { names = [], folder = '', answer } = question ?? {}
  const dialog = question && (
    <ConfirmDialog
      open
      onOpenChange={() => answer?.(false)}
      title={names.length === 1 ? 'Replace the file?' : `Replace ${names.length} files?`}
      description={
        <span className="block max-h-40 overflow-y-auto wrap-anywhere">
          {`${folderLabel(folder)} has ${joinNamesWithAnd(names.map((name) => `"${name}"`))} already.`}
        </span>
      }
      confirmLabel="Replace"
      danger
      onConfirm={() => answer?.(true)}
    />
  )
  return { mayAdd, dialog }
}
