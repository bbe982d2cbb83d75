/*
 * Reads and changes canvases through the query cache, for members of a workspace and for visitors
 * with a share link. Members' reads go through useWorkspaceQuery, which hands the workspace's id
 * to each key, so the answers of two workspaces stay apart. Changes do not write to the cache:
 * they call the service and then outdate the keys under which the reads are kept. Both sides must
 * therefore build their keys with the same queryKeys functions. Visitors' reads use useCachedQuery
 * directly, with keys made from the token alone.
 */
import { useCallback } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { errorStatus } from '@/core/api/errors'
import { canvasesApi, canvasSharesApi, type NewCanvasShare } from '@/core/endpoints/canvases'
import { outdate } from '../query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { useWorkspaceQuery } from './workspace-query'

const THIRTY_SECONDS = 30_000

export const useCanvas = (canvasId?: string | null) =>
  useWorkspaceQuery({
    queryKey: (company) => queryKeys.canvases.detail(company, canvasId),
    // The assertion holds because `enabled` keeps the query from running while the id is null,
    // undefined or empty.
    queryFn: () => canvasesApi.get(canvasId!),
    enabled: Boolean(canvasId),
    staleTime: THIRTY_SECONDS,
    // A 404 is final and is shown at once; other errors are tried again while fewer than two
    // failures are counted.
    retry: (failures, error) => failures < 2 && errorStatus(error) !== 404,
  })

export const useProjectCanvases = (projectId?: string | null) =>
  useWorkspaceQuery({
    queryKey: (company) => queryKeys.canvases.list(company, projectId),
    queryFn: () => canvasesApi.list({ projectId: projectId! }),
    enabled: Boolean(projectId),
    staleTime: THIRTY_SECONDS,
  })

/** A version's bundle never changes. */
export const useCanvasBundle = (canvasId: string, version: number) =>
  useWorkspaceQuery({
    // The version is part of the key, so a new version is a new entry. That is what allows an
    // entry to stay fresh for ever.
    queryKey: (company) => queryKeys.canvases.bundle(company, canvasId, version),
    queryFn: () => canvasesApi.bundle(canvasId, version),
    enabled: canvasId !== '' && version !== 0,
    staleTime: Infinity,
  })

/** The calls of everybody who uses the canvas, or one's own. */
export const useCanvasActivity = (canvasId: string, enabled: boolean, all = false) =>
  useWorkspaceQuery({
    // The flag ends the key, so one's own calls and everybody's are two entries and switching
    // between them never shows one as the other.
    queryKey: (company) => [...queryKeys.canvases.activity(company, canvasId), all],
    queryFn: () => canvasesApi.activity(canvasId, all),
    enabled,
  })

export const useCanvasShares = (canvasId: string, enabled: boolean) =>
  useWorkspaceQuery({
    queryKey: (company) => queryKeys.canvases.shares(company, canvasId),
    queryFn: () => canvasesApi.listShares(canvasId),
    enabled,
    staleTime: 10_000,
  })

/** A change of the links under which the canvas can be seen, which are listed anew after it. */
function useShareChange<Change, Answer>(canvasId: string, mutationFn: (change: Change) => Promise<Answer>) {
  const { activeWorkspaceId: company } = useAuth()
  // Runs after a success only, so a refused change leaves the list as it was. Without an active
  // workspace there is no key to outdate, and nothing happens.
  const onSuccess = () => company && outdate(queryKeys.canvases.shares(company, canvasId))
  return useCachedMutation({ mutationFn, onSuccess })
}

export const useCreateCanvasShare = (canvasId: string) =>
  useShareChange(canvasId, (share: NewCanvasShare) => canvasesApi.createShare(canvasId, share))

export const useRevokeCanvasShare = (canvasId: string) =>
  useShareChange(canvasId, (shareId: string) => canvasesApi.revokeShare(canvasId, shareId))

/** Has every window fetch one canvas's detail anew, or without an id everything that is known of canvases. */
export function useInvalidateCanvases() {
  const { activeWorkspaceId: company } = useAuth()
  // The function stays the same until the workspace changes, so effects may depend on it. Its
  // promise settles after `outdate` has, and at once when there is no workspace.
  return useCallback(
    async (canvasId?: string) => {
      if (!company) return
      await outdate(canvasId ? queryKeys.canvases.detail(company, canvasId) : queryKeys.canvases.all(company))
    },
    [company],
  )
}

// What a share link shows belongs to no workspace.

export const useSharedCanvas = (token: string) =>
  useCachedQuery({
    queryKey: queryKeys.sharedCanvas.detail(token),
    queryFn: () => canvasSharesApi.get(token),
    enabled: token !== '',
    staleTime: Infinity,
    // A link answered with 404 or 410 will not come back, so it is not asked for again. An error
    // without a status counts as 0, which is not in the list, and is retried.
    retry: (failures, error) => failures < 2 && ![404, 410].includes(errorStatus(error) ?? 0),
  })

export const useSharedCanvasBundle = (token: string) =>
  useCachedQuery({
    queryKey: queryKeys.sharedCanvas.bundle(token),
    queryFn: () => canvasSharesApi.bundle(token),
    enabled: token !== '',
    staleTime: Infinity,
  })
