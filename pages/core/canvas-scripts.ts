/** What canvases run on, as texts for their frames. Each loads when a canvas opens that needs it, or is about to open. */

const scripts = {
  runtime: () => import('virtual:canvas/canvas-runtime'),
  react: () => import('virtual:canvas/react'),
  recharts: () => import('virtual:canvas/recharts'),
  'lucide-react': () => import('virtual:canvas/lucide-react'),
  /** The application's typeface, as an address that holds it. */
  typeface: () => import('@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?inline'),
}

type CanvasScript = keyof typeof scripts

export const isCanvasLibrary = (name: string): name is CanvasScript =>
  !['runtime', 'typeface'].includes(name) && Object.hasOwn(scripts, name)

export const loadCanvasScript = async (name: CanvasScript): Promise<string> => (await scripts[name]()).default

/** For whoever knows that a canvas may open soon. It can be called as often as one likes. */
export function preloadCanvasRuntime(): void {
  Promise.all((['runtime', 'react', 'typeface'] as const).map(loadCanvasScript)).catch(() => {
    // The canvas asks again when it opens, and tells of it.
  })
}
