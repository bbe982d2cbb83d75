import { errorStatus } from '@/core/api/errors'
import { useWorkspaceQuery } from './workspace-query'
import { canvasesApi } from '@/core/endpoints/canvases'
import { queryKeys } from '@/core/query/query-keys'

const THIRTY_SECONDS = 30_000

export const useCanvas = (canvasId?: string | null) =>
  useWorkspaceQuery({
    queryKey: (company) => queryKeys.canvases.detail(company, canvasId),
    queryFn: () => canvasesApi.get(canvasId!),
    enabled: Boolean(canvasId),
    staleTime: THIRTY_SECONDS,
    retry: (failures, error) => failures < 2 && errorStatus(error) !== 404,
  })

export const useProjectCanvases = (projectId?: string | null) =>
  useWorkspaceQuery({
    queryKey: (company) => queryKeys.canvases.list(company, projectId),
    queryFn: () => canvasesApi.list({ projectId: projectId! }),
    enabled: Boolean(projectId),
    staleTime: THIRTY_SECONDS,
  })
