/** The local copies of project files. This version keeps none, and says so. */
import type { ProjectFilesSyncResult, ProjectRef, RequestAnswer, RequestArgs } from './bridge'
import { assertSafeId } from './workspace-paths'

/**
 * The first argument of the named request, so these functions follow the bridge's declarations.
 */
type Options<Name extends 'projectFilesRead' | 'projectFilesWrite' | 'projectFilesList'> =
  RequestArgs<Name>[0]

/**
 * Checks the ids before it refuses, so an error that `assertSafeId` throws rejects the caller's
 * promise instead of becoming an answer. A session id that is absent or blank is skipped. `as
 * const` keeps `success` the literal false, which the result types can tell apart.
 */
function refuse({ workspaceId, projectId, sessionId }: ProjectRef & { sessionId?: string }) {
  assertSafeId('workspaceId', workspaceId)
  assertSafeId('projectId', projectId)
  if (sessionId?.trim()) assertSafeId('sessionId', sessionId)
  return { success: false, error: 'Local project files are not available in this version.' } as const
}

export async function syncProjectFiles(
  options: RequestArgs<'projectFilesSync'>[0] & { apiBaseUrl: string },
): Promise<ProjectFilesSyncResult> {
  // The refusal comes with counts of zero, since no file was touched.
  return { ...refuse(options), downloaded: 0, skipped: 0, deleted: 0 }
}

export const readProjectFile = async (
  options: Options<'projectFilesRead'>,
): Promise<RequestAnswer<'projectFilesRead'>> => refuse(options)

export const writeProjectFile = async (
  options: Options<'projectFilesWrite'>,
): Promise<RequestAnswer<'projectFilesWrite'>> => refuse(options)

export const listProjectFilesLocal = async (
  options: Options<'projectFilesList'>,
): Promise<RequestAnswer<'projectFilesList'>> => refuse(options)
