/*
 * Draws the mascot in two forms from the same head, eyes and nose: an avatar whose face follows
 * the pointer, and a tile that idles while its message is pointed at. A text colour class from the
 * context tints both, as the gradient reads `currentColor`. Motion bypasses React state: effects
 * hand the SVG elements to `mascot-motion`, which sets CSS variables or toggles a class on the
 * page itself. With reduced motion neither effect attaches anything.
 */
import { createContext, memo, useContext, useEffect, useId, useRef } from 'react'
import { cn } from './cn'
import './mascot.css'
import { attachMascotHoverIdle, createMascotMotion } from './mascot-motion'
import { prefersReducedMotion } from './reduced-motion'

/** A text colour class for the agent's mascot, such as the hue of the project that it works in. */
export const AgentAvatarToneContext = createContext<string | undefined>(undefined)

/**
 * With a tone, both stops derive from the text colour of the surrounding svg; without one they are
 * fixed blues. The id has to be unique in the page, because `url(#…)` looks it up in the whole
 * document.
 */
function MascotFurGradient({ id, toned }: { id: string; toned: boolean }) {
  return (
    <linearGradient id={id} x1="0" y1="0" x2="100" y2="100" gradientUnits="userSpaceOnUse">
      <stop stopColor={toned ? 'color-mix(in oklab, currentColor 55%, white)' : '#4C9BFF'} />
      <stop offset="1" stopColor={toned ? 'currentColor' : '#1A5BD8'} />
    </linearGradient>
  )
}

/**
 * Shared by the drawn face and the avatar's clip path, so that the features are cut exactly at the
 * edge of the face.
 */
const face = { cx: 50, cy: 57, rx: 33, ry: 30 }

/**
 * Later shapes cover earlier ones: the face ellipse comes last and hides the inner parts of the
 * circles, which reach from x = 7 to 45 on the left while the face begins at 17.
 */
function MascotHead() {
  return (
    <>
      <circle cx="26" cy="37" r="19" fill="#D7DCE6" />
      <circle cx="74" cy="37" r="19" fill="#D7DCE6" />
      <circle cx="23.5" cy="38.5" r="11" fill="#C8D8FB" />
      <circle cx="76.5" cy="38.5" r="11" fill="#C8D8FB" />
      <ellipse {...face} fill="#E4E8EF" />
    </>
  )
}

/**
 * Kept apart from the nose so that each can sit in a group of its own and move separately.
 */
function MascotEyes() {
  return (
    <>
      <ellipse cx="39" cy="52" rx="3.6" ry="4.2" fill="#0E1F45" />
      <ellipse cx="61" cy="52" rx="3.6" ry="4.2" fill="#0E1F45" />
    </>
  )
}

function MascotNose() {
  return (
    <>
      <ellipse cx="50" cy="73.5" rx="8.5" ry="4.5" fill="#F4F2EE" />
      <path
        d="M46.5 72.8Q50 75.6 53.5 72.8"
        fill="none"
        stroke="#0E1F45"
        strokeWidth="1.8"
        strokeLinecap="round"
      />
      <path
        d="M50 52.5C52.2 52.5 57 58.2 57 62.6A7 6.5 0 0 1 43 62.6C43 58.2 47.8 52.5 50 52.5Z"
        fill="#0E1F45"
      />
      <ellipse cx="47.6" cy="57.5" rx="1.5" ry="2.2" fill="#fff" opacity="0.35" />
    </>
  )
}

/** The agent at work: it looks at the pointer, and shows when it waits for an approval. */
export const AgentMascotAvatar = memo(
  ({ waiting = false, className }: { waiting?: boolean; className?: string }) => {
    const tone = useContext(AgentAvatarToneContext)
    const id = useId()
    const drawing = useRef<SVGSVGElement>(null)
    const faceLayer = useRef<SVGGElement>(null)
    // A ref, since the motion is only called from effects and must not cause a drawing. It stays
    // undefined with reduced motion.
    const motion = useRef<ReturnType<typeof createMascotMotion>>(undefined)

    // Refs are filled before effects run, so both elements are there. The cleanup matters because
    // the motion listens on `window` and may have a frame pending.
    useEffect(() => {
      if (prefersReducedMotion()) return undefined
      const started = createMascotMotion(drawing.current!, faceLayer.current!)
      motion.current = started
      return () => {
        started.stop()
        motion.current = undefined
      }
    }, [])
    // Has to stand after the effect above: effects run in order, so on mount the motion exists by
    // the time it is told the first value. The other way round, an avatar that mounts waiting
    // would not pass that on until `waiting` changed.
    useEffect(() => motion.current?.setWaiting(waiting), [waiting])

    // The clip is on a group outside the moving ones, so the features slide while the edge of the
    // face stays. `faceLayer` must stay on the element that carries the idle animation, because
    // the motion reads its first animation to learn how far the cycle has come.
    return (
      <svg
        ref={drawing}
        viewBox="-11 -11 122 122"
        aria-hidden
        className={cn('orvel-mascot size-6 shrink-0', tone, waiting && 'orvel-mascot-waiting', className)}
      >
        <defs>
          <MascotFurGradient id={`${id}-fur`} toned={tone !== undefined} />
          <clipPath id={`${id}-face`}>
            <ellipse {...face} />
          </clipPath>
        </defs>
        <g className="mascot-tilt">
          <g className="mascot-waiting">
            <g className="mascot-head">
              <circle cx="50" cy="50" r="50" fill={`url(#${id}-fur)`} />
              <MascotHead />
              <g clipPath={`url(#${id}-face)`}>
                <g className="mascot-look">
                  <g className="mascot-waiting-face">
                    <g ref={faceLayer} className="mascot-face">
                      <g className="mascot-waiting-eyes">
                        <g className="mascot-eyes">
                          <MascotEyes />
                        </g>
                      </g>
                      <path
                        className="mascot-happy-eyes"
                        d="M35 54Q39 48 43 54M57 54Q61 48 65 54"
                        fill="none"
                        stroke="#0E1F45"
                        strokeWidth="2.8"
                        strokeLinecap="round"
                        opacity="0"
                      />
                      <g className="mascot-look-nose">
                        <g className="mascot-waiting-nose">
                          <g className="mascot-nose">
                            <MascotNose />
                          </g>
                        </g>
                      </g>
                    </g>
                  </g>
                </g>
              </g>
            </g>
          </g>
        </g>
      </svg>
    )
  },
)

/** The still mascot, filling a tile. */
export function AgentMascotTile({ className }: { className?: string }) {
  const tone = useContext(AgentAvatarToneContext)
  const id = useId()
  const drawing = useRef<SVGSVGElement>(null)
  // The ancestors are looked up once, on mount. Outside a `.mascot-tile` within a
  // `[data-message-id]` element nothing is attached and there is nothing to clean up.
  useEffect(() => (prefersReducedMotion() ? undefined : attachMascotHoverIdle(drawing.current!)), [])

  // The motion code finds the parts by the class names `mascot-face`, `mascot-eyes` and
  // `mascot-nose`, so renaming one here would leave that part out when the pose eases back to
  // rest.
  return (
    <svg ref={drawing} viewBox="0 0 100 100" aria-hidden className={cn(tone, className)}>
      <defs>
        <MascotFurGradient id={id} toned={tone !== undefined} />
      </defs>
      <rect width="100" height="100" fill={`url(#${id})`} />
      <MascotHead />
      <g className="mascot-face">
        <g className="mascot-eyes">
          <MascotEyes />
        </g>
        <g className="mascot-nose">
          <MascotNose />
        </g>
      </g>
    </svg>
  )
}
