/**
 * Whoever started the host with a channel of their own may play its user: read what the system would show,
 * press what a user would press, and debug the pages in a session beside the host's.
 */
import type { Connection, Message } from './connection'
import { readDesktopState, type Desktop, type DesktopState } from './desktop-state'
import { allItems, chooseItem } from './menu-items'
import { type RelayedSession, relaySession } from './relayed-session'
import type { MenuItem } from '../runtime'

/** Each debugging client has a session of its own. */
interface DebugMessage {
  kind: 'debug'
  client: string
  message: Message
}

export type ToHost =
  | DebugMessage
  | { kind: 'end debugging'; client: string }
  | { kind: 'ask'; id: number; act: UserAct }
export type FromHost = DebugMessage | { kind: 'answer'; id: number; state: DesktopState; failure?: string }

/** Menu items go by their id, label or role, notifications by their place in the state. */
export type UserAct =
  | { do: 'look' }
  | { do: 'choose menu item' | 'choose tray item'; item: string }
  | { do: 'click notification'; index: number }
  | { do: 'close window' | 'focus window'; id: number }
  /** Another application takes the focus. */
  | { do: 'look away' }

export function isRemotelyUsed(): boolean {
  return process.send !== undefined
}

/** The application ends with whoever uses it. */
export function serveRemoteUser(connection: Connection, desktop: Desktop, onGone: () => void): void {
  process.once('disconnect', onGone)
  const tell = (message: FromHost) => void process.send?.(message)
  const debugSessions = new Map<string, Promise<RelayedSession>>()

  process.on('message', (message: ToHost) => {
    if (message.kind === 'debug') {
      const { client } = message
      const session =
        debugSessions.get(client) ??
        openDebugSession(connection, (answer) => tell({ kind: 'debug', client, message: answer }))
      debugSessions.set(client, session)
      void session.then((open) => open.receive(message.message))
      return
    }
    if (message.kind === 'end debugging') {
      void debugSessions.get(message.client)?.then((open) => open.end())
      debugSessions.delete(message.client)
      return
    }
    const { id, act } = message
    let failure: string | undefined
    try {
      perform(act, desktop)
    } catch (error) {
      failure = String(error)
    }
    tell({ kind: 'answer', id, state: readDesktopState(desktop), failure })
  })
}

function perform(act: UserAct, { system, windows, notifications }: Desktop): void {
  const windowOf = (id: number) => found(windows.all().find((window) => window.id === id))
  const choose = (menu: MenuItem[], name: string) => {
    const item = found(allItems(menu).find(({ id, label, role }) => [id, label, role].includes(name)))
    if (item.enabled === false) throw new Error(`${name} is disabled.`)
    chooseItem(item, windows.focused)
  }

  if (act.do === 'choose menu item') choose(system.menu, act.item)
  else if (act.do === 'choose tray item') choose(system.tray?.menu ?? [], act.item)
  else if (act.do === 'click notification') found(notifications.shown[act.index]).emit('click')
  else if (act.do === 'close window') windowOf(act.id).close()
  else if (act.do === 'focus window') windowOf(act.id).show()
  else if (act.do === 'look away') windows.blur()
}

function found<Thing>(thing: Thing | undefined): Thing {
  if (thing === undefined) throw new Error('There is no such thing to use.')
  return thing
}

async function openDebugSession(
  connection: Connection,
  tell: (message: Message) => void,
): Promise<RelayedSession> {
  const { sessionId } = await connection.root.send('Target.attachToBrowserTarget')
  const relayed = relaySession(connection, sessionId, tell)
  return {
    ...relayed,
    receive(message) {
      // It would make every page believe that it is seen, whatever the window's state.
      if (message.method !== 'Emulation.setFocusEmulationEnabled') relayed.receive(message)
      else tell({ id: message.id, sessionId: message.sessionId, result: {} })
    },
  }
}
