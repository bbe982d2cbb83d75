import type { Emitter } from '../../emitter'
import { attachToNew, type Connection, type Session } from '../connection'
import type { GuestEvents } from './guest-events'
import type { GuestLoad } from './guest-load'
import { keepPace } from './guest-pace'
import { permissionScript } from './guest-permissions'
import { watchRequests } from './guest-requests'
import { GUEST_WORLD, guestScript } from './guest-script'

interface SessionsContext {
  binding: string
  isDark(): boolean
}

/** The sessions of a page: a frame of another site runs in one of its own. */
export class GuestSessions {
  /** Of frames that run apart from the page, by their ids. */
  readonly frames = new Map<string, Session>()

  constructor(
    private readonly page: Emitter<GuestEvents>,
    private readonly load: GuestLoad,
    private readonly context: SessionsContext,
    /** Hears what the page or a frame tells. */
    private readonly listen: (session: Session) => void,
  ) {}

  /** Before anything loads there. */
  prepare(connection: Connection, session: Session): Promise<unknown>[] {
    const { binding } = this.context
    this.listen(session)
    keepPace(session)
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      for (const [id, frame] of this.frames) if (frame.id === sessionId) this.frames.delete(id)
    })
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = connection.session(sessionId)
      this.frames.set(targetInfo.targetId, frame)
      frame.on('Page.frameNavigated', (navigated) => this.load.frameNavigated(navigated.frame))
      void Promise.allSettled(this.prepare(connection, frame)).then(() =>
        frame.tell('Runtime.runIfWaitingForDebugger'),
      )
    })
    return [
      session.send('Page.enable'),
      this.tellColors(session),
      watchRequests(session, this.page),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: binding, executionContextName: GUEST_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: guestScript(binding),
        worldName: GUEST_WORLD,
        runImmediately: true,
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: permissionScript(binding) }),
      attachToNew(session, 'iframe'),
    ]
  }

  /** Whether the system is dark. */
  tellColors(session: Session): Promise<void> {
    const features = [{ name: 'prefers-color-scheme', value: this.context.isDark() ? 'dark' : 'light' }]
    return session.send('Emulation.setEmulatedMedia', { features }).catch(() => {}) // the page has gone
  }
}
