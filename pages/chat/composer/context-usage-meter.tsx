/*
 * Shows how full the context is as a small ring with a tooltip. The usage is first turned into a
 * percentage and a summary, and without those nothing is drawn. The ring then runs the percentage
 * through a spring and draws the result as the length of a dash on a circle. Colour and pulse
 * follow the real percentage, not the moving one, so they change at once while the arc is still on
 * its way. With reduced motion the arc takes the real value too and the pulse is left out.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { usePrefersReducedMotion } from '@/ui/reduced-motion'
import { Tooltip } from '@/ui/tooltip'
import type { ContextUsage } from '../engine/message/chat-message'
import { type ContextUsageLevel, contextUsageLevel, readContextUsage } from './context-usage'
import './context-usage-meter.css'

const SIZE = 18
/**
 * Half of the 2.5 wide stroke lies outside the radius: 7.75 + 1.25 = 9, exactly half of SIZE. The
 * wider pulse reaches beyond that, which is why the drawing may overflow.
 */
const RADIUS = 7.75
const CIRCUMFERENCE = 2 * Math.PI * RADIUS

const levelClass: Readonly<Record<ContextUsageLevel, string>> = {
  normal: 'text-foreground',
  warning: 'text-warning',
  orange: 'text-hue-orange',
  critical: 'text-danger',
}

/**
 * Damping is above the critical value, 2 * sqrt(200 * 0.8) or about 25.3, so the arc settles
 * without swinging back and forth. The step is a fixed time in seconds for each frame, so the
 * motion takes a number of frames, not a span of time.
 */
const SPRING = { stiffness: 200, damping: 30, mass: 0.8, step: 0.016 }

/** Follows the target like a damped spring. The first value is there at once. */
function useSpringValue(target: number): number {
  const [shown, setShown] = useState(target)
  // Kept outside the state so that a new target takes over the present position and speed instead
  // of starting from rest.
  const motion = useRef({ position: target, velocity: 0 })
  useEffect(() => {
    const { stiffness, damping, mass, step } = SPRING
    let { position, velocity } = motion.current
    const move = () => {
      // Speed first, then position with the new speed. From 0 towards 50 the first frame gives a
      // speed of 200 / 0.8 * 50 * 0.016 = 200 and a position of 3.2.
      velocity += ((-stiffness * (position - target) - damping * velocity) / mass) * step
      position += velocity * step
      // Both must be small: a value that is near the target but still fast has not come to rest.
      const isThere = Math.abs(position - target) <= 0.05 && Math.abs(velocity) <= 0.01
      // Lands on the exact target, so that the comparison that starts the loop finds nothing left
      // to do.
      if (isThere) [position, velocity] = [target, 0]
      motion.current = { position, velocity }
      setShown(position)
      if (!isThere) frame = requestAnimationFrame(move)
    }
    let frame = position === target ? 0 : requestAnimationFrame(move)
    // Each frame overwrites the variable, so this cancels the pending one and two loops never run
    // side by side.
    return () => cancelAnimationFrame(frame)
  }, [target])
  return shown
}

/**
 * Dash and gap add up to the whole circumference, so one dash shows: 25 percent gives about 12.17
 * and 36.52 of 48.69.
 */
const dash = (percent: number): string => {
  const length = (percent / 100) * CIRCUMFERENCE
  return `${length} ${CIRCUMFERENCE - length}`
}

const circle = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, fill: 'none', stroke: 'currentColor' }

function ContextUsageRing({ percent }: { percent: number }) {
  const isStill = usePrefersReducedMotion()
  // Hooks must run in every drawing, so the spring runs with reduced motion as well and its value
  // is merely not used.
  const animated = useSpringValue(percent)
  const level = contextUsageLevel(percent)
  const strokeDasharray = dash(isStill ? percent : animated)
  const isCritical = level === 'critical'
  return (
    <svg
      viewBox={`0 0 ${SIZE} ${SIZE}`}
      width={SIZE}
      height={SIZE}
      className="-rotate-90 overflow-visible"
      aria-hidden
    >
      <circle {...circle} strokeWidth="2.5" className="text-muted-foreground opacity-20" />
      <circle
        {...circle}
        strokeWidth="2.5"
        strokeLinecap="round"
        style={{ strokeDasharray }}
        className={cn('transition-[stroke-dasharray] duration-300 ease-out', levelClass[level])}
      />
      {percent >= 80 && !isStill && (
        <circle
          {...circle}
          strokeWidth="4"
          strokeLinecap="round"
          style={
            {
              strokeDasharray,
              '--pulse-scale': isCritical ? 1.06 : 1.04,
              animationDuration: isCritical ? '2s' : '3s',
            } as CSSProperties
          }
          className={cn('context-usage-pulse', isCritical ? 'text-danger' : 'text-warning')}
        />
      )}
    </svg>
  )
}

export function ContextUsageMeter({ usage }: { usage: ContextUsage | null | undefined }) {
  const shown = readContextUsage(usage)
  if (!shown) return null
  const { percent, summary } = shown
  return (
    <Tooltip label={summary} side="top">
      <span
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a progress element can't be drawn as a ring
        role="progressbar"
        aria-label={`Context usage: ${summary}`}
        aria-valuenow={Math.round(percent)}
        aria-valuemin={0}
        aria-valuemax={100}
        className="inline-flex size-7 shrink-0 items-center justify-center"
      >
        <ContextUsageRing percent={percent} />
      </span>
    </Tooltip>
  )
}
