/**
 * The client of the operator's error collector. It reports what it is handed and watches nothing by itself:
 * addresses and requests of the pages hold tokens.
 */
import {
  captureException,
  captureFeedback,
  captureReactException,
  init,
  lastEventId,
  linkedErrorsIntegration,
} from '@sentry/react'
import type { ErrorInfo } from 'react'
import { deployment } from './config'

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

/** An error of rendering. */
export const sendError = (error: unknown, info: ErrorInfo): unknown => captureReactException(error, info)

/** Any other error, with what else is known of it. */
export const sendFailure = (error: unknown, extra: Record<string, unknown>): unknown =>
  captureException(error, { extra })

export const sendCrashReport = (report: CrashReport): unknown =>
  captureFeedback({ ...report, associatedEventId: lastEventId() })
