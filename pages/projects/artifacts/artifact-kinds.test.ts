// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { type Artifact, ARTIFACT_TYPES } from '@/core/artifacts'
import { artifactTypeBadge } from './artifact-kind-table'
import { effectiveArtifactType, isImageText, isPreviewableArtifact } from './artifact-kinds'

/**
 * The empty type and the absent file path say nothing about the artifact, so each test states just
 * the fields it is about.
 */
const artifact = (fields: Partial<Artifact>): Artifact => ({
  id: 'a',
  identifier: 'a',
  type: '',
  title: '',
  content: '',
  lastUpdateTime: 0,
  ...fields,
})

// In the third row the path gives only the generic code type, and plain text does not count as a
// named type, so the path's answer is used after all. In the second row Markdown is a named type
// and wins over it.
it.each([
  ['', 'src/app.tsx', 'React'],
  [ARTIFACT_TYPES.MARKDOWN, 'run.py', 'Markdown'],
  [ARTIFACT_TYPES.PLAIN_TEXT, 'run.py', 'Code'],
  [ARTIFACT_TYPES.PLAIN_TEXT, undefined, 'Text'],
  [ARTIFACT_TYPES.CODE, 'plan.md', 'Markdown'],
  ['image/x-icon', undefined, 'Image'],
  [ARTIFACT_TYPES.INSTRUCTIONS, undefined, undefined],
])('%j in the file %s shows as %s', (type, filePath, badge) => {
  // Spreading undefined adds nothing, so a row without a file leaves the key out.
  expect(artifactTypeBadge(effectiveArtifactType({ type, ...(filePath && { filePath }) }))).toBe(badge)
})

it.each([
  ['report.pdf', true],
  ['data.zip', true],
  ['photo.png', false],
  ['notes.md', false],
])('%s is shown by a file preview: %s', (filePath, expected) => {
  expect(isPreviewableArtifact(artifact({ filePath }))).toBe(expected)
})

const PNG = `iVBORw0KGgo${'A'.repeat(240)}`

// The page does hold an image, but its heading remains once the image is taken out, so the text is
// not an image alone.
it.each([
  ['bare data', PNG, true],
  ['a picture in markdown', `![Chart](data:image/png;base64,${PNG})`, true],
  ['a page with a picture in it', `<h1>Sales</h1><img src="data:image/png;base64,${PNG}">`, false],
  ['words', 'Hello', false],
])('%s is an image: %s', (_name, content, expected) => {
  expect(isImageText(content)).toBe(expected)
})
