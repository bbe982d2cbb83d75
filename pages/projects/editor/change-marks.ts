/** Draws change markers into an editor: tinted lines, marks at the edge, and deleted lines that unfold. */
import type { editor } from 'monaco-editor/editor/editor.api'
import type { CodeEditorApi } from '@/ui/editor/code-editor'
import { remScaledPx, resolveCssColorVar } from '@/ui/editor/editor-theme'
import { type ChangeMarker, type DeletedMarker, deletedMarkerKey } from './line-diff'

/**
 * `least` must not exceed `most`; if it did, `most` would win.
 */
const clamp = (line: number, least: number, most: number): number => Math.min(Math.max(line, least), most)

const isDeletion = (marker: ChangeMarker): marker is DeletedMarker => marker.type === 'deleted'

const LINE_HEIGHT = 18

function deletedBlock({ deletedLines }: DeletedMarker, font: editor.FontInfo): HTMLElement {
  const block = document.createElement('div')
  block.className = 'code-deleted-lines'
  block.style.fontFamily = font.fontFamily
  block.style.fontSize = `${font.fontSize}px`
  block.style.lineHeight = `${remScaledPx(LINE_HEIGHT)}px`
  block.append(
    ...deletedLines.map((line) => {
      const row = document.createElement('div')
      // An empty row would collapse to no height, and the block would be shorter than the zone
      // reserved for it.
      row.textContent = line || ' '
      return row
    }),
  )
  return block
}

const KINDS = {
  added: { className: 'code-line-added', bar: 'code-bar-added', token: '--success', fallback: '#0d7845' },
  modified: {
    className: 'code-line-modified',
    bar: 'code-bar-modified',
    token: '--hue-blue',
    fallback: '#0161d2',
  },
} as const

/**
 * Owns the decorations and view zones of one editor. `show` and `toggle` change the state, and
 * `draw` then derives all the marks from it anew.
 */
export class ChangeMarks {
  private markers: readonly ChangeMarker[] = []
  /**
   * Holds keys and not markers, so a deletion stays unfolded when a new list of markers describes
   * it again.
   */
  private readonly unfolded = new Set<string>()
  private readonly decorations: editor.IEditorDecorationsCollection
  /**
   * Ids of the zones now in the editor. They are the one handle for removing them, so they must be
   * replaced whenever zones are added.
   */
  private zones: string[] = []

  constructor(
    private readonly api: CodeEditorApi,
    private readonly view: editor.IStandaloneCodeEditor,
  ) {
    this.decorations = view.createDecorationsCollection()
  }

  show(markers: readonly ChangeMarker[]): void {
    this.markers = markers
    const keys = new Set(markers.filter(isDeletion).map(deletedMarkerKey))
    // Forgets deletions that are gone, so the set doesn't grow with each edit. Deleting from a set
    // while iterating over it is well defined.
    for (const key of this.unfolded) if (!keys.has(key)) this.unfolded.delete(key)
    this.draw()
  }

  /** Folds or unfolds what was deleted at the line. */
  toggle(line: number): void {
    const here = this.markers.filter(isDeletion).filter(({ afterLine }) => Math.max(afterLine, 1) === line)
    if (here.length === 0) return
    // `delete` returns false for a key that wasn't there, which means folded, and so the key is
    // added. Several deletions at one line flip independently.
    for (const key of here.map(deletedMarkerKey)) if (!this.unfolded.delete(key)) this.unfolded.add(key)
    this.draw()
  }

  clear(): void {
    this.markers = []
    this.draw()
  }

  private get lineCount(): number {
    return Math.max(this.view.getModel()?.getLineCount() ?? 1, 1)
  }

  private draw(): void {
    this.decorations.set(this.markers.map((marker) => this.decorationOf(marker)))
    const unfolded = this.markers
      .filter(isDeletion)
      .filter((marker) => this.unfolded.has(deletedMarkerKey(marker)))
    // Goes on if there are old zones even when nothing is unfolded now, because those still have
    // to be removed.
    if (this.zones.length === 0 && unfolded.length === 0) return
    const font = this.view.getOption(this.api.editor.EditorOption.fontInfo)
    this.view.changeViewZones((zones) => {
      for (const zone of this.zones) zones.removeZone(zone)
      this.zones = unfolded.map((marker) =>
        zones.addZone({
          afterLineNumber: clamp(marker.afterLine, 0, this.lineCount),
          heightInPx: remScaledPx(LINE_HEIGHT * Math.max(marker.deletedLines.length, 1)),
          domNode: deletedBlock(marker, font),
        }),
      )
    })
  }

  private decorationOf(marker: ChangeMarker): editor.IModelDeltaDecoration {
    const { Range, editor } = this.api
    const position = editor.OverviewRulerLane.Left
    if (isDeletion(marker)) {
      // Unlike a zone, a decoration needs a real line, so 0 becomes 1.
      const line = clamp(marker.afterLine, 1, this.lineCount)
      const count = marker.deletedLines.length
      const hover = this.unfolded.has(deletedMarkerKey(marker))
        ? 'Click to hide deleted lines'
        : `Click to show ${count} deleted line${count === 1 ? '' : 's'}`
      return {
        range: new Range(line, 1, line, 1),
        options: {
          glyphMarginClassName: marker.afterLine <= 0 ? 'code-glyph-deleted-above' : 'code-glyph-deleted',
          glyphMarginHoverMessage: { value: hover },
          overviewRuler: { color: resolveCssColorVar('--danger', '#ca1a2a'), position },
        },
      }
    }
    const { className, bar, token, fallback } = KINDS[marker.type]
    const start = clamp(marker.startLine, 1, this.lineCount)
    return {
      range: new Range(start, 1, clamp(marker.endLine, start, this.lineCount), 1),
      options: {
        isWholeLine: true,
        className,
        linesDecorationsClassName: bar,
        overviewRuler: { color: resolveCssColorVar(token, fallback), position },
      },
    }
  }
}
