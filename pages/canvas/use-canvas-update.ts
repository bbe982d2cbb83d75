import { useInvalidateCanvases } from '@/core/data/canvases'
import { canvasesApi } from '@/core/endpoints/canvases'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { tellFailure } from '@/ui/tell-failure'

type Change = Parameters<typeof canvasesApi.update>[1]

/** Changes what the service keeps of a canvas. */
export function useCanvasUpdate(canvasId: string) {
  const invalidate = useInvalidateCanvases()
  return useCachedMutation({
    mutationFn: (change: Change) => canvasesApi.update(canvasId, change),
    onError: (failure) => tellFailure("Couldn't change this canvas", failure),
    // Also after a failure: it may be only the answer that was lost.
    onSettled: () => invalidate(),
  })
}
