/*
 * Shows a mermaid source as a framed diagram that can be opened over the whole window. The block
 * asks a hook for the drawing by source, theme and streaming state, then shows one of three
 * things: the source with an error, the diagram, or an empty space while there is neither. Whether
 * the diagram fills the window is state of the block, shared by the button in the frame and the
 * one on the drawing. The view can also be used alone, and then keeps that state itself.
 */
import { CircleAlert, Maximize2 } from 'lucide-react'
import { useContext, useMemo, useState } from 'react'
import { useThemeMode } from '@/core/theme/theme-mode'
import { BareDialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { codeActionClass, CodeFrame } from './code-frame'
import { MarkdownContext } from './markdown-context'
import { withOwnIds } from './svg'
import { useMermaidSvg } from './use-mermaid-svg'

const EXPAND_LABEL = 'View mermaid chart fullscreen'

interface MermaidSvgViewProps {
  svg: string
  className?: string
  /** When given, the caller decides. */
  fullscreen?: boolean
  /**
   * Told of opening as well as closing, whether or not the caller also gives the state.
   */
  onFullscreenChange?: (fullscreen: boolean) => void
}

/** A drawn diagram, which can fill the window. */
export function MermaidSvgView({ svg, className = '', fullscreen, onFullscreenChange }: MermaidSvgViewProps) {
  const [ownFullscreen, setOwnFullscreen] = useState(false)
  // A given false counts as an answer too: only undefined falls back to the view's own state.
  const isFullscreen = fullscreen ?? ownFullscreen
  // A caller that gives the state must take up the new value in its handler, or the view stays as
  // it is.
  const change = (next: boolean) => {
    setOwnFullscreen(next)
    onFullscreenChange?.(next)
  }
  // The drawing in the page is only made invisible, so while the dialog is open both stand in one
  // document, where equal ids would clash. The second copy is made just when it is needed.
  const copy = useMemo(() => (isFullscreen ? withOwnIds(svg, '-fs') : ''), [svg, isFullscreen])
  return (
    <div className={`group relative ${className}`}>
      <div
        className={`diagram ${isFullscreen ? 'invisible' : ''}`}
        // oxlint-disable-next-line react/no-danger -- drawn in strict mode, and tidied
        dangerouslySetInnerHTML={{ __html: svg }}
      />
      <IconButton
        label={EXPAND_LABEL}
        tooltip="View fullscreen"
        onClick={() => change(true)}
        className="absolute top-2 right-2 opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
      >
        <Maximize2 />
      </IconButton>
      <BareDialog
        open={isFullscreen}
        onOpenChange={change}
        title="Diagram"
        className="max-h-[90vh] max-w-288 p-6"
      >
        {/* oxlint-disable-next-line react/no-danger -- the same drawing */}
        <div className="diagram diagram-large" dangerouslySetInnerHTML={{ __html: copy }} />
      </BareDialog>
    </div>
  )
}

/** The source, where no diagram can be made of it. */
export const InvalidDiagram = ({ source }: { source: string }) => (
  <>
    <output className="flex items-center gap-1.5 px-3 pt-3 text-sm text-danger">
      <CircleAlert />
      Invalid mermaid syntax
    </output>
    <pre className="p-3 font-mono text-xs/relaxed whitespace-pre-wrap">{source}</pre>
  </>
)

export function MermaidBlock({ children: source }: { children: string }) {
  const isDarkMode = useThemeMode().resolvedTheme === 'dark'
  // The hook decides when the source counts as invalid; streaming goes in because a source that
  // still grows may be half a diagram.
  const { svg, invalid } = useMermaidSvg(source, isDarkMode, useContext(MarkdownContext).streaming)
  const [fullscreen, setFullscreen] = useState(false)
  // A source reported as invalid hides even a drawing that is there, so that error and diagram
  // never show together.
  const isDrawn = svg !== '' && !invalid
  return (
    <CodeFrame
      label="mermaid"
      source={source}
      className="max-w-3xl"
      actions={
        isDrawn && (
          <button
            type="button"
            title="View fullscreen"
            aria-label={EXPAND_LABEL}
            onClick={() => setFullscreen(true)}
            className={codeActionClass}
          >
            <Maximize2 />
            Expand
          </button>
        )
      }
    >
      {invalid && <InvalidDiagram source={source} />}
      {isDrawn && (
        <MermaidSvgView
          svg={svg}
          className="p-4"
          fullscreen={fullscreen}
          onFullscreenChange={setFullscreen}
        />
      )}
      {!invalid && !isDrawn && <div aria-hidden className="h-16" />}
    </CodeFrame>
  )
}
