import type { Protocol } from 'devtools-protocol/types/protocol'

import type { Session } from '../connection'
import { GUEST_TOOLS, GUEST_WORLD, type GuestTools } from './guest-script'

/** One frame of a guest page, for what the layer's own scripts do in it. */
export class GuestFrame {
  constructor(
    readonly id: string,
    private readonly session: Session,
    /** Frames of other sites have sessions of their own, known by the frames' ids. */
    private readonly sessions: ReadonlyMap<string, Session>,
  ) {}

  async use<Name extends keyof GuestTools>(
    name: Name,
    ...args: Parameters<GuestTools[Name]>
  ): Promise<ReturnType<GuestTools[Name]>> {
    return (await this.#call(name, args, true)).value
  }

  /** One of the frames that the frame's last search has met. */
  async within(index: number): Promise<GuestFrame | null> {
    const { objectId } = await this.#call('searchedFrame', [index], false)
    if (!objectId) return null
    const { frameId } = (await this.session.send('DOM.describeNode', { objectId })).node
    return frameId ? new GuestFrame(frameId, this.sessions.get(frameId) ?? this.session, this.sessions) : null
  }

  async #call(
    name: keyof GuestTools,
    args: unknown[],
    returnByValue: boolean,
  ): Promise<Protocol.Runtime.RemoteObject> {
    // Answers the world that stands already.
    const { executionContextId: contextId } = await this.session.send('Page.createIsolatedWorld', {
      frameId: this.id,
      worldName: GUEST_WORLD,
    })
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', {
      expression: `${GUEST_TOOLS}.${name}(...${JSON.stringify(args)})`,
      contextId,
      returnByValue,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(messageOf(exceptionDetails))
    return result
  }
}

/** The page's own words, without the name of the class and the stack around them. */
export function messageOf({ exception, text }: Protocol.Runtime.ExceptionDetails): string {
  const message = exception?.preview?.properties.find(({ name }) => name === 'message')?.value
  if (message) return message
  const [line = ''] = (exception?.description ?? String(exception?.value ?? text)).split('\n    at ')
  return line.replace(/^(Uncaught )?(\w*Error: )?/, '')
}
