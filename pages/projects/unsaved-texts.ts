import { projectDraftsOf } from '@/files/file-drafts'
import { unsavedInstructions } from './artifacts/use-project-instructions'

/** What the user has typed into a project beside its conversations, and where. */
export function unsavedTextsOf(projectId: string): { place: string; text: string }[] {
  const instructions = unsavedInstructions.get(projectId)
  return [
    ...projectDraftsOf(projectId).map(({ path, text }) => ({ place: path, text })),
    ...(instructions === undefined ? [] : [{ place: 'the instructions', text: instructions }]),
  ]
}
