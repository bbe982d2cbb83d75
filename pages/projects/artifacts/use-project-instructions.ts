import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { projectsApi } from '@/core/endpoints/projects'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { KeptTexts } from '@/core/stores/kept-texts'

/** By project. A look at another tab, or a reload, finds them again; whoever closes their tab drops them. */
export const unsavedInstructions = new KeptTexts('instructions')

/** What every agent of the project reads. */
export function useProjectInstructions(projectId: string) {
  const query = useWorkspaceQuery({
    queryKey: (company) => queryKeys.projects.instructions(company, projectId),
    queryFn: async () => (await projectsApi.getInstructions(projectId)).instructions,
    enabled: projectId !== '',
  })
  /** Answers the text as it is stored now. */
  const save = async (text: string): Promise<string> => {
    const { instructions } = await projectsApi.setInstructions(projectId, text)
    queryClient.patch(query.queryKey, () => instructions)
    return instructions
  }
  return { ...query, save }
}
