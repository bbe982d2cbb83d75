import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { projectsApi } from '@/core/endpoints/projects'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { KeptEdits } from '@/core/stores/kept-edits'

/** By project. A look at another tab, or a reload, finds them again; whoever closes their tab drops them. */
export const unsavedInstructions = new KeptEdits('instructions')

/** What every agent of the project reads. */
export function useProjectInstructions(projectId: string) {
  const query = useWorkspaceQuery({
    queryKey: (company) => queryKeys.projects.instructions(company, projectId),
    queryFn: async () => (await projectsApi.getInstructions(projectId)).instructions,
    enabled: projectId !== '',
  })
  const show = (instructions: string) => queryClient.patch(query.queryKey, () => instructions)
  return {
    ...query,
    /** Refuses to replace what somebody else has written since the user began. */
    check: async () => {
      const { instructions } = await projectsApi.getInstructions(projectId)
      show(instructions)
      unsavedInstructions.check(projectId, instructions)
    },
    /** Answers the text as it is stored now. */
    save: async (text: string): Promise<string> => {
      unsavedInstructions.noteSent(projectId, text)
      const { instructions } = await projectsApi.setInstructions(projectId, text)
      if (unsavedInstructions.get(projectId)?.trim() === instructions) unsavedInstructions.delete(projectId)
      else unsavedInstructions.rebase(projectId, instructions)
      show(instructions)
      void outdate(query.queryKey)
      return instructions
    },
  }
}
