/** Errors of the interface go to the operator, when the deployment names a collector for them. */
import type { ErrorInfo } from 'react'
import { deployment } from '@/core/config'
import type { CrashReport } from '@/core/error-client'

export const takesCrashReports = deployment.errorReportsDsn !== ''

/** Loaded with the first error, so that nobody pays for it at the start. */
const client = () => import('@/core/error-client')

export const reportRenderError = (error: unknown, info: ErrorInfo): void => {
  console.error(error, info.componentStack)
  if (!takesCrashReports) return
  client().then(
    ({ sendError }) => sendError(error, info),
    (failure: unknown) => console.warn('The error could not be reported', failure),
  )
}

export const reportCrash = async (report: CrashReport): Promise<void> => {
  const { sendCrashReport } = await client()
  sendCrashReport(report)
}
