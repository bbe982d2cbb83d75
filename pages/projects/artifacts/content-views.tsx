/*
 * Turns an artifact's text into a page, a picture, a diagram or read-only code by handing it to
 * shared frames and viewers.
 */
import { InvalidDiagram, MermaidSvgView } from '@/chat/markup/mermaid-block'
import { useMermaidSvg } from '@/chat/markup/use-mermaid-svg'
import type { Artifact } from '@/core/artifacts'
import { useThemeMode } from '@/core/theme/theme-mode'
import { CodeDiffViewer, type CodeDiffViewerProps } from '../editor/code-diff-viewer'
import { HtmlPreviewFrame, SvgPreviewFrame } from '../previews/document-frames'

export const SvgArtifactView = ({ artifact }: { artifact: Artifact }) => (
  <SvgPreviewFrame content={artifact.content} alt={artifact.title} />
)

/** Runs the page's scripts, apart from the application. */
export const HtmlArtifactView = ({ artifact }: { artifact: Artifact }) => (
  <HtmlPreviewFrame content={artifact.content} title={artifact.title} />
)

export function MermaidArtifactView({ content }: { content: string }) {
  const isDark = useThemeMode().resolvedTheme === 'dark'
  // The three branches below exclude each other. An invalid diagram shows its source even if a
  // drawing is there, and until either result arrives an empty block holds some height.
  const { svg, invalid } = useMermaidSvg(content, isDark)
  return (
    <div className="size-full overflow-auto">
      {invalid && <InvalidDiagram source={content} />}
      {!invalid && svg && <MermaidSvgView svg={svg} className="p-4" />}
      {!invalid && !svg && <div aria-hidden className="h-40" />}
    </div>
  )
}

/**
 * Wraps lines unless the caller says otherwise, and sets readOnly itself, as its props leave no
 * way to pass it.
 */
export const ReadOnlyCodeView = ({
  wordWrap = 'on',
  ...text
}: Pick<CodeDiffViewerProps, 'content' | 'language' | 'versionKey' | 'wordWrap'>) => (
  <CodeDiffViewer {...text} wordWrap={wordWrap} readOnly />
)
