/** What the page's console shows, from the three places where the engine tells it. */
import { format } from 'node:util'

import type { Protocol } from 'devtools-protocol/types/protocol'

import type { ConsoleMessage } from '../runtime'
import type { Session } from './connection'

const levels: Record<string, ConsoleMessage['level']> = {
  error: 'error',
  assert: 'error',
  warning: 'warning',
  debug: 'debug',
  verbose: 'debug',
}

/**
 * Types that the table does not list, such as log, count as info.
 */
const levelOf = (type: string) => levels[type] ?? 'info'

/**
 * With ?? a logged 0, false or empty text keeps its value. An object sent without a value falls
 * back to its description, and undefined, which has neither, to the name of its type.
 */
const textOf = ({ value, description, type }: Protocol.Runtime.RemoteObject): unknown =>
  value ?? description ?? type

/**
 * A session keeps one listener an event, so a second call for the same session replaces the first.
 */
export function onConsoleMessage(session: Session, tell: (message: ConsoleMessage) => void): void {
  // Call frames count lines from 0, so 0 becomes 1 here, and a line of 0 means that no caller is
  // known.
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const caller = stackTrace?.callFrames[0]
    const line = caller ? caller.lineNumber + 1 : 0
    tell({ level: levelOf(type), message: format(...args.map(textOf)), source: caller?.url ?? '', line })
    // The engine keeps every logged object alive until it is told otherwise.
    if (args.some(({ objectId }) => objectId))
      session.tell('Runtime.releaseObjectGroup', { objectGroup: 'console' })
  })
  // The text alone may say little, so the description of the thrown value follows it where there
  // is one.
  session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    const { text, exception, url = '', lineNumber } = exceptionDetails
    const message = exception?.description ? `${text} ${exception.description}` : text
    tell({ level: 'error', message, source: url, line: lineNumber + 1 })
  })
  session.on('Log.entryAdded', ({ entry: { level, text, url = '', lineNumber = 0 } }) => {
    tell({ level: levelOf(level), message: text, source: url, line: lineNumber })
  })
}
