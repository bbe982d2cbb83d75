/*
 * Pins down what is concluded from a file's name, its decoded content or an artifact's fields. The
 * cases are tables of inputs and expected results, and the functions are called directly, without
 * mocks.
 */
import { describe, expect, it } from 'vitest'

import { artifactTitleFromPath, artifactTypeForPath, isImageArtifact } from './artifacts'
import {
  fileExtension,
  isNeverPreviewable,
  isPreviewableFile,
  isRenderedTextFile,
  looksBinary,
  mimeTypeForPath,
  previewKind,
} from './file-types'

describe('what a file name tells', () => {
  // Each row holds a path, its extension, its MIME type and its preview kind. `a.b/c` shows that
  // dots in folders don't count, and `logo.svg` that an image MIME type alone makes no preview.
  // `a.constructor` guards against finding a member that every plain object inherits.
  it.each([
    ['docs/Report.PDF', 'pdf', 'application/pdf', 'pdf'],
    ['Makefile', '', undefined, null],
    ['src/.env', 'env', undefined, null],
    ['a.b/c', '', undefined, null],
    ['archive.tar.gz', 'gz', undefined, null],
    ['ends.with.', '', undefined, null],
    ['photo.JPG', 'jpg', 'image/jpeg', 'image'],
    ['favicon.ico', 'ico', 'image/x-icon', 'image'],
    ['logo.svg', 'svg', 'image/svg+xml', null],
    ['font.woff2', 'woff2', undefined, 'font'],
    ['table.ods', 'ods', undefined, 'spreadsheet'],
    ['app.apk', 'apk', undefined, 'zip'],
    ['a.constructor', 'constructor', undefined, null],
  ])('%s', (path, extension, mimeType, kind) => {
    expect([fileExtension(path), mimeTypeForPath(path), previewKind(path)]).toEqual([
      extension,
      mimeType,
      kind,
    ])
  })

  it('sorts files into preview, rendered text, plain text and neither', () => {
    const views = (path: string) => [
      isPreviewableFile(path),
      isRenderedTextFile(path),
      isNeverPreviewable(path),
    ]
    expect(views('a.png')).toEqual([true, false, false])
    expect(views('a.md')).toEqual([false, true, false])
    expect(views('a.rs')).toEqual([false, false, false])
    expect(views('a.parquet')).toEqual([false, false, true])
  })
})

// The limits are exact: 10 undecodable characters among 100 still pass as text, 11 don't. The NUL
// after 8,000 letters lies just past the sample, so it isn't seen.
it.each([
  ['', false],
  ['plain text', false],
  ['half a \0 text', true],
  [`${'a'.repeat(8000)}\0`, false],
  [`${'a'.repeat(90)}${'\uFFFD'.repeat(10)}`, false],
  [`${'a'.repeat(89)}${'\uFFFD'.repeat(11)}`, true],
])('tells binary content from text (%#)', (content, isBinary) => {
  expect(looksBinary(content)).toBe(isBinary)
})

describe('artifacts', () => {
  // An SVG type outweighs a path that ends in `.png`, while `text/plain` gives way to an image
  // name in the title or path.
  it.each([
    [{ type: 'image/svg+xml', filePath: 'a.png' }, false],
    [{ type: 'text/plain', title: 'chart.png' }, true],
    [{ type: 'text/plain', filePath: 'img/chart.webp' }, true],
    [{ type: 'image/png' }, true],
    [{ type: 'text/plain', title: 'Chart' }, false],
  ])('counts as an image: %o %s', (artifact, isImage) => {
    expect(isImageArtifact(artifact)).toBe(isImage)
  })

  it('takes type and title from a path', () => {
    expect(['a/B.PNG', 'x.tsx', 'x.mmd', 'Dockerfile'].map(artifactTypeForPath)).toEqual([
      'image/png',
      'application/vnd.react',
      'application/vnd.mermaid',
      'application/vnd.code',
    ])
    // Slashes at the end are ignored; a path of nothing but slashes gets the fallback title.
    expect(['/docs/plan.md/', '//'].map(artifactTitleFromPath)).toEqual(['plan.md', 'Artifact'])
  })
})
