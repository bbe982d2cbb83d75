import type { RegistrySocket } from '@/core/realtime/socket-registry'
import type { Dice } from './dice'
import type { PlayedWindow } from './played-browser'
import type { PlayedService } from './played-service'
import type { PlayedTime } from './played-time'

export type Frame = Record<string, unknown>

/** What the service holds of a connection. */
export interface Connection {
  tell(frame: Frame): void
  breakOff(): void
}

/** How frames that the service tells reach the page, apart from what becomes of the line. */
export interface Delivery {
  lost: number
  late: number
  twice: number
}

interface Wire extends Connection {
  /** Both ends think that it lives. */
  isOpen: boolean
  /** Nothing gets through any more, and nobody knows. */
  isSilent: boolean
}

/** The socket of one window, and all the wires that it has in its life. */
export class PlayedLine {
  private wire: Wire | null = null
  private detach = () => {}

  constructor(
    private readonly time: PlayedTime,
    private readonly dice: Dice,
    private readonly service: PlayedService,
    private readonly window: PlayedWindow,
    private readonly delivery: Delivery,
  ) {}

  connect(): void {
    const { dice, service, window, time, delivery } = this
    const { socketRegistry } = window.page
    const latency = 1 + dice.below(dice.happens(0.2) ? 1500 : 150)
    const arrivals = { up: 0, down: 0 }
    /** Each way keeps its order. */
    const carry = (way: 'up' | 'down', work: () => void, delay = 0) => {
      arrivals[way] = Math.max(arrivals[way], time.now + latency + dice.below(20))
      time.after(arrivals[way] - time.now + delay, work)
    }
    const wire: Wire = {
      isOpen: true,
      isSilent: false,
      tell: (frame) => {
        if (wire.isSilent || dice.happens(delivery.lost)) return
        const deliver = () => {
          if (wire.isOpen && window.isOpen) socketRegistry.handleMessage(JSON.stringify(frame))
        }
        carry('down', deliver, dice.happens(delivery.late) ? dice.below(3000) : 0)
        if (dice.happens(delivery.twice)) carry('down', deliver)
      },
      breakOff: () => carry('down', () => wire.isOpen && this.lose()),
    }
    const socket: RegistrySocket = {
      readyState: 1,
      send: (text) => {
        // What has left a line that breaks then may arrive or not.
        const isDoomed = dice.happens(0.5)
        carry('up', () => {
          if (!wire.isSilent && (wire.isOpen || !isDoomed)) service.hear(wire, JSON.parse(text as string))
        })
      },
    }
    this.wire = wire
    this.detach = () => socketRegistry.detach(socket)
    socketRegistry.attach(socket, 'W')
  }

  /** The page notices, and tries again until it succeeds. */
  lose(longest = 20_000): void {
    const { wire, window, dice } = this
    if (!wire) return
    this.wire = null
    wire.isOpen = false
    this.service.forget(wire)
    this.detach()
    window.after(1200 + dice.below(longest), () => this.connect())
  }

  /** The page notices when its pings have stayed without an answer. */
  fallSilent(): void {
    const { wire, window, dice } = this
    if (!wire || wire.isSilent) return
    wire.isSilent = true
    window.after(45_000 + dice.below(15_000), () => wire.isOpen && this.lose())
  }

  /** The window has gone. */
  end(): void {
    if (this.wire) this.service.forget(this.wire)
    this.wire = null
  }

  get isUp(): boolean {
    return this.wire !== null && !this.wire.isSilent
  }
}
