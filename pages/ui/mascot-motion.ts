/**
 * Makes the mascot's face follow the pointer. All motion is drawn by mascot.css; this module only feeds it five
 * numbers: where the face looks (x, y), how the look squeezes it, how much of the idle motion shows, and whether
 * the face may spin.
 */
export interface MascotPose {
  /** A spring: where the face looks, and how fast that changes. */
  x: number
  y: number
  vx: number
  vy: number
  /** 1 while the pointer has the mascot's attention, 0 while it idles. */
  attention: number
  spin: 0 | 1
}

export interface MascotMoment {
  /** Seconds since the last frame. */
  step: number
  /** Whether the pointer moved lately. */
  active: boolean
  /** Where the face wants to look, at most 1 away from the middle. */
  target: { x: number; y: number }
  waiting: boolean
  /** How far the idle cycle of the face has come, from 0 to 1. Asked for only when the spin wants to change. */
  cycle: () => number
}

export const restingPose: MascotPose = { x: 0, y: 0, vx: 0, vy: 0, attention: 0, spin: 1 }

const STIFFNESS = 180
const DAMPING = 19
/** The part of the idle cycle in which the face spins: the permission never changes within it. */
const isSpinning = (cycle: number) => cycle >= 0.32 && cycle <= 0.42

export const nextPose = (pose: MascotPose, moment: MascotMoment): MascotPose & { atRest: boolean } => {
  const { step, active, target, waiting } = moment
  const attention =
    pose.attention + ((active ? 1 : 0) - pose.attention) * (1 - Math.exp(-step / (active ? 0.15 : 0.7)))
  const vx = pose.vx + ((target.x - pose.x) * STIFFNESS - pose.vx * DAMPING) * step
  const vy = pose.vy + ((target.y - pose.y) * STIFFNESS - pose.vy * DAMPING) * step
  const x = pose.x + vx * step
  const y = pose.y + vy * step

  const wanted = !waiting && attention < 0.01 ? 1 : 0
  const spin = wanted === pose.spin || isSpinning(moment.cycle()) ? pose.spin : wanted
  const settled = Math.abs(x) + Math.abs(y) + Math.abs(vx) + Math.abs(vy) < 0.002
  if (!active && attention < 0.002 && settled && spin === wanted)
    return { ...restingPose, spin, atRest: true }
  return { x, y, vx, vy, attention, spin, atRest: false }
}

/** Half-way out at 120 px from the middle of the drawing. */
const lookAt = (drawing: DOMRect, pointer: { x: number; y: number }) => {
  const dx = pointer.x - (drawing.left + drawing.width / 2)
  const dy = pointer.y - (drawing.top + drawing.height / 2)
  const reach = Math.hypot(dx, dy) + 120
  return { x: dx / reach, y: dy / reach }
}

const POINTER_INTEREST_MS = 2500
const IDLE_CYCLE_MS = 9000

export const createMascotMotion = (drawing: SVGSVGElement, face: Element) => {
  let pose: MascotPose = restingPose
  let waiting = false
  let pointer = { x: 0, y: 0 }
  let pointerMovedAt = -Infinity
  let lastFrameAt: number | null = null
  let frame: number | null = null

  const draw = (now: number) => {
    const step = lastFrameAt === null ? 0 : Math.min((now - lastFrameAt) / 1000, 1 / 30)
    const active = now - pointerMovedAt < POINTER_INTEREST_MS
    const box = drawing.getBoundingClientRect()
    const next = nextPose(pose, {
      step,
      active,
      target: active && box.width > 0 ? lookAt(box, pointer) : { x: 0, y: 0 },
      waiting,
      cycle: () => (Number(face.getAnimations()[0]?.currentTime ?? 0) % IDLE_CYCLE_MS) / IDLE_CYCLE_MS,
    })
    pose = next
    drawing.style.setProperty('--mascot-spin', String(pose.spin))
    drawing.style.setProperty('--mascot-x', pose.x.toFixed(4))
    drawing.style.setProperty('--mascot-y', pose.y.toFixed(4))
    drawing.style.setProperty('--mascot-squash', (1 - Math.abs(pose.x) * 0.14).toFixed(4))
    drawing.style.setProperty('--mascot-idle', (1 - pose.attention).toFixed(4))
    lastFrameAt = next.atRest ? null : now
    frame = next.atRest ? null : requestAnimationFrame(draw)
  }
  const start = () => {
    frame ??= requestAnimationFrame(draw)
  }
  const follow = (event: PointerEvent) => {
    pointer = { x: event.clientX, y: event.clientY }
    pointerMovedAt = performance.now()
    start()
  }
  window.addEventListener('pointermove', follow, { passive: true })

  return {
    setWaiting(next: boolean) {
      waiting = next
      start()
    },
    stop() {
      window.removeEventListener('pointermove', follow)
      if (frame !== null) cancelAnimationFrame(frame)
    },
  }
}

/**
 * Lets the still mascot of a message idle while the pointer is over the message, and eases it back to rest from
 * whatever pose it has when the pointer leaves. Gives back what undoes it.
 */
export const attachMascotHoverIdle = (drawing: SVGSVGElement): (() => void) | undefined => {
  const tile = drawing.closest('.mascot-tile')
  const row = tile?.closest('[data-message-id]')
  if (!tile || !row) return undefined
  const moving = [tile, ...drawing.querySelectorAll('.mascot-face, .mascot-eyes, .mascot-nose')]
  let settling: Animation[] = []
  const stopSettling = () => {
    for (const animation of settling) animation.cancel()
    settling = []
  }

  const enter = () => {
    stopSettling()
    tile.classList.add('mascot-idle')
  }
  const leave = () => {
    const poses = moving.map((part) => {
      const { transform, translate, rotate, scale } = getComputedStyle(part)
      return { transform, translate, rotate, scale }
    })
    tile.classList.remove('mascot-idle')
    const rest = { transform: 'none', translate: 'none', rotate: 'none', scale: 'none' }
    settling = moving.map((part, at) =>
      part.animate([poses[at]!, rest], { duration: 550, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' }),
    )
  }
  row.addEventListener('pointerenter', enter)
  row.addEventListener('pointerleave', leave)
  return () => {
    row.removeEventListener('pointerenter', enter)
    row.removeEventListener('pointerleave', leave)
    stopSettling()
    tile.classList.remove('mascot-idle')
  }
}
