import { MarkdownContent } from '@/chat/markup/markdown-content'
import { InvalidDiagram, MermaidSvgView } from '@/chat/markup/mermaid-block'
import { useMermaidSvg } from '@/chat/markup/use-mermaid-svg'
import { type Artifact, ARTIFACT_TYPES, isImageArtifact } from '@/core/artifacts'
import { artifactLanguage } from '@/core/markup/languages'
import { useThemeMode } from '@/core/theme/theme-mode'
import { CodeDiffViewer, type CodeDiffViewerProps } from '../editor/code-diff-viewer'
import { CsvTableView } from '../previews/csv-table-view'
import { HtmlPreviewFrame, SvgPreviewFrame } from '../previews/document-frames'
import { isCsvArtifact, isImageText } from './artifact-kinds'
import { ImageArtifactView } from './image-artifact-view'

export const SvgArtifactView = ({ artifact }: { artifact: Artifact }) => (
  <SvgPreviewFrame content={artifact.content} alt={artifact.title} />
)

/** Runs the page's scripts, apart from the application. */
export const HtmlArtifactView = ({ artifact }: { artifact: Artifact }) => (
  <HtmlPreviewFrame content={artifact.content} title={artifact.title} allowScripts />
)

export function MermaidArtifactView({ content }: { content: string }) {
  const isDark = useThemeMode().resolvedTheme === 'dark'
  const { svg, invalid } = useMermaidSvg(content, isDark)
  return (
    <div className="size-full overflow-auto">
      {invalid && <InvalidDiagram source={content} />}
      {!invalid && svg && <MermaidSvgView svg={svg} className="p-4" />}
      {!invalid && !svg && <div aria-hidden className="h-40" />}
    </div>
  )
}

export const ReadOnlyCodeView = ({
  wordWrap = 'on',
  ...text
}: Pick<CodeDiffViewerProps, 'content' | 'language' | 'versionKey' | 'wordWrap'>) => (
  <CodeDiffViewer {...text} wordWrap={wordWrap} readOnly />
)

interface ArtifactContentViewProps {
  artifact: Artifact
  projectId?: string | undefined
}

/** What an artifact holds, drawn as what it is. */
export function ArtifactContentView({ artifact, projectId }: ArtifactContentViewProps) {
  const { id, type, title, content, filePath, fileSessionId, lastUpdateTime } = artifact
  const version = `${id}|${lastUpdateTime}`
  if (isImageArtifact(artifact) || isImageText(content))
    return <ImageArtifactView {...{ title, content, filePath, projectId }} sessionId={fileSessionId} />
  if (type === ARTIFACT_TYPES.SVG) return <SvgArtifactView artifact={artifact} />
  if (type === ARTIFACT_TYPES.HTML) return <HtmlArtifactView artifact={artifact} />
  if (isCsvArtifact(artifact)) return <CsvTableView key={version} content={content} />
  if (type === ARTIFACT_TYPES.MERMAID) return <MermaidArtifactView content={content} />
  if (type === ARTIFACT_TYPES.MARKDOWN || type === ARTIFACT_TYPES.MARKDOWN_SHORT)
    return (
      <div className="size-full overflow-y-auto px-6 py-4">
        <MarkdownContent
          key={version}
          artifactsEnabled={false}
          projectId={projectId}
          sessionId={fileSessionId}
        >
          {content}
        </MarkdownContent>
      </div>
    )
  return <ReadOnlyCodeView content={content} language={artifactLanguage(artifact)} versionKey={version} />
}
