/**
 * Errors of the interface go to the operator's collector, when the deployment names one. Its client is loaded
 * with the first error, so that nobody pays for it at the start. It reports what it is handed and watches
 * nothing by itself: addresses and requests of the pages hold tokens.
 */
import type { ErrorInfo } from 'react'
import { deployment } from '@/core/config'

const dsn = deployment.errorReportsDsn
export const takesCrashReports = dsn !== ''

const startClient = async () => {
  const client = await import('@sentry/react')
  client.init({ dsn, defaultIntegrations: false, integrations: [client.linkedErrorsIntegration()] })
  return client
}
let started: ReturnType<typeof startClient> | undefined
const client = () => (started ??= startClient())

export const reportRenderError = (error: unknown, info: ErrorInfo): void => {
  console.error(error, info.componentStack)
  if (!takesCrashReports) return
  client().then(
    ({ captureReactException }) => captureReactException(error, info),
    (failure: unknown) => console.warn('The error could not be reported', failure),
  )
}

export const sendCrashReport = async (report: { name: string; email: string; message: string }) => {
  const { captureFeedback, lastEventId } = await client()
  captureFeedback({ ...report, associatedEventId: lastEventId() })
}
