type CanvasPhase = 'runner-mount' | 'bundle-ready' | 'srcdoc-built' | 'ready'

/** Tells the browser's timeline how far the start of a canvas has come. */
export function markCanvasPhase(canvasId: string, phase: CanvasPhase): void {
  const nameOf = (phase: CanvasPhase) => `orvel:canvas:${phase}:${canvasId}`
  try {
    performance.mark(nameOf(phase))
    if (phase !== 'runner-mount')
      performance.measure(`orvel:canvas:${phase}`, nameOf('runner-mount'), nameOf(phase))
  } catch {
    // The canvas doesn't depend on being measured.
  }
}
