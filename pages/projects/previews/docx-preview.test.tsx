// @vitest-environment happy-dom
import { render, waitFor } from '@testing-library/react'
import JSZip from 'jszip'
import { expect, it } from 'vitest'
import { DocxPreview } from './docx-preview'

const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
/**
 * Relationship lists take their namespace from this one, and each entry its type from the next,
 * with the last part of the path added.
 */
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/** A document of one paragraph, in a style of that colour. */
function documentOf(colour: string): Promise<Blob> {
  // The list holds a single entry, and the end of its type says what the target is: the main
  // document or its styles.
  const relations = (type: string, target: string) =>
    `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="r1" Type="${OFFICE}/${type}" Target="${target}"/></Relationships>`
  const archive = new JSZip()
  archive.file('_rels/.rels', relations('officeDocument', 'word/document.xml'))
  // A target counts from the folder of the part that it belongs to, so `styles.xml` here is
  // `word/styles.xml`.
  archive.file('word/_rels/document.xml.rels', relations('styles', 'styles.xml'))
  archive.file(
    'word/document.xml',
    `<w:document xmlns:w="${WORD}"><w:body><w:p><w:pPr><w:pStyle val="Own"/></w:pPr><w:r><w:t>Hello</w:t></w:r></w:p></w:body></w:document>`,
  )
  archive.file(
    'word/styles.xml',
    `<w:styles xmlns:w="${WORD}"><w:style type="paragraph" styleId="Own"><w:rPr><w:color val="${colour}"/></w:rPr></w:style></w:styles>`,
  )
  return archive.generateAsync({ type: 'blob' })
}

// The second colour closes its own declaration and adds one with an address. The third does the
// same with the `u` of `url` written as the CSS escape `\75`, which `String.raw` keeps as it
// stands.
it.each([
  ['445566', true],
  ['445566;background:url(https://elsewhere.example)', false],
  [String.raw`445566;background:\75rl(https://elsewhere.example)`, false],
])('shows a document with the colour %s, and calls nobody for it', async (colour, isKept) => {
  const { container } = render(<DocxPreview blob={await documentOf(colour)} />)
  // The root is attached in a layout effect, so it is there right after rendering, while the
  // document still loads.
  const root = container.querySelector('.overflow-auto')!.shadowRoot!
  await waitFor(() => expect(root.querySelector('p')?.textContent).toBe('Hello'))
  const styles = [...root.querySelectorAll('style')].map(({ textContent }) => textContent).join('')
  // A style element that could call out goes as a whole, and the harmless part of the colour goes
  // with it.
  expect(styles.includes('#445566')).toBe(isKept)
  expect(styles).toContain('.docx-wrapper')
})
