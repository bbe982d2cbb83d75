/**
 * The client of the operator's error collector. It reports what it is handed and watches nothing by itself:
 * addresses and requests of the pages hold tokens.
 */
import {
  captureFeedback,
  captureReactException,
  init,
  lastEventId,
  linkedErrorsIntegration,
} from '@sentry/react'
import type { ErrorInfo } from 'react'
import { deployment } from '@/core/config'

init({
  dsn: deployment.errorReportsDsn,
  defaultIntegrations: false,
  integrations: [linkedErrorsIntegration()],
})

export interface CrashReport {
  name: string
  email: string
  message: string
}

export const sendError = (error: unknown, info: ErrorInfo): unknown => captureReactException(error, info)

export const sendCrashReport = (report: CrashReport): unknown =>
  captureFeedback({ ...report, associatedEventId: lastEventId() })
