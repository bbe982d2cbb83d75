/*
 * Checks the way of an artifact block from message text to parsed block, link, plain title or
 * hidden tail. The text is normalised first: entities are decoded, and empty elements and tags
 * that only name a file get a closing tag. Positions and `raw` refer to that normalised text, not
 * to the message as it came.
 */
import { describe, expect, it } from 'vitest'

import {
  artifactBlocksToMarkdown,
  artifactBlocksToText,
  artifactIndexFromHref,
  cutPartialArtifact,
  hasArtifactBlock,
  parseArtifactBlocks,
} from './artifact-blocks'
import { keepsPace } from './testing'

const CLOSE = '<</artifact>>'
/**
 * The title stands in single quotes so that it can hold double ones.
 */
const plan = `<<artifact:plan type="text/markdown" title='The "big" plan'>>\n# Plan\n${CLOSE}`

describe('blocks', () => {
  it('reads attributes, content and place', () => {
    const text = `Here: ${plan} Good?`
    const [block, ...others] = parseArtifactBlocks(text)
    expect(others).toEqual([])
    expect(block).toMatchObject({
      identifier: 'plan',
      type: 'text/markdown',
      title: 'The "big" plan',
      content: '# Plan',
      raw: plan,
    })
    // The message's own text can be sliced here only because normalising leaves it as it is.
    expect(text.slice(block!.start, block!.end)).toBe(plan)
  })

  it('takes the language of a fence and removes its lines', () => {
    // The fence says "TSX", which is reported as "typescript". A `language` attribute wins over
    // it, but `fenceLanguage` still tells what the fence said.
    const code = (attributes: string) =>
      parseArtifactBlocks(`<<artifact:a ${attributes}>>\n\`\`\`TSX\nlet a\n\`\`\`\n${CLOSE}`)[0]
    expect(code('title="A"')).toMatchObject({ content: 'let a', language: 'typescript' })
    expect(code('title="A" language="go"')).toMatchObject({ language: 'go', fenceLanguage: 'typescript' })
  })

  // A tag needs at least one attribute to count as a block. One left open counts only if it names
  // a file, also when the next closing tag belongs to a later block.
  it.each([
    ['without attributes', `<<artifact:a1>>text${CLOSE}`, []],
    ['with escaped brackets', plan.replaceAll('<', '&lt;').replaceAll('>', '&gt;'), ['plan']],
    ['as an empty element', '<<artifact:a title="A"></artifact>>', ['a']],
    ['that only name a file', 'See <<artifact:a file="src/app.ts">> and go on', ['a']],
    ['left open without a file', '<<artifact:a title="A">> and go on', []],
    [
      'left open before another one',
      `<<artifact:a file="b.ts">> <<artifact:c title="C">>x${CLOSE}`,
      ['a', 'c'],
    ],
    ['with the later of two equal names', `<<artifact:a title="A" title=" ">>x${CLOSE}`, ['a']],
  ])('%s', (_, text, identifiers) => {
    expect(parseArtifactBlocks(text).map((block) => block.identifier)).toEqual(identifiers)
    expect(hasArtifactBlock(text)).toBe(identifiers.length > 0)
  })

  it('reads a long hostile message in no time', () => {
    const read = (text: string) => expect(artifactBlocksToMarkdown(text).blocks).toEqual([])
    // No tag here is ever completed by ">>", so each of the 20,000 openings is tried and given up.
    // The time for that must not explode with the length.
    expect(keepsPace(read, '<<artifact:a x="1"'.repeat(20_000))).toBe(true)
  })
})

describe('in a message', () => {
  // The second block has no closing tag and no title: its file closes it and lends it the last
  // part of the path as a title.
  const two = `A <<artifact:a title="Pros [and] cons">>x${CLOSE} B <<artifact:b file="docs/plan.md">>`

  it('become links that number the list', () => {
    const { markdown, blocks } = artifactBlocksToMarkdown(two)
    expect(markdown).toBe(String.raw`A [Pros \[and\] cons](artifact:0) B [plan.md](artifact:1)`)
    expect(blocks.map((block) => block.identifier)).toEqual(['a', 'b'])
    // Entities are decoded once: "&amp;lt;" becomes "&lt;" and not "<".
    expect(artifactBlocksToMarkdown('1 &amp;lt; 2')).toEqual({ markdown: '1 &lt; 2', blocks: [] })
  })

  it('are found again by the address of their link', () => {
    const hrefs = ['artifact:12', 'artifact:', 'artifact:1a', 'artifact:-1', 'file:1']
    expect(hrefs.map(artifactIndexFromHref)).toEqual([12, null, null, null, null])
  })

  it('become titles in plain text', () => {
    // Unlike in a link, the brackets of a title are not escaped here.
    expect(artifactBlocksToText(two)).toBe('A [Pros [and] cons] B [plan.md]')
  })
})

// A complete tag without a closing one, or a tag cut off before its ">>", hides everything from
// there on. "<<artifact" without its colon stays, as does a tag without attributes. Text with no
// opening comes back with its entities undecoded.
it.each([
  ['Text <<artifact:a title="A">> half a bo', 'Text'],
  ['Text <<artifact:a title="A', 'Text'],
  [`${plan} more <<artifact`, `${plan} more <<artifact`],
  ['A canvas: <<artifact:c1>> is whole', 'A canvas: <<artifact:c1>> is whole'],
  ['1 &lt; 2', '1 &lt; 2'],
])('hides a block that is still being written: %s', (text, shown) => {
  expect(cutPartialArtifact(text)).toBe(shown)
})
