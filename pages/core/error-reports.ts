/**
 * What goes wrong in the pages goes to the operator, when the deployment names a collector for it. The collector's
 * client is loaded with the first report, so that nobody pays for it at the start.
 */
import type { ErrorInfo } from 'react'
import { deployment } from './config'
import type { CrashReport } from './error-client'

export const takesErrorReports = deployment.errorReportsDsn !== ''

const loadClient = () => import('./error-client')
type Client = Awaited<ReturnType<typeof loadClient>>

function report(send: (client: Client) => unknown): void {
  if (!takesErrorReports) return
  loadClient()
    .then(send)
    .catch((failure: unknown) => console.warn('The error could not be reported', failure))
}

export const reportFailure = (error: unknown, extra: Record<string, unknown>): void =>
  report((client) => client.sendFailure(error, extra))

export function reportRenderError(error: unknown, info: ErrorInfo): void {
  console.error(error, info.componentStack)
  report((client) => client.sendError(error, info))
}

/** What the user tells of a crash; rejects when it cannot be sent. */
export async function reportCrash(words: CrashReport): Promise<void> {
  const client = await loadClient()
  client.sendCrashReport(words)
}
