/**
 * Keeps a client of the notification inbox connected, for the pages and for the host. It renews nothing by itself: where
 * its session has ended another client takes over, and a socket that stays away is opened again.
 */
import type { Novu } from '@novu/js'

const FIRST_RETRY_MS = 2000
const LONGEST_RETRY_MS = 60_000
/** socket.io comes back by itself after a lost line, but neither after a goodbye nor where it was refused. */
const LONGEST_ABSENCE_MS = 5000

/** The client waits for ever for an answer that an outage has swallowed, and so would all that comes after it. */
export const LONGEST_SILENCE_MS = 30_000

/** An attempt that an outage has swallowed holds up the next one: without a limit of its own, for 20 seconds. */
export const INBOX_SOCKET = { socketType: 'self-hosted', timeout: 8000 } as const

type Timer = ReturnType<typeof setTimeout>

/** The service doesn't know the session, or the user, any longer. */
export const isRefused = (error: unknown): boolean =>
  [401, 403].includes(Number((error as { status?: unknown } | undefined)?.status))

interface LinkEvents {
  /** The session stands, or couldn't be opened. */
  onSession: (error: unknown) => void
  /** So does the socket, or not. What came while it was away isn't sent again. */
  onSocket: (error: unknown) => void
}

export class InboxLink<Client extends Pick<Novu, 'on' | 'socket'>> {
  /** None while it is being renewed: what an earlier one still answers concerns nobody. */
  client: Client | null = null
  /** Tries in a row; whoever gets an answer sets it back. */
  failures = 0
  private ends: (() => void)[] = []
  private retry: Timer | undefined
  /** Of the session, then of the socket. */
  private absence: Timer | undefined

  /** `open` makes a client and has the link follow it. */
  constructor(private readonly open: () => void) {}

  /** `ends` are those of other things that are heard of the client. */
  follow(client: Client, { onSession, onSocket }: LinkEvents, ends: (() => void)[]): void {
    this.client = client
    const renewIfEnded = ({ error }: { error?: unknown }) => {
      if (isRefused(error)) this.renew()
    }
    const noteSession = ({ error }: { error?: unknown }) => {
      clearTimeout(this.absence)
      onSession(error)
      if (error) this.renew()
    }
    const giveUp = () => noteSession({ error: new Error('The session was not answered') })
    this.absence = setTimeout(giveUp, LONGEST_SILENCE_MS)
    this.ends = [
      ...ends,
      client.on('session.initialize.resolved', noteSession),
      client.on('notifications.list.resolved', renewIfEnded),
      client.on('notifications.count.resolved', renewIfEnded),
      client.on('socket.disconnect.resolved', () => this.awaitSocket(client)),
      client.on('socket.connect.resolved', ({ error }) => {
        if (error) this.awaitSocket(client)
        else clearTimeout(this.absence)
        onSocket(error)
      }),
    ]
  }

  close(): void {
    clearTimeout(this.retry)
    clearTimeout(this.absence)
    for (const end of this.ends.splice(0)) end()
    // Without this its socket would stay open, and be heard by nobody.
    void this.client?.socket.disconnect()
    this.client = null
  }

  tryLater(work: () => void): void {
    clearTimeout(this.retry)
    const wait = Math.min(LONGEST_RETRY_MS, FIRST_RETRY_MS * 2 ** this.failures++)
    this.retry = setTimeout(work, wait)
  }

  private renew(): void {
    this.close()
    this.tryLater(this.open)
  }

  private awaitSocket({ socket }: Client): void {
    clearTimeout(this.absence)
    this.absence = setTimeout(async () => {
      await socket.disconnect()
      await socket.connect()
    }, LONGEST_ABSENCE_MS)
  }
}
